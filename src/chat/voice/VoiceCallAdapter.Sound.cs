/*
 * Passes the calls of scripts on to the voice service: those with a room's id go to that room's
 * audio control, those about recordings to the recorder of the main context, which needs no room.
 * The target is looked up anew in each call, so nothing is kept here that Use or UnInit would have
 * to refresh. A missing target gives a plain answer instead of an exception: false, -1, 0 or
 * NotInit, depending on the method.
 */
namespace Client.Chat;

// Who is heard, how loud, and recordings.
public sealed partial class VoiceCallAdapter {
    /// <summary>
    /// A room stays in the map from the JoinChannel that created it until UnInit, so this also
    /// finds one that is still being entered or was left already.
    /// </summary>
    ITMGAudioCtrl? Sound(string channelId) => GetChannel(channelId)?.GetAudioCtrl();

    /// <summary>
    /// Null until Use has set a service, and again after UnInit.
    /// </summary>
    ITMGPTT? Recorder => voiceApi?.GetPttCtrl();

    // ---- in a room ----

    public bool SetSpeakerMute(string channelId, bool mute) => Sound(channelId)?.EnableSpeaker(!mute) == QAVError.OK;
    /// <summary>
    /// Without such a room the state is null, and null == 0 is false, so the answer is the same as
    /// for a speaker that is on.
    /// </summary>
    public bool GetSpeakerMute(string channelId) => Sound(channelId)?.GetSpeakerState() == 0;
    /// <summary>
    /// The service asks for "on", so the flag is turned round: mute = true calls EnableMic(false).
    /// Without such a room the result is null, which does not equal OK, so the answer is false.
    /// </summary>
    public bool SetMicrophoneMute(string channelId, bool mute) => Sound(channelId)?.EnableMic(!mute) == QAVError.OK;
    public bool GetMicrophoneMute(string channelId) => Sound(channelId)?.GetMicState() == 0;

    public bool SetSpeakerVolume(string channelId, int volume) => Sound(channelId)?.SetSpeakerVolume(volume) == QAVError.OK;
    public bool SetMicVolume(string channelId, int volume) => Sound(channelId)?.SetMicVolume(volume) == QAVError.OK;
    /// <summary>-1 without such a room.</summary>
    public int GetSpeakerVolume(string channelId) => Sound(channelId)?.GetSpeakerVolume() ?? -1;
    /// <summary>-1 without such a room.</summary>
    public int GetMicVolume(string channelId) => Sound(channelId)?.GetMicVolume() ?? -1;

    /// <summary>Mutes that player.</summary>
    public bool AddListenBlackList(string channelId, string userId) => Sound(channelId)?.AddAudioBlackList(userId) == QAVError.OK;
    /// <summary>That player is heard again.</summary>
    public bool RemoveListenBlackList(string channelId, string userId) => Sound(channelId)?.RemoveAudioBlackList(userId) == QAVError.OK;

    // ---- without an effect, for scripts that call them ----

    public bool SetOtherUserVolumeAsync(string strUserID, uint uiVolume) => true;
    public bool SetOtherMicMuteAsync(string strUserID, bool bMute) => true;
    public bool SetOtherSpeakerMuteAsync(string strUserID, bool bMute) => true;
    public bool PauseChannelAsync() => true;
    public bool ResumeChannelAsync() => true;
    /// <summary>
    /// Tells the scripts nothing; who comes and goes reaches them through OnMembers, as
    /// "OnMemberChange".
    /// </summary>
    public void GetChannelUserListAsync(string channelID) { }
    public string GetUserSign(string userId, string channelId) => "";

    // ---- recordings; without a service they answer that there is none ----

    const int NotInit = (int)ReturnCode.NotInit;

    /// <summary>Lets the player record.</summary>
    public int Login(string userId) => Recorder?.ApplyPTTAuthbuffer("") ?? NotInit;
    /// <summary>
    /// NotInit stands in only when there is no recorder; otherwise the service's own code is handed
    /// on unchanged, 0 being OK.
    /// </summary>
    public int StartRecording(string savePath) => Recorder?.StartRecording(savePath) ?? NotInit;
    public int StopRecording() => Recorder?.StopRecording() ?? NotInit;
    public int CancelRecording() => Recorder?.CancelRecording() ?? NotInit;
    public int PlayRecordedFile(string filePath) => Recorder?.PlayRecordedFile(filePath) ?? NotInit;
    public int StopPlayFile() => Recorder?.StopPlayFile() ?? NotInit;
    public int UploadRecordedFile(string filePath) => Recorder?.UploadRecordedFile(filePath) ?? NotInit;
    public int DownloadRecordedFile(string fileUrl, string downloadFilePath) => Recorder?.DownloadRecordedFile(fileUrl, downloadFilePath) ?? NotInit;

    /// <summary>0 without a service.</summary>
    public int GetFileSize(string filePath) => Recorder?.GetFileSize(filePath) ?? 0;
    /// <summary>Milliseconds; 0 without a service.</summary>
    public int GetVoiceFileDuration(string filePath) => Recorder?.GetVoiceFileDuration(filePath) ?? 0;

    /// <summary>
    /// The recorder itself holds the callback. Without a service it is dropped, not kept for later,
    /// so add it after Use.
    /// </summary>
    public void AddRecordFileCompleteCallback(Action<int, string> callback) { if (Recorder is { } recorder) recorder.OnRecordFileComplete += callback; }
    /// <summary>
    /// Takes the same delegate that was added; a new lambda with the same body would not match.
    /// </summary>
    public void RemoveRecordFileCompleteCallback(Action<int, string> callback) { if (Recorder is { } recorder) recorder.OnRecordFileComplete -= callback; }
    public void AddPlayFileCompleteCallback(Action<int, string> callback) { if (Recorder is { } recorder) recorder.OnPlayFileComplete += callback; }
    public void RemovePlayFileCompleteCallback(Action<int, string> callback) { if (Recorder is { } recorder) recorder.OnPlayFileComplete -= callback; }
    public void AddUploadFileCompleteCallback(Action<int, string, string> callback) { if (Recorder is { } recorder) recorder.OnUploadFileComplete += callback; }
    public void AddDownloadFileCompleteCallback(Action<int, string, string> callback) {
        if (Recorder is { } recorder) recorder.OnDownloadFileComplete += callback;
    }
}
