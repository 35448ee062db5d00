/*
 * Checks who gets which pointer event, and in what order. Components derived from Teller write
 * each event they receive into one list under the name of their object; Add puts images for them
 * on the canvas, Hand moves the pointer, and Take returns and empties the list. Other tests ask
 * Pointer directly what lies under a point, or listen to its Progress. Positions count from the
 * lower left corner.
 */
using System.Numerics;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public class PointerTests : EngineTest {
    /// <summary>
    /// Static because the components are made by the scene and know nothing of the test. It
    /// therefore outlives each test, and the constructor empties it.
    /// </summary>
    static readonly List<string> told = [];
    readonly Canvas canvas;
    readonly Hand hand;

    public PointerTests() {
        told.Clear();
        (canvas, hand) = (new SceneObject("canvas").Add<Canvas>(), new());
    }

    abstract class Teller : Component, IPointerHandler {
        public virtual bool Handles(PointerEventKind kind, PointerEvent e) => true;
        /// <summary>
        /// The left button goes without a name; a right press reads "button down Right".
        /// </summary>
        protected void Tell(string what, PointerEvent e) => told.Add($"{Name} {what}{(e.Button == PointerButton.Left ? "" : " " + e.Button)}");
    }
    sealed class Hover : Teller, IPointerHover {
        public void OnPointerEnter(PointerEvent e) => Tell("enter", e);
        public void OnPointerExit(PointerEvent e) => Tell("exit", e);
    }
    class Press : Teller, IPointerPress, IPointerClick {
        public void OnPointerDown(PointerEvent e) => Tell("down", e);
        public void OnPointerUp(PointerEvent e) => Tell("up", e);
        public void OnPointerClick(PointerEvent e) => Tell("click", e);
    }
    sealed class Drag : Teller, IPointerDrag {
        public void OnPotentialDrag(PointerEvent e) => Tell("potential", e);
        public void OnBeginDrag(PointerEvent e) => Tell("begin", e);
        public void OnDrag(PointerEvent e) => Tell($"drag {e.Movement.X}", e);
        public void OnEndDrag(PointerEvent e) => Tell("end", e);
    }

    Image Add(string name, Transform? parent, float x, float y, float width, float height) {
        var image = new SceneObject(name, parent ?? canvas.Transform).Add<Image>();
        // Anchors and pivot at zero make x and y the distance of the lower left corner from that
        // of the parent.
        image.Rect.SetAnchors(Vector2.Zero, Vector2.Zero);
        (image.Rect.Pivot, image.Rect.AnchoredPosition, image.Rect.Size) = (Vector2.Zero, new(x, y), new(width, height));
        return image;
    }

    static string Take() { var text = string.Join(", ", told); told.Clear(); return text; }

    [Fact]
    public void A_press_a_drag_and_a_release_come_in_order() {
        var list = Add("list", null, 0, 0, 200, 200);
        list.SceneObject.Add<Drag>();
        list.SceneObject.Add<Hover>();
        // The button lies on the list and takes presses but no drags, so a drag that starts on it
        // goes to the list.
        var button = Add("button", list.Transform, 10, 10, 50, 50);
        button.SceneObject.Add<Press>();
        button.SceneObject.Add<Hover>();

        hand.Move(20, 20);
        Assert.Equal("button enter, list enter", Take());
        hand.Press();
        // A movement of 4 is still a click.
        hand.Move(24, 20);
        hand.Release();
        Assert.Equal("button down, list potential, button up, button click", Take());

        hand.Press();
        // 9 is not yet a drag either, but the 14 after the next move is. The button then gets its
        // "up" without a click, and the drag tells 5, the way since the last frame.
        hand.Move(29, 20);
        Assert.Equal("button down, list potential", Take());
        hand.Move(34, 20);
        Assert.Equal("list begin, button up, list drag 5", Take());
        // Staying in place tells no drag. The next move leaves the button, which ends at 60, but
        // not the list: 90 - 34 = 56.
        hand.Move(34, 20);
        hand.Move(90, 20);
        Assert.Equal("button exit, list drag 56", Take());
        hand.Release();
        Assert.Equal("list end", Take());

        button.SceneObject.Add<Drag>();                 // pressed and dragged at once: it gets its click too
        hand.Move(20, 20);
        hand.Press();
        hand.Move(40, 20);
        hand.Release();
        Assert.Equal("button enter, button down, button potential, button begin, button drag 20, button up, button click, button end", Take());
        // The list is silent here too, since the button now takes drags itself and is the nearer
        // one.
        hand.Click(30, 30, 2);
        Assert.Equal("button down Right, button potential Right, button up Right, button click Right", Take());
    }

    [Fact]
    public void A_click_needs_the_same_object_at_both_ends() {
        Add("a", null, 0, 0, 50, 50).SceneObject.Add<Press>();
        var b = Add("b", null, 50, 0, 50, 50);
        b.SceneObject.Add<Press>();
        hand.Move(10, 10);
        hand.Press();
        // Over "b" by now, but the release belongs to "a", where the press began; with different
        // objects there is no click.
        hand.Move(60, 10);
        hand.Release();
        Assert.Equal("a down, a up", Take());
        hand.Press();
        // Destroyed while pressed, it must get neither "up" nor a click.
        b.SceneObject.DestroyNow();
        hand.Release();
        Assert.Equal("b down", Take());
    }

    [Fact]
    public void Who_listens_to_the_progress_can_turn_a_press_into_another_drag() {
        var button = Add("button", null, 0, 0, 50, 50);
        button.SceneObject.Add<Press>();
        var copy = Add("copy", null, 100, 0, 50, 50);
        copy.SceneObject.Add<Drag>();
        var buttons = new List<string>();
        void Pull(PointerProgress p) {
            if (p.Event.Button != PointerButton.Left || !p.Held || !Pointer.PassedThreshold(p.Event)) return;
            (p.Event.Pressed, p.Event.DragTarget) = (copy.SceneObject, copy.SceneObject);
            Pointer.Progress -= Pull;
        }
        // Added first, to show that a listener that throws does not keep the later ones from their
        // call.
        void Fail(PointerProgress p) { if (p.Pressed) throw new InvalidOperationException("Listener"); }
        Pointer.Progress += Fail;
        Pointer.Progress += Pull;
        Pointer.Progress += p => buttons.Add($"{p.Event.Button}{p.Held}{p.Pressed}");
        hand.Move(10, 10);
        Assert.Equal("LeftFalseFalse RightFalseFalse MiddleFalseFalse", string.Join(' ', buttons));
        hand.Press();
        Assert.Contains("Listener", TakeError());
        // Each frame tells left, right and middle, so entry 3 is the left button in the frame of
        // the press.
        Assert.Equal("LeftTrueTrue", buttons[3]);
        hand.Move(30, 10);
        Assert.Equal("button down, copy begin, copy drag 20", Take());
        hand.Release();
        Assert.Equal("copy end", Take());
    }

    [Fact]
    public void A_click_that_ends_a_panel_was_still_on_the_panel() {
        var panel = Add("panel", null, 0, 0, 50, 50);
        panel.SceneObject.Add<Button>().Clicked.Add(panel.SceneObject.DestroyNow);
        var isOver = new List<bool>();
        // Notes the answer once a frame: press, release and the move after. The release destroys
        // the panel, yet that frame still counts as over the UI.
        FrameLoop.Add(FrameStage.Update, () => isOver.Add(Pointer.IsOverUI()));
        hand.Click(10, 10);
        hand.Move(10, 10);
        Assert.Equal([true, true, false], isOver);
    }

    sealed class Left : Component, IPointerFilter { public bool Takes(Vector2 point, Camera? camera) => point.X < 20; }

    [Fact]
    public void Masks_groups_and_filters_let_the_pointer_through() {
        Add("back", null, 0, 0, 300, 300);
        var mask = Add("mask", null, 0, 0, 50, 50);
        mask.SceneObject.Add<RectMask>();
        var front = Add("front", mask.Transform, 0, 0, 100, 100);
        // Names what is hit from the front to the back.
        string At(float x, float y) => string.Join(' ', Pointer.Cast(new(x, y)).Select(h => h.Target!.Name));
        Assert.Equal("front mask back", At(10, 10));
        // The front image reaches to 100, but the mask cuts it off at 50.
        Assert.Equal("back", At(60, 60));
        front.SceneObject.Add<Left>();
        Assert.Equal("mask back", At(30, 10));
        var group = mask.SceneObject.Add<UIGroup>();
        // Lets the pointer through the mask and what is inside it, until the front image gets a
        // group that ignores its parents.
        group.BlocksPointer = false;
        Assert.Equal("back", At(10, 10));
        front.SceneObject.Add<UIGroup>().IgnoresParents = true;
        Assert.Equal("front back", At(10, 10));
        // A triangle with x + y below 40, which the scale of a half brings down to 20: (6, 6) is
        // inside, while (14, 14) with 28 would be hit only at full size.
        front.SceneObject.Add<FlatShape>().Points = [new(0, 0), new(40, 0), new(0, 40)];
        front.Rect.LocalScale = new(0.5f, 0.5f, 1);
        Assert.Equal("front back", At(6, 6));
        Assert.Equal("back", At(14, 14));
        front.PointerTarget = false;
        Assert.Equal("back", At(6, 6));

        var over = new SceneObject("over", canvas.Transform) { Tag = "HUD" }.Add<Canvas>();
        (over.OwnOrder, over.SortingOrder) = (true, -1);
        over.Rect.Fill();
        var last = Add("last", over.Transform, 0, 0, 10, 10);
        Assert.Equal("back last", At(5, 5));
        over.SortingOrder = 1;
        Assert.Equal("last back", At(5, 5));
        hand.Move(5, 5);
        Assert.True(Pointer.IsOverUI());
        Assert.Equal(new PointerHit(last.SceneObject, over), Pointer.Hits[0]);
        hand.Move(400, 400);
        Assert.False(Pointer.IsOverUI());
        canvas.SceneObject.Active = false;
        Assert.Equal("", At(5, 5));
    }

    [Fact]
    public void Fingers_press_and_leave_each_on_its_own() {
        foreach (var (name, x) in (ReadOnlySpan<(string, float)>)[("a", 0), ("b", 100)]) {
            var o = Add(name, null, x, 0, 50, 50).SceneObject;
            o.Add<Press>();
            o.Add<Hover>();
        }
        hand.Touch(0, 10, 10);
        hand.Touch(1, 110, 10);
        Assert.Equal("a enter, a down, b enter, b down", Take());
        // A lifted finger is nowhere any more, so an exit follows the click, unlike with the
        // mouse.
        hand.Lift(0);
        hand.Lift(1);
        Assert.Equal("a up, a click, a exit, b up, b click, b exit", Take());
    }

    [Fact]
    public void A_finger_means_the_small_control_beside_it_where_neighbours_leave_room() {
        Screen.SetSize(1000, 1000);
        // Lies behind everything and gets the taps that no small control claims.
        Add("map", null, 0, 0, 1000, 1000).SceneObject.Add<Press>();
        foreach (var (name, x, y) in new[] { ("a", 100, 100), ("b", 150, 100), ("hidden", 500, 500) }) Add(name, null, x, y, 30, 30).SceneObject.Add<Press>();
        // Covers "hidden" and has no handler of its own.
        Add("lid", null, 480, 480, 80, 80);
        string Tap(float x, float y) {
            hand.Touch(0, x, y);
            hand.Lift(0);
            // The first word told is the name of the object that took the tap.
            return Take().Split(' ')[0];
        }
        Assert.Equal("map", Tap(60, 115));
        App.Device = DeviceProfile.Phone;
        // On a phone a tap beside a control goes to the nearest one: 60 is 40 away from "a", 138
        // is 8 from "a" and 12 from "b", 144 is 14 from "a" and 6 from "b".
        Assert.Equal(["a", "a", "a", "b"], [Tap(60, 115), Tap(128, 115), Tap(138, 115), Tap(144, 115)]);
        // 120 and 60 away are too far. The last tap is just 30 from "hidden", but a covered
        // control gets nothing.
        Assert.Equal(["map", "map", "map"], [Tap(300, 115), Tap(40, 115), Tap(470, 515)]);
    }

    [Fact]
    public void Without_a_hit_of_the_UI_colliders_take_the_events() {
        new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        var door = new SceneObject("door");
        door.Transform.Position = new(0, 0, 10);
        // The collider sits on the child and the handler on the door, so the event has to find its
        // way up to the parent.
        var handle = new SceneObject("handle", door.Transform).Add<BoxCollider>();
        handle.Size = new(100, 100, 1);
        door.Add<Press>();
        hand.Click(10, 10);
        Assert.Equal("door down, door up, door click", Take());
        Assert.False(Pointer.IsOverUI());
        // An image without any handler is enough to keep the press from the door.
        Add("panel", null, 0, 0, 50, 50);
        hand.Click(10, 10);
        Assert.Equal("", Take());
    }

    [Fact]
    public void Hundreds_of_listeners_cost_no_memory() {
        int calls = 0;
        for (int i = 0; i < 500; i++) Pointer.Progress += _ => calls++;
        Add("back", null, 0, 0, 300, 300).SceneObject.Add<Hover>();
        // These frames come before the measuring, so what is set up once does not count.
        hand.Move(10, 10);
        App.RunFrames(3);
        calls = 0;
        App.RunFrames(10);
        // 500 listeners, 3 buttons and 10 frames.
        Assert.Equal(15000, calls);
        // The static lambda captures nothing, so it adds no memory of its own to the count.
        Assert.Equal(0, LeastAllocated(static () => App.RunFrames(10)));
    }
}
