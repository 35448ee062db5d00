using System.Numerics;
using System.Runtime.CompilerServices;
using Engine.Maths;
using Engine.Native;

namespace Vexmoor.GPUDrivenTerrain;

/// <summary>Places, boxes and sight of nodes. The kernels calculate the same.</summary>
public static class GPUDrivenCPUMockUtil {
    public static float GetNodeSize(uint maxLOD, uint lod, Vector4 worldLodParams) => worldLodParams.Y / (1 << (int)(maxLOD - lod));

    /// <summary>The middle of a node.</summary>
    public static Vector2 GetNodePositionWS(uint maxLOD, UInt2 node, uint lod, Vector4 worldLodParams) =>
        new Vector2(node.x + 0.5f, node.y + 0.5f) * GetNodeSize(maxLOD, lod, worldLodParams);

    public static uint GetSectorCountPerNode(uint lod) => 1u << (int)lod;

    /// <summary>Where a texture of the min-max heights begins among all of them.</summary>
    public static int GetHeightsOffset(int width, int mip) {
        int offset = 0;
        for (int i = 0; i < mip; i++) offset += (width >> i) * (width >> i);
        return offset;
    }

    /// <summary>The box round an area of the terrain whose lowest and highest place are parts of its height.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static Bounds GetBounds(in Matrix4 toWorld, Vector2 centre, float halfSize, float lowest, float highest) =>
        new(toWorld.Point(new(centre.X - halfSize, lowest, centre.Y - halfSize)), toWorld.Point(new(centre.X + halfSize, highest, centre.Y + halfSize)));

    /// <summary>True when a box lies outside a plane with all of its corners. One corner outside any plane, and it is no longer all in view.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static bool FrustumCull(Bounds bounds, NativeArray<Vector4> planes, ref uint isCompleteInside) {
        Vector4 centre = new(bounds.Center, 1), extent = new(Vector3.Abs(bounds.Extent), 0);
        for (int i = 0; i < planes.Length; i++) {
            var plane = planes[i];
            float middle = Vector4.Dot(plane, centre), reach = Vector4.Dot(Vector4.Abs(plane), extent);
            if (middle + reach < 0) return true;
            if (middle - reach < 0) isCompleteInside = 0;
        }
        return false;
    }
}
