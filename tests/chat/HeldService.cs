/*
 * Stands in for the chat service and lets a test decide when each request is answered and with
 * which code. Most requests put their callback into one queue, and Answer runs the oldest. History
 * and downloads are kept apart from it, so they can be answered in any order relative to the rest.
 */
using Client.Chat;

namespace Client.Tests.Chat;

/// <summary>Answers the oldest request when it is told to.</summary>
sealed class HeldService : IImService {
    readonly Queue<Action<int>> waiting = [];
    Action<int, IReadOnlyList<ImMessage>>? history;

    public string User { get; private set; } = "";
    public uint Count { get; private set; }
    public bool IsOver { get; private set; }
    public List<(string Path, Action<int, string> Done)> Downloads { get; } = [];

    public Action<IReadOnlyList<ImMessage>>? RecvNewMsg { get; set; }
    public Action? KickedOffline { get; set; }
    public Action? UserSigExpired { get; set; }
    public Action<TIMNetworkStatus>? NetworkStatus { get; set; }

    /// <summary>
    /// Throws if nothing is waiting, which shows a test that an expected request was never made.
    /// </summary>
    public void Answer(int code) => waiting.Dequeue()(code);
    public void AnswerHistory(IReadOnlyList<ImMessage> messages) => history!(0, messages);

    public TIMResult Init(long sdkAppId, string configFile, string logFile) => TIMResult.TIM_SUCC;
    /// <summary>
    /// Drops the open requests without answering them.
    /// </summary>
    public void Uninit() {
        waiting.Clear();
        IsOver = true;
    }

    public TIMResult Login(string userId, string userSign, Action<int> done) {
        // Set when the login is asked for, not when it succeeds, so a test can see which login is
        // under way.
        User = userId;
        waiting.Enqueue(done);
        return TIMResult.TIM_SUCC;
    }

    public void Logout(Action<int> done) => waiting.Enqueue(code => {
        // Cleared before done is called, because done may start the next login, whose name would
        // otherwise be wiped out.
        User = "";
        done(code);
    });

    public void GroupJoin(string groupId, Action<int> done) => waiting.Enqueue(done);
    public void GroupQuit(string groupId, Action<int> done) => waiting.Enqueue(done);
    public void GroupGetJoinedGroupList(Action<int, IReadOnlyList<string>> done) => waiting.Enqueue(code => done(code, []));
    public void MsgSendMessage(ImMessage message, Action<int, ImMessage?> done) => waiting.Enqueue(code => done(code, message));
    public void MsgDelete(ImMessage message, Action<int> done) => waiting.Enqueue(done);
    public void MsgClearHistoryMessage(string id, ImConversation kind, Action<int> done) => waiting.Enqueue(done);
    public void MsgDownloadElemToPath(string url, string path, Action<int, string> done) => Downloads.Add((path, done));

    /// <summary>
    /// Only the last request is remembered.
    /// </summary>
    public void MsgGetMsgList(string id, ImConversation kind, uint count, Action<int, IReadOnlyList<ImMessage>> done) => (Count, history) = (count, done);
}
