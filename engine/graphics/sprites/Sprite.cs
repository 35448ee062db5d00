using Engine.Assets;

namespace Engine.Graphics;

/// <summary>A picture for the UI: a part of a texture, with what images need to know of it.</summary>
public sealed partial class Sprite : Asset {
    static readonly List<WeakReference<Sprite>> late = [];      // those whose atlas comes after them

    [Stored("texture")] Texture? texture;
    [Stored("area")] Rect area;
    [Stored("size")] Vector2 size;                      // with its padding; known also before its atlas is there
    [Stored("picture")] string picture = "";            // in an atlas that comes later, when that is not its name: of a variant

    /// <summary>For content files, whose members follow.</summary>
    internal Sprite() { }

    /// <summary>
    /// A part of a texture in pixels from the lower left, without one all of it. The pivot is a fraction of the sprite, its middle without one.
    /// </summary>
    public Sprite(Texture texture, Rect? area = null, Vector2? pivot = null, float pixelsPerUnit = 100) {
        (Name, this.texture, this.area) = (texture.Name, texture, area ?? new(0, 0, texture.Width, texture.Height));
        (Pivot, PixelsPerUnit, size) = (pivot ?? new(0.5f), pixelsPerUnit > 0 ? pixelsPerUnit : 100, this.area.Size);
    }

    /// <summary>None until its atlas is there.</summary>
    public Texture? Texture => texture.Alive() ? texture : null;

    /// <summary>Its part of the texture, in pixels from the lower left; nothing until its atlas is there.</summary>
    public Rect Area => area;

    /// <summary>The point that it is placed by, as a fraction of the sprite.</summary>
    [Stored] public Vector2 Pivot { get; private set; } = new(0.5f);

    /// <summary>At 100 a pixel is one unit of the UI, and a hundredth of a metre in the world.</summary>
    [Stored] public float PixelsPerUnit { get; private set; } = 100;

    /// <summary>What is not stretched, in pixels: left, bottom, right, top.</summary>
    [Stored] public Vector4 Border { get; internal set; }

    /// <summary>Empty pixels that were cut off: left, bottom, right, top.</summary>
    [Stored] public Vector4 Padding { get; internal set; }

    /// <summary>All of it in the texture: u min, v min, u max, v max.</summary>
    public Vector4 OuterUV => InTexture(default);

    /// <summary>What lies inside the border, in the texture: u min, v min, u max, v max.</summary>
    public Vector4 InnerUV => InTexture(Vector4.Max(default, Border - Padding));

    /// <summary>The atlas that it lies in; "" without one.</summary>
    [Stored("atlas")] public string AtlasName { get; private set; } = "";

    /// <summary>Width and height with the padding, in units of the UI.</summary>
    internal Vector2 UnitSize => (size == default ? area.Size + new Vector2(Padding.X + Padding.Z, Padding.Y + Padding.W) : size) * Unit;

    /// <summary>Units of the UI a pixel.</summary>
    internal float Unit => 100 / PixelsPerUnit;

    /// <summary>It lies in an atlas that comes by itself.</summary>
    internal bool IsLate { get; private set; }

    /// <summary>One of an atlas.</summary>
    internal Sprite(SpriteAtlas atlas, AtlasPicture picture) {
        (Name, AtlasName, size) = (picture.Name + "(Clone)", atlas.Name, picture.Size);
        Take(atlas, picture);
    }

    /// <summary>Its atlas has come, or another version of it.</summary>
    internal void Take(SpriteAtlas atlas, AtlasPicture source) {
        texture = atlas.Texture;
        area = source.Area;
        Border = source.Border;
        Padding = source.Padding;
        Pivot = source.Pivot;
        PixelsPerUnit = source.PixelsPerUnit;
    }

    /// <summary>An atlas has come: those that wait for one of this name take their pictures from it.</summary>
    internal static void TakeLate(string atlasName, SpriteAtlas atlas) {
        late.RemoveAll(static weak => !weak.TryGetTarget(out var sprite) || !sprite.Alive());
        foreach (var weak in late)
            if (weak.TryGetTarget(out var sprite) && sprite.AtlasName == atlasName
                && atlas.PictureOf(sprite.picture.Length > 0 ? sprite.picture : sprite.Name) is { } picture) sprite.Take(atlas, picture);
    }

    internal static void ForgetLate() => late.Clear();

    /// <inheritdoc/>
    protected override void OnLoaded() {
        if (PixelsPerUnit <= 0) PixelsPerUnit = 100;
        if (texture != null && area == default) area = new(0, 0, texture.Width, texture.Height);
        if (AtlasName.Length == 0 || texture != null) return;
        IsLate = true;
        late.Add(new(this));
    }

    Vector4 InTexture(Vector4 inset) {
        if (Texture is not { } t) return default;
        return new((area.X + inset.X) / t.Width, (area.Y + inset.Y) / t.Height, (area.XMax - inset.Z) / t.Width, (area.YMax - inset.W) / t.Height);
    }
}
