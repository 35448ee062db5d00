/*
 * Collects coloured quads and triangles and turns them into one mesh at the end. Box and Cone are
 * put together from these two, which alone write to the lists. Each surface brings its own corners
 * even where it touches another, so neighbours can differ in colour without blending.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Showcase;

/// <summary>Puts coloured surfaces together to one mesh.</summary>
sealed class PathsShape {
    /// <summary>
    /// Positions and colours grow in step, one colour for each corner, and the indices point into
    /// both.
    /// </summary>
    readonly List<Vector3> positions = [];
    readonly List<Colour> colours = [];
    readonly List<int> indices = [];

    /// <summary>Corners go clockwise for whoever looks at the front.</summary>
    public void Quad(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Colour colour) {
        // Taken before the corners are added, as their offset: the second quad starts at 4 and
        // gets the triangles 4, 5, 6 and 4, 6, 7.
        int first = positions.Count;
        positions.AddRange([a, b, c, d]);
        for (int i = 0; i < 4; i++) colours.Add(colour);
        indices.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
    }

    public void Triangle(Vector3 a, Vector3 b, Vector3 c, Colour colour) {
        int first = positions.Count;
        positions.AddRange([a, b, c]);
        for (int i = 0; i < 3; i++) colours.Add(colour);
        indices.AddRange([first, first + 1, first + 2]);
    }

    /// <summary>A box without a floor.</summary>
    public void Box(Vector3 min, Vector3 max, Colour colour) {
        // The four lower corners in their order around the box. Each part of min must be below
        // that of max, or faces turn inwards.
        Vector3 a = new(min.X, min.Y, min.Z), b = new(min.X, min.Y, max.Z), c = new(max.X, min.Y, max.Z), d = new(max.X, min.Y, min.Z);
        Vector3 up = new(0, max.Y - min.Y, 0);
        Quad(a, a + up, d + up, d, colour);
        Quad(d, d + up, c + up, c, colour);
        Quad(c, c + up, b + up, b, colour);
        Quad(b, b + up, a + up, a, colour);
        Quad(a + up, b + up, c + up, d + up, colour);
    }

    public void Cone(Vector3 foot, float radius, float height, Colour colour, int sides = 7) {
        var top = foot + new Vector3(0, height, 0);
        // The last triangle ends at a full turn, which is the first corner again, so the ring
        // closes. The underside stays open.
        for (int i = 0; i < sides; i++) Triangle(Rim(i), top, Rim(i + 1), colour);
        Vector3 Rim(int i) => foot + radius * new Vector3(MathF.Cos(i * MathF.Tau / sides), 0, MathF.Sin(i * MathF.Tau / sides));
    }

    public Mesh ToMesh() {
        // The lists are copied, so adding more surfaces later does not change a mesh already made.
        var mesh = new Mesh { Positions = [.. positions], Colours = [.. colours], Indices = [.. indices] };
        mesh.ComputeNormals();
        return mesh;
    }
}
