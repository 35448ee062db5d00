using System.Numerics;
using Engine;
using Engine.Scenes;

namespace ModelGridDataTool;

/// <summary>The corners of an outline that was drawn round a model.</summary>
public sealed partial class PolygonColliderData : Component {
    [Stored] public List<PointData> m_Points = [];

    public void SavePoints(List<Vector3> worldPoints) => m_Points = [.. worldPoints.Select(static p => new PointData { position = p })];

    public List<Vector3> LoadPoints() => [.. m_Points.Select(static p => p.position)];

    public int GetPointCount() => m_Points.Count;
}
