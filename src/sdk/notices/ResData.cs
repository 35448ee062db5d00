namespace Client.Sdk;

/// <summary>A file of a notice; without its bytes until they have come.</summary>
public struct ResData {
    public int usage;
    public string? file_type, download_url, uid;
    public byte[]? content;
}
