namespace Client.Sdk;

/// <summary>What the service answers when it is asked for notices.</summary>
public sealed class NoticeList {
    /// <summary>200 for success.</summary>
    public long code;
    public string? message;
    public long current_time;
    public ListData? data;
}

/// <summary>The notices of a list.</summary>
public sealed class ListData { public List<NoticeBaseContent>? notice_list; }

/// <summary>A notice without its text. Times are seconds since 1970.</summary>
public sealed class NoticeBaseContent {
    public string? language, channel_code, title, tab_image, bg_image;
    public int notice_type, show_type;
    public long id, priority, open_from, open_to;
    public bool auto_show;
    public List<NoticeResource>? resource_list;
}

/// <summary>A picture or another file of a notice.</summary>
public sealed class NoticeResource {
    public int usage;
    public string? file_type, download_url, uid;
}

/// <summary>What the service answers when it is asked for the text of a notice.</summary>
public sealed class Notice {
    /// <summary>200 for success.</summary>
    public long code;
    public string? message, current_time;
    public NoticeData? data;
}

/// <summary>The text of a notice, and once more what the list says of it.</summary>
public sealed class NoticeData {
    public string? language, channel_code, title, content;
    public int notice_type;
    public long priority, open_from, open_to, id;
    public bool auto_show;
}
