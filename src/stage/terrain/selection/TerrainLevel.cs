using System.Numerics;
using System.Runtime.CompilerServices;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Sizes and heights of a level, worked out once for each terrain.</summary>
unsafe struct TerrainLevel {
    public float NodeSize, PatchSize;
    public uint NodesX, NodesZ, PatchesX, PatchesZ;     // those that begin before the terrain's edge
    public int NodeRow, PatchRow;                       // heights in a row
    public Vector4* NodeHeights, PatchHeights;
    public UInt2* Parents;                              // nodes with a final one among their quarters; none where nobody asks
    public uint ParentCount;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public void AddParent(uint x, uint y) { if (Parents != null) Parents[ParentCount++] = new(x, y); }
}
