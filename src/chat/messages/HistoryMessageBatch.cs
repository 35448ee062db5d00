using Tencent.IM;

namespace Client.Chat;

/// <summary>The answer to a request for history, while it is put together.</summary>
public sealed class HistoryMessageBatch {
    public string TargetId = "";
    public uint ChatType;
    /// <summary>None when the service has refused.</summary>
    public IReadOnlyList<ImMessage>? MsgList;
    public int CurrentIndex;
    /// <summary>Voice files that are still on their way.</summary>
    public int PendingDownloads;
    public GetHistoryMessageResponse Response = new();
    public readonly HashSet<string> FailedDownloadPaths = [];
}
