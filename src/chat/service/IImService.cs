namespace Client.Chat;

/// <summary>
/// A messaging service. Each request is answered once on the main thread, also when it was refused at once or the connection is lost: with 0, or with
/// what was wrong. Downloads may report their progress before.
/// </summary>
interface IImService {
    TIMResult Init(long sdkAppId, string configFile, string logFile);
    void Uninit();

    Action<IReadOnlyList<ImMessage>>? RecvNewMsg { set; }
    Action? KickedOffline { set; }
    Action? UserSigExpired { set; }
    Action<TIMNetworkStatus>? NetworkStatus { set; }

    /// <summary>Only a login that was taken is answered.</summary>
    TIMResult Login(string userId, string userSign, Action<int> done);
    void Logout(Action<int> done);

    void GroupJoin(string groupId, Action<int> done);
    void GroupQuit(string groupId, Action<int> done);
    void GroupGetJoinedGroupList(Action<int, IReadOnlyList<string>> done);

    /// <summary>Answers with the message as it was sent, if the service has said.</summary>
    void MsgSendMessage(ImMessage message, Action<int, ImMessage?> done);
    /// <summary>Only on this device.</summary>
    void MsgDelete(ImMessage message, Action<int> done);
    void MsgGetMsgList(string id, ImConversation kind, uint count, Action<int, IReadOnlyList<ImMessage>> done);
    void MsgClearHistoryMessage(string id, ImConversation kind, Action<int> done);
    /// <summary>The file is whole when the answer is 0 and "OK".</summary>
    void MsgDownloadElemToPath(string url, string path, Action<int, string> done);
}
