/*
 * Feeds simulated keys, mouse, touches and sticks into the input devices and checks what Input
 * reports frame by frame. What is sent waits until a frame takes it, and a frame shows at most one
 * press or release of a key, so a quick press and release spread over two frames. Frames runs
 * frames and reads a text after each, often made by State or Fingers. The expected arrays
 * therefore read as a timeline with one entry a frame.
 */
using System.Numerics;
using Engine.Inputs;

namespace Engine.Tests;

public sealed class DeviceTests : EngineTest {
    static string State(Key key) => (Input.IsDown(key) ? "down " : "") + (Input.WentDown(key) ? "pressed " : "") + (Input.WentUp(key) ? "released" : "");

    static string[] Frames(int count, Func<string> read) => [.. Enumerable.Range(0, count).Select(_ => { App.RunFrames(1); return read().Trim(); })];

    [Fact]
    public void No_press_is_lost_and_each_key_shows_one_a_frame() {
        for (int i = 0; i < 2; i++) { SimulatedInput.Press(Key.W); SimulatedInput.Release(Key.W); }
        SimulatedInput.Press(Key.Q);
        Assert.Equal("", State(Key.W));
        // The four changes of W take four frames, while Q, sent after them, already shows in the
        // first.
        Assert.Equal(["down pressed|down pressed", "released|down", "down pressed|down", "released|down", "|down"],
            Frames(5, () => State(Key.W).Trim() + "|" + State(Key.Q).Trim()));
    }

    [Fact]
    public void Combined_keys_go_down_with_every_press_and_up_with_the_last_release() {
        SimulatedInput.Press(Key.LeftShift);
        Assert.Equal(["down pressed"], Frames(1, () => State(Key.Shift)));
        SimulatedInput.Press(Key.RightShift);
        // The second Shift key tells a new press although the combined key is already down.
        Assert.Equal(["down pressed", "down"], Frames(2, () => State(Key.Shift)));
        SimulatedInput.Release(Key.LeftShift);
        Assert.Equal(["down"], Frames(1, () => State(Key.Shift)));
        SimulatedInput.Release(Key.RightShift);
        SimulatedInput.Press(Key.MouseLeft);
        // The mouse button goes down as the last Shift key goes up, yet AnyKey is released: the
        // button does not count for it, whereas AnyWentDown does notice mouse buttons.
        Assert.Equal(["released|released", "|"], Frames(2, () => State(Key.Shift).Trim() + "|" + State(Key.AnyKey).Trim()));
    }

    [Theory]
    [InlineData(Key.W)]
    [InlineData(Key.MouseBack)]
    [InlineData(Key.PadSouth)]
    public void Any_press_is_told_once(Key key) {
        SimulatedInput.Press(key);
        Assert.Equal(["True", "False"], Frames(2, static () => $"{Input.AnyWentDown}"));
        SimulatedInput.Release(key);
        Assert.Equal(["False"], Frames(1, static () => $"{Input.AnyWentDown}"));
    }

    [Fact]
    public void A_click_is_where_the_mouse_was() {
        SimulatedInput.MoveMouse(10, 10);
        App.RunFrames(1);
        SimulatedInput.Click(100, 50);
        SimulatedInput.MoveMouse(300, 60);
        SimulatedInput.TurnWheel(2);
        SimulatedInput.Click(310, 60, Key.MouseRight);
        // What follows the first click waits until its release has been shown, so both frames of
        // the click see (100, 50). The later moves then come as one: 310 - 100 = 210 and 60 - 50 =
        // 10.
        Assert.Equal(["<100, 50> <90, 40> 0 down pressed|", "<100, 50> <0, 0> 0 released|",
            "<310, 60> <210, 10> 2 |down pressed", "<310, 60> <0, 0> 0 |released"],
            Frames(4, () => $"{Input.MousePosition} {Input.MouseMovement} {Input.Wheel.Y} {State(Key.MouseLeft).Trim()}|{State(Key.MouseRight).Trim()}"));
        Cursor.Locked = true;
        // With the cursor locked the position stands still, and only the movement of 330 - 310 =
        // 20 and 50 - 60 = -10 is told.
        SimulatedInput.MoveMouse(330, 50);
        Assert.Equal(["<310, 60> <20, -10>"], Frames(1, () => $"{Input.MousePosition} {Input.MouseMovement}"));
        App.ReportFocus(false);
        Cursor.Locked = true;                           // the game asks for it in each frame
        // Without focus the lock is not in force, but the wish is kept and holds again once the
        // focus is back.
        Assert.False(Cursor.Locked);
        App.ReportFocus(true);
        Assert.True(Cursor.Locked);
    }

    /// <summary>In a slow frame both have come, and the key may close what was clicked.</summary>
    [Fact]
    public void A_key_comes_after_the_click_before_it() {
        // W comes before the click and shares its first frame. Escape comes after the button's
        // release, which needs a second frame, and so waits for that one.
        SimulatedInput.Press(Key.W);
        SimulatedInput.Click(100, 50);
        SimulatedInput.Press(Key.Escape);
        Assert.Equal(["down pressed|down pressed|", "released|down|down pressed"],
            Frames(2, () => $"{State(Key.MouseLeft).Trim()}|{State(Key.W).Trim()}|{State(Key.Escape).Trim()}"));
    }

    /// <summary>
    /// Writes each finger as number, phase, x and signed movement, which is left out when zero, and
    /// then the mouse. With the button up nothing parts the two: "0Ended5018" is finger 0 ended at
    /// 50 and the mouse at 18.
    /// </summary>
    static string Fingers() =>
        string.Join(" ", Input.Touches.Select(t => $"{t.Finger}{t.Phase}{t.Position.X}{t.Movement.X:+0;-0;''}"))
        + (Input.IsDown(Key.MouseLeft) ? " mouse" : "") + Input.MousePosition.X;

    [Fact]
    public void Fingers_keep_their_order_and_the_first_is_the_mouse() {
        // Finger 1 touches first, so it leads the list and moves the mouse, whatever its number.
        SimulatedInput.Touch(1, 10, 0);
        SimulatedInput.Touch(0, 50, 0);
        SimulatedInput.Touch(1, 15, 0);
        Assert.Equal(["1Began10 0Began50 mouse10", "1Moved15+5 0Still50 mouse15"], Frames(2, Fingers));
        SimulatedInput.Touch(1, 18, 0);
        SimulatedInput.Lift(1);
        SimulatedInput.Touch(1, 30, 0);                 // a tap of the same finger right after it
        SimulatedInput.Lift(0);
        // The new touch of finger 1 waits a frame, so that its end is seen first. The lift of
        // finger 0, though sent last, is not held up by that.
        Assert.Equal(["1Ended18+3 0Ended5018", "1Began30 mouse30", "1Still30 mouse30"], Frames(3, Fingers));
        App.ReportFocus(false);
        Assert.Equal(["1Cancelled3030", "30"], Frames(2, Fingers));
    }

    [Fact]
    public void The_mouse_can_stand_in_for_two_fingers() {
        Screen.SetSize(200, 100);
        Input.MouseIsFinger = true;
        SimulatedInput.MoveMouse(20, 10);
        SimulatedInput.Press(Key.MouseLeft);
        SimulatedInput.Press(Key.Alt);
        // Alt adds a second finger, mirrored across the width: 200 - 20 = 180. It moves the
        // opposite way and ends with Alt, while the first stays until the button is released.
        Assert.Equal(["0Began20 1Began180 mouse20"], Frames(1, Fingers));
        SimulatedInput.MoveMouse(30, 10);
        SimulatedInput.Release(Key.Alt);
        Assert.Equal(["0Moved30+10 1Ended170-10 mouse30"], Frames(1, Fingers));
        SimulatedInput.Release(Key.MouseLeft);
        Assert.Equal(["0Ended3030", "30"], Frames(2, Fingers));
    }

    [Fact]
    public void Without_focus_everything_is_let_go() {
        SimulatedInput.Press(Key.W);
        // (3, 4) has a length of 5 and is brought back to 1, which leaves 0.6 for x.
        SimulatedInput.MoveSticks(new(3, 4), default);
        Assert.Equal(["down pressed 0.6"], Frames(1, () => State(Key.W) + Input.LeftStick.X));
        SimulatedInput.Press(Key.E);                    // still on its way
        App.ReportFocus(false);
        // W and the stick let go at once. The waiting press of E still shows for one frame and is
        // released in the next, so it is not lost.
        Assert.Equal(["released0|down pressed", "0|released"], Frames(2, () => State(Key.W).Trim() + Input.LeftStick.X + "|" + State(Key.E)));
    }

    [Fact]
    public void Keys_have_paths_and_names() {
        foreach (var key in Enum.GetValues<Key>()) Assert.Equal(key, Input.KeyAt(Input.PathOf(key)));
        foreach (var (key, path, name) in new[] {
            (Key.W, "/Keyboard/w", "W"), (Key.Digit1, "/Keyboard/1", "1"), (Key.LeftCtrl, "/Keyboard/leftCtrl", "Left Ctrl"), (Key.LeftMeta, "/Keyboard/leftMeta", "Left Meta"), (Key.Num5, "/Keyboard/num5", "Num 5"),
            (Key.F12, "/Keyboard/f12", "F12"), (Key.Semicolon, "/Keyboard/semicolon", ";"), (Key.MouseLeft, "/Mouse/left", "Mouse Left"), (Key.PadSouth, "/Gamepad/south", "A"), (Key.NumPlus, "/Keyboard/numPlus", "Num Plus") })
            Assert.Equal((path, name), (Input.PathOf(key), Input.DisplayName(key)));
        // Case does not matter. Whatever is not the full path of a key gives None, such as the
        // wheel, an empty text or a name without its device.
        Assert.Equal([Key.LeftCtrl, Key.MouseLeft, Key.None, Key.None, Key.None],
            new[] { "<keyboard>/LEFTCTRL", "<Mouse>/left", "<Keyboard>/wheel", "", "w" }.Select(Input.KeyAt));
        Assert.Equal((Key.A, Key.Menu), (Input.KeyboardKeys[0], Input.KeyboardKeys[^1]));
        Assert.False(Input.IsDown((Key)999));
    }

    [Fact]
    public void Text_fields_get_strokes_as_they_come() {
        TextInput.Start(default);
        SimulatedInput.Press(Key.A);
        SimulatedInput.Type("a");
        SimulatedInput.Release(Key.A);
        SimulatedInput.Press(Key.A);
        SimulatedInput.Type("a");
        SimulatedInput.Compose("ni");
        App.RunFrames(1);
        // Both presses of A appear within one frame, where Input would show only one. A key comes
        // with empty text, typed text comes with Key.None, and releases leave no entry.
        Assert.Equal([new(Key.A, ""), new(Key.None, "a"), new(Key.A, ""), new(Key.None, "a")], TextInput.Strokes);
        Assert.Equal("ni", TextInput.Composition);
    }

    [Fact]
    public void A_frame_of_input_allocates_nothing() {
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 20; i++) {
                SimulatedInput.Click(i, i);
                SimulatedInput.Touch(1, i, i);
                SimulatedInput.Press(Key.W);
                SimulatedInput.Release(Key.W);
                SimulatedInput.Lift(1);
                Devices.BeginFrame();
                TextInput.BeginFrame();
                for (int t = 0; t < Input.Touches.Count; t++) _ = Input.Touches[t];
            }
            // A press and its release need two frames, but each round above runs only one, so
            // changes pile up. These frames work off the rest, which is measured too.
            for (int i = 0; i < 60; i++) Devices.BeginFrame();
        }));
    }
}
