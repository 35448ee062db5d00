namespace Engine.Graphics;

/// <summary>The space that a camera sees, as planes.</summary>
internal static class Frustum {
    /// <summary>Left, right, bottom, top, near, far, with unit normals that look inwards.</summary>
    public static void Planes(in Matrix4 worldToClip, Span<Vector4> planes) {
        var rows = worldToClip.Transposed;              // its columns are the rows
        for (int i = 0; i < 6 && i < planes.Length; i++) {
            var row = i / 2 == 0 ? rows.C0 : i / 2 == 1 ? rows.C1 : rows.C2;
            var plane = i % 2 == 0 ? rows.C3 + row : rows.C3 - row;
            float length = new Vector3(plane.X, plane.Y, plane.Z).Length();
            planes[i] = length > 0 ? plane / length : plane;
        }
    }

    /// <summary>Whether something round may be seen.</summary>
    public static bool Reaches(ReadOnlySpan<Vector4> planes, Vector3 middle, float radius) {
        foreach (var plane in planes) if (Vector4.Dot(plane, new(middle, 1)) < -radius) return false;
        return true;
    }
}
