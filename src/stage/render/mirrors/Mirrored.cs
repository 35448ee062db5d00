using System.Numerics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>The arithmetic of mirrors.</summary>
static class Mirrored {
    /// <summary>Mirrors points at a plane: normal, and the distance of the origin before it.</summary>
    public static Matrix4 At(Vector4 plane) {
        var n = new Vector3(plane.X, plane.Y, plane.Z);
        return new(new(Vector3.UnitX - 2 * n.X * n, 0), new(Vector3.UnitY - 2 * n.Y * n, 0), new(Vector3.UnitZ - 2 * n.Z * n, 0), new(-2 * plane.W * n, 1));
    }

    /// <summary>A projection whose near plane is one of view space, so that nothing behind the mirror is in the picture.</summary>
    public static Matrix4 Oblique(Matrix4 projection, Vector4 plane) {
        var corner = projection.Inverse * new Vector4(plane.X >= 0 ? 1 : -1, plane.Y >= 0 ? 1 : -1, 1, 1);
        plane *= 2 / Vector4.Dot(plane, corner);
        for (int i = 0; i < 4; i++) projection[2, i] = plane[i] - projection[3, i];
        return projection;
    }
}
