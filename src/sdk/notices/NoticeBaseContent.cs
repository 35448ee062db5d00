namespace Client.Sdk;

/// <summary>A notice without its text. Times are seconds since 1970.</summary>
public sealed class NoticeBaseContent {
    public string? language, channel_code, title, tab_image, bg_image;
    public int notice_type, show_type;
    public long id, priority, open_from, open_to;
    public bool auto_show;
    public List<NoticeResource?>? resource_list;
}
