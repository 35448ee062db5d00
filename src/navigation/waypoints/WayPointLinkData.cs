using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>A way from one waypoint to another; not back.</summary>
public sealed class WayPointLinkData : IPool, IDisposable {
    public int TargetId;
    public float Cost;

    public void Revive() { }

    public void Dispose() => (TargetId, Cost) = (0, 0);
}
