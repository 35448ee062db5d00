namespace Engine.Graphics;

/// <summary>The rectangle of a sprite as a mesh, a hundredth of a metre a pixel unless the sprite says otherwise.</summary>
internal sealed class SpriteShape {
    static readonly int[] indices = [0, 1, 2, 0, 2, 3];
    static readonly ValueName mainTexture = "_MainTex";

    readonly Mesh mesh = new() { Name = "Sprite" };
    (Texture? Texture, Rect Area, Vector2 Pivot, float Scale, Colour Colour) shown;
    int version;

    /// <summary>Rises when the rectangle has changed.</summary>
    public int Version => version;

    public Bounds Bounds => mesh.Bounds;

    /// <summary>The mesh as the sprite is now; null while it has no texture. Its texture goes into the values.</summary>
    public Mesh? Follow(Sprite? sprite, Colour colour, ShaderValues? values) {
        if (!sprite.Alive() || sprite.Texture is not { } texture) return null;
        values?.SetTexture(mainTexture, texture);
        var now = (texture, sprite.Area, sprite.Pivot, sprite.PixelsPerUnit, colour);
        if (now == shown) return mesh;
        shown = now;
        version++;
        // The pivot is a fraction of the whole sprite, with the empty pixels that were cut off.
        var (area, cut, uv) = (sprite.Area, sprite.Padding, sprite.OuterUV);
        var whole = new Vector2(area.Width + cut.X + cut.Z, area.Height + cut.Y + cut.W);
        var low = (new Vector2(cut.X, cut.Y) - whole * sprite.Pivot) / sprite.PixelsPerUnit;
        var high = low + area.Size / sprite.PixelsPerUnit;
        mesh.Set<Vector3>(VertexData.Position, [new(low.X, low.Y, 0), new(low.X, high.Y, 0), new(high.X, high.Y, 0), new(high.X, low.Y, 0)]);
        mesh.Set<Vector2>(VertexData.Uv0, [new(uv.X, uv.Y), new(uv.X, uv.W), new(uv.Z, uv.W), new(uv.Z, uv.Y)]);
        mesh.Set<Colour>(VertexData.Colour, [colour, colour, colour, colour]);
        if (mesh.IndexCount(0) == 0) mesh.SetIndices(indices);
        return mesh;
    }

    public void Drop() => mesh.DestroyNow();
}
