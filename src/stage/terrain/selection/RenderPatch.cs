using System.Numerics;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>A patch that is drawn: its middle, its level, and how much coarser the ground is beyond its edges at -x, -z, +x and +z.</summary>
public struct RenderPatch {
    public Vector2 position;
    public uint lod;
    public UInt4 lodTrans;

    public static int Size() => 28;
}

/// <summary>The place of a node among those of its level.</summary>
public record struct UInt2(uint x, uint y);

/// <summary>Four whole numbers: of a node that is drawn its place, its level, and 1 when all of it is in view.</summary>
public record struct UInt4(uint x, uint y, uint z, uint w);
