/*
 * Checks that taps, holds and drags are judged by the time at which input was sent, even when a
 * frame lasts half a second. After goes through five frames: before each it sends the steps that
 * fall into its span, stamped through DeviceQueue.SentAt. Handlers add what they hear to told,
 * which After returns as one text.
 */
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

/// <summary>Pictures that take half a second: what the player does meanwhile is what it would be at sixty a second.</summary>
public sealed class SlowFrameTests : EngineTest {
    const float Frame = 0.5f;
    readonly List<string> told = [];

    // Each step happens at its second, whatever frame hears of it.
    string After(params (double At, Action Does)[] steps) {
        double begin = Time.Real;
        for (int i = 0; i < 5; i++) {
            // Steps are sent in the order given, so those of one frame have to be listed by time.
            // A step at 2.5 seconds or later falls into no frame and never happens.
            foreach (var (at, does) in steps) {
                if (at < i * Frame || at >= (i + 1) * Frame) continue;
                DeviceQueue.SentAt = begin + at;
                does();
            }
            App.RunFrames(1, Frame);
        }
        return string.Join(", ", told);
    }

    [Theory]
    [InlineData(0.05, 0.25, "tap")]
    [InlineData(0.05, 0.45, "tap")]
    [InlineData(0.45, 0.75, "tap")]
    [InlineData(0.05, 0.95, "long")]
    [InlineData(0.4, 1.1, "long")]
    public void A_click_is_as_long_as_the_button_was_down(double pressed, double released, string expected) {
        // From 0.45 to 0.75 touches two frames but lasts only 0.3 seconds, so it is a tap; 0.4 to
        // 1.1 lasts 0.7 and is long. A long press is not followed by a tap.
        Gestures.Tapped += _ => told.Add("tap");
        Gestures.LongPressed += _ => told.Add("long");
        Assert.Equal(expected, After((pressed, static () => SimulatedInput.Press(Key.MouseLeft)),
            (released, static () => SimulatedInput.Release(Key.MouseLeft))));
    }

    [Theory]
    [InlineData(Interaction.Tap, 0.1, 0.2, "performed")]
    [InlineData(Interaction.Tap, 0.4, 0.55, "performed")]
    [InlineData(Interaction.Tap, 0.1, 0.4, "cancelled")]
    [InlineData(Interaction.Hold, 0.05, 0.2, "cancelled")]
    [InlineData(Interaction.Hold, 0.05, 0.49, "performed, cancelled")]
    [InlineData(Interaction.SlowTap, 0.3, 0.9, "performed")]
    public void Keys_are_held_as_long_as_the_player_held_them(Interaction interaction, double pressed, double released, string expected) {
        // From 0.05 to 0.49 both changes reach the same frame, yet the 0.44 seconds between them
        // are enough for a hold, which performs before the release cancels it.
        var action = new InputAction("", "<Keyboard>/a") { Interaction = interaction, Enabled = true };
        action.Performed += _ => told.Add("performed");
        action.Cancelled += _ => told.Add("cancelled");
        Assert.Equal(expected, After((pressed, static () => SimulatedInput.Press(Key.A)), (released, static () => SimulatedInput.Release(Key.A))));
    }

    sealed class Dragged : Component, IPointerDrag {
        public List<string> Told = [];
        public void OnBeginDrag(PointerEvent e) => Told.Add("begin");
        public void OnDrag(PointerEvent e) => Told.Add($"drag {e.Movement.X}");
        public void OnEndDrag(PointerEvent e) => Told.Add("end");
    }

    [Fact]
    public void What_is_dragged_within_one_picture_goes_all_the_way() {
        var box = new SceneObject("box", new SceneObject("canvas").Add<Canvas>().Transform);
        box.Add<Image>().Rect.Size = new(4000, 4000);
        // Puts the test's list in place of the component's own, so that After returns its lines.
        box.Add<Dragged>().Told = told;
        // All five steps fall into the first frame, and the two moves arrive as one drag from
        // where the button went down: 190 - 100 = 90.
        Assert.Equal("begin, drag 90, end", After(
            (0.1, static () => SimulatedInput.MoveMouse(100, 100)),
            (0.1, static () => SimulatedInput.Press(Key.MouseLeft)),
            (0.2, static () => SimulatedInput.MoveMouse(150, 100)),
            (0.3, static () => SimulatedInput.MoveMouse(190, 100)),
            (0.4, static () => SimulatedInput.Release(Key.MouseLeft))));
    }
}
