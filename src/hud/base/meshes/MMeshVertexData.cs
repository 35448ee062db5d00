using System.Numerics;
using System.Runtime.InteropServices;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Hud;

/// <summary>Quads on their way into a mesh. Corners run left-bottom, left-top, right-top, right-bottom. A copy means the same lists.</summary>
public readonly struct MMeshVertexData : ISpriteQuads {
    readonly List<Vector3> _meshVertices;
    readonly List<Vector4> _meshUVs;                    // the third and fourth number: font and text style
    readonly List<Colour> _meshColors;
    readonly List<int> _meshTriangles;

    /// <summary>With room for so many vertices.</summary>
    public MMeshVertexData(int meshNum) {
        int count = meshNum / 4 * 4;
        (_meshVertices, _meshUVs, _meshColors, _meshTriangles) = (new(count), new(count), new(count), new(meshNum / 4 * 6));
    }

    public ReadOnlySpan<Vector3> Vertices => CollectionsMarshal.AsSpan(_meshVertices);
    public ReadOnlySpan<Vector4> UVs => CollectionsMarshal.AsSpan(_meshUVs);
    public ReadOnlySpan<Colour> Colors => CollectionsMarshal.AsSpan(_meshColors);
    public ReadOnlySpan<int> Triangles => CollectionsMarshal.AsSpan(_meshTriangles);

    /// <summary>Takes all quads out and keeps the room.</summary>
    public void ClearAll() {
        _meshVertices?.Clear();
        _meshUVs?.Clear();
        _meshColors?.Clear();
        _meshTriangles?.Clear();
    }

    /// <summary>A letter between two corners (x, y, z, w).</summary>
    public void AddVertexData(float posX, float posY, float posZ, float posW, Vector4 uv, Colour color, float fontIdx, float sdfCfgId) =>
        Add(new(posX, posY), new(posX, posW), new(posZ, posW), new(posZ, posY),
            new(uv.X, uv.Y), new(uv.X, uv.W), new(uv.Z, uv.W), new(uv.Z, uv.Y),
            color, fontIdx, sdfCfgId);

    /// <summary>A letter whose corners are given from a position.</summary>
    public void AddVertexData(Vector4 vertexs, Vector2 uvBottomLeft, Vector2 uvTopLeft, Vector2 uvTopRight, Vector2 uvBottomRight,
        Vector3 position, Colour color, float fontIdx, float sdfCfgId) {
        float x0 = vertexs.X + position.X, y0 = vertexs.Y + position.Y, x1 = vertexs.Z + position.X, y1 = vertexs.W + position.Y;
        Add(new(x0, y0), new(x0, y1), new(x1, y1), new(x1, y0), uvBottomLeft, uvTopLeft, uvTopRight, uvBottomRight, color, fontIdx, sdfCfgId);
    }

    public void AddRect(float posMinX, float posMinY, float posMaxX, float posMaxY, float uvMinX, float uvMinY, float uvMaxX, float uvMaxY) =>
        AddRect(posMinX, posMinY, posMaxX, posMaxY, uvMinX, uvMinY, uvMaxX, uvMaxY, Colour.White);

    public void AddRect(float posMinX, float posMinY, float posMaxX, float posMaxY, float uvMinX, float uvMinY, float uvMaxX, float uvMaxY, Colour color) =>
        AddRect(posMinX, posMinY, posMinX, posMaxY, posMaxX, posMaxY, posMaxX, posMinY, uvMinX, uvMinY, uvMaxX, uvMaxY, color);

    public void AddRect(float posLdX, float posLdY, float posLuX, float posLuY, float posRuX, float posRuY, float posRdX, float posRdY,
        float uvMinX, float uvMinY, float uvMaxX, float uvMaxY) =>
        AddRect(posLdX, posLdY, posLuX, posLuY, posRuX, posRuY, posRdX, posRdY, uvMinX, uvMinY, uvMaxX, uvMaxY, Colour.White);

    /// <summary>With free corners: left-down, left-up, right-up, right-down.</summary>
    public void AddRect(float posLdX, float posLdY, float posLuX, float posLuY, float posRuX, float posRuY, float posRdX, float posRdY,
        float uvMinX, float uvMinY, float uvMaxX, float uvMaxY, Colour color) =>
        Add(new(posLdX, posLdY), new(posLuX, posLuY), new(posRuX, posRuY), new(posRdX, posRdY),
            new(uvMinX, uvMinY), new(uvMinX, uvMaxY), new(uvMaxX, uvMaxY), new(uvMaxX, uvMinY),
            color, 0, 0);

    void ISpriteQuads.AddRect(Vector2 min, Vector2 max, Vector2 uvMin, Vector2 uvMax) =>
        AddRect(min.X, min.Y, max.X, max.Y, uvMin.X, uvMin.Y, uvMax.X, uvMax.Y);

    /// <summary>Two triangles for each quad.</summary>
    public void UpdateTriangles() {
        _meshTriangles.Clear();
        for (int v = 0; v < _meshVertices.Count; v += 4) Add(_meshTriangles, [v, v + 1, v + 2, v + 2, v + 3, v]);
    }

    /// <summary>Gives a mesh these quads in place of what it has.</summary>
    public void ApplyMesh(Mesh mesh) {
        mesh.Clear();
        UpdateTriangles();
        mesh.Set(VertexData.Position, Vertices);
        mesh.Set(VertexData.Uv0, UVs);
        mesh.Set(VertexData.Colour, Colors);
        mesh.SetIndices(Triangles);
    }

    /// <summary>The lists stay with the value.</summary>
    public void Release() { }

    void Add(Vector2 leftDown, Vector2 leftUp, Vector2 rightUp, Vector2 rightDown,
        Vector2 uvLeftDown, Vector2 uvLeftUp, Vector2 uvRightUp, Vector2 uvRightDown,
        Colour color, float fontIdx, float sdfCfgId) {
        Add(_meshVertices, [new(leftDown, 0), new(leftUp, 0), new(rightUp, 0), new(rightDown, 0)]);
        Add(_meshUVs, [
            new(uvLeftDown, fontIdx, sdfCfgId), new(uvLeftUp, fontIdx, sdfCfgId),
            new(uvRightUp, fontIdx, sdfCfgId), new(uvRightDown, fontIdx, sdfCfgId)
        ]);
        Add(_meshColors, [color, color, color, color]);
    }

    // As a span, for which nothing is allocated; the list's own method would take an array.
    static void Add<T>(List<T> to, ReadOnlySpan<T> more) => to.AddRange(more);
}
