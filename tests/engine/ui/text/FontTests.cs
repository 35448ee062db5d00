/*
 * Checks the way from a character to its glyph: FontSource reads the shapes, Font draws them into
 * its Atlas on request, TextLayout holds the glyphs of a text, GlyphField draws a distance field
 * and GlyphTable stores baked glyphs. Find looks in one font and draws only when told to add,
 * while Resolve goes on to the Fallbacks and reports which font answered. Font.Rebuilt and
 * Font.Prebaked are static, so they concern more than the font at hand.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Maths;
using Engine.UI;

namespace Engine.Tests;

public sealed class FontTests : EngineTest {
    static Font Default => Asset.BuiltIn<Font>("Fonts/Default")!;

    [Fact]
    public void A_font_draws_a_character_when_it_is_asked_to() {
        // Needs a default font that has not drawn this character yet. A plain Find never draws, so
        // it gives null until the call with add, and the same glyph object afterwards.
        Assert.Null(Default.Find('登'));
        var glyph = Default.Find('登', add: true)!;
        Assert.Same(glyph, Default.Find('登'));
        Assert.Equal('登', glyph.CodePoint);
        Assert.Equal(Default.Size, glyph.Advance, 0.01f);                   // a Chinese character is as wide as an em
        Assert.Equal(new Vector2(glyph.Width, glyph.Height), new(glyph.Area.Width, glyph.Area.Height));
        Assert.Null(Default.Find('한', add: true));                         // others have it
        // Borrowing puts a fallback's glyph into this font, so that a plain Find sees it. Its
        // index belongs to another font, so it must not pick up a pair offset here.
        Default.Add("한ł", borrows: true);
        Assert.True(Default.Find('한') is { Area.Width: > 0 } borrowed && Default.PairOffset(borrowed, Default.Find('ł')!) == default);
        // The last character is a surrogate pair in the string, so Add has to go by code points
        // and not by chars.
        Default.Add("灯笼 A😀");
        Assert.NotNull(Default.Find('笼'));
        Assert.True(Default.PairOffset(Default.Find('A')!, Default.Find('V', true)!).X < -0.5f);
        Assert.Equal((4096, 1024), (Default.Atlas.Width, Default.Atlas.Height));
    }

    /// <summary>
    /// Resolve may take the glyph from a fallback; a character that no font has gives null and
    /// fails the comparison. The parameter is an int because 0x1F4CA does not fit into a char.
    /// </summary>
    [Theory]
    [InlineData('A')]
    [InlineData('ж')]
    [InlineData('國')]
    [InlineData('あ')]
    [InlineData('ł')]
    [InlineData('한')]
    [InlineData('ไ')]
    [InlineData('━')]
    [InlineData('⚠')]
    [InlineData(0x1F4CA)]
    public void The_built_in_fonts_have_the_languages_of_the_players(int codePoint) => Assert.Equal(codePoint, Default.Resolve(codePoint, out _)?.CodePoint);

    [Fact]
    public void Fonts_that_fall_back_to_each_other_end_the_search() {
        Font a = new(FontSource.ReadBuiltIn("fonts/signs.ttf")), b = new(FontSource.ReadBuiltIn("fonts/korean.ttf"));
        // The two fonts form a circle, so a character that neither has would keep a naive search
        // going for ever. After such a miss, from names the font that was asked first.
        a.Fallbacks.Add(b);
        b.Fallbacks.Add(a);
        Assert.NotNull(b.Resolve('ไ', out var from));
        Assert.Same(a, from);
        Assert.Null(a.Resolve('登', out from));
        Assert.Same(a, from);
    }

    [Fact]
    public void An_atlas_grows_with_its_letters_and_they_stay_where_they_are() {
        var font = new Font(FontSource.ReadBuiltIn("fonts/default.ttf"), atlasWidth: 64, atlasHeight: 4096);
        var rebuilt = new List<Font>();
        Font.Rebuilt += rebuilt.Add;
        var layout = new TextLayout();
        // The layout is made before the atlas grows, so that IsCurrent can show afterwards that it
        // is out of date.
        layout.Set("春", font, 20, FontStyle.Normal, true, 0);
        var (first, place) = (font.Find('春')!, font.Find('春')!.Area);
        font.Add("眠不觉晓处处闻啼鸟夜来风雨声花落知多少床前明月光疑是地上霜");
        Assert.Equal(2048, font.Atlas.Height);
        // One Add reports one rebuild, however many characters it brought.
        Assert.Equal([font], rebuilt);
        Assert.False(layout.IsCurrent());
        Assert.Same(first, font.Find('春'));
        // Area counts in pixels and must not move. Texture coordinates are fractions of the atlas,
        // so a greater height makes them stale although the glyph stays put.
        Assert.Equal(place, first.Area);
    }

    [Fact]
    public void A_full_atlas_begins_anew_with_what_is_needed_now() {
        var font = new Font(FontSource.ReadBuiltIn("fonts/default.ttf"), atlasWidth: 256, atlasHeight: 200);
        var rebuilt = new List<Font>();
        Font.Rebuilt += rebuilt.Add;
        var layout = new TextLayout();
        string first = "春眠不觉晓处处闻啼鸟", second = "夜来风雨声花落知多少";
        layout.Set(first, font, 20, FontStyle.Normal, true, 0);
        // The frame in between matters: the first text no longer counts as needed now, so its
        // glyphs may give way to the second.
        App.RunFrames(1);
        var place = font.Find('春')!.Area;
        Assert.Empty(rebuilt);
        layout.Set(second, font, 20, FontStyle.Normal, true, 0);
        Assert.Equal([font], rebuilt);
        // Making room happens in the middle of Set, so letters placed before it must not keep
        // glyphs the font has dropped.
        foreach (var letter in layout.Letters) Assert.Same(letter.Glyph, font.Find(letter.CodePoint));
        Assert.Null(font.Find('春'));
        App.RunFrames(1);
        layout.Set(first, font, 20, FontStyle.Normal, true, 0);
        Assert.NotNull(font.Find('春'));

        // More at once than it can hold: the rest is missing, and nothing goes round in circles.
        App.RunFrames(1);
        layout.Set(first + second + "床前明月光疑是地上霜举头望明月低头思故乡", font, 20, FontStyle.Normal, true, 0);
        Assert.Equal(font.Missing, layout.Letters[^1].Glyph);
        // Three rebuilds for the three calls of Set since the first: the text that cannot fit did
        // not start the atlas over and over.
        Assert.Equal(3, rebuilt.Count);
    }

    [Fact]
    public void Prebaked_characters_come_before_the_fallbacks() {
        var table = new Table();
        Font.Prebaked = table;
        Assert.Null(Default.Fallbacks[0].Find('登', true));                 // not marked: does not ask
        // This font lacks the character itself, and Default, its fallback, has it. Getting index 7
        // from the font itself proves that the table was asked before the fallback.
        var font = new Font(FontSource.ReadBuiltIn("fonts/signs.ttf")) { PrebakedLayer = 2 };
        font.Fallbacks.Add(Default);
        Assert.Null(font.Find('登'));
        Assert.Equal(7, font.Resolve('登', out var from)!.Index);
        Assert.Same(font, from);
        // One entry means that neither the unmarked font nor the plain Find above read from the
        // table.
        Assert.Equal("2 登", Assert.Single(table.Asked));
        var layout = new TextLayout();
        layout.Set("\uf111", font, 20, FontStyle.Normal, true, 0);
        Assert.Same(font.Missing, layout.Letters[0].Glyph);
        // The earlier miss must not be remembered for good: the same text laid out again finds the
        // character now.
        table.Other = 0xF111;                           // a fuller table came
        layout.Set("\uf111", font, 20, FontStyle.Normal, true, 0);
        Assert.Equal(7, layout.Letters[0].Glyph!.Index);
        table.IsValid = false;
        // A miss can still set from, so the null check makes a failed search fail the test.
        Assert.Same(Default, font.Resolve('录', out from) == null ? null : from);
    }

    /// <summary>
    /// Knows one character and whatever Other holds. Has leaves no trace; only Read is written
    /// down, as layer and character, and its index of 7 marks a glyph as coming from here.
    /// </summary>
    sealed class Table : IGlyphSource {
        public readonly List<string> Asked = [];
        public bool IsValid { get; set; } = true;
        public int Other;
        public bool Has(int layer, int codePoint) => codePoint == '登' || codePoint == Other;
        public bool Read(int layer, int codePoint, Glyph glyph) {
            Asked.Add($"{layer} {(char)codePoint}");
            (glyph.Index, glyph.Advance, glyph.Area) = (7, 20, new RectInt(1, 2, 3, 4));
            return true;
        }
    }

    [Fact]
    public void A_field_is_128_on_the_outline_and_has_no_holes() {
        var source = FontSource.ReadBuiltIn("fonts/default.ttf");
        var glyph = new Glyph { Index = source.IndexOf('l') };             // one upright stroke
        source.Measure(glyph, 40);
        // The field reaches 5 pixels beyond the ink on each side, hence 10 more. Measure has to
        // run first, since it fills in Area.
        int width = glyph.Area.Width + 10, height = glyph.Area.Height + 10;
        var field = new byte[width * height];
        GlyphField.Draw(source, glyph, 40, 5, field);
        var row = field.AsSpan(height / 2 * width, width).ToArray();
        Assert.InRange(row.Count(static v => v >= 128), 3, 5);              // 3.5 pixels thick
        Assert.Equal(0, row[0]);
        // The values fall from 128 on the outline to 0 at a distance of 5 pixels, 128 / 5 = 25.6 a
        // step; 27 leaves room for rounding. A hole would show as a greater jump.
        for (int x = 1; x < width; x++) Assert.InRange(Math.Abs(row[x] - row[x - 1]), 0, 27);      // 25.6 a pixel
        Assert.True(field[^1] == 0 && field[0] < 10);
    }

    [Fact]
    public void Baked_glyphs_are_written_and_read_back() {
        var table = new GlyphTable {
            LineHeight = 50,
            Glyphs = [new() { CodePoint = 'A', Index = 3, Scale = 2, Width = 4, Height = 5, BearingX = 6, BearingY = 7, Advance = 8, Area = new(1, 2, 3, 4) }],
            Pairs = [(3, 4, new(-1, 0.5f))], Rows = [1, 2, 3],
        };
        var file = table.Write();
        var read = GlyphTable.Read(file);
        // Comparing the bytes of a second Write covers the pairs and rows too, without naming
        // them.
        Assert.Equal(file, read.Write());
        Assert.Equal((50, 'A', 8, 4), (read.LineHeight, read.Glyphs[0].CodePoint, read.Glyphs[0].Advance, read.Glyphs[0].Area.Height));
        file[8] = 200;                                  // more glyphs than there are bytes
        Assert.Throws<InvalidDataException>(() => GlyphTable.Read(file));
        Assert.Throws<InvalidDataException>(() => FontSource.Read(file));
        var font = BuiltInFiles.Bytes("fonts/signs.ttf");
        // Half a font has a good beginning but tables that reach past its end, which must be
        // refused as bad data and not fail in some other way.
        Assert.Throws<InvalidDataException>(() => FontSource.Read(font.AsSpan(0, font.Length / 2)));
    }
}
