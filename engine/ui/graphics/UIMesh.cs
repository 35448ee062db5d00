using System.Runtime.InteropServices;
using Engine.Graphics;

namespace Engine.UI;

/// <summary>A corner in the mesh of a graphic. UV0 is (u, v, free, colourfulness), UV1 (x and y within the graphic from 0 to 1, free, exposure).</summary>
public struct UIVertex {
    /// <summary>In the graphic's own space.</summary>
    public Vector3 Position;
    /// <summary>As people see it.</summary>
    public Colour32 Colour;
    /// <summary>For its shader.</summary>
    public Vector4 UV0, UV1;
}

/// <summary>What a graphic shows, in its own space.</summary>
public sealed class UIMesh {
    /// <summary>Triangles that share a texture and a material.</summary>
    internal struct Part {
        public int FirstIndex, EndIndex;
        public bool IsOwn;                              // has texture and material of the graphic
        public Texture? Texture;
        public Material? Material;
        public Vector3 Min, Max;
    }

    internal readonly List<Part> Parts = [];

    /// <summary>Of a text: the height of the lines that the corners stand on, from a corner on.</summary>
    internal readonly List<(int First, float Y)> Lines = [];

    /// <summary>The corners of the box around everything.</summary>
    internal Vector3 Min, Max;

    /// <summary>The rectangle of the graphic, its colourfulness and exposure: for the vertices of <see cref="AddQuad"/>.</summary>
    internal Rect Area = new(0, 0, 1, 1);
    internal float Colourfulness = 1, Exposure = 1;

    /// <summary>All corners.</summary>
    public List<UIVertex> Vertices { get; } = [];

    /// <summary>Three vertex numbers each.</summary>
    public List<int> Triangles { get; } = [];

    /// <summary>Empties it; the memory is kept.</summary>
    public void Clear() {
        Vertices.Clear();
        Triangles.Clear();
        Parts.Clear();
        Lines.Clear();
    }

    /// <summary>Adds a corner as it is; gives its number.</summary>
    public int Add(Vector3 position, Colour32 colour, Vector4 uv0, Vector4 uv1) {
        Vertices.Add(new() { Position = position, Colour = colour, UV0 = uv0, UV1 = uv1 });
        return Vertices.Count - 1;
    }

    /// <summary>Adds a triangle between three corners.</summary>
    public void AddTriangle(int a, int b, int c) {
        Triangles.Add(a);
        Triangles.Add(b);
        Triangles.Add(c);
    }

    /// <summary>Adds a rectangle. What shaders of the UI read beside its place in the texture is filled in.</summary>
    public void AddQuad(Rect place, Colour32 colour, Rect uv) {
        int first = Vertices.Count;
        CollectionsMarshal.SetCount(Vertices, first + 4);
        var to = CollectionsMarshal.AsSpan(Vertices)[first..];
        (float x, float y, float width, float height) = (place.X, place.Y, place.Width, place.Height);
        to[0] = At(x, y, colour, uv.X, uv.Y);
        to[1] = At(x, y + height, colour, uv.X, uv.Y + uv.Height);
        to[2] = At(x + width, y + height, colour, uv.X + uv.Width, uv.Y + uv.Height);
        to[3] = At(x + width, y, colour, uv.X + uv.Width, uv.Y);
        AddTriangle(first, first + 1, first + 2);
        AddTriangle(first + 2, first + 3, first);
    }

    /// <summary>Texture and material for the triangles that follow; no material: that of the graphic.</summary>
    public void Use(Texture? texture, Material? material = null) {
        if (Parts.Count > 0 && Parts[^1].FirstIndex == Triangles.Count) Parts.RemoveAt(Parts.Count - 1);
        Parts.Add(new() { FirstIndex = Triangles.Count, Texture = texture, Material = material });
    }

    /// <summary>After it was filled: closes the parts and measures them. Triangles with corners that aren't there are left out.</summary>
    internal void Finish(Graphic? of = null) {
        var vertices = CollectionsMarshal.AsSpan(Vertices);
        var triangles = CollectionsMarshal.AsSpan(Triangles);
        if (triangles.Length % 3 != 0) {
            Triangles.RemoveRange(triangles.Length / 3 * 3, triangles.Length % 3);
            triangles = CollectionsMarshal.AsSpan(Triangles);
        }
        foreach (int i in triangles)
            if ((uint)i >= (uint)vertices.Length) {
                Log.Error($"A graphic has {vertices.Length} vertices, and a triangle to {i}: it shows nothing", of);
                Clear();
                return;
            }
        (Min, Max) = Measure(vertices);
        if (Parts.Count == 0 || Parts[0].FirstIndex > 0) Parts.Insert(0, new() { IsOwn = true });
        var parts = CollectionsMarshal.AsSpan(Parts);
        for (int p = 0; p < parts.Length; p++) {
            parts[p].EndIndex = p + 1 < parts.Length ? parts[p + 1].FirstIndex : triangles.Length;
            if (parts.Length == 1) { (parts[p].Min, parts[p].Max) = (Min, Max); break; }
            var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
            foreach (int i in triangles[parts[p].FirstIndex..parts[p].EndIndex])
                (min, max) = (Vector3.Min(min, vertices[i].Position), Vector3.Max(max, vertices[i].Position));
            (parts[p].Min, parts[p].Max) = (min, max);
        }
    }

    static (Vector3, Vector3) Measure(ReadOnlySpan<UIVertex> vertices) {
        var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        foreach (ref readonly var v in vertices) (min, max) = (Vector3.Min(min, v.Position), Vector3.Max(max, v.Position));
        return (min, max);
    }

    /// <summary>A corner with everything that shaders of the UI read.</summary>
    internal UIVertex At(float x, float y, Colour32 colour, float u, float v) => new() {
        Position = new(x, y, 0), Colour = colour, UV0 = new(u, v, 0, Colourfulness),
        UV1 = new(Area.Width == 0 ? 0 : (x - Area.X) / Area.Width, Area.Height == 0 ? 0 : (y - Area.Y) / Area.Height, 0, Exposure),
    };
}
