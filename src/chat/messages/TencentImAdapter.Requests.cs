/*
 * Fills m_kHandlers, where Send finds what to do for a number. A handler reads its request from
 * the body and calls the service or VoiceCallAdapter; what comes of it is queued as a result for
 * Poll, often from a callback. A recording takes two steps: StartRecording notes under the path of
 * the file where the voice is to go, and OnRecordComplete looks that up and sends it.
 * SendAudioMessage also serves scripts that have a file already.
 */
using Engine;
using Tencent.IM;
using Vexmoor;

namespace Client.Chat;

// What scripts ask for, by the numbers of TIMMsgId.
public sealed unsafe partial class TencentImAdapter {
    readonly Dictionary<string, StartRecordAudioRequest> recordings = [];       // by their files: where each goes

    void AddHandlers() {
        On(TIMMsgId.JoinChannelRequest, Join);
        On(TIMMsgId.QuitChannelRequest, Quit);
        On(TIMMsgId.GetJoinedChannelRequest, _ => service.GroupGetJoinedGroupList((code, groups) => {
            if (code == 0) Result(TIMMsgId.GetJoinedChannelRequest, 0, new GetJoinedChannelResponse { ChatResult = true, ChannelList = { groups } });
        }));
        On(TIMMsgId.SendTextMessageRequest, SendText);
        On(TIMMsgId.StartRecordAudioRequest, StartRecording);
        // This result holds what StopRecording returns. OnRecordComplete queues another under the
        // same number once the recording is reported complete.
        On(TIMMsgId.StopRecordAndSendAudioRequest, _ => Result(TIMMsgId.StopRecordAndSendAudioRequest, VoiceCallAdapter.Instance.StopRecording()));
        On(TIMMsgId.CancelRecordAudioRequest, static _ => VoiceCallAdapter.Instance.CancelRecording());
        On(TIMMsgId.PlayAudioRequest, static body => VoiceCallAdapter.Instance.PlayRecordedFile(Read<PlayAudioRequest>(body).AudioFile));
        On(TIMMsgId.StopAudioRequest, static _ => VoiceCallAdapter.Instance.StopPlayFile());
        On(TIMMsgId.GetHistoryMessageRequest, GetHistory);
        On(TIMMsgId.DeleteHistoryMessageRequest, DeleteHistory);
        On(TIMMsgId.SendAudioMessageRequest, body => {
            var request = Read<SendAudioChatMessageRequest>(body);
            SendAudioMessage(request.AudioFile, new() { ReceiveId = request.ReceiveId, ChatType = request.ChatType, ExtraParam = request.ExtraParam });
        });

        // Add throws if a number gets a second handler, and that would end the constructor.
        void On(TIMMsgId id, Action<byte[]?> handler) => m_kHandlers.Add((uint)id, handler);
    }

    /// <summary>
    /// A null body throws; Send logs that, and no result follows. An empty array is something else:
    /// it gives a message with default values.
    /// </summary>
    static T Read<T>(byte[]? body) where T : class, Google.Protobuf.IMessage<T>, new() =>
        ProtoSerializer.Decode<T>(body) ?? throw new InvalidDataException("it has no body");

    // ---- channels ----

    void Join(byte[]? body) {
        string id = Read<JoinChannelRequest>(body).ChannelId;
        // A refusal gives the scripts no result. It is the same with Quit and with the list of
        // joined channels.
        service.GroupJoin(id, code => {
            if (code == 0) Result(TIMMsgId.JoinChannelRequest, 0, new JoinChannelResponse { ChatResult = true, ChannelId = id });
        });
    }

    void Quit(byte[]? body) {
        string id = Read<QuitChannelRequest>(body).ChannelId;
        service.GroupQuit(id, code => {
            if (code == 0) Result(TIMMsgId.QuitChannelRequest, 0, new QuitChannelResponse { ChatResult = true, ChannelId = id });
        });
    }

    // ---- texts ----

    void SendText(byte[]? body) {
        var request = Read<SendTextChatMessageRequest>(body);
        Log.Info("[Chat:SendAttempt]");
        var text = new ImElement { elem_type = ImElementKind.kTIMElem_Text, text_elem_content = request.Content };
        service.MsgSendMessage(Message(request.ReceiveId, request.ChatType, request.ExtraParam, text), (code, sent) => {
            if (code == 0) Log.Info("[Chat:SendResult] errorCode=0"); else Log.Warning($"[Chat:SendResult] errorCode={code}");
            // The service may hand back no message: then Msg stays unset, and the result still
            // carries the code.
            var text = sent == null ? null : TextOf(sent, sent.message_elem_array.Count > 0 ? sent.message_elem_array[0].text_elem_content : "");
            Result(TIMMsgId.SendTextMessageRequest, code, new SendTextChatMessageResponse { ChatResult = code == 0, Msg = text });
            if (sent == null) return;
            if (code == 0) m_kChatMessageQueue.Enqueue(sent);       // who has sent it sees it like all others
            else if (code == (int)TIMErrorCode.SensitiveTextSendFailed) service.MsgDelete(sent, static code => Log.Info($"本地消息已删除，errorCode:{code}"));
        });
    }

    /// <summary>
    /// An empty extra text goes to the service as null; TextOf and VoiceOf turn null back into "".
    /// </summary>
    static ImMessage Message(string to, uint chatType, string extra, ImElement element) => new() {
        message_conv_id = to, message_conv_type = (ImConversation)chatType, message_elem_array = [element],
        message_cloud_custom_str = extra.Length > 0 ? extra : null
    };

    // ---- voices ----

    void StartRecording(byte[]? body) {
        var request = Read<StartRecordAudioRequest>(body);
        // FileName keeps ASCII letters, digits, '-' and '_': player 77 at millisecond 5 gives
        // 77_5.ogg. An id with other characters gives the 64 hex digits of a hash instead.
        string path = $"{m_kAudioCachePath}{FileName($"{m_kLoginUserId}_{DateTimeOffset.UtcNow.ToUnixTimeMilliseconds()}")}.ogg";
        int code = VoiceCallAdapter.Instance.StartRecording(path);
        // Noted only when the recording has started. The path is the key, as OnRecordComplete gets
        // nothing else to tell recordings apart.
        if (code == 0) recordings[path] = request;
        Result(TIMMsgId.StartRecordAudioRequest, code);
    }

    void OnRecordComplete(int code, string path) {
        // Taken out whatever the code says, so a recording that failed leaves no entry behind.
        bool isKnown = recordings.Remove(path, out var request);
        Result(TIMMsgId.StopRecordAndSendAudioRequest, code);           // also when it can't be sent
        // A failure goes out twice, as the code of the result above and as a notification. With
        // 4100 the scripts get both, and no voice is sent.
        if (code != 0) m_kNotifyQueue.Enqueue((uint)code);
        else if (isKnown) SendAudioMessage(path, request!);
    }

    void OnPlayComplete(int code, string path) => Result(TIMMsgId.PlayAudioRequest, code, new PlayAudioResponse { ChatResult = code == 0 });

    void SendAudioMessage(string filePath, StartRecordAudioRequest request) {
        // The time ends up as Seconds in what GateImService sends, hence the division by 1000:
        // 3000 gives 3.
        var voice = new ImElement {
            elem_type = ImElementKind.kTIMElem_Sound, sound_elem_file_path = filePath,
            sound_elem_file_size = VoiceCallAdapter.Instance.GetFileSize(filePath),
            sound_elem_file_time = VoiceCallAdapter.Instance.GetVoiceFileDuration(filePath) / 1000
        };
        // A voice that was sent goes through Receive like one from others. A failure is logged and
        // gives the scripts no result.
        service.MsgSendMessage(Message(request.ReceiveId, request.ChatType, request.ExtraParam, voice), (code, sent) => {
            if (code == 0 && sent != null) m_kChatMessageQueue.Enqueue(sent);
            else Log.Warning($"[Chat:SendResult] errorCode={code}");
        });
    }
}
