using System.Numerics;
using Engine;
using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>What the colliders of one ground are made by: where it lies, how it is cut into regions, and whom they follow.</summary>
public sealed class ColliderBakeContext {
    /// <summary>For all grounds of the program.</summary>
    public static class Delegates {
        /// <summary>The program that works out heights; the render feature sets it.</summary>
        public static Func<ComputeProgram?>? ComputeShader;
        /// <summary>Whom colliders follow that have nobody of their own.</summary>
        public static Func<Vector3>? GetCenterPosition;
    }

    public ComputeProgram? ComputeShader { get; set; }
    /// <summary>Where the first pixel of the height map lies in the world, at height 0.</summary>
    public Vector3 PositionOffset { get; set; }
    /// <summary>The last known place that the colliders follow.</summary>
    public Vector3 CenterPosition { get; set; }
    public Func<Vector3>? OnGetCenterPosition { get; set; }
    /// <summary>Metres along x and z.</summary>
    public Vector2 TerrainSize { get; set; }
    /// <summary>Metres that the highest value of the height map stands for.</summary>
    public float TerrainHeight { get; set; }
    /// <summary>Regions along each side of the part that has colliders.</summary>
    public int PatchSize { get; set; }
    public int HeightMapWidth { get; set; }
    public int HeightMapHeight { get; set; }
    /// <summary>Pixels of the height map along a region.</summary>
    public int GridPixelSizeX { get; set; }
    public int GridPixelSizeZ { get; set; }
    /// <summary>A layer by its number, or a mask with only that layer.</summary>
    public int ColliderLayerMask { get; set; }

    internal int GridCountX => (HeightMapWidth + GridPixelSizeX - 1) / GridPixelSizeX;
    internal int GridCountZ => (HeightMapHeight + GridPixelSizeZ - 1) / GridPixelSizeZ;

    public void SyncComputeShader() { if (Delegates.ComputeShader is { } find) ComputeShader = find(); }

    public void SyncCenterPosition() {
        var place = (OnGetCenterPosition ?? Delegates.GetCenterPosition).Ask(CenterPosition);
        if (float.IsFinite(place.X + place.Z)) CenterPosition = place;
    }
}
