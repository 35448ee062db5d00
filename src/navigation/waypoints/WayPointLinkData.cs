using Engine;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>A way from one waypoint to another; not back.</summary>
public sealed partial class WayPointLinkData : IPool, IDisposable, IRenewed {
    public int TargetId;
    public float Cost;

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
