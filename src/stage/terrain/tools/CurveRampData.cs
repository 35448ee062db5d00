using Engine;

namespace Client.Stage;

/// <summary>A ramp or a road: where it leads, and how wide it is.</summary>
[Stored]
public sealed partial class CurveRampData {
    public List<CurveRampPoint> points = [];
    /// <summary>Metres: as far as the ground is changed, and as far as it is the ramp itself.</summary>
    public float outerWidth = 10, innerWidth = 6;
    public int segmentsPerCurve = 20;
    public CurveType curveType = CurveType.Linear;
}
