/*
 * Plays simulated mouse and touch input against the drag components and checks where things land,
 * which callbacks run and in what order. A test puts plates on a canvas, adds a draggable, a drag
 * button, a press button or a drop trigger, and then presses, pulls and releases. The callbacks
 * write words into told, which the asserts read as an ordered log, so a missing, doubled or
 * misplaced call fails the test. App.RunFrames stands where a component needs time or a frame to
 * react before the next input.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public class DragTests : EngineTest {
    readonly Canvas screen;
    /// <summary>
    /// xUnit builds a new instance for each test case, so the log starts empty; tests with several
    /// phases clear it themselves or compare only its tail.
    /// </summary>
    readonly List<string> told = [];

    public DragTests() => screen = Mouse.NewCanvas();

    [Fact]
    public void An_item_goes_over_everything_and_back_under_its_parent() {
        var list = Mouse.Plate(screen.Transform, 400, 300, 300, 300, "list");
        var item = Mouse.Plate(list, 400, 300, 60, 60, "item").SceneObject.Add<Draggable>();
        // A sibling after the item makes the later index check meaningful: an item merely appended
        // to the list on release would come back at index 1 instead of 0.
        var last = Mouse.Plate(list, 500, 400, 10, 10, "last");
        item.m_kLuaOnDragEnd = (_, _, x, y) => told.Add($"{x} {y}");
        Mouse.Press(410, 310);
        Mouse.Pull(610, 210);
        // While pulled, the item hangs under a node of its own directly below the canvas, and its
        // image is no pointer target, so it does not hide from the pointer what lies beneath it.
        Assert.Equal((screen.Transform, false), (item.Transform.Parent!.Parent, item.SceneObject.Get<Image>()!.PointerTarget));
        Mouse.Release();
        // The end callback gets the pointer's position at release, (610, 210), not the centre of
        // the item.
        Assert.Equal((list, 0, true, "610 210"),
            (item.Transform.Parent, item.Transform.SiblingIndex, item.SceneObject.Get<Image>()!.PointerTarget, told.Single()));
        var place = Mouse.PlaceOf(item);
        // The pull moves by (200, -100), which would take the plate from (400, 300) to (600, 200)
        // if no movement were lost; the margin of 60 covers the stretch before the drag is
        // noticed.
        Assert.True(Vector2.Distance(place, new(600, 200)) < 60, "It follows from where it is noticed");
        // With IsRebound set, a drag must end exactly where it began, hence the comparison without
        // a margin.
        item.IsRebound = true;
        Mouse.Drag(place.X, place.Y, 300, 300);
        Assert.Equal(place, Mouse.PlaceOf(item));

        Mouse.Press(place.X, place.Y);
        Mouse.Pull(300, 300);
        // At this moment the item is not below the list, so destroying the list does not take it
        // along by itself. It must still die with its list, and the empty canvas shows that the
        // node which carried it is gone too. The late release then has nothing left to act on.
        list.SceneObject.DestroyNow();
        App.RunFrames(2);
        Assert.False(item.Alive() || last.Alive());
        Assert.Equal(0, screen.Transform.ChildCount);
        Mouse.Release();
    }

    [Fact]
    public void Steep_drags_go_to_the_list_and_flat_ones_move_a_copy() {
        var rig = new ScrollRig();
        rig.Content.Size = new(300, 900);
        rig.View.Position = new(100, 600, 0);
        var item = Mouse.Plate(rig.Content, 200, 500, 80, 80).SceneObject.Add<Draggable>();
        (item.m_Mode, item.m_kOtherDragSceneNode) = (Draggable.DragMode.DragCopy, rig.View.SceneObject);
        item.m_kLuaOnDragBegin = (_, _, _, _) => told.Add("begin");
        Mouse.Press(200, 500);
        // The pull is 10 across and 80 along y, steep enough for the scroll view to get it instead
        // of the item.
        Mouse.Pull(210, 580);
        Assert.True(rig.Scroll.IsDragging);
        // Disabling the item in mid-drag must also end the drag it passed on, or the list would go
        // on scrolling with nobody to stop it.
        item.Enabled = false;
        Assert.False(rig.Scroll.IsDragging);
        Mouse.Release();
        Assert.Empty(told);
        item.Enabled = true;
        // The list may have scrolled, so the item's position is read again rather than taken as
        // (200, 500).
        var (x, y) = (item.Transform.Position.X, item.Transform.Position.Y);
        Mouse.Press(x, y);
        Mouse.Pull(x + 100, y + 10);
        // In DragCopy mode the item itself stays under the content; only its copy travels.
        Assert.Equal(("begin", rig.Content, false), (told.Single(), item.Transform.Parent, rig.Scroll.IsDragging));
        Mouse.Release();
        Assert.Null(Scene.FindObject("TopPanel", true));
    }

    [Fact]
    public void A_pulled_copy_finds_where_it_can_be_dropped_and_ends_once() {
        var button = Mouse.Plate(screen.Transform, 200, 300, 100, 100).SceneObject.Add<UIDragButton>();
        var target = Mouse.Plate(screen.Transform, 600, 300, 100, 100).SceneObject.Add<UIDragTrigger>();
        // The button is its own drag object, so what gets pulled is a copy of the button.
        button.m_kDragObj = button.SceneObject;
        button.onDragBegin = () => told.Add("begin");
        button.onDragEnd = () => told.Add("end");
        button.onPointerClick = () => told.Add("click");
        target.onPointerEnter = () => told.Add("over");
        target.onPointerExit = () => told.Add("off");
        Mouse.Press(200, 300);
        Mouse.Pull(600, 300);
        // Three children are the button, the target and the copy.
        Assert.Equal((3, true), (screen.Transform.ChildCount, button.GetIsDragging()));
        Mouse.Release();
        // The end comes before the exit, so a handler of onDragEnd still runs while the pointer
        // counts as over the target. No click follows a drag.
        Assert.Equal(["begin", "over", "end", "off"], told);
        Assert.Equal(2, screen.Transform.ChildCount);

        told.Clear();
        Mouse.Press(200, 300);
        Mouse.Pull(400, 300);
        // Switching the button off ends the drag and removes the copy; the release afterwards must
        // not report a second end.
        button.SceneObject.Active = false;
        App.RunFrames(1);
        Mouse.Release();
        Assert.Equal(("begin end", 2), (string.Join(" ", told), screen.Transform.ChildCount));

        told.Clear();
        button.SceneObject.Active = true;
        button.m_kDragType = UIDragButton.DragType.DragByAngleVertical;
        // A pull of 5 across and 40 along y starts no drag with this type, so the release still
        // counts as a click.
        Mouse.Drag(200, 300, 205, 340);
        Assert.Equal(["click"], told);
    }

    [Fact]
    public void A_tap_beside_a_panel_closes_it_when_it_ends_but_not_one_in_front() {
        var panel = Mouse.NewCanvas(5);
        var close = Mouse.Plate(panel.Transform, 300, 300, 200, 200).SceneObject.Add<ExtendButton>();
        Mouse.Plate(screen.Transform, 700, 300, 100, 100);
        Mouse.Plate(Mouse.NewCanvas(9).Transform, 700, 500, 100, 100);
        close.Clicked.Add(() => told.Add("close"));
        close.onBeginDrag = () => told.Add("drag");
        // The counts add up over the four taps: (700, 500) is covered by the canvas of order 9 and
        // closes nothing, (700, 300) hits a plate behind the panel, (900, 100) hits nothing, and
        // (300, 300) hits the button itself.
        foreach (var (x, y, count) in ((float, float, int)[])[(700, 500, 0), (700, 300, 1), (900, 100, 2), (300, 300, 3)]) {
            int before = told.Count;
            Mouse.Press(x, y);
            Assert.Equal(before, told.Count);
            Mouse.Release();
            Assert.Equal(count, told.Count);
        }
        Mouse.Press(900, 100);
        // The plate appears in front between press and release, so this tap must not close the
        // panel, nor may it do so later, once the plate is gone and the mouse moves on.
        var front = Mouse.Plate(Mouse.NewCanvas(9).Transform, 900, 100, 100, 100);
        Mouse.Release();
        front.SceneObject.DestroyNow();
        Mouse.Move(900, 200);
        Assert.Equal(3, told.Count);
        Mouse.Drag(900, 100, 900, 200);
        // The first three entries are the closes from the loop. A drag beside the panel reports
        // its start and still closes on release.
        Assert.Equal(["drag", "close"], told[3..]);
    }

    [Fact]
    public void Held_still_a_button_gives_a_copy_that_follows_the_press() {
        var button = Mouse.Plate(screen.Transform, 200, 300, 100, 100).SceneObject.Add<PressDragButton>();
        var thing = Mouse.Plate(screen.Transform, 50, 50, 20, 20);
        thing.SetAnchors(new(0, 1), Vector2.One);           // as it may lie in a list
        thing.Pivot = Vector2.UnitY;
        (button.m_DragObj, button.m_PressTimeThreshold) = (thing.SceneObject, 0.01f);
        button.onDragEnd = () => told.Add("end");
        Mouse.Press(200, 300);
        // Five frames must outlast the threshold of 0.01 seconds, so the copy is there before the
        // pointer has moved.
        App.RunFrames(5);
        Assert.Equal(3, screen.Transform.ChildCount);
        Mouse.Pull(400, 350);
        var copy = (UIRect)screen.Transform.Child(2);
        // The original is stretched between anchors and has a corner pivot. The copy must be
        // centred on the pointer and still keep the original's size.
        Assert.Equal((new Vector2(400, 350), new(0.5f), thing.Size), (Mouse.PlaceOf(copy), copy.Pivot, copy.Size));
        Mouse.Release();
        Assert.Equal(("end", 2), (told.Single(), screen.Transform.ChildCount));
    }

    [Fact]
    public void Clicks_and_long_presses_take_their_time_also_while_the_game_stands_still() {
        // At scale 0 scaled time does not advance, so the waits below pass only if presses are
        // measured in unscaled time.
        Time.Scale = 0;
        var button = Mouse.Plate(screen.Transform, 200, 300, 100, 100).SceneObject.Add<UIDragButton>();
        button.onPointerDoubleClick = () => told.Add("double");
        button.onPointerLongPressOnce = () => told.Add("long");
        Mouse.Click(200, 300);
        App.RunFrames(60);
        Mouse.Click(200, 300);
        Assert.Empty(told);
        // The second click came 60 frames after the first, too late for a pair; this one follows
        // the second at once and completes it.
        Mouse.Click(200, 300);
        Mouse.Press(200, 300);
        App.RunFrames(60);
        Mouse.Release();
        Assert.Equal(["double", "long"], told);
    }

    [Theory]
    [InlineData(false), InlineData(true)]
    public void What_is_pulled_out_of_one_window_is_dropped_on_another(bool isHeldFirst) {
        // Each window is a nested canvas with its own sorting order, and the plate inside it is
        // returned as the parent for further things.
        UIRect Window(int order, float x) {
            var window = new SceneObject("window", screen.Transform).Add<Canvas>();
            (window.OwnOrder, window.SortingOrder) = (true, order);
            return Mouse.Plate(window.Transform, x, 300, 300, 300);
        }
        // The shop, at 102, sorts above the bag, at 101, so a thing pulled along in the bag's
        // order would pass behind the shop.
        UIRect bag = Window(101, 200), shop = Window(102, 600), thing = Mouse.Plate(bag, 200, 300, 80, 80);
        if (isHeldFirst) {
            var held = thing.SceneObject.Add<PressDragButton>();
            (held.m_DragObj, held.m_PressTimeThreshold) = (thing.SceneObject, 0.01f);
        } else thing.SceneObject.Add<UIDragButton>().m_kDragObj = thing.SceneObject;
        shop.SceneObject.Add<UIDragTrigger>().onPointerEnter = () => told.Add("over");
        Mouse.Press(200, 300);
        // The held variant makes its copy only after its threshold; the other variant just waits
        // here.
        App.RunFrames(5);
        Mouse.Pull(600, 300);
        App.RunFrames(1);
        Assert.Equal(("over", new Vector2(600, 300)), (told.Single(), Mouse.PlaceOf(Pointer.Hits[0].Target!.Transform)));
        Mouse.Release();
    }

    [Fact]
    public void A_second_finger_does_not_change_where_a_thing_is_dropped() {
        var place = Mouse.Plate(screen.Transform, 600, 300, 100, 100).SceneObject.Add<UIDragTrigger>();
        (place.onPointerEnter, place.onPointerExit) = (() => told.Add("over"), () => told.Add("gone"));
        var button = Mouse.Plate(screen.Transform, 200, 300, 100, 100).SceneObject.Add<UIDragButton>();
        button.m_kDragObj = button.SceneObject;
        (button.onDragBegin, button.onDragEnd) = (() => told.Add("begin"), () => told.Add("end"));
        // The first finger moves from x = 200 to 600 in steps of 100, one per frame, and rests on
        // the target.
        for (int i = 0; i <= 4; i++) {
            SimulatedInput.Touch(0, 200 + i * 100, 300);
            App.RunFrames(1);
        }
        // The second finger lands on the button and slides 60 along it, which must neither begin
        // another drag nor draw the first one off the target.
        foreach (float x in (float[])[200, 230, 260]) {
            SimulatedInput.Touch(1, x, 300);
            App.RunFrames(2);
        }
        SimulatedInput.Lift(0);
        App.RunFrames(2);
        Assert.Equal(["begin", "over", "end", "gone"], told);
    }
}
