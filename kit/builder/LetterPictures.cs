/*
 * Draws the distinct characters of a text as PNG pictures, each with a node that names its sprite.
 * Draw looks up and measures all glyphs first, since the common height depends on every one of
 * them, and then paints them singly from a field of distances to the letter's edge. It is an
 * iterator: no font is read and no fault thrown before the result is enumerated. Rows count from
 * the bottom up.
 */
using System.Text;
using System.Text.Json;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.UI;

namespace Builder;

/// <summary>
/// The letters that an atlas has of a font, for texts that are drawn as sprites: white, a little darker below, with an outline and a soft
/// shadow. All are equally high, so that they stand in a line, and each is a sprite named by its character.
/// </summary>
static class LetterPictures {
    internal static readonly string[] Names = ["font", "size", "characters", "outline", "ink"];

    const int Shadow = 3;                               // pixels down, and as soft

    public static IEnumerable<SpriteImporter.Picture> Draw(Source file, ContentNode letters) {
        letters.Allow(Names);
        float size = letters.Get("size")?.Number ?? 48;
        int outline = letters.Get("outline")?.Int ?? 3;
        // The negated range refuses NaN as well. "!" holds in these faults because the values used
        // for missing members pass the checks.
        if (size is not (>= 8 and <= 256)) throw letters.Get("size")!.Fault("expected a size from 8 to 256 pixels");
        if (outline is < 0 or > 32) throw letters.Get("outline")!.Fault("expected an outline from 0 to 32 pixels");
        if (!Colour.TryParse(letters.Get("ink")?.Text ?? "#1C2333", out var ink)) throw letters.Get("ink")!.Fault("expected a colour such as \"#1C2333\"");
        var wanted = letters.Get("characters") ?? throw letters.Fault("expected \"characters\": a text with each that is needed");

        FontSource[] fonts = [.. Own(file, letters), FontSource.ReadBuiltIn("fonts/default.ttf"), FontSource.ReadBuiltIn("fonts/signs.ttf")];
        var glyphs = wanted.Text.Distinct()
            .Select(character => Find(fonts, character, size) ?? throw wanted.Fault($"no font has the character {character}")).ToArray();
        // An outline of 3 gives 3 + 3 + 1 = 7 pixels on every side, so outline and shadow fit
        // within the picture.
        int margin = outline + Shadow + 1;
        int top = (int)glyphs.Max(static g => g.Glyph.BearingY), bottom = (int)glyphs.Min(static g => g.Glyph.BearingY - g.Glyph.Height);
        foreach (var (font, glyph) in glyphs) {
            // A blank has no area: its advance gives the width, and the picture stays transparent.
            int width = Math.Max(glyph.Area.Width, (int)(glyph.Area.Width == 0 ? glyph.Advance : 0)) + 2 * margin, height = top - bottom + 2 * margin;
            var picture = new byte[width * height * 4];
            // The lift keeps letters on one line: if the lowest glyph ends at -10, one that ends
            // at 0 starts 10 rows higher.
            if (glyph.Area.Width > 0) Paint(font, glyph, size, margin, outline, ink, picture, width, (int)(glyph.BearingY - glyph.Height) - bottom, height);
            yield return new(file.Path, Png.Write(picture, width, height), Part((char)glyph.CodePoint, width, height));
        }
    }

    static IEnumerable<FontSource> Own(Source file, ContentNode letters) {
        if (letters.Get("font") is not { } named) yield break;
        FontSource font;
        // The font is yielded after the try, since C# allows no yield return inside a try that has
        // a catch.
        try { font = FontSource.Read(file.Open(named.Text) ?? throw named.Fault($"there is no file \"{named.Text}\"")); }
        catch (InvalidDataException e) { throw named.Fault($"\"{named.Text}\": {e.Message}"); }
        yield return font;
    }

    static (FontSource Font, Glyph Glyph)? Find(FontSource[] fonts, char character, float size) {
        foreach (var font in fonts)
            if (font.IndexOf(character) is > 0 and var index) {
                var glyph = new Glyph { CodePoint = character, Index = index };
                font.Measure(glyph, size);
                return (font, glyph);
            }
        return null;
    }

    static void Paint(FontSource font, Glyph glyph, float size, int margin, int outline, Colour ink, byte[] to, int width, int lift, int height) {
        int w = glyph.Area.Width + 2 * margin, h = glyph.Area.Height + 2 * margin;
        var field = new byte[w * h];
        GlyphField.Draw(font, glyph, size, margin, field);
        // Gives pixels to the edge, positive inside: with a margin of 7, byte 128 is 0 and byte 0
        // is -7, which also holds outside the field.
        float Inside(int x, int y) => (uint)x < (uint)w && (uint)y < (uint)h ? (field[y * w + x] - 128) * margin / 128f : -margin;
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                // The shadow at a pixel comes from the letter 3 rows above it, so it falls
                // downwards.
                float inside = Inside(x, y - lift), below = Inside(x, y - lift + Shadow);
                float letter = Math.Clamp(inside + 0.5f, 0, 1), edge = Math.Clamp(inside + outline + 0.5f, 0, 1);
                float shade = 0.4f * Math.Clamp((below + outline) / Shadow, 0, 1);
                // The edge lies over the shadow: 0.5 over 0.4 gives 0.5 + 0.4 * 0.5 = 0.7.
                float light = 0.8f + 0.2f * Math.Clamp((y - margin) / (height - 2f * margin), 0, 1), alpha = edge + shade * (1 - edge);
                Colour32 colour = Colour.Lerp(ink, new(light, light, light), letter) with { A = alpha };
                int at = (y * width + x) * 4;
                to[at] = colour.R;
                to[at + 1] = colour.G;
                to[at + 2] = colour.B;
                to[at + 3] = colour.A;
            }
    }

    static ContentNode Part(char character, int width, int height) => ContentNode.Read("letters",
        Encoding.UTF8.GetBytes($"{{ \"parts\": {{ {JsonSerializer.Serialize(character.ToString())}: {{ \"area\": [0, 0, {width}, {height}] }} }} }}"));
}
