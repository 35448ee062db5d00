/*
 * Collects vertices and indices between Clear and their use, either by Fill or by a reader of the
 * lists. Positions, Colours and Uv run side by side: entry i of each belongs to the same vertex,
 * so they must grow together. Indices count from the start of these lists, not from that of any
 * mesh.
 */
using System.Runtime.InteropServices;
using Engine.Graphics;

namespace Engine.Effects;

/// <summary>Gathers triangles in world space and gives them to a mesh. Its memory is kept.</summary>
internal sealed class TriangleWriter {
    public readonly List<Vector3> Positions = [];
    public readonly List<Colour32> Colours = [];
    public readonly List<Vector2> Uv = [];
    public readonly List<int> Indices = [];

    public void Clear() {
        Positions.Clear();
        Colours.Clear();
        Uv.Clear();
        Indices.Clear();
    }

    /// <summary>
    /// Returns the number of the new vertex, as Triangle expects it.
    /// </summary>
    public int Add(Vector3 position, Colour32 colour, Vector2 uv) {
        Positions.Add(position);
        Colours.Add(colour);
        Uv.Add(uv);
        return Positions.Count - 1;
    }

    public void Triangle(int a, int b, int c) {
        Indices.Add(a);
        Indices.Add(b);
        Indices.Add(c);
    }

    /// <summary>A rectangle round a middle, from its lower left corner on. It is seen from both sides of its material's choice.</summary>
    public void Quad(Vector3 middle, Vector3 right, Vector3 up, Colour32 colour, Rect uv) {
        // The two axes reach from the middle to the edges, so the rectangle is twice as long each
        // way.
        int first = Positions.Count;
        var (left, farther) = (middle - right, middle + right);
        Four(Positions, left - up, left + up, farther + up, farther - up);
        Four(Colours, colour, colour, colour, colour);
        Four(Uv, new(uv.X, uv.Y), new(uv.X, uv.YMax), new(uv.XMax, uv.YMax), new(uv.XMax, uv.Y));
        int at = Indices.Count;
        // SetCount may move the list's memory, so the span is taken afterwards. All six places
        // must then be written: with first 4 they become 4, 5, 6 and 4, 6, 7.
        CollectionsMarshal.SetCount(Indices, at + 6);
        var corners = CollectionsMarshal.AsSpan(Indices).Slice(at, 6);
        (corners[0], corners[1], corners[2], corners[3], corners[4], corners[5]) = (first, first + 1, first + 2, first, first + 2, first + 3);
    }

    /// <summary>
    /// Grows the list once and writes straight into its memory, instead of checking the room at
    /// four separate Adds.
    /// </summary>
    static void Four<T>(List<T> to, T a, T b, T c, T d) {
        int at = to.Count;
        CollectionsMarshal.SetCount(to, at + 4);
        var next = CollectionsMarshal.AsSpan(to).Slice(at, 4);
        (next[0], next[1], next[2], next[3]) = (a, b, c, d);
    }

    /// <summary>
    /// Passes views of the lists' own memory, so nothing may be added to them while this runs.
    /// </summary>
    public void Fill(Mesh mesh) {
        mesh.Set<Vector3>(VertexData.Position, CollectionsMarshal.AsSpan(Positions));
        mesh.Set<Colour32>(VertexData.Colour, CollectionsMarshal.AsSpan(Colours));
        mesh.Set<Vector2>(VertexData.Uv0, CollectionsMarshal.AsSpan(Uv));
        mesh.SetIndices(CollectionsMarshal.AsSpan(Indices));
    }
}
