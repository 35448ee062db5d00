/*
 * Adds a Texture2D and sprites for a picture that stands alone, while one that the plan puts in an
 * atlas gives nothing here. Options files pass through the same Import, but only to check that
 * their picture exists; the picture's own import reads them. "a.png.json" holds options for the
 * texture, "a.sprites.json" those for the sprites.
 */
using Engine;
using Engine.Graphics;

namespace Builder;

/// <summary>PNG and JPEG files, with the options that stand beside them. Each gives a texture and its sprites, unless it lies in an atlas.</summary>
sealed class PictureImporter(AtlasPlan plan) : IImporter {
    const string SpritesEnding = ".sprites.json";
    static readonly string[] endings = [".png", ".jpg", ".jpeg"];

    readonly TextureImporter importer = new(BlockPacking.Pack);

    public int Version => 2;
    public string KeyOf(string path) => plan.AtlasOf(path) ?? "";
    public bool Takes(string path) =>
        IsPicture(path) || path.EndsWith(SpritesEnding, StringComparison.Ordinal)
        || path.EndsWith(".json", StringComparison.Ordinal) && IsPicture(path[..^5]);

    public void Import(Source file) {
        if (!IsPicture(file.Path)) {                    // its picture reads it
            string[] pictures = file.Path.EndsWith(SpritesEnding, StringComparison.Ordinal)
                ? [.. endings.Select(e => file.Path[..^SpritesEnding.Length] + e)]
                : [file.Path[..^5]];
            // Open notes a stamp even for a missing file, so a picture that is added later counts
            // as a change of these options.
            if (!pictures.Any(p => file.Open(p) != null))
                throw new ContentException(file.Path, 1, $"there is no picture \"{pictures[0]}\" that these options are for");
            return;
        }
        if (plan.AtlasOf(file.Path) != null) return;    // the atlas brings its sprite
        var options = file.Open(file.Path + ".json");
        file.Add(typeof(Texture2D), importer.Import(file.Path, file.Bytes, options == null ? null : ContentNode.Read(file.Path + ".json", options)));
        foreach (var sprite in SpriteImporter.Import(file.Path, SpriteOptions(file, file.Path))) file.Add(typeof(Sprite), sprite.Text, sprite.Part);
    }

    public static bool IsPicture(string path) => endings.Contains(Path.GetExtension(path).ToLowerInvariant());

    public static ContentNode? SpriteOptions(Source file, string picture) {
        // "ui/a.png" gives "ui/a.sprites.json", so a.png and a.jpg in one folder share their
        // sprite options.
        string beside = Path.ChangeExtension(picture, null) + SpritesEnding;
        return file.Open(beside) is { } options ? ContentNode.Read(beside, options) : null;
    }
}
