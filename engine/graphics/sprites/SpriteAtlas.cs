using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Many pictures in one texture, so that they are drawn together.</summary>
public sealed partial class SpriteAtlas : Asset {
    readonly List<Sprite> sprites = [];
    [Stored("texture")] Texture? texture;
    [Stored("pictures")] List<AtlasPicture> pictures = [];

    /// <summary>For content files, whose members follow.</summary>
    internal SpriteAtlas() { }

    /// <summary>The texture of all its sprites.</summary>
    public Texture Texture => texture ?? BuiltIn<Texture>("White")!;

    /// <summary>All of them, in the order of their pictures.</summary>
    public IReadOnlyList<Sprite> Sprites => sprites;

    /// <summary>The sprite of a picture by the name of its file, without folder and ending; none when there is no such picture.</summary>
    public Sprite? Find(string name) {
        for (int i = 0; i < pictures.Count; i++) if (pictures[i].Name == name) return sprites[i];
        return null;
    }

    /// <summary>An image needs an atlas that isn't there: its name, and what to call with it, now, later or never.</summary>
    public static event Action<string, Action<SpriteAtlas>>? Requested;

    internal static void Request(string name, Action<SpriteAtlas> answer) => Requested.Tell(name, answer);

    internal static void Forget() => Requested = null;

    internal AtlasPicture? PictureOf(string name) => pictures.Find(p => p.Name == name);

    /// <inheritdoc/>
    protected override void OnLoaded() { foreach (var picture in pictures) sprites.Add(new(this, picture)); }
}

/// <summary>Where a picture lies in an atlas, and what its sprite is like.</summary>
[Stored]
internal sealed partial class AtlasPicture {
    public string Name = "";
    public Rect Area;
    public Vector2 Size, Pivot = new(0.5f);
    public Vector4 Border, Padding;
    public float PixelsPerUnit = 100;
}
