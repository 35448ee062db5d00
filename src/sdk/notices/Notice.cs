namespace Client.Sdk;

/// <summary>What the service answers when it is asked for the text of a notice.</summary>
public sealed class Notice {
    /// <summary>200 for success.</summary>
    public long code;
    public string? message, current_time;
    public NoticeData? data;
}
