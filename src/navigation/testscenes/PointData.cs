using System.Numerics;
using Engine;

namespace ModelGridDataTool;

/// <summary>A corner of <see cref="PolygonColliderData"/>.</summary>
[Stored]
public partial record struct PointData { public Vector3 position; }
