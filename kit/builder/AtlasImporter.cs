/*
 * Makes one texture and its sprites from pictures, letters and plates together. The plan decides
 * which pictures belong here; what is drawn for letters and plates is appended before
 * SpriteImporter gets them all. Each sprite is then added for the picture it came from.
 */
using Engine;
using Engine.Graphics;

namespace Builder;

/// <summary>Atlases, with the sprites of their pictures, and of letters and plates that are drawn for them.</summary>
sealed class AtlasImporter(AtlasPlan plan) : IImporter {
    public int Version => 3;
    /// <summary>
    /// Differs as soon as a picture joins or leaves the atlas, even when the atlas file itself
    /// stays the same.
    /// </summary>
    public string KeyOf(string path) => string.Join('|', plan.PicturesOf(path));
    public bool Takes(string path) => path.EndsWith(AtlasPlan.Ending, StringComparison.Ordinal);

    public void Import(Source file) {
        var pictures = plan.PicturesOf(file.Path).Select(p => new SpriteImporter.Picture(p, file.Open(p)!, PictureImporter.SpriteOptions(file, p))).ToList();
        // Fails only when "pictures" is written: an atlas of letters or plates alone is fine.
        if (file.Node.Get("pictures") is { } wanted && pictures.Count == 0) throw wanted.Fault("there is no such picture, or each lies in another atlas");
        foreach (var letters in file.Node.Get("letters")?.List ?? []) pictures.AddRange(LetterPictures.Draw(file, letters));
        if (file.Node.Get("plates") is { } plates) pictures.AddRange(PlatePictures.Draw(file, plates));
        if (pictures.Count == 0) throw file.Node.Fault("expected \"pictures\": a list such as [ \"ui/common/*.png\" ]");
        var atlas = SpriteImporter.ImportAtlas(file.Node, pictures);
        file.Add(typeof(Texture2D), atlas.Texture, "texture");
        file.Add(typeof(SpriteAtlas), atlas.Members);
        foreach (var sprite in atlas.Sprites) file.AddFor(sprite.Picture, typeof(Sprite), sprite.Text, sprite.Part);
    }
}
