/*
 * Checks which events a ClickEvent and a ClickEventExpansion tell, and in which order, for taps,
 * long presses, drags and presses that are cut short. The constructor puts one control on a canvas
 * and has its events write their names into told. A test then moves a simulated mouse or finger
 * and compares that list, so the order of the names matters as much as their number. Events that
 * are not listened to by default, such as enter and exit, are added by the tests that need them.
 */
using Client.UI;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public sealed class ClickEventTests : EngineTest {
    readonly Canvas screen;
    readonly List<string> told = [];
    readonly ClickEvent control;

    /// <summary>
    /// xUnit makes a new instance for each test case, so told starts empty and the control has no
    /// clicks behind it.
    /// </summary>
    public ClickEventTests() {
        screen = Mouse.NewCanvas();
        control = Mouse.Plate(screen.Transform, 400, 300, 100, 100).SceneObject.Add<ClickEvent>();
        Listen(control.OnClickDown, "down");
        Listen(control.OnClickUp, "up");
        Listen(control.OnFixClick, "fixed");
        Listen(control.OnClick, "click");
        Listen(control.OnDoubleClick, "double");
        Listen(control.OnClickPress, "press");
        Listen(control.OnBeginDrag, "drag");
    }

    void Listen(ClickEventClass e, string name) => e.Add(() => told.Add(name));

    [Fact]
    public void A_tap_is_told_step_by_step_and_every_second_one_is_a_double_one() {
        for (int i = 0; i < 3; i++) Mouse.Click(400, 300);
        string[] tap = ["down", "up", "fixed", "click"];
        // The second tap tells "double" right after its "down" and then goes on as usual. The
        // third is a plain tap again: a double click uses up both taps, so three in a row don't
        // make two.
        Assert.Equal([.. tap, "down", "double", .. tap[1..], .. tap], told);
    }

    [Fact]
    public void A_finger_that_is_off_the_screen_points_at_nothing() {
        Listen(control.OnClickEnter, "enter");
        Listen(control.OnClickExit, "exit");
        SimulatedInput.Touch(0, 400, 300);
        App.RunFrames(1);
        SimulatedInput.Lift(0);
        App.RunFrames(3);
        Assert.Equal(("enter", "exit", false), (told[0], told[^1], Pointer.IsOverUI()));
        // The mouse is at nearly the same spot as the finger was. It has to enter anew, which
        // shows that the exit was complete.
        Mouse.Move(401, 300);
        Assert.Equal("enter", told[^1]);
    }

    [Fact]
    public void A_long_press_is_told_once_and_then_in_every_frame_until_the_pointer_leaves() {
        int frames = 0;
        control.OnLongPress.Add(() => frames++);
        Mouse.Press(400, 300);
        App.RunFrames(30);
        Assert.Equal(["down", "press"], told);
        // Of the 30 frames some pass before the press counts as long, and the rest call
        // OnLongPress once each. The range leaves room for where exactly it begins.
        Assert.InRange(frames, 20, 26);
        Mouse.Move(600, 300);
        int seen = frames;
        // Coming back with the button still down doesn't resume the long press, so the count stays
        // at what it was after leaving.
        Mouse.Move(400, 300);
        App.RunFrames(5);
        Mouse.Release();
        Assert.Equal(seen, frames);
        Assert.DoesNotContain("fixed", told);
    }

    [Fact]
    public void A_press_ends_when_its_control_is_hidden_and_sizes_come_back() {
        var rect = (UIRect)control.Transform;
        rect.LocalScale = new(2, 2, 2);
        // Copied inactive, so that it can be set up before it wakes. The scale of 2 comes along,
        // the listeners must not: a "down" from the original's would spoil the list at the end.
        var other = rect.SceneObject.Copy(screen.Transform, startInactive: true);
        var copy = other.Get<ClickEvent>()!;
        (copy.m_ClickChangeScale, copy.TargetGraphic) = (true, other.Get<Image>());
        control.SceneObject.Active = false;
        other.Active = true;
        Listen(copy.OnClickUp, "up");
        Listen(copy.OnBeginDrag, "drag");
        Listen(copy.OnClickExit, "exit");
        Mouse.Press(400, 300);
        // While pressed the scale is 0.9 itself, not 0.9 times the 2 that it had. The old scale
        // therefore has to be remembered, and comes back when the control is hidden.
        Assert.Equal(new(0.9f, 0.9f, 1), other.Transform.LocalScale);
        Mouse.Pull(410, 300);
        // Hiding it ends the press at once with "up" and "exit". The release after it finds
        // nothing pressed and adds no second "up".
        other.Active = false;
        Mouse.Release();
        Assert.Equal(new(2, 2, 2), other.Transform.LocalScale);
        Assert.Equal(["drag", "up", "exit"], told);
    }

    [Fact]
    public void A_press_ends_with_its_control_whatever_else_is_held() {
        var taker = Mouse.Plate(screen.Transform, 200, 300, 100, 100).SceneObject.Add<ClickEventExpansion>();
        taker.RaycastPassThrough = true;
        Listen(taker.OnClickUp, "taker up");
        Mouse.Press(200, 300);
        // A second button goes down while the left one is held. It must not keep the press alive:
        // "up" is told as soon as the control is hidden, with no frame run in between.
        SimulatedInput.Press(Key.MouseRight);
        App.RunFrames(1);
        taker.SceneObject.Active = false;
        Assert.Equal(["taker up"], told);
    }

    [Theory]
    [InlineData(700), InlineData(550)]                  // from nothing, and from another control
    public void A_press_that_slides_onto_it_can_be_taken_over(float from) {
        var taker = Mouse.Plate(screen.Transform, 200, 300, 100, 100).SceneObject.Add<ClickEventExpansion>();
        Mouse.Plate(screen.Transform, 550, 300, 60, 60).SceneObject.Add<Button>();
        Listen(taker.OnClickEnter, "taker enter");
        Listen(taker.OnClickUp, "taker up");
        Listen(taker.OnClick, "taker click");
        Mouse.Move(200, 300);
        // Leaves the control and clicks on an empty spot, so that the press that follows starts
        // from a settled state. What was told until then is cleared below.
        Mouse.Click(from, 100);
        Mouse.Press(from, 300);
        told.Clear();
        Mouse.Move(200, 300);
        // The button went down elsewhere, yet the release over the control counts as a full click.
        Mouse.Release();
        Assert.Equal(["taker enter", "taker up", "taker click"], told);
    }

    [Fact]
    public void Who_scrolls_the_list_around_it_clicks_nothing() {
        var list = Mouse.Plate(screen.Transform, 400, 300, 300, 300).SceneObject.Add<ScrollView>();
        list.Content = Mouse.Plate(list.Transform, 400, 300, 300, 900);
        control.Transform.SetParent(list.Content);
        Mouse.Press(400, 300);
        // Ten pixels are enough to make it a drag. The list takes over, so "up" comes without
        // "fixed" or "click".
        Mouse.Pull(400, 310, 1);
        Mouse.Release();
        Assert.Equal(["down", "drag", "up"], told);
    }

    [Fact]
    public void What_lies_behind_is_clicked_as_well_when_pointers_pass_through() {
        var below = Mouse.Plate(screen.Transform, 400, 300, 60, 60).SceneObject.Add<Button>();
        // The first sibling is drawn first and so lies behind the control.
        below.Transform.SiblingIndex = 0;
        below.Clicked.Add(() => told.Add("below"));
        control.RaycastPassThrough = true;
        Mouse.Click(400, 300);
        // Sorted, because the order between the two controls is not part of what is promised here.
        Assert.Equal(["below", "click", "down", "fixed", "up"], told.Order());
        told.Clear();
        Mouse.Press(700, 300);
        Mouse.Pull(400, 300);
        Mouse.Release();
        Assert.Contains("click", told);
    }
}
