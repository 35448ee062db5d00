namespace Client.Stage;

/// <summary>Where the bytes of a page file come from.</summary>
public interface ITerrainBytesViewer {
    bool IsReady { get; }
    void SetViewBytePath(string bytePath);
    /// <summary>Throws when the file doesn't have them.</summary>
    void GetData(int sourceOffset, int targetOffset, int length, ref byte[] data);
}
