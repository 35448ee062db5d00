/*
 * Brings messages to the scripts along two ways, both fed by callbacks of the service and worked
 * off by Poll. New ones wait in m_kChatMessageQueue until Receive turns their elements into
 * notifications. History waits as batches, which AssembleHistory puts together one after the
 * other, over several polls if need be. Both ways share TextOf, VoiceOf and Download: a voice that
 * has no file here is fetched first, and the scripts hear of it when the file has come.
 */
using Engine;
using Tencent.IM;
using Vexmoor;

namespace Client.Chat;

// What others have said, now and earlier.
public sealed unsafe partial class TencentImAdapter {
    const uint m_uiDefaultHistoryCount = 20;

    readonly Queue<HistoryMessageBatch> m_kHistoryBatchQueue = [];
    HistoryMessageBatch? m_kCurrentHistoryBatch;

    // ---- now ----

    /// <summary>Whoever doesn't listen misses the oldest.</summary>
    void OnRecvNewMsg(IReadOnlyList<ImMessage> messages) {
        // Room is made before each one goes in: at 150 waiting, one is taken out, and the queue is
        // at 150 again.
        foreach (var message in messages) {
            while (m_kChatMessageQueue.Count >= m_iMaxChatQueueSize) m_kChatMessageQueue.TryDequeue(out _);
            m_kChatMessageQueue.Enqueue(message);
        }
    }

    void Receive(ImMessage message) {
        // A message that throws is logged and doesn't stop Poll; what its earlier elements have
        // put among the results stays there.
        try {
            foreach (var element in message.message_elem_array) {
                if (element.elem_type == ImElementKind.kTIMElem_Text)
                    Result(TIMMsgId.NotifyNewTextMessage, 0, new NotifyNewTextChatMessage { Msg = TextOf(message, element.text_elem_content) });
                else if (element.elem_type == ImElementKind.kTIMElem_Sound) ReceiveVoice(message, element);
            }
        } catch (Exception e) { GS_Debug.LogError("[Chat:ProviderDiagnostic] {0}", e.Message); }
    }

    void ReceiveVoice(ImMessage message, ImElement element) {
        if (LocalFile(element) is { } path) {
            Tell(path);
            return;
        }
        string downloaded = DownloadPath(message);
        // The scripts hear nothing of a voice that can't be fetched; Download has logged it.
        Download(element, downloaded, isThere => { if (isThere) Tell(downloaded); });

        void Tell(string file) => Result(TIMMsgId.NotifyNewAudioMessage, 0, new NotifyNewAudioMessage { Msg = VoiceOf(message, element, file) });
    }

    static string? LocalFile(ImElement element) => element.sound_elem_file_path is { Length: > 0 } path && File.Exists(path) ? path : null;

    string DownloadPath(ImMessage message) => $"{m_kAudioDownloadPath}{FileName(message.message_msg_id ?? "")}.ogg";

    /// <summary>Says once whether the file is there.</summary>
    void Download(ImElement element, string path, Action<bool> done) {
        // The service may call back more than once: code 0 with a description other than "OK" is
        // passed over, and the first "OK" or error ends it. So done runs at most once, and
        // PendingDownloads goes down by one, not more, for a voice.
        bool isOver = false;
        service.MsgDownloadElemToPath(element.sound_elem_url ?? "", path, (code, description) => {
            if (isOver || code == 0 && description != "OK") return;
            isOver = true;
            if (code != 0) Log.Warning($"[Chat:ProviderDiagnostic] a voice can't be fetched, errorCode={code}");
            done(code == 0);
        });
    }

    TextChatMessage TextOf(ImMessage message, string? content) => new() {
        MessageId = message.message_msg_id ?? "", SendTime = message.message_server_time,
        SenderId = message.message_sender ?? "", ReceiveId = ReceiverOf(message),
        Content = content ?? "", ExtraParam = message.message_cloud_custom_str ?? ""
    };

    AudioChatMessage VoiceOf(ImMessage message, ImElement element, string file) => new() {
        MessageId = message.message_msg_id ?? "", SendTime = message.message_server_time,
        SenderId = message.message_sender ?? "", ReceiveId = ReceiverOf(message),
        AudioFile = file, AudioDuration = (uint)element.sound_elem_file_time,
        ExtraParam = message.message_cloud_custom_str ?? "", IsFromServer = string.IsNullOrEmpty(element.sound_elem_file_path)
    };

    /// <summary>
    /// Between two players the conversation bears the other one's id. When B gets what A wrote,
    /// message_conv_id is A, so the receiver must be B's own login id; when A sees the same
    /// message, message_conv_id is B already.
    /// </summary>
    string ReceiverOf(ImMessage message) =>
        message is { message_conv_type: ImConversation.kTIMConv_C2C, message_is_from_self: false } ? m_kLoginUserId : message.message_conv_id;

    // ---- earlier ----

    void GetHistory(byte[]? body) {
        var request = Read<GetHistoryMessageRequest>(body);
        uint count = request.Count == 0 ? m_uiDefaultHistoryCount : request.Count;
        // The callback does no more than queue the answer, refused or not; the slow part is left
        // to AssembleHistory.
        service.MsgGetMsgList(request.TargetId, (ImConversation)request.ChatType, count, (code, messages) => m_kHistoryBatchQueue.Enqueue(new() {
            TargetId = request.TargetId, ChatType = request.ChatType, MsgList = code == 0 ? messages : null,
            Response = new() { ChatResult = code == 0, TargetId = request.TargetId, ChatType = request.ChatType }
        }));
    }

    void DeleteHistory(byte[]? body) {
        var request = Read<DeleteHistoryMessageRequest>(body);
        service.MsgClearHistoryMessage(request.TargetId, (ImConversation)request.ChatType,
            code => Result(TIMMsgId.DeleteHistoryMessageRequest, 0, new DeleteHistoryMessageResponse { ChatResult = code == 0, ChatType = request.ChatType }));
    }

    /// <summary>A few messages at a time. The answer waits until its voices are there.</summary>
    void AssembleHistory() {
        if (m_kCurrentHistoryBatch == null && !m_kHistoryBatchQueue.TryDequeue(out m_kCurrentHistoryBatch)) return;
        var batch = m_kCurrentHistoryBatch;
        // A refusal has no list: it goes straight to the result, with ChatResult false.
        if (batch.MsgList is { } messages) {
            // Twelve messages take three polls, with 5, 5 and 2. CurrentIndex keeps the place
            // between them, and the result is queued in the third if no voice is still on its way.
            for (int i = 0; i < MostAtOnce && batch.CurrentIndex < messages.Count; i++) Add(batch, messages[batch.CurrentIndex++]);
            if (batch.CurrentIndex < messages.Count || batch.PendingDownloads > 0) return;
        }
        var voices = batch.Response.AudioMsgList;
        // Goes backwards, as RemoveAt moves up whatever lies behind.
        for (int i = voices.Count - 1; i >= 0; i--) if (batch.FailedDownloadPaths.Contains(voices[i].AudioFile)) voices.RemoveAt(i);
        Result(TIMMsgId.GetHistoryMessageRequest, 0, batch.Response);
        m_kCurrentHistoryBatch = null;
    }

    void Add(HistoryMessageBatch batch, ImMessage message) {
        foreach (var element in message.message_elem_array) {
            if (element.elem_type == ImElementKind.kTIMElem_Text) batch.Response.MsgList.Add(TextOf(message, element.text_elem_content));
            if (element.elem_type != ImElementKind.kTIMElem_Sound) continue;
            if (LocalFile(element) is not { } path) {
                batch.PendingDownloads++;
                string file = path = DownloadPath(message);
                Download(element, file, isThere => {
                    if (!isThere) batch.FailedDownloadPaths.Add(file);
                    batch.PendingDownloads--;
                });
            }
            // Listed before its file has come, so the voices keep the order of the messages.
            // AssembleHistory holds the answer back until PendingDownloads is 0, then takes out
            // those whose path is among the failed.
            batch.Response.AudioMsgList.Add(VoiceOf(message, element, path));
        }
    }
}
