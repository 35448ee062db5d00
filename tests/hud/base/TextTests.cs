/*
 * Checks the way from a string to placed letters: line breaks, colour tags, bold widths, limits of
 * a style and glyphs of distance fields. PlainFont has round widths, so that the expected places
 * can be reckoned by hand. TextMeshBuilder needs SetParams before Append, and a label needs its
 * Context before RequestCharData fills CharDatas. The last test uses a real font and must request
 * characters before it reads them.
 */
using Client.Hud;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Tests;
using HUD.Font;

namespace Hud.Tests;

public sealed class TextTests : EngineTest {
    /// <summary>Every letter is 10 wide but x, which is 12, i, which is 4, and ?, which it lacks.</summary>
    sealed class PlainFont : BaseFont {
        public int Advance = 10;
        public override void RequestCharactersInTexture(string characters, int size, FontStyle style) { }
        public override bool GetCharacterInfo(char ch, out CharacterInfo info, int size, FontStyle style, char prevCh) {
            // A missing letter yields default, so its advance is 0 and the letters after it do not
            // move.
            info = ch == '?' ? default : new() { advance = ch == 'x' ? 12 : ch == 'i' ? 4 : Advance, maxX = 8, maxY = 20, style = style };
            return ch != '?';
        }
        public override Texture2D? GetTexture() => null;
        public override bool HasCharacter(char ch) => ch != '?';
        public override Material? FontMaterial => null;
        public override bool IsAtlasStatic => true;
        public override float lineHeight => 30;
    }

    /// <summary>
    /// A width or height of 0 sets no limit. One line takes 30 of height, hence none at 29 and no
    /// second one at 30. At 10 a letter, 70 would hold "aaa bbb" and cut the word, so the first
    /// line keeps 4 letters and "bbbb cc" fills the next with 7. In " xxxxx" the blank and three x
    /// need 10 + 36 = 46 of 47; the whole word needs 60 and is broken.
    /// </summary>
    [Theory]
    [InlineData("aaaaaaaaaa", 15, 100, 0, true, false, "6 4")]              // 6 letters fit, the others wrap
    [InlineData("aaaaaaaaaa", 15, 100, 0, false, false, "6")]               // or are left out
    [InlineData("aaaaaaaaaa", 15, 100, 30, true, false, "6")]               // no second line
    [InlineData("aaaa", 15, 0, 29, true, false, "")]                        // not even one
    [InlineData("aaaa", 15, 14, 0, true, false, "")]                        // not even a letter
    [InlineData("aaa bbbb cc", 10, 70, 0, true, false, "4 7")]              // words stay whole
    [InlineData("aaa bbbb cc", 10, 70, 30, true, false, "7")]               // unless no line follows
    [InlineData("aaa i", 10, 35, 0, true, false, "3 1")]                    // none follows a blank that had no room
    [InlineData(" xxxxx", 10, 47, 0, true, false, "4 2")]                   // a word that no line can hold breaks where it stands
    [InlineData("一二三四五六七八", 10, 50, 0, true, false, "5 3")]
    [InlineData("一二三四五，六七八", 10, 50, 0, true, false, "4 5")]       // no line begins with a comma
    [InlineData("a bb\n……………", 10, 40, 0, true, false, "4 4 1")]            // which takes no word along from the line before
    [InlineData("a\nb", 10, 0, 0, true, false, "1 1")]
    [InlineData("a\nb", 10, 0, 0, false, false, "3")]
    [InlineData("a?b", 10, 0, 0, false, false, "3")]                        // what the font lacks takes no room
    [InlineData("abc", 10, 0, 0, false, true, "3")]
    [InlineData("aaa bbbbbb", 10, 70, 0, true, true, "4 6")]                // words stay whole to the left, too
    [InlineData("", 10, 0, 0, true, false, "")]
    [InlineData(null, 10, 0, 0, true, false, "")]
    public void Lines_wrap_and_end_where_they_must(string? text, int advance, float width, float height, bool wraps, bool isLeft, string lines) {
        var builder = new TextMeshBuilder(4);
        builder.SetParams(new PlainFont { Advance = advance }, 20, Colour.White, FontStyle.Normal, new(width, height), 0, wraps, 0, isLeft);
        builder.Append(text);
        // Letters of one line share their Y, so the groups are the lines in order and each count
        // is the number of entries in that line, blanks included.
        Assert.Equal(lines, string.Join(' ', builder.CharRectList.ToArray().GroupBy(static r => r.Y).Select(static l => l.Count())));
        if (isLeft) Assert.Equal(-2 * advance, builder.CharRectList[2].X);
        if (text == "a?b") Assert.Equal(advance, builder.CharRectList[2].X);
    }

    [Fact]
    public void Parts_of_a_label_have_their_own_colours() {
        var label = MActionObjectPool<MTextData>.Get();
        label.SetDataByConfig(Asset.Parse<MTextConfigData>("""{ "type": "MTextConfigData", "charDistance": 2, "color": "#00FF00" }"""));
        (string Text, int Letters, string Colours)[] cases = [
            ("ax", 2, "gg"),
            ("<color=#ff0000>a</color>b", 2, "rg"),
            ("<color=#f00>a</color><color=#12345>b</color>", 2, "rg"),
            ("a<color=#ff0000></color>b", 2, "gg"),
            ("<color=#zz>a</color>", 20, new('g', 20)),
            ("", 0, "")
        ];
        // One label serves all cases, so each must replace what the last one left. A colour of
        // five digits is dropped with its tag and leaves b in the label's green, while #zz makes
        // no tag: its 11 characters, the a and the 8 of the end tag are shown as 20 letters.
        foreach (var (text, letters, colours) in cases) {
            label.Context = text;
            Assert.True(label.ContextIsChange);
            label.RequestCharData(new PlainFont());
            string seen = string.Concat(label.CharDatas!.Take(letters).Select(static l => l.color.R == 1 ? 'r' : 'g'));
            Assert.Equal((text, letters, colours), (text, label.ContextLen, seen));
        }
        label.Context = "ax";
        label.RequestCharData(new PlainFont());
        // 24 is 10 + 12 and the distance of 2. Half of it lies left of the middle, so a stands at
        // -12 and x one advance further, at -2.
        Assert.Equal((24, -12, -2), (label.Width, label.CharDatas![0].vertex.X, label.CharDatas[1].vertex.X));
        MActionObjectPool<MTextData>.Release(label);
        Assert.Null(label.CharDatas);
    }

    /// <summary>
    /// The product is rounded to a whole number, halves to the even one: 8.75 x 1.2 = 10.5 gives 10
    /// and 3.75 x 1.2 = 4.5 gives 4, but 1.25 x 1.2 = 1.5 gives 2.
    /// </summary>
    [Theory]
    [InlineData(7.5f, 9), InlineData(5, 6), InlineData(8.75f, 10), InlineData(3.75f, 4), InlineData(1.25f, 2)]
    public void Bold_letters_take_a_fifth_more(float advance, float wide) => Assert.Equal(wide, TextMeshBuilder.AdvanceOf(advance, FontStyle.Bold));

    [Fact]
    public void Styles_are_held_in_bounds() {
        var style = Asset.Parse<MTextConfigData>("""
            { "type": "MTextConfigData", "fontSize": 500, "charDistance": -9,
              "colorList": ["#FF0000", "#00FF00"], "backgroundColorList": ["#FF0000", "#0000FF", "#FFFFFF"] }
            """);
        Assert.Equal((300, -5), (style.Size, style.CharDistance));
        // Index 1 picks from the list; 3 and -1 lie outside it and fall back to MColor.
        Assert.Equal((new Colour(0, 1, 0), style.MColor, style.MColor, new Colour(0, 0, 1)),
            (style.GetColor(1), style.GetColor(3), style.GetColor(-1), style.GetBgColor(1)));
    }

    [Fact]
    public void Letters_of_distance_fields_scale_with_their_size() {
        var font = new SdfFont();
        font.Init(Asset.BuiltIn<Engine.UI.Font>("Fonts/Default")!, new(2, 1));
        Assert.False(font.GetCharacterInfo('A', out var missing, 40, FontStyle.Normal, '\0'));
        Assert.Equal(default, missing);
        // Before this request V would not be found, just as A was not. One request at 40 also
        // serves size 20, with the measures halved.
        font.RequestCharactersInTexture("AV", 40, FontStyle.Normal);
        Assert.True(font.GetCharacterInfo('V', out var whole, 40, FontStyle.Normal, '\0'));
        Assert.True(font.GetCharacterInfo('V', out var half, 20, FontStyle.Normal, '\0'));
        Assert.Equal((whole.advance / 2, whole.maxX / 2, whole.minY / 2), (half.advance, half.maxX, half.minY));
        var glyph = font.m_kFont!.Find('V')!;
        // The quad is 4 wider than the glyph, and its texture area starts 2 pixels further left to
        // match.
        Assert.Equal(glyph.Width + 4, whole.maxX - whole.minX, 3);
        Assert.Equal((glyph.Area.X - 2f) / font.m_kFont.Atlas.Width, whole.uvBottomLeft.X, 6);
        Assert.True(font.GetCharacterInfo('V', out var pair, 40, FontStyle.Normal, 'A'));
        Assert.True(pair.minX < whole.minX, "V stands closer to A");
        Assert.Equal(whole.minX - pair.minX, whole.advance - pair.advance, 3f);         // and what follows comes along
        font.Dispose();
    }
}
