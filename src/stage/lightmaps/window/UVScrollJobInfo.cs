using Engine;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Pages to read, and the pages whose places in the texture they take.</summary>
public sealed partial class UVScrollJobInfo : IPool, IDisposable, IRenewed {
    public TerrainPageRectInfo sampleRectInfo, targetRectInfo;

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
