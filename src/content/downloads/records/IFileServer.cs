namespace Client.Content;

/// <summary>Where a file comes from that no patch names. Any thread.</summary>
public interface IFileServer {
    /// <summary>The file's address on the server in use.</summary>
    string GetDownLoadUrl();

    /// <summary>That address has failed.</summary>
    void Leave(string url);
}
