using System.Numerics;
using Engine;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Where the light of a renderer lies in one set.</summary>
[Stored]
public sealed partial class StreamMemberChildMappingInfo : IPool, IDisposable, IRenewed {
    public int lmIndex;
    /// <summary>Scale and offset.</summary>
    public Vector4 lmST;
    public int useLightmapDataIndex;

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
