/*
 * Lays a grid of points over a rectangle of the ground, joins them into triangles and returns the
 * bytes of a mesh file. Make reads the rectangle and the step from a content node, takes the
 * heights in parallel, then cuts each square into two triangles. Its local Add leaves out deep
 * ones, colours the others by the ground at their middle and moves them into the space of the
 * origin, if there is one.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>
/// A piece of ground as a mesh, of flat, slightly uneven triangles in its own colours. What lies deep in the sea is left out.
/// </summary>
static class GroundMesh {
    const float Deep = -2.5f;                           // metres

    /// <summary>
    /// In the order of Ground.Kinds, since ColourOf and Add look colours up by that index. Each
    /// lies 65% of the way from low to high: 0.2 and 0.6 give 0.46.
    /// </summary>
    static readonly Vector3[] colours = [.. Ground.Kinds.Select(static k => {
        var (low, high) = (Colour.Parse(GroundTile.Find(k)!.Low), Colour.Parse(GroundTile.Find(k)!.High));
        return Vector3.Lerp(new(low.R, low.G, low.B), new(high.R, high.G, high.B), 0.65f);
    })];

    /// <summary>How a kind of ground looks from far away.</summary>
    public static Vector3 ColourOf(string kind) => colours[Array.IndexOf(Ground.Kinds, kind)];

    internal static readonly string[] Names = ["from", "to", "step", "origin"];

    /// <summary>Its origin lies at the given place of the ground.</summary>
    public static byte[] Make(Ground ground, ContentNode mesh) {
        mesh.Allow(Names);
        var (from, to) = (Ground.Place(Ground.Needed(mesh, "from")), Ground.Place(Ground.Needed(mesh, "to")));
        float step = Ground.Needed(mesh, "step").Number;
        var origin = mesh.Get("origin") is { } name ? ground.Place(name.Text) ?? throw name.Fault($"there is no place \"{name.Text}\"") : null;
        var size = to - from;
        // A negated test, so that NaN fails too. Each side must hold at least one step, or there
        // would be no square to fill.
        if (!(step > 0 && size.X >= step && size.Y >= step && size.X / step * (size.Y / step) < 1 << 18))
            throw mesh.Fault("expected \"from\" lower than \"to\", and up to 262,144 steps between them");
        // Only whole steps count: 10 metres with a step of 4 give points at 0, 4 and 8, and the
        // last 2 metres stay empty.
        int width = (int)(size.X / step) + 1, depth = (int)(size.Y / step) + 1;
        var points = new Vector3[width * depth];
        Parallel.For(0, depth, z => {
            for (int x = 0; x < width; x++) {
                bool isEdge = x == 0 || z == 0 || x == width - 1 || z == depth - 1;
                // Inner points move by up to a quarter of a step along each axis, so neighbours in
                // a row keep at least half a step between them. The rim stays straight.
                var uneven = isEdge ? default : new Vector2(Noise.Hash(x, z, 1) - 0.5f, Noise.Hash(x, z, 2) - 0.5f) * step * 0.5f;
                points[z * width + x] = ground.At(from + new Vector2(x, z) * step + uneven);
            }
        });
        var back = Matrix4x4.Identity;
        if (origin != null) {
            var pose = Matrix4x4.CreateRotationY(origin.Turn * MathF.PI / 180) * Matrix4x4.CreateTranslation(ground.At(origin.Centre));
            // Inverted, since corners go from the ground into the space of the origin.
            Matrix4x4.Invert(pose, out back);
        }
        var (positions, tints) = (new List<Vector3>(), new List<Colour>());
        for (int z = 0; z + 1 < depth; z++)
            for (int x = 0; x + 1 < width; x++) {
                int at = z * width + x;
                var (a, b, c, d) = (points[at], points[at + 1], points[at + width], points[at + width + 1]);
                // The edge between two triangles follows ridges and valleys.
                if (Math.Abs(a.Y - d.Y) < Math.Abs(b.Y - c.Y)) { Add(a, c, d); Add(a, d, b); } else { Add(a, c, b); Add(b, c, d); }
            }
        var made = new Mesh { Positions = [.. positions], Colours = [.. tints], Indices = [.. Enumerable.Range(0, positions.Count)] };
        made.ComputeNormals();
        byte[] file = MeshFile.Write(made);
        made.DestroyNow();
        return file;

        void Add(Vector3 a, Vector3 b, Vector3 c) {
            // The highest corner decides, so a triangle that reaches up out of the deep stays
            // whole.
            if (Math.Max(a.Y, Math.Max(b.Y, c.Y)) < Deep) return;
            var (middle, normal) = ((a + b + c) / 3, Vector3.Normalize(Vector3.Cross(b - a, c - a)));
            Span<float> shares = stackalloc float[Ground.Kinds.Length];
            // The slope goes in as rise over run: a normal with Y 0.8 gives 0.6 / 0.8 = 0.75.
            ground.Cover(new(middle.X, middle.Z), middle.Y, MathF.Sqrt(1 - normal.Y * normal.Y) / Math.Abs(normal.Y), shares);
            var colour = Vector3.Zero;
            for (int i = 0; i < shares.Length; i++) colour += colours[i] * shares[i];
            foreach (var corner in (ReadOnlySpan<Vector3>)[a, b, c]) {
                // Triangles share no corners, so each keeps one colour and a normal of its own.
                positions.Add(Vector3.Transform(corner, back));
                tints.Add(new(colour.X, colour.Y, colour.Z));
            }
        }
    }
}
