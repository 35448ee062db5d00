using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Pages to read, and the pages whose places in the texture they take.</summary>
public sealed class UVScrollJobInfo : IPool, IDisposable {
    public TerrainPageRectInfo sampleRectInfo, targetRectInfo;

    public void Revive() { }
    public void Dispose() { }
}
