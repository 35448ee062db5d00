using System.Numerics;
using System.Runtime.Intrinsics;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Up to eight planes of a view, against which a box is tested at once; it says the same as <see cref="FrustumPlanes"/>.</summary>
readonly struct PlanesSideBySide {
    readonly Vector256<float> x, y, z, w;

    public PlanesSideBySide(ReadOnlySpan<Vector4> planes) {
        w = Vector256<float>.One;                       // where there is no plane, everything is inside
        for (int i = 0; i < planes.Length; i++) (x, y, z, w) = (x.WithElement(i, planes[i].X), y.WithElement(i, planes[i].Y), z.WithElement(i, planes[i].Z), w.WithElement(i, planes[i].W));
    }

    public FrustumPlanes.IntersectResult Intersect(Vector3 centre, Vector3 extents) {
        var distance = x * centre.X + y * centre.Y + z * centre.Z + w;
        var reach = Vector256.Abs(x) * extents.X + Vector256.Abs(y) * extents.Y + Vector256.Abs(z) * extents.Z;
        if (Vector256.LessThanOrEqualAny(distance + reach, Vector256<float>.Zero)) return FrustumPlanes.IntersectResult.Out;
        return Vector256.GreaterThanAll(distance, reach) ? FrustumPlanes.IntersectResult.In : FrustumPlanes.IntersectResult.Partial;
    }
}
