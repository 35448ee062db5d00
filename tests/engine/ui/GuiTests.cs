/*
 * Runs immediate-mode controls in a live app and checks what clicks, the wheel and keys do to the
 * values they return. New puts a panel in the scene, and the panel calls its Content in each pass
 * of OnGui; Content calls the controls and writes their results into locals of the test. Hand then
 * works the pointer frame by frame, and the test compares those locals. At least one frame is run
 * before the first click, so the controls have been shown once by then.
 */
using System.Numerics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public class GuiTests : EngineTest {
    readonly Hand hand;

    public GuiTests() => hand = new();

    sealed class Panel : Component {
        public Action Content = () => { };
        public int Passes;
        /// <summary>
        /// One frame calls this more than once (a test below counts 2 passes), so Content may only
        /// add to a counter when a control reports a press.
        /// </summary>
        protected override void OnGui() { Passes++; Content(); }
    }

    static Panel New(Action content) {
        var panel = new SceneObject("panel").Add<Panel>();
        panel.Content = content;
        return panel;
    }

    /// <summary>
    /// Takes places as Gui does, from the top, and turns them over for the pointer, whose y starts
    /// at the bottom. Runs two frames, one for the press and one for the release.
    /// </summary>
    void Click(float x, float y) => hand.Click(x, Screen.Height - y);

    [Fact]
    public void A_press_belongs_to_the_panel_alone() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        // Fills the canvas behind the panel, so its click count shows which presses the panel let
        // through.
        var below = new SceneObject("below", canvas.Transform).Add<Image>();
        below.Rect.Fill();
        var button = below.SceneObject.Add<Button>();
        int clicks = 0, pressed = 0;
        button.Clicked.Add(() => clicks++);
        bool on = false;
        int choice = 1;
        var panel = New(() => {
            if (Gui.Button(new(10, 10, 100, 30), "One")) pressed++;
            on = Gui.Toggle(new(10, 50, 100, 30), on, "Two");
            choice = Gui.Choice(new(10, 100, 200, 60), choice, ["a", "b", "c", "d"], 2);
            Gui.Label(new(10, 200, 100, 30), "Text");
        });
        App.RunFrames(1);
        Assert.Equal(2, panel.Passes);
        Click(20, 20);
        Click(20, 60);
        // Four choices in 2 columns make two rows of 30. A y of 150 is 50 below the top of the
        // block, so the second row and left column give index 2.
        Click(20, 150);
        Assert.Equal((1, true, 2, 0), (pressed, on, choice, clicks));
        Assert.True(Pointer.IsOverUI());
        Click(20, 210);                                 // texts let it through
        Assert.Equal((1, 1), (pressed, clicks));
        // A press that begins on "One" and ends elsewhere counts for neither side: the panel's
        // button wants the release too, and the button below never got the press.
        hand.Move(20, Screen.Height - 20);
        hand.Press();
        hand.Move(300, 300);
        hand.Release();
        Assert.Equal((1, 1), (pressed, clicks));
        // With the panel gone, the same place that pressed "One" before now reaches the canvas.
        panel.Enabled = false;
        App.RunFrames(1);
        Click(20, 20);
        Assert.Equal((1, 2), (pressed, clicks));
    }

    [Fact]
    public void A_place_can_be_made_as_high_as_its_text() {
        var style = new GuiStyle(GuiStyle.Label) { Wrap = true };
        float wide = 0, narrow = 0, next = 0;
        New(() => {
            wide = Gui.HeightOf("The lanterns are lit", style, 1000);
            // At 80 wide the text has to wrap. The height follows the number of lines and not the
            // words, so the short "Lit" is as high as the long text on its one line.
            narrow = Gui.HeightOf("The lanterns are lit", style, 80);
            Gui.Label(new(0, 0, 80, narrow), "The lanterns are lit", style);
            next = Gui.HeightOf("Lit", style, 80);
        });
        App.RunFrames(1);
        Assert.True(wide > 0 && narrow > 1.5f * wide);
        Assert.Equal(wide, next);
    }

    [Fact]
    public void Controls_flow_in_rows_and_columns() {
        // Without margin and padding the edges can be worked out from the sizes alone.
        var small = new GuiStyle(GuiStyle.Button) { FontSize = 10 };
        (small.Margin, small.Padding) = (new(), new());
        string pressed = "";
        New(() => {
            using (Gui.Area(new(100, 100, 300, 200))) {
                using (Gui.Row()) {
                    if (Gui.Button("a", small, 50, 20)) pressed += "a";
                    Gui.Space();
                    if (Gui.Button("b", small, 50, 20)) pressed += "b";
                }
                if (Gui.Button("c", small, Gui.Full, 20)) pressed += "c";
                Gui.Space(30);
                // Takes what is left of the area: 200 - 20 - 20 - 30 = 130, from y 170 to 300. "d"
                // and "e" share the width, 150 each.
                using (Gui.Row(null, Gui.Full, Gui.Full)) {
                    if (Gui.Button("d", small, Gui.Full, Gui.Full)) pressed += "d";
                    if (Gui.Button("e", small, Gui.Full, 10)) pressed += "e";
                }
            }
        });
        App.RunFrames(1);
        // Points just inside and outside the edges. (151, 110) falls in the gap between "a" and
        // "b", (250, 150) in the space of 30. "e" is 10 high and centred in its row, 230 to 240,
        // so 235 hits it and 181 does not: seven presses from ten clicks.
        ReadOnlySpan<(float, float)> places = [
            (101, 101), (149, 119), (151, 110), (399, 101), (250, 130),
            (250, 150), (249, 171), (101, 299), (251, 235), (251, 181),
        ];
        foreach (var (x, y) in places) Click(x, y);
        Assert.Equal("aabcdde", pressed);
    }

    [Fact]
    public void What_is_left_of_a_column_goes_to_what_fills_it() {
        var small = new GuiStyle(GuiStyle.Button) { FontSize = 10 };
        (small.Margin, small.Padding) = (new(), new());
        Vector2 offset = default;
        string pressed = "";
        New(() => {
            using (Gui.Area(new(0, 0, 300, 400)))
            using (Gui.Column(null, 200, 200)) {
                if (Gui.Button("a", small, Gui.Full, 20)) pressed += "a";
                // The nine buttons need 450, but the scroll gets just the 160 between "a" and "b",
                // from y 20 to 180. A click at 130 is 110 down the list and hits button 2.
                using (Gui.Scroll(ref offset)) for (int i = 0; i < 9; i++) if (Gui.Button($"{i}", small, Gui.Full, 50)) pressed += i;
                if (Gui.Button("b", small, Gui.Full, 20)) pressed += "b";
            }
        });
        App.RunFrames(1);
        foreach (int y in (int[])[10, 30, 130, 190]) Click(50, y);
        Assert.Equal("a02b", pressed);
    }

    [Fact]
    public void A_window_is_dragged_scrolled_and_can_end_itself() {
        var place = new Rect(50, 50, 200, 100);
        Vector2 offset = default;
        var pressed = new List<string>();
        // Declared before it is set because the window's content refers to it; a press can come
        // only after New has returned.
        Panel? panel = null;
        panel = New(() => place = Gui.Window(7, place, id => {
            using (Gui.Scroll(ref offset, height: 60))
                for (int i = 0; i < 20; i++) if (Gui.Button($"{i}", height: 30)) { pressed.Add($"{id} {i}"); if (i == 5) panel!.DestroyNow(); }
            Gui.DragWindow(new(0, 0, 1000, 30));
        }, "Tools", minWidth: 250));
        App.RunFrames(2);
        // The width is raised from 200 to the minimum of 250, and the height comes from the
        // content.
        Assert.Equal((250, 112), (place.Width, place.Height));
        // Takes hold in the upper 30 of the window, where DragWindow listens, and moves 20 right
        // and 30 down: (50, 50) becomes (70, 80).
        hand.Move(100, Screen.Height - 60);
        hand.Press();
        hand.Move(120, Screen.Height - 90);
        hand.Release();
        Assert.Equal(new Vector2(70, 80), place.Position);
        hand.Move(100, Screen.Height - 130);
        // Turning the wheel down is negative and moves the list on, 60 for each step here.
        hand.Turn(-2);
        Assert.Equal(120, offset.Y);
        Click(90, 150);
        Assert.Equal("7 4", Assert.Single(pressed));
        hand.Turn(1);
        hand.Turn(-2);
        Click(90, 138);
        Assert.Equal("7 5", pressed[1]);
        // Button 5 destroyed the panel from inside its own window, so this click finds nothing and
        // the list stays at two.
        Click(90, 138);
        Assert.Equal(2, pressed.Count);
    }

    [Fact]
    public void A_text_field_takes_what_is_typed_while_it_has_the_keyboard() {
        string first = "ab", second = "";
        New(() => {
            first = Gui.TextField(new Rect(10, 10, 200, 30), first, 4);
            second = Gui.TextField(new Rect(10, 50, 200, 30), second);
        });
        void Type(string text) { TextInput.TakeText(text); App.RunFrames(2); }
        void Press(Key key, bool ctrl = false) { TextInput.TakeKey(key, ctrl: ctrl); App.RunFrames(2); }
        App.RunFrames(1);
        // No field has been clicked yet, so this "x" is lost.
        Type("x");
        // Right of the text, which puts the caret behind "ab". The limit of 4 then drops the "e"
        // of "cde", and Home with Delete takes the "a" away: "bcd".
        Click(200, 20);
        Type("cde");
        Press(Key.Home);
        Press(Key.Delete);
        Assert.Equal(("bcd", ""), (first, second));
        Press(Key.A, ctrl: true);
        Press(Key.X, ctrl: true);
        Click(20, 60);
        Press(Key.V, ctrl: true);
        Assert.Equal(("", "bcd"), (first, second));
        // Enter ends the writing, so the "x" after it goes nowhere.
        Press(Key.Enter);
        Type("x");
        Assert.Equal("bcd", second);
    }

    [Fact]
    public void A_press_on_a_button_elsewhere_ends_the_writing() {
        var below = new SceneObject("below", new SceneObject("canvas").Add<Canvas>().Transform).Add<Image>();
        below.Rect.Fill();
        below.SceneObject.Add<Button>();
        New(() => Gui.TextField(new Rect(10, 10, 200, 30), ""));
        App.RunFrames(1);
        Click(100, 20);
        Assert.True(TextInput.IsOn);
        Click(100, 200);
        Assert.False(TextInput.IsOn);
    }

    [Fact]
    public void The_matrix_moves_what_is_hit_and_begins_anew_in_each_panel() {
        int first = 0, second = 0;
        New(() => {
            // Twice as large and 100 to the right, the button covers x 100 to 200 and y 0 to 100.
            // If the matrix lasted into the next panel, the click at (10, 10) would miss there;
            // (60, 60) lies outside both.
            Gui.Matrix = Matrix4.Pose(new(100, 0, 0), Quaternion.Identity, new(2));
            if (Gui.Button(new(0, 0, 50, 50), "")) first++;
        });
        New(() => { if (Gui.Button(new(0, 0, 50, 50), "")) second++; });
        App.RunFrames(1);
        Click(190, 90);
        Click(10, 10);
        Click(60, 60);
        Assert.Equal((1, 1), (first, second));
    }
}
