/*
 * Checks how a text with tags becomes letters, looks and lines, and where these stand. Lay fills
 * one shared layout, and the tests read its letters, looks, lines and extent directly or turn them
 * into short strings that can be compared. Tests of wrapping and alignment pass a width; the
 * others leave it at 0. Whatever is needed from one layout must be read before the next call of
 * Lay.
 */
using System.Text;
using Engine.Assets;
using Engine.Maths;
using Engine.UI;

namespace Engine.Tests;

public sealed class TextLayoutTests : EngineTest {
    /// <summary>
    /// Shared by the tests here, so each Lay replaces what the one before it has left.
    /// </summary>
    static readonly TextLayout layout = new();

    static TextLayout Lay(string text, float width = 0, float size = 20) {
        layout.Set(text, Asset.BuiltIn<Font>("Fonts/Default")!, size, FontStyle.Normal, true, width);
        return layout;
    }

    // Each run of one look as its marks and its letters.
    static string Describe(TextLayout text) {
        // A bracket is written only where the marks differ from those of the letter before. Plain
        // text at the start therefore has none, and "[]" tells of the return to plain text.
        var said = new StringBuilder();
        string last = "";
        foreach (var letter in text.Letters) {
            var look = text.Looks[letter.Look];
            string marks = "";
            if ((look.Style & FontStyle.Bold) != 0) marks += 'b';
            if ((look.Style & FontStyle.Italic) != 0) marks += 'i';
            if ((look.Style & FontStyle.Underline) != 0) marks += 'u';
            if ((look.Style & FontStyle.Strike) != 0) marks += 's';
            // Seven characters are "#" and six digits, so the opacity is left out of the
            // comparison.
            if (look.Colour is { } colour) marks += ((Colour)colour).ToHex()[..7];
            if (look.Mark != null) marks += 'm';
            if (look.Align != 0) marks += look.Align;
            if (look.HasLink) marks += "->";
            if (marks != last) said.Append($"[{marks}]");
            last = marks;
            // A code point may need two chars, which a cast to char would cut.
            said.Append(char.ConvertFromUtf32(letter.CodePoint));
        }
        return said.ToString();
    }

    /// <summary>
    /// A closing tag ends its own kind, even if others were opened later. The unreadable colour
    /// still counts as opened: its end tag must not end the red around it, so "c" stays red. A lone
    /// "&lt;/b&gt;" vanishes, while tags of unknown names stay as text.
    /// </summary>
    [Theory]
    [InlineData("登录 <b>OK</b>", "登录 [b]OK")]
    [InlineData("<color=red>a<color=#00FF00>b</color>c</color>d", "[#FF0000]a[#00FF00]b[#FF0000]c[]d")]
    [InlineData("<link=http://a.b/c><color=blue><u>x</link></color></u>y", "[u#0000FF->]x[]y")]    // crossed
    [InlineData("<b>a<i>b", "[b]a[bi]b")]                                                         // no end
    [InlineData("<B>a</B> <align=\"center\">b", "[b]a[] [Centre]b")]
    [InlineData("<color=red>a<color=nothing>b</color>c", "[#FF0000]abc")]                          // unreadable, but closed
    [InlineData("<s><mark='#FF000080'>a", "[sm]a")]
    [InlineData("a </b><br>b</x> 1 < 2 <b", "a <br>b</x> 1 < 2 <b")]
    [InlineData("<><</><b>>", "<><</>[b]>")]
    public void Tags_change_what_stands_between_them(string text, string expected) => Assert.Equal(expected, Describe(Lay(text)));

    /// <summary>
    /// Spaces and line feeds belong to the line they end, so "a\n\nb\n" has four lines, the last
    /// one empty. In the Chinese text three letters would fit into 60, but the comma may not begin
    /// a line and takes the letter before it along. A letter wider than the line still gets one.
    /// </summary>
    [Theory]
    [InlineData("one two  three", 60, "one |two  |three")]
    [InlineData("abcdefghijklmnop", 60, "abcde|fghijkl|mnop")]
    [InlineData("中文字，也会换行。", 60, "中文|字，也|会换|行。")]
    [InlineData("看（中文）吧", 41, "看|（中|文）|吧")]
    [InlineData("a\n\nb\n", 60, "a\n|\n|b\n|")]
    [InlineData("一", 5, "一")]
    [InlineData("", 60, "")]
    public void Lines_end_where_a_reader_expects_it(string text, float width, string expected) {
        Lay(text, width);
        var lines = new List<string>();
        foreach (var line in layout.Lines) {
            string all = "";
            // The cast is enough here, as no text of this test has a character beyond 16 bits.
            foreach (var letter in layout.Letters[line.First..line.End]) all += (char)letter.CodePoint;
            lines.Add(all);
        }
        Assert.Equal(expected, string.Join('|', lines));
    }

    [Fact]
    public void A_text_fits_into_the_width_it_was_measured_with() {
        foreach (float size in new[] { 11f, 16, 27.3f, 72 }) {
            // The extent is taken before the second Lay overwrites the layout. Used as the width,
            // it must not break the line through rounding, which is why odd sizes are tried as
            // well.
            var extent = Lay("Welcome to 灯笼湾, AVATAR!", size: size).Extent;
            Lay("Welcome to 灯笼湾, AVATAR!", extent.X, size);
            Assert.Equal(1, layout.Lines.Length);
            Assert.Equal(extent, layout.Extent);
        }
    }

    [Theory]
    [InlineData("She said, “<b>don’t</b>.”", "nnn")]
    [InlineData("她说：“OK。”", "ww")]
    [InlineData("“登录”\n“OK” ‘a·b’", "wwnnnnn")]
    [InlineData("Wait …\n等等……", "_--")]                  // three dots stand on the line, or half way up
    public void Marks_stand_as_the_letters_around_them_want(string text, string expected) {
        string widths = "";
        foreach (var letter in Lay(text).Letters)
            if (letter.CodePoint is '·' or >= '‘' and <= '”') widths += letter.Advance > 15 ? 'w' : 'n';
            else if (letter.CodePoint == '…') widths += letter.Drop > 0 ? '_' : '-';
        Assert.Equal(expected, widths);
    }

    [Fact]
    public void Lines_stand_where_the_alignment_wants_them() {
        // The letters are counted with spaces and the line feed: 4 is the second "b", 6 and 7 are
        // "cc", 9 is "d". The width breaks the text after "aa bb ", so there are three lines.
        Lay("aa bb cc\nd", 52);                         // "aa bb" goes on, "cc" ends
        float X(int letter) => layout.Letters[letter].X;
        layout.Arrange(52, TextAlign.Right | TextAlign.Top);
        Assert.Equal(52, X(9) + layout.Letters[9].Advance, 0.01f);
        layout.Arrange(52, TextAlign.Justified);
        Assert.Equal(52, X(4) + layout.Letters[4].Advance, 0.01f);
        Assert.Equal((0, 0), (X(0), X(6)));
        Assert.True(X(7) < 20);                         // a last line isn't stretched
        layout.Arrange(52, TextAlign.Left | TextAlign.Bottom);
        // Three lines that rest on the bottom of a box 100 high begin 100 less three line heights
        // from its top.
        Assert.Equal(100 - 3 * layout.LineHeight, layout.TopIn(100), 0.01f);
    }

    [Fact]
    public void Characters_that_nobody_has_are_empty_boxes_and_are_told_once() {
        var told = new List<string>();
        Log.Written += (text, _, _) => told.Add(text);
        // Three halves and two private characters make the five boxes; the whole pair between them
        // has a glyph. The halves are reported together as U+FFFD.
        Lay("\ud83d x \udca0\ud83d\ud83d\udcca \uf123\uf123");              // halves of pairs, a whole one, a private character
        var boxes = 0;
        foreach (var letter in layout.Letters) if (letter.Glyph == letter.Font.Missing) boxes++;
        Assert.Equal(5, boxes);
        Assert.Contains("U+FFFD, U+F123", Assert.Single(told));             // together: players may write hundreds of them
    }
}
