/*
 * Holds the text helpers to their exact results: HTML notices become the rich text of labels, and
 * small extensions read numbers, replace by regular expressions, cut, format and join texts. The
 * tests call these helpers directly and compare with literal results. Where bad input is logged
 * instead of thrown, a test takes the message with TakeError and checks how it begins.
 */
using System.Text.RegularExpressions;
using Engine.Tests;
using Utils;
using Vexmoor;

namespace Base.Tests;

public sealed class TextTests : EngineTest {
    /// <summary>
    /// Tag and attribute names are matched in any case, but the style name Color is passed over.
    /// Padding turns into tabs: 45px gives two, 30px one, 0px none, and a huge width a bounded run.
    /// </summary>
    [Theory]
    [InlineData("plain <p>text</p> &amp; 1 > 0", "plain <p>text</p> &amp; 1 > 0")]
    [InlineData("a<br />b<BR />c<br>", "a\nb\nc<br>")]
    [InlineData("<EM>a</EM> <strong>b</strong>", "<i>a</i> <b>b</b>")]
    [InlineData("<a target=\"_blank\" href=\"x\">go</a>", "<link=x><color=blue><u>go</link></color></u>")]
    [InlineData("<span style=\"color: red;\">a</span>b", "<color=red>a</color>b")]
    [InlineData("<div style=\"text-align:center\"><span class=\"c\" style=\"color:#fff; text-decoration: underline\">x</span></div>",
        "<align=center><color=#fff><u>x</u></color></align>")]
    [InlineData("<span style=\"background-color: blue\">a</span>", "<mark=blue>a</mark>")]
    [InlineData("<span style=\"text-align:justify;text-decoration: line-through;Color:red\">a</span>", "<s><align=justified>a</align></s>")]
    [InlineData("<div style=\"padding-left: 2147483647px\">x</div>", "\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\tx")]
    [InlineData("<span style=\"padding-left: 45px\">a</span><span style=\"padding-left:30px\">b</span><span style=\"padding-left:0px\">c</span>", "\t\ta\tbc")]
    [InlineData("a</span>b", "ab")]
    [InlineData("<span>a</span>", "<span>a")]
    [InlineData("<span style=\"color:red\">a", "<color=red>a")]
    [InlineData("<SPAN STYLE=\"color:red\">a</SPAN>", "<color=red>a</color>")]
    [InlineData("<p <div style=\"a > b; color:red\">a</div>", "<p <color=red>a</color>")]
    public void Notices_become_label_markup(string html, string rich) => Assert.Equal(rich, Html2EngineRich.Convert2EngineRich(html));

    [Fact]
    public void A_tag_that_closes_another_element_is_dropped() {
        // The stray span end goes, while the div stays open, so its own end still becomes the end
        // of the align tag.
        Assert.Equal("<align=left>ab</align>", Html2EngineRich.Convert2EngineRich("<div style=\"text-align:left\">a</span>b</div>"));
        Assert.StartsWith("Rich text TryAddNode group failed, <div", TakeError());
    }

    [Fact]
    public void A_long_notice_takes_time_by_its_length_only() {
        // A search from the start at every tag would need minutes for this.
        string notice = string.Concat(Enumerable.Repeat("<p>A paragraph without any style, as > long as it is.</p>\n", 40000));
        Assert.Equal(notice, Html2EngineRich.Convert2EngineRich(notice));
        // Tags without an end are the other hard case: 360,000 characters in which a search for
        // the closing bracket finds nothing.
        string links = string.Concat(Enumerable.Repeat("<a href=\"", 40000));
        Assert.Equal(links, Html2EngineRich.Convert2EngineRich(links));
    }

    /// <summary>
    /// What is no whole number within int gives 0, also 2147483648, one more than int holds; so a
    /// caller can't tell that from a real 0.
    /// </summary>
    [Theory]
    [InlineData(" 42 ", 42)]
    [InlineData("-7", -7)]
    [InlineData("\u3000 42\u3000", 42)]                    // blanks as Chinese text has them
    [InlineData("12.5", 0)]
    [InlineData("2147483648", 0)]
    [InlineData(null, 0)]
    public void Whole_numbers_are_read(string? text, int number) => Assert.Equal(number, text.ToInt());

    [Fact]
    public void Regular_expressions_replace_one_text_or_one_group() {
        // The pattern finds 1 first, and that text is replaced wherever it stands; the 2 would
        // match as well, yet it stays.
        Assert.Equal("a_b_c2", "a1b1c2".RegReplace("[0-9]", "_"));
        Assert.Equal("a[1]b[1]c2", "a1b1c2".RegReplace("[0-9]", found => $"[{found}]"));
        var pair = new Regex("([a-z])=([0-9])?");
        // Group 2 takes no part in the last match, so c= stays as it is.
        Assert.Equal("a=x, b=x; c=", "a=1, b=2; c=".RegReplaceGroup(pair, "x", 2));
        Assert.Equal(", ; ", "a=1, b=2; c=".RegReplaceGroup(pair, "x", 0));
    }

    [Fact]
    public void Parts_of_texts() {
        // Before cuts at the first separator, After at the last one.
        Assert.Equal(("a", "c"), ("a/b/c".Before("/"), "a/b/c".After("/")));
        Assert.Equal(("a", "a"), ("a".Before("/"), "a".After("/")));
        Assert.Equal(("Door", "Door(Clone) 2", null), ("Door(Clone)".TrimClone(), "Door(Clone) 2".TrimClone(), ((string?)null).TrimClone()));
        Assert.Equal((".png", ""), ("A/B.PNG".GetExt(), "A".GetExt()));
        // The order counts: with g removed first, .png would no longer be found.
        Assert.Equal("icon", "icon.png".Replace([".png", "g"], "", StringComparison.Ordinal));
        Assert.Equal((false, true, false), (((string?)null).IsEmpty(), "   ".IsEmpty(), "a".IsEmpty()));
        // These two are U+9FA5 and U+9FA6, so the range ends with the first of them.
        Assert.Equal((true, false), ("a龥".HasChinese(), "a龦".HasChinese()));
        Assert.Equal("2026-01-02", "01/02/2026 03:04".ToTimeString("yyyy-MM-dd", "en-US"));
        Assert.Equal("", "soon".ToTimeString("d", "en-US"));
    }

    [Fact]
    public void A_bad_format_stays_and_is_logged() {
        Assert.Equal("a b", "a {0}".Fill("b"));
        Assert.Equal("{1}", "{1}".Fill("b"));
        // Takes the error of the bad format, so that the check below reads the one from ConvertTo.
        TakeError();
        Assert.Equal(12, "12".ConvertTo<int>());
        Assert.Equal(0, "{x}".ConvertTo<int>());
        Assert.StartsWith("ConvertToException for {x} ---> ", TakeError());
    }

    [Fact]
    public void Sequences_become_texts() {
        Assert.Equal(("1,2,3", "1, 2, 3", "123", ""),
            (new[] { 1, 2, 3 }.Implode(','), new[] { 1, 2, 3 }.Implode(", "), new[] { 1, 2, 3 }.Implode(), Array.Empty<int>().Implode(',')));
        Assert.Equal(("a\r\nnull\r\nc", "c", ""),
            (new[] { "a", null, "c" }.ListToString(), new[] { "a", "b", "c" }.ListToString(" ", 2, 2), Array.Empty<string>().ListToString()));
        var map = new Dictionary<string, List<int>>();
        // A missing key gets a new list, and a second Add appends to it instead of throwing.
        map.Add("a", 1);
        map.Add("a", 2);
        Assert.Equal([1, 2], map["a"]);
    }
}
