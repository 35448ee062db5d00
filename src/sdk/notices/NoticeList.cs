namespace Client.Sdk;

/// <summary>What the service answers when it is asked for notices.</summary>
public sealed class NoticeList {
    /// <summary>200 for success.</summary>
    public long code;
    public string? message;
    public long current_time;
    public ListData? data;
}
