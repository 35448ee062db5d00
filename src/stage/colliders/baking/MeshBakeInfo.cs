using System.Numerics;
using Engine.Graphics;
using Engine.Maths;

namespace Vexmoor.TerrainColliderBake;

/// <summary>A region that is to become a mesh.</summary>
public struct MeshBakeInfo {
    /// <summary>Of the height map; the mesh has a vertex more along each side.</summary>
    public RectInt pixelRect;
    /// <summary>The corner of the region, from that of the terrain.</summary>
    public Vector3 positionOffset;
    /// <summary>Metres from pixel to pixel, and those that the highest value stands for.</summary>
    public Vector3 scale;
    public bool bIsDone;
    /// <summary>Gets the mesh when the region is done.</summary>
    public Action<Mesh>? _DoneCallback;
    public MeshBakeState bakeState;
    public Vector2Int regionIndex;
    internal int failures;
}
