/*
 * Shares pictures out among atlases, then makes textures and sprites of both. AtlasPlan matches
 * the patterns of the atlas files against the list of files once, in its constructor, and the two
 * importers only ask it afterwards. PictureImporter makes nothing of a picture that the plan gives
 * to an atlas, since AtlasImporter adds the sprite of that picture. Both read the sprite options
 * beside a picture through SpriteOptions, and both give the plan's answer in KeyOf.
 */
using System.Text.RegularExpressions;
using Engine;
using Engine.Graphics;

namespace Builder;

/// <summary>Which pictures lie in which atlas.</summary>
sealed class AtlasPlan {
    public const string Ending = ".atlas.json";

    /// <summary>
    /// A picture has one atlas at most: TryAdd lets the first atlas in the order of the files keep
    /// it, and a later one doesn't get it into its list.
    /// </summary>
    readonly Dictionary<string, string> atlasOf = [];
    readonly Dictionary<string, List<string>> picturesOf = [];

    /// <summary>Looks into all atlas files. What is wrong in one is said when it is imported.</summary>
    public AtlasPlan(string root, IReadOnlyList<string> files) {
        foreach (string atlas in files.Where(static f => f.EndsWith(Ending, StringComparison.Ordinal))) {
            // The list is entered before the file is read and filled in place, so an atlas that
            // can't be read still has an entry.
            var own = picturesOf[atlas] = [];
            try {
                foreach (var pattern in ContentNode.Read(atlas, File.ReadAllBytes(Path.Combine(root, atlas))).Get("pictures")?.List ?? []) {
                    var fits = new Regex("^" + Regex.Escape(pattern.Text).Replace(@"\*\*/", "(.*/)?").Replace(@"\*", "[^/]*") + "$");
                    foreach (string picture in files.Where(f => PictureImporter.IsPicture(f) && fits.IsMatch(f)))
                        if (atlasOf.TryAdd(picture, atlas))
                            own.Add(picture);
                }
            } catch (ContentException) { own.Clear(); }
        }
    }

    public string? AtlasOf(string picture) => atlasOf.GetValueOrDefault(picture);
    public IReadOnlyList<string> PicturesOf(string atlas) => picturesOf.GetValueOrDefault(atlas) ?? [];
}

/// <summary>PNG and JPEG files, with the options that stand beside them. Each gives a texture and its sprites, unless it lies in an atlas.</summary>
sealed class PictureImporter(AtlasPlan plan) : IImporter {
    const string SpritesEnding = ".sprites.json";
    static readonly string[] endings = [".png", ".jpg", ".jpeg"];

    readonly TextureImporter importer = new(BlockPacking.Pack);

    public int Version => 2;
    /// <summary>
    /// Empty for a picture that stands alone, so the key changes when a picture goes into an atlas,
    /// out of it or to another one.
    /// </summary>
    public string KeyOf(string path) => plan.AtlasOf(path) ?? "";
    public bool Takes(string path) =>
        IsPicture(path) || path.EndsWith(SpritesEnding, StringComparison.Ordinal)
        || path.EndsWith(".json", StringComparison.Ordinal) && IsPicture(path[..^5]);

    public void Import(Source file) {
        if (!IsPicture(file.Path)) {                    // its picture reads it
            // "ui/a.sprites.json" may belong to "ui/a.png", "ui/a.jpg" or "ui/a.jpeg", so one of
            // them is enough; "ui/a.png.json" belongs to "ui/a.png" alone.
            string[] pictures = file.Path.EndsWith(SpritesEnding, StringComparison.Ordinal)
                ? [.. endings.Select(e => file.Path[..^SpritesEnding.Length] + e)]
                : [file.Path[..^5]];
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

    /// <summary>
    /// For "ui/a.png" this reads "ui/a.sprites.json", and gives null if there is none.
    /// </summary>
    public static ContentNode? SpriteOptions(Source file, string picture) {
        string beside = Path.ChangeExtension(picture, null) + SpritesEnding;
        return file.Open(beside) is { } options ? ContentNode.Read(beside, options) : null;
    }
}

/// <summary>Atlases, with the sprites of their pictures, and of letters and plates that are drawn for them.</summary>
sealed class AtlasImporter(AtlasPlan plan) : IImporter {
    public int Version => 2;
    public string KeyOf(string path) => string.Join('|', plan.PicturesOf(path));
    public bool Takes(string path) => path.EndsWith(AtlasPlan.Ending, StringComparison.Ordinal);

    public void Import(Source file) {
        var pictures = plan.PicturesOf(file.Path).Select(p => new SpriteImporter.Picture(p, file.Open(p)!, PictureImporter.SpriteOptions(file, p))).ToList();
        // Tested before letters and plates are drawn: a list of pictures that finds nothing is a
        // fault even if those would fill the atlas.
        if (file.Node.Get("pictures") is { } wanted && pictures.Count == 0) throw wanted.Fault("there is no such picture, or each lies in another atlas");
        foreach (var letters in file.Node.Get("letters")?.List ?? []) pictures.AddRange(LetterPictures.Draw(file, letters));
        if (file.Node.Get("plates") is { } plates) pictures.AddRange(PlatePictures.Draw(file, plates));
        if (pictures.Count == 0) throw file.Node.Fault("expected \"pictures\": a list such as [ \"ui/common/*.png\" ]");
        var atlas = SpriteImporter.ImportAtlas(file.Node, pictures);
        file.Add(typeof(Texture2D), atlas.Texture, "texture");
        file.Add(typeof(SpriteAtlas), atlas.Members);
        // Each sprite is added under the path of its picture, not under that of the atlas.
        foreach (var sprite in atlas.Sprites) file.AddFor(sprite.Picture, typeof(Sprite), sprite.Text, sprite.Part);
    }
}
