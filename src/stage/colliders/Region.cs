using System.Numerics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>A piece of ground with one collider. Places count from the corner of the terrain, and are also given as parts of the height map.</summary>
public struct Region {
    public Vector3 worldMin, worldMax;
    public Vector2 uvMin, uvMax;
    /// <summary>Column and row, and those after them.</summary>
    public int indexLeft, indexTop, indexRight, indexBottom;
}
