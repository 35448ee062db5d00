namespace Client.Sdk;

/// <summary>A picture or another file of a notice.</summary>
public sealed class NoticeResource {
    public int usage;
    public string? file_type, download_url, uid;
}
