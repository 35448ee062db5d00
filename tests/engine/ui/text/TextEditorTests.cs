/*
 * Checks a text editor's caret movement, deletion, insertion and word selection without drawing
 * anything. Each case writes text, caret and selection as one marked string: Open turns it into an
 * editor state, one operation runs, and Show turns the state back into such a string. Open and
 * Show must therefore agree on the marks, and the tested texts can't contain these characters
 * themselves.
 */
using Engine.UI;

namespace Engine.Tests;

public sealed class TextEditorTests {
    // "|" is the caret, "[" or "]" the other end of the selection.
    static TextEditor Open(string text, int limit = 0, bool multiLine = false) {
        var editor = new TextEditor { Limit = limit, MultiLine = multiLine };
        editor.SetText(text.Replace("|", "").Replace("[", "").Replace("]", ""));
        // Each index is sought with the other marks removed, so it fits the clean text: "a[bc|d"
        // gives caret 3 and anchor 1. Without a bracket the anchor is -1, and the caret stands in
        // for it, which selects nothing.
        int caret = text.Replace("[", "").Replace("]", "").IndexOf('|'), anchor = text.Replace("|", "").IndexOfAny(['[', ']']);
        editor.Select(anchor < 0 ? caret : anchor, caret);
        return editor;
    }

    /// <summary>
    /// The mark further back goes in first, since inserting the nearer one would shift its index.
    /// </summary>
    static string Show(TextEditor e) => e.HasSelection
        ? e.Caret > e.Anchor ? e.Text.Insert(e.Caret, "|").Insert(e.Anchor, "[") : e.Text.Insert(e.Anchor, "]").Insert(e.Caret, "|")
        : e.Text.Insert(e.Caret, "|");

    [Theory]
    [InlineData("ab|c", "left", "a|bc")]
    [InlineData("|abc", "left", "|abc")]
    [InlineData("a[bc|d", "left", "a|bcd")]
    [InlineData("a|bc]d", "right", "abc|d")]
    [InlineData("a😀|b", "left", "a|😀b")]
    [InlineData("a|e\u0301b", "right", "ae\u0301|b")]                       // a letter in two parts
    [InlineData("one two|", "word left", "one |two")]
    [InlineData("one 中文|, x", "word left", "one |中文, x")]
    [InlineData("one| two x", "word right", "one two| x")]
    [InlineData("ab|c", "select left", "a|b]c")]
    [InlineData("a[b|c", "select left", "a|bc")]
    [InlineData("a😀|b", "backspace", "a|b")]
    [InlineData("a[bc|d", "backspace", "a|d")]
    [InlineData("|abc", "backspace", "|abc")]
    [InlineData("ab|c", "delete", "ab|")]
    [InlineData("one two|", "word backspace", "one |")]
    public void Keys_move_and_delete_whole_letters(string before, string key, string after) {
        var editor = Open(before);
        int direction = key.EndsWith("right") || key == "delete" ? 1 : -1;
        if (key.EndsWith("backspace") || key == "delete") editor.Delete(direction, key.StartsWith("word"));
        else editor.Step(direction, key.StartsWith("word"), key.StartsWith("select"));
        Assert.Equal(after, Show(editor));
    }

    /// <summary>
    /// The limit counts whole characters: "ax😀" fills a limit of 3 although it has four UTF-16
    /// units.
    /// </summary>
    [Theory]
    [InlineData("a[bc|d", "登录", 0, false, "a登录|d")]
    [InlineData("ab|", "1\r\n2\t\a3", 0, false, "ab1 23|")]
    [InlineData("ab|", "1\r\n2", 0, true, "ab1\n2|")]
    [InlineData("a[b|", "x😀yz", 3, false, "ax😀|")]
    [InlineData("ab|c", "x", 3, false, "ab|c")]
    [InlineData("a[b|c", "\a", 0, false, "a[b|c")]
    public void What_is_typed_or_pasted_replaces_the_selection(string before, string what, int limit, bool multiLine, string after) {
        var editor = Open(before, limit, multiLine);
        editor.Insert(what);
        Assert.Equal(after, Show(editor));
    }

    [Fact]
    public void A_word_is_selected_as_a_whole() {
        var editor = Open("go to 灯笼湾 now|");
        // Index 7 is the middle one of the three characters, so the selection has to grow both
        // ways.
        editor.SelectWord(7);
        Assert.Equal("灯笼湾", editor.Selected);
        editor.SetText("x");
        Assert.Equal("x|", Show(editor));
    }
}
