namespace Client.Sdk;

/// <summary>The text of a notice, and once more what the list says of it.</summary>
public sealed class NoticeData {
    public string? language, channel_code, title, content;
    public int notice_type;
    public long priority, open_from, open_to, id;
    public bool auto_show;
}
