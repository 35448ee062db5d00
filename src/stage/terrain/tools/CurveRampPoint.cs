using System.Numerics;
using Engine;

namespace Client.Stage;

/// <summary>A point of a ramp, in the world.</summary>
[Stored]
public sealed partial class CurveRampPoint {
    public Vector3 position;
    public Quaternion rotation = Quaternion.Identity;
    /// <summary>Times the widths of the ramp.</summary>
    public float width = 1;
}
