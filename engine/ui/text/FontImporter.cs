/*
 * Turns a font description into the byte arrays that a bundle holds. Import checks the settings
 * and reads the font through the caller's function. If characters are listed to bake, Bake gives
 * each a place in an atlas and draws it, and Pairs collects the distances between them. Members
 * then writes the JSON that points to these parts. Nothing is kept between calls.
 */
using System.Text;
using System.Text.Json;

namespace Engine.UI;

/// <summary>Makes fonts out of font files, for the content builder. Faults are thrown as <see cref="ContentException"/>.</summary>
internal static class FontImporter {
    /// <summary>
    /// Import hands these to Allow before it reads any of them, so a key that it is to read belongs
    /// here too.
    /// </summary>
    internal static readonly string[] Names = ["source", "size", "margin", "atlas", "growing", "bake", "fallbacks", "prebakedLayer"];

    /// <summary>What bundles hold of a font: its members as text, its file if it grows, what was drawn, and glyphs that the client keeps elsewhere.</summary>
    public readonly record struct Result(byte[] Members, byte[]? Source, byte[]? Glyphs, byte[]? Prebaked);

    /// <summary>Reads a file like "title.font.json". The parts of the result lie at its path with "#source" and "#glyphs".</summary>
    public static Result Import(ContentNode file, Func<string, byte[]?> open) {
        file.Allow(Names);
        var named = file.Get("source") ?? throw file.Fault("expected a \"source\": the path of a TrueType font");
        byte[] data = open(named.Text) ?? throw named.Fault($"there is no file \"{named.Text}\"");
        FontSource source;
        // Read goes through all shapes of the font, so a broken one ends the import here, as a
        // fault of the "source" entry, and not in the middle of drawing.
        try { source = FontSource.Read(data); } catch (InvalidDataException e) { throw named.Fault($"\"{named.Text}\": {e.Message}"); }
        float size = file.Get("size")?.Number ?? 40;
        int margin = file.Get("margin")?.Int ?? 5;
        var atlas = file.Get("atlas")?.Numbers(2) ?? [4096, 4096];
        // The defaults lie within the ranges, so a value outside comes from an entry that exists:
        // that is why the "!" holds here and below. A changed default must stay in range.
        if (size is not (>= 8 and <= 512)) throw file.Get("size")!.Fault("expected a size from 8 to 512");
        if (margin is < 1 or > 64) throw file.Get("margin")!.Fault("expected a margin from 1 to 64 pixels");
        if (atlas[0] is not (>= 64 and <= 16384) || atlas[1] is not (>= 64 and <= 16384))
            throw file.Get("atlas")!.Fault("expected a width and height from 64 to 16384");
        bool grows = file.Get("growing")?.Bool ?? true;
        GlyphTable? baked = null;
        if (file.Get("bake") is { } bake) {
            var letters = open(bake.Text) ?? throw bake.Fault($"there is no file \"{bake.Text}\"");
            baked = Bake(source, size, margin, (int)atlas[0], (int)atlas[1], Encoding.UTF8.GetString(letters), bake);
        } else if (!grows) throw file.Fault("a font that doesn't grow needs characters to \"bake\"");
        // Only the game's own fonts find them elsewhere.
        int layer = file.File.StartsWith("game/", StringComparison.Ordinal) ? file.Get("prebakedLayer")?.Int ?? -1 : -1;
        byte[]? prebaked = null;
        // Splits the table: the glyphs and line height go into one of their own, while the rows
        // and pairs stay in the baked one. The copy has to be written before the list is emptied,
        // and the baked table is written only after that.
        if (layer >= 0 && baked != null) {
            prebaked = new GlyphTable { LineHeight = baked.LineHeight, Glyphs = baked.Glyphs }.Write();
            baked.Glyphs = [];
        }
        var fallbacks = file.Get("fallbacks")?.List.Select(static f => f.Text).ToArray() ?? [];
        return new(Members(file.File, size, margin, atlas, grows, baked != null, fallbacks, layer), grows ? data : null, baked?.Write(), prebaked);
    }

    static byte[] Members(string path, float size, int margin, float[] atlas, bool grows, bool isBaked, string[] fallbacks, int layer) {
        var to = new MemoryStream();
        // The writer holds text back until it is disposed, so its block must end before the stream
        // is read.
        using (var json = new Utf8JsonWriter(to)) {
            json.WriteStartObject();
            json.WriteString("type", nameof(Font));
            json.WriteNumber("size", size);
            json.WriteNumber("margin", margin);
            json.WriteStartArray("atlas");
            foreach (float side in atlas) json.WriteNumberValue(side);
            json.WriteEndArray();
            // Named only when Import also returns that part, so the text never points to a missing
            // one.
            if (grows) json.WriteString("source", path + "#source");
            if (isBaked) json.WriteString("glyphs", path + "#glyphs");
            json.WriteStartArray("fallbacks");
            foreach (var font in fallbacks) json.WriteStringValue(font);
            json.WriteEndArray();
            json.WriteNumber("prebakedLayer", layer);
            json.WriteEndObject();
        }
        return to.ToArray();
    }

    // Characters that the file doesn't have are left to the fallbacks.
    static GlyphTable Bake(FontSource source, float size, int margin, int width, int height, string characters, ContentNode from) {
        var atlas = new FontAtlas(width, height, size, margin);
        var glyphs = new List<Glyph>();
        // Sorted and without doubles, so the order in the text file doesn't matter. The space is
        // added even when it isn't listed: "b", a line break and "a" give 32, 97, 98.
        foreach (int codePoint in characters.EnumerateRunes().Select(static r => r.Value).Where(static c => c >= ' ').Append(' ').Distinct().Order()) {
            var glyph = new Glyph { CodePoint = codePoint, Index = source.IndexOf(codePoint) };
            if (glyph.Index == 0) continue;
            source.Measure(glyph, size);
            // A glyph without an area, such as a space, takes no room but stays in the list for
            // its advance.
            if (glyph.Area.Width > 0 && !atlas.Place(ref glyph.Area))
                throw from.Fault($"only {glyphs.Count} characters fit into an atlas of {width} x {height} pixels");
            glyphs.Add(glyph);
        }
        // Top is final only after the last Place. At size 40 and margin 5 the box alone takes 30 +
        // 2 * 5 = 40 rows.
        var rows = new byte[atlas.Top * width];
        atlas.DrawShapes(rows);
        // Needs no lock: each glyph writes only to the rectangle that Place gave it, margin
        // included, and these don't overlap.
        Parallel.ForEach(glyphs.Where(static g => g.Area.Width > 0), glyph => {
            int w = glyph.Area.Width + 2 * margin, h = glyph.Area.Height + 2 * margin;
            var field = new byte[w * h];
            GlyphField.Draw(source, glyph, size, margin, field);
            // Area begins inside the margin, so the copy starts one margin further left and up:
            // from X 39, Y 5 with margin 5 at column 34, row 0.
            for (int y = 0; y < h; y++) field.AsSpan(y * w, w).CopyTo(rows.AsSpan((glyph.Area.Y - margin + y) * width + glyph.Area.X - margin));
        });
        return new() { LineHeight = source.LineHeight * size, Glyphs = [.. glyphs], Pairs = Pairs(source, size, glyphs), Rows = rows };
    }

    // Only alphabets have them.
    static (int, int, Vector2)[] Pairs(FontSource source, float size, List<Glyph> glyphs) {
        // Each letter is tried with each, in both orders, so 200 letters make 40000 lookups; the
        // limit keeps large scripts out of that square.
        var letters = glyphs.Where(static g => g.CodePoint < 0x2E80).ToList();
        return [..
            from first in letters
            from second in letters
            let x = source.Kerning(first.Index, second.Index) * size
            where x != 0
            select (first.Index, second.Index, new Vector2(x, 0))];
    }
}
