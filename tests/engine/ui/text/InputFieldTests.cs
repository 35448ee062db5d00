/*
 * Checks what typing, pointer and input method do to an InputField, its Label and its events. The
 * constructor builds a field of 300 by 40 in the middle of the canvas and writes Changed, Ended
 * and FocusChanged into one list, so that tests can compare their order too. Do feeds keys and
 * text through TextInput, and Press feeds the pointer through PointerPart.Source; both run a
 * frame, after which the results can be read.
 */
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class InputFieldTests : EngineTest {
    readonly InputField field;
    readonly Label label;
    readonly List<string> said = [];

    public InputFieldTests() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        field = new SceneObject("field", canvas.Transform).Add<Image>().SceneObject.Add<InputField>();
        field.TargetGraphic!.Rect.Size = new(300, 40);
        label = new SceneObject("label", field.Transform).Add<Label>();
        label.Rect.Fill();
        field.Label = label;
        field.Changed.Add(text => said.Add("changed " + text));
        field.Ended.Add(text => said.Add("ended " + text));
        InputField.FocusChanged += on => said.Add(on ? "focus" : "no focus");
    }

    // Names of keys, with "Ctrl+" or "Shift+"; anything else is typed.
    static void Do(params string[] steps) {
        foreach (string step in steps) {
            string name = step[(step.LastIndexOf('+') + 1)..];
            // A single character counts as a key only after a "+", so "x" is typed while "Ctrl+X"
            // cuts. The length check also keeps "2" from being parsed as the number of an enum
            // value.
            if (name.Length > 1 && Enum.TryParse<Key>(name, out var key) || step.Contains('+') && Enum.TryParse(name, out key))
                TextInput.TakeKey(key, step.Contains("Shift+"), step.Contains("Ctrl+"));
            else TextInput.TakeText(step);
        }
        // No frame passes between the steps, so what follows Enter is handled in the same frame as
        // the Enter.
        App.RunFrames(1);
    }

    static void Press(float x, float y, bool isDown) {
        PointerPart.Source = into => into.Add(new(0, new(x, y), Held: isDown ? 1 : 0, Pressed: isDown ? 1 : 0, Released: isDown ? 0 : 1));
        App.RunFrames(1);
        // Pressed and Released may be reported for one frame only; left in place, the first source
        // would press again with every frame. Held stays, so that a drag can follow.
        PointerPart.Source = into => into.Add(new(0, new(x, y), Held: isDown ? 1 : 0));
    }

    [Fact]
    public void The_player_writes_into_the_field_with_the_focus() {
        Do("lost");
        Press(Screen.Width / 2f, Screen.Height / 2f, true);
        // Ctrl+Left goes to the start of "it", Backspace takes the space before it, Delete the
        // "i", and x goes in between: "toit", "tot", "toxt". The words typed before the press and
        // after Enter reach no field.
        Do("登录 to it", "Ctrl+Left", "Backspace", "Delete", "x", "Enter", "lost");
        Assert.Equal("登录 toxt", field.Text);
        Assert.Equal(["focus", "changed 登录 to it", "changed 登录 toit", "changed 登录 tot", "changed 登录 toxt", "no focus", "ended 登录 toxt"], said);
        said.Clear();
        field.SetQuietly("quiet");
        Assert.Empty(said);
        field.Text = "told";
        Assert.Equal(["changed told"], said);
        Assert.Equal("told", label.Text);
    }

    [Fact]
    public void A_chat_keeps_the_focus_from_line_to_line() {
        // This listener comes after the recorder, so "ended" is written down before the new
        // "focus". The focus is back before "again" is handled, and emptying the field quietly
        // adds no "changed".
        field.Ended.Add(_ => { field.SetQuietly(""); field.HasFocus = true; });
        field.HasFocus = true;
        Do("hello", "Enter", "again");
        Assert.Equal(["focus", "changed hello", "no focus", "ended hello", "focus", "changed again"], said);
    }

    [Fact]
    public void The_key_that_leads_to_the_next_field_does_nothing_there() {
        var next = new SceneObject("next", field.Transform.Parent).Add<InputField>();
        field.Ended.Add(_ => next.HasFocus = true);
        field.HasFocus = true;
        // Enter ends the first field, whose listener passes the focus on at once. If the same
        // Enter counted in the next field too, that one would lose the focus again.
        Do("Mira", "Enter");
        Assert.Equal(("Mira", "", true), (field.Text, next.Text, next.HasFocus));
    }

    [Fact]
    public void A_field_that_was_pressed_too_early_takes_the_next_press() {
        float x = Screen.Width / 2f, y = Screen.Height / 2f;
        field.Interactable = false;
        Press(x, y, true);
        // The refused press is let go before the field is enabled, so the focus can only come from
        // the second press.
        Press(x, y, false);
        Assert.False(field.HasFocus);
        field.Interactable = true;
        Press(x, y, true);
        Assert.True(field.HasFocus);
    }

    [Fact]
    public void Selection_and_clipboard() {
        field.Text = "one 二 three";
        field.HasFocus = true;
        // The caret starts at the end, so Shift+Home selects the whole text. End drops the
        // selection; otherwise pasting would replace the text instead of doubling it.
        Do("Shift+Home", "Ctrl+C", "End", "Ctrl+V");
        Assert.Equal("one 二 threeone 二 three", field.Text);
        Do("Ctrl+A", "Ctrl+X", "a", "Ctrl+V");
        Assert.Equal("aone 二 threeone 二 three", field.Text);
        field.IsPassword = true;
        Assert.Equal(new string('•', field.Text.Length), label.Text);
        // A password must not reach the clipboard, so the copy leaves the old content there.
        TextInput.Clipboard = "safe";
        Do("Ctrl+A", "Ctrl+C");
        Assert.Equal("safe", TextInput.Clipboard);
    }

    [Fact]
    public void The_mouse_places_the_caret_and_selects() {
        field.Text = "one two three";
        // The names four and seven are places in the text: a press within the "t" puts the caret
        // before it, and the drag ends behind "two", so typing replaces characters 4 to 6.
        float left = Screen.Width / 2f - 150, y = Screen.Height / 2f, four = label.Measure("one t").X - 5, seven = label.Measure("one two").X;
        Press(left + four, y, true);
        PointerPart.Source = into => into.Add(new(0, new(left + seven, y), Held: 1));
        App.RunFrames(2);
        Press(left + seven, y, false);
        Do("2");
        Assert.Equal("one 2 three", field.Text);
        for (int i = 0; i < 2; i++) { Press(left + 5, y, true); Press(left + 5, y, false); }       // a double click takes the word
        Do("1");
        Assert.Equal("1 2 three", field.Text);
    }

    [Fact]
    public void An_input_method_writes_into_the_text_before_it_is_accepted() {
        field.Text = "去";
        field.HasFocus = true;
        TextInput.TakeComposition("beijing");
        Do("Left");                                     // moves within the input method
        // The unfinished text shows in the label only. Had Left moved the caret of the field as
        // well, the accepted text would land before the first character.
        Assert.Equal(("去beijing", "去"), (label.Text, field.Text));
        Do("北京");
        Assert.Equal(("去北京", "去北京"), (label.Text, field.Text));
    }

    [Fact]
    public void Return_begins_a_line_and_arrows_move_between_them() {
        label.Rect.Size = new(0, 60);
        field.MultiLine = true;
        field.HasFocus = true;
        // Up goes from the end of "cd" to the end of "ab", which x and y then extend. Down returns
        // to the second line, so z at the very front shows that Ctrl+Home goes to the start of the
        // text and not of the line.
        Do("ab", "Enter", "cd", "Up", "x", "End", "y", "Down", "Ctrl+Home", "z");
        Assert.Equal("zabxy\ncd", field.Text);
        Do("Ctrl+Enter");
        Assert.False(field.HasFocus);
    }

    [Fact]
    public void A_field_that_goes_away_gives_the_keyboard_back() {
        field.HasFocus = true;
        field.SceneObject.Active = false;
        // Ended comes even though nothing was typed, with an empty text. Becoming active again
        // does not bring the focus back.
        Assert.Equal(["focus", "no focus", "ended "], said);
        field.SceneObject.Active = true;
        Do("lost");
        Assert.Equal("", field.Text);
    }
}
