/*
 * Collects vertices and triangles for simple shapes and turns them into a mesh. A caller sets the
 * place, colour and part, calls shape methods, which append to shared lists, and takes the result
 * with ToMesh. The shapes compute corners around their own middle; Vertex and Triangle, through
 * which those here pass, apply the current settings. Nothing empties the lists, so one builder can
 * join several shapes, and each shape counts its indices from the vertices already there. The
 * static class at the end uses a fresh builder for each mesh.
 */
namespace Engine.Graphics;

/// <summary>Builds meshes out of simple shapes. Triangles run clockwise seen from their front.</summary>
internal sealed partial class ShapeBuilder {
    /// <summary>
    /// Run in step with uv and colours: Vertex adds one entry to each, so one index fits all four.
    /// </summary>
    readonly List<Vector3> positions = [], normals = [];
    readonly List<Vector2> uv = [];
    readonly List<Colour> colours = [];
    /// <summary>
    /// Indices by part, three for a triangle.
    /// </summary>
    readonly List<List<int>> parts = [];

    /// <summary>What the next shapes have.</summary>
    public Matrix4 Place = Matrix4.Identity;
    /// <summary>
    /// Stored with each vertex as it is added, but reaches the mesh only if HasColours is set by
    /// the time of ToMesh.
    /// </summary>
    public Colour Colour = Colour.White;
    public int Part;
    public bool HasColours;

    public int VertexCount => positions.Count;

    /// <summary>Where a vertex lies in the shape that was made last, from its middle.</summary>
    public Vector3 Within(int vertex) => Place.Inverse.Point(positions[vertex]);

    public Mesh ToMesh() {
        // Without any triangle there is still one part.
        var mesh = new Mesh { Positions = [.. positions], Normals = [.. normals], Uv = [.. uv], PartCount = Math.Max(1, parts.Count) };
        if (HasColours) mesh.Colours = [.. colours];
        for (int i = 0; i < parts.Count; i++) mesh.SetIndices([.. parts[i]], i);
        return mesh;
    }

    public void Box(Vector3 size, float bevel = 0) {
        if (bevel > 0) { SoftBox(size, bevel); return; }
        var half = size / 2;
        // Each side gets four vertices of its own, as neighbours share places but not normals: 24
        // in all.
        foreach (var (normal, right) in (ReadOnlySpan<(Vector3, Vector3)>)[
            (-Vector3.UnitZ, Vector3.UnitX), (Vector3.UnitZ, -Vector3.UnitX), (-Vector3.UnitX, -Vector3.UnitZ),
            (Vector3.UnitX, Vector3.UnitZ), (Vector3.UnitY, Vector3.UnitX), (-Vector3.UnitY, Vector3.UnitX)]) {
            // Seen from outside, with right to the right, up is up.
            var up = Vector3.Cross(right, normal);
            // Each sum has 1 or -1 on every axis, so times half it is a corner: for the first side
            // (-1, -1, -1), (-1, 1, -1) and so on.
            Face((normal - right - up) * half, (normal - right + up) * half, (normal + right + up) * half, (normal + right - up) * half, normal);
        }
    }

    /// <summary>Facing along -Z, as the built-in camera sees it.</summary>
    public void Quad(Vector2 size) {
        var (x, y) = (size.X / 2, size.Y / 2);
        Face(new(-x, -y, 0), new(-x, y, 0), new(x, y, 0), new(x, -y, 0), -Vector3.UnitZ);
    }

    /// <summary>A plane that looks up, of so many squares along X and Z.</summary>
    public void Grid(Vector2 size, int across, int along) {
        int first = positions.Count;
        for (int z = 0; z <= along; z++)
            for (int x = 0; x <= across; x++) {
                var at = new Vector2((float)x / across, (float)z / along);
                Vertex(new((at.X - 0.5f) * size.X, 0, (at.Y - 0.5f) * size.Y), Vector3.UnitY, at);
            }
        for (int z = 0; z < along; z++)
            for (int x = 0; x < across; x++) {
                // A row has across + 1 vertices. With across = 2, the square at x = 1, z = 1
                // starts at first + 4 and has its other corners at 5, 7 and 8.
                int a = first + z * (across + 1) + x;
                Triangle(a, a + across + 1, a + across + 2);
                Triangle(a, a + across + 2, a + 1);
            }
    }

    public void Sphere(Vector3 size, int around = 32, int rings = 16, bool inside = false) {
        int first = positions.Count;
        for (int r = 0; r <= rings; r++)
            for (int s = 0; s <= around; s++) {
                // From the lower pole to the upper one. The last column repeats the place of the
                // first, because the texture starts and ends there.
                var (turn, tilt) = (s * MathF.Tau / around, (r / (float)rings - 0.5f) * MathF.PI);
                var n = new Vector3(MathF.Cos(tilt) * MathF.Sin(turn), MathF.Sin(tilt), MathF.Cos(tilt) * MathF.Cos(turn));
                // Right is right on the side that is seen.
                float across = inside ? (float)s / around : 1 - (float)s / around;
                // Dividing by the size keeps normals upright on a stretched sphere; the lower
                // limit avoids division by zero on a flat one. Vertex makes the length 1.
                Vertex(n * size / 2, (inside ? -n : n) / Vector3.Max(size, new(1e-6f)), new(across, (float)r / rings));
            }
        for (int r = 0; r < rings; r++)
            for (int s = 0; s < around; s++) {
                int a = first + r * (around + 1) + s, b = a + around + 1;
                // In the lowest ring a and a + 1 both lie on the pole, in the highest b and b + 1
                // do, so the triangle with no area is left out. The defaults give 32 * 30 = 960.
                if (r > 0) { if (inside) Triangle(a, b + 1, a + 1); else Triangle(a, a + 1, b + 1); }
                if (r < rings - 1) { if (inside) Triangle(a, b, b + 1); else Triangle(a, b + 1, b); }
            }
    }

    /// <summary>Standing upright; with a radius of 0 at the top it is a cone. An open one has no ends.</summary>
    public void Tube(Vector3 size, float top = 1, int around = 32, bool isOpen = false) {
        var half = size / 2;
        int side = positions.Count;
        // How far the side leans in for its height, which is how much its normal rises: size (1,
        // 2, 1) with top 0 gives 0.5 / 2 = 0.25.
        float slope = (1 - top) * (half.X + half.Z) / 2 / Math.Max(1e-6f, size.Y);
        for (int s = 0; s <= around; s++) {
            float turn = s * MathF.Tau / around, u = 1 - (float)s / around;
            var (x, z) = (MathF.Sin(turn), MathF.Cos(turn));
            var normal = new Vector3(x / Math.Max(1e-6f, half.X), slope / Math.Max(1e-6f, half.X), z / Math.Max(1e-6f, half.Z));
            Vertex(new(x * half.X, -half.Y, z * half.Z), normal, new(u, 0));
            Vertex(new(x * half.X * top, half.Y, z * half.Z * top), normal, new(u, 1));
        }
        for (int s = 0; s < around; s++) {
            // Even steps are the lower edge, odd ones the upper.
            int a = side + s * 2;
            Triangle(a, a + 2, a + 3);
            // On a cone a + 1 and a + 3 are both the tip, so this one would be empty.
            if (top > 0) Triangle(a, a + 3, a + 1);
        }
        if (isOpen) return;
        Lid(-half.Y, 1, -Vector3.UnitY);
        if (top > 0) Lid(half.Y, top, Vector3.UnitY);

        // Has a rim of its own, since its normals differ from those of the side. Rim vertex s is
        // centre + 1 + s, so each step from the second on joins the one before to its own.
        void Lid(float y, float scale, Vector3 normal) {
            int centre = positions.Count;
            Vertex(new(0, y, 0), normal, new(0.5f));
            for (int s = 0; s <= around; s++) {
                var (x, z) = (MathF.Sin(s * MathF.Tau / around), MathF.Cos(s * MathF.Tau / around));
                Vertex(new(x * half.X * scale, y, z * half.Z * scale), normal, new(x / 2 + 0.5f, z / 2 + 0.5f));
                if (s == 0) continue;
                if (normal.Y > 0) Triangle(centre, centre + s, centre + s + 1); else Triangle(centre, centre + s + 1, centre + s);
            }
        }
    }

    // Corners clockwise from the lower left.
    void Face(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector3 normal) {
        int first = positions.Count;
        Vertex(a, normal, new(0, 0)); Vertex(b, normal, new(0, 1)); Vertex(c, normal, new(1, 1)); Vertex(d, normal, new(1, 0));
        Triangle(first, first + 1, first + 2);
        Triangle(first, first + 2, first + 3);
    }

    void Vertex(Vector3 position, Vector3 normal, Vector2 at) {
        positions.Add(Place.Point(position));
        // The inverse transposed keeps normals at right angles to the surface under uneven scale:
        // with X doubled, (1, 1, 0) turns towards (0.5, 1, 0). Place must have an inverse.
        normals.Add(Place.Inverse.Transposed.Direction(normal).Normalized());
        uv.Add(at);
        colours.Add(Colour);
    }

    /// <summary>
    /// Parts that were skipped come into being empty: Part = 2 at the start makes three lists.
    /// </summary>
    void Triangle(int a, int b, int c) {
        while (parts.Count <= Part) parts.Add([]);
        // A mirroring Place has a negative determinant and would turn the front to the back;
        // swapping two corners restores it.
        parts[Part].AddRange(Place.Determinant3 < 0 ? [b, a, c] : [a, b, c]);
    }
}

/// <summary>The built-in meshes.</summary>
internal static class Shapes {
    public static Mesh Cube() => Make(b => b.Box(Vector3.One));
    public static Mesh Quad() => Make(b => b.Quad(Vector2.One));
    public static Mesh Sphere(bool inside) => Make(b => b.Sphere(Vector3.One, inside: inside));
    public static Mesh Cylinder() => Make(b => b.Tube(new(1, 2, 1)));

    /// <summary>
    /// Builds anew on each call, so callers never share a mesh.
    /// </summary>
    static Mesh Make(Action<ShapeBuilder> build) {
        var builder = new ShapeBuilder();
        build(builder);
        return builder.ToMesh();
    }
}
