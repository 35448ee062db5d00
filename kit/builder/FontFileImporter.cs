/*
 * Imports a font description as a font asset and stores its source file and glyph sheets as
 * compressed assets beside it, where it has them. The raw font files are taken too, but give
 * nothing.
 */
using Engine.UI;

namespace Builder;

/// <summary>Fonts. Their TrueType files are no assets of their own: a font that grows takes its own along.</summary>
sealed class FontFileImporter : IImporter {
    public int Version => 2;
    public bool Takes(string path) =>
        path.EndsWith(".font.json", StringComparison.Ordinal) || Path.GetExtension(path).ToLowerInvariant() is ".ttf" or ".otf" or ".ttc";

    public void Import(Source file) {
        if (!file.Path.EndsWith(".json", StringComparison.Ordinal)) return;
        var font = FontImporter.Import(file.Node, file.Open);
        file.Add(typeof(Font), font.Members);
        if (font.Source != null) file.Add(typeof(FontFile), font.Source, "source", compress: true);
        if (font.Glyphs != null) file.Add(typeof(GlyphSheet), font.Glyphs, "glyphs", compress: true);
        if (font.Prebaked != null) file.Add(typeof(GlyphSheet), font.Prebaked, "prebaked", compress: true);
        // Fallback fonts are only noted as references, with the line that names them; without a
        // list nothing is noted.
        foreach (var other in file.Node.Get("fallbacks")?.List ?? []) file.References.Add(new(other.Line, other.Text, nameof(Font)));
    }
}
