using System.Numerics;
using System.Runtime.Intrinsics;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Up to eight planes of a view, against which a box is tested at once; it says the same as <see cref="FrustumPlanes"/>.</summary>
public readonly unsafe struct PlanesSideBySide {
    readonly Vector256<float> x, y, z, w;

    public PlanesSideBySide(ReadOnlySpan<Vector4> planes) {
        const int most = 8;
        float* numbers = stackalloc float[4 * most];
        for (int i = 0; i < most; i++) {
            var plane = i < planes.Length ? planes[i] : Vector4.UnitW;          // where there is none, everything is inside
            (numbers[i], numbers[most + i], numbers[2 * most + i], numbers[3 * most + i]) = (plane.X, plane.Y, plane.Z, plane.W);
        }
        (x, y, z, w) = (Vector256.Load(numbers), Vector256.Load(numbers + most), Vector256.Load(numbers + 2 * most), Vector256.Load(numbers + 3 * most));
    }

    public FrustumPlanes.IntersectResult Intersect(Vector3 centre, Vector3 extents) {
        var distance = x * centre.X + y * centre.Y + z * centre.Z + w;
        var reach = Vector256.Abs(x) * extents.X + Vector256.Abs(y) * extents.Y + Vector256.Abs(z) * extents.Z;
        if (Vector256.LessThanOrEqualAny(distance + reach, Vector256<float>.Zero)) return FrustumPlanes.IntersectResult.Out;
        return Vector256.GreaterThanAll(distance, reach) ? FrustumPlanes.IntersectResult.In : FrustumPlanes.IntersectResult.Partial;
    }
}
