using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine.Collisions;

/// <summary>The way of a ray, or of a box along the axes, against other such boxes.</summary>
readonly struct Lane {
    readonly Vector3 from, inverse, reach;

    public Lane(Vector3 from, Vector3 way, Vector3 reach = default) {
        this.from = from;
        this.reach = reach;
        // A huge number in place of infinity, which would make nothing out of zero.
        inverse = new(way.X == 0 ? 1e30f : 1 / way.X, way.Y == 0 ? 1e30f : 1 / way.Y, way.Z == 0 ? 1e30f : 1 / way.Z);
    }

    /// <summary>How far it is to a box, in lengths of the way; infinite when it is missed or farther than the limit.</summary>
    public float To(Vector3 low, Vector3 high, float limit) {
        Vector3 a = (low - reach - from) * inverse, b = (high + reach - from) * inverse;
        Vector3 enter = Vector3.MinNative(a, b), leave = Vector3.MaxNative(a, b);
        float near = float.MaxNative(0, float.MaxNative(enter.X, float.MaxNative(enter.Y, enter.Z)));
        float far = float.MinNative(leave.X, float.MinNative(leave.Y, leave.Z)) * 1.000001f;          // no gap between neighbours
        return near <= far && near <= limit ? near : float.PositiveInfinity;
    }

    /// <summary>The same for all boxes of a node at once: a bit for each that is met.</summary>
    public uint To(in QueryTree.Node node, float limit, out Vector256<float> near) {
        var (nearX, farX) = Along(node.LowX, node.HighX, reach.X, from.X, inverse.X);
        var (nearY, farY) = Along(node.LowY, node.HighY, reach.Y, from.Y, inverse.Y);
        var (nearZ, farZ) = Along(node.LowZ, node.HighZ, reach.Z, from.Z, inverse.Z);
        near = Vector256.MaxNative(Vector256<float>.Zero, Vector256.MaxNative(nearX, Vector256.MaxNative(nearY, nearZ)));
        var far = Vector256.MinNative(farX, Vector256.MinNative(farY, farZ)) * 1.000001f;
        var isMet = Vector256.LessThanOrEqual(near, Vector256.MinNative(far, Vector256.Create(limit)));
        return isMet.ExtractMostSignificantBits() & (1u << node.Count) - 1;
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    static (Vector256<float> Near, Vector256<float> Far) Along(
        in InlineArray8<float> low, in InlineArray8<float> high, float reach, float from, float inverse) {
        Vector256<float> a = (Vector256.LoadUnsafe(in low[0]) - Vector256.Create(reach) - Vector256.Create(from)) * inverse;
        Vector256<float> b = (Vector256.LoadUnsafe(in high[0]) + Vector256.Create(reach) - Vector256.Create(from)) * inverse;
        return (Vector256.MinNative(a, b), Vector256.MaxNative(a, b));
    }
}
