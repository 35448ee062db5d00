using System.Numerics;
using Engine.Graphics;
using Engine.Native;

namespace Vexmoor.CustomScene.Runtime;

/// <summary>Tests against the planes of a view. A point is inside one when dot(xyz, point) + w is above 0.</summary>
public static class FrustumPlanes {
    public enum IntersectResult { Out, In, Partial }

    static readonly Vector4[] _sourcePlanes = new Vector4[6];

    /// <summary>Left, right, bottom, top, near, far. The last two stand exactly where the camera has them. Main thread only.</summary>
    public static void FromCamera(Camera camera, NativeArray<Vector4> planes) {
        camera.GetPlanes(_sourcePlanes);
        var toWorld = camera.WorldToView.Inverse;
        var eye = toWorld.C3.AsVector3();
        var ahead = -toWorld.C2.AsVector3();
        ahead = ahead.LengthSquared() > 1.1754944e-38f ? Vector3.Normalize(ahead) : default;
        _sourcePlanes[4] = new(ahead, -Vector3.Dot(ahead, eye) - camera.Near);
        _sourcePlanes[5] = new(-ahead, Vector3.Dot(ahead, eye) + camera.Far);
        _sourcePlanes.CopyTo(planes.Span);
    }

    public static IntersectResult Intersect(NativeArray<Vector4> planes, AABB box) {
        var result = IntersectResult.In;
        foreach (var plane in planes) {
            var normal = plane.AsVector3();
            float distance = Vector3.Dot(normal, box.Center) + plane.W, reach = Vector3.Dot(box.Extents, Vector3.Abs(normal));
            if (distance + reach <= 0) return IntersectResult.Out;
            if (!(distance > reach)) result = IntersectResult.Partial;
        }
        return result;
    }

    public static IntersectResult Intersect(NativeArray<Vector4> planes, Vector3 position, float radius) {
        var result = IntersectResult.In;
        foreach (var plane in planes) {
            float distance = Vector3.Dot(plane.AsVector3(), position) + plane.W;
            if (distance + radius <= 0) return IntersectResult.Out;
            if (!(distance > radius)) result = IntersectResult.Partial;
        }
        return result;
    }
}
