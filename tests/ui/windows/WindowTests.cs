/*
 * Checks the order of windows on the screen, how they are dragged and resized, and how effects and
 * masks take their sorting order from the panel they lie on. Open builds a window with a dragger
 * and a stretch handle and calls OnShow, which enters it with UIWindowManager. From then on
 * clicks, OnShow, OnHide and SetTopLayer renumber the windows, and Order reads their layers. The
 * manager is reached through a shared Instance, so tests that set its handler clear it at the end.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public class WindowTests : EngineTest {
    readonly Canvas screen;

    public WindowTests() => screen = Mouse.NewCanvas();

    /// <summary>
    /// The plate is anchored to a single point of the screen, so its size doesn't depend on the
    /// screen's. Its stretch handle, 20 by 20, sits inside the lower right corner.
    /// </summary>
    UIWindow Open(string name, float x = 400) {
        var plate = Mouse.Plate(screen.Transform, x, 300, 200, 100, name);
        plate.SetAnchors(new(x / Screen.Width, 300f / Screen.Height), new(x / Screen.Width, 300f / Screen.Height));
        plate.SceneObject.Add<Canvas>().OwnOrder = true;
        var window = plate.SceneObject.Add<UIWindow>();
        var handle = Mouse.Plate(plate, 0, 0, 20, 20);
        handle.SetAnchors(Vector2.UnitX, Vector2.UnitX);
        handle.AnchoredPosition = new(-10, 10);
        (window.m_kUIName, window.m_kDragger, window.m_kStretch) = (name, plate.SceneObject.Add<UIWindowDragger>(), handle.SceneObject.Add<UIWindowStretch>());
        (window.m_kStretch.m_kTargetTransform, window.m_kStretch.m_kMinSize, window.m_kStretch.m_kMaxSize) = (plate, new(100, 50), new(300, 0));
        window.OnShow();
        return window;
    }

    /// <summary>
    /// The lowest of the shown windows has layer 10001, so the numbers read as 1, 2, 3 from back to
    /// front.
    /// </summary>
    static string Order(params UIWindow[] windows) => string.Join(" ", windows.Select(static w => w.iLayer - 10000));

    [Fact]
    public void Presses_raise_a_window_with_those_bound_to_it_and_what_it_contains() {
        var (a, b, c) = (Open("a", 200), Open("b", 450), Open("c", 700));
        var effect = new SceneObject("effect", a.Transform).Add<MeshRenderer>();
        effect.SortingOrder = 103;
        effect.SceneObject.Add<UI_Comm_OrderControl>();
        int changes = 0;
        UIWindowManager.Instance.OnWindowLayerChanged = () => changes++;
        App.RunFrames(1);
        // An order of 103 counts as 3 above the window's layer: 10001 + 3 = 10004, and 10006 once
        // the window is raised to 10003.
        Assert.Equal(("1 2 3", 10004), (Order(a, b, c), effect.SortingOrder));
        Mouse.Click(200, 300);
        Assert.Equal(("3 1 2", 1, 10006, a), (Order(a, b, c), changes, effect.SortingOrder, UIWindowManager.Instance.GetTopWindow()));
        // Once bound, a press on b takes c along, and c comes to lie right beneath it. Raised
        // alone, b would have given "2 3 1".
        b.SetBindParent("c");
        c.SetBindChildren("b");
        Mouse.Click(450, 300);
        Assert.Equal("1 3 2", Order(a, b, c));
        a.OnHide();
        // Hiding a second time changes nothing; b and c have already closed the gap.
        a.OnHide();
        Assert.Equal("2 1", Order(b, c));
        // A window destroyed without OnHide must leave the order as well.
        c.SceneObject.DestroyNow();
        Assert.Equal("1", Order(b));
        UIWindowManager.Instance.OnWindowLayerChanged = null;
    }

    [Fact]
    public void A_window_closed_while_it_opens_and_an_error_of_a_script_leave_the_others_in_order() {
        var (a, b) = (Open("a", 200), Open("b", 450));
        // The handler runs inside a.OnShow, hides the very window being shown and then throws. The
        // error is logged instead of reaching the caller, and b is left alone at layer 1.
        UIWindowManager.Instance.OnWindowLayerChanged = () => { a.OnHide(); throw new InvalidOperationException("script"); };
        a.OnShow();
        Assert.Contains("script", TakeError());
        Assert.Equal(("1", b), (Order(b), UIWindowManager.Instance.GetTopWindow()));
        UIWindowManager.Instance.OnWindowLayerChanged = null;
        a.OnShow();
        Assert.Equal("2 1", Order(a, b));
        var c = Open("c", 700);
        c.OnHide();
        int changes = 0;
        UIWindowManager.Instance.OnWindowLayerChanged = () => changes++;
        // Before the loop a has 2 and b has 1, and c has been hidden. The first call gives c the
        // top number, 2, and moves the others down by one; repeating it must not push them
        // further, though the handler is called each time.
        for (int i = 0; i < 3; i++) UIWindowManager.Instance.SetTopLayer(c);           // a panel that is shown by other means
        Assert.Equal(("1 0 2", 3), (Order(a, b, c), changes));
        UIWindowManager.Instance.OnWindowLayerChanged = null;
    }

    [Fact]
    public void Windows_are_moved_and_resized_by_hand_within_their_limits() {
        var window = Open("a");
        var plate = (UIRect)window.Transform;
        var button = Mouse.Plate(plate, 330, 300, 40, 40).SceneObject.Add<Button>();
        App.RunFrames(1);
        Mouse.Drag(400, 300, 500, 340);
        Assert.Equal(new Vector2(500, 340), Mouse.PlaceOf(window));
        // A drag that starts on a button leaves the window where it is.
        Mouse.Drag(button.Transform.Position.X, 340, 700, 500);
        Assert.Equal(new Vector2(500, 340), Mouse.PlaceOf(window));
        // The upper left corner stays fixed at (400, 390). Pulling by (50, -20) makes 200 by 100
        // into 250 by 120, so the centre moves to (525, 330).
        Mouse.Drag(590, 300, 640, 280);
        Assert.Equal((new Vector2(250, 120), new Vector2(525, 330)), (plate.Size, Mouse.PlaceOf(window)));
        // The pull asks for a width of 610 and a negative height. These are held to 300 and 50,
        // which puts the centre at (400 + 150, 390 - 25).
        Mouse.Drag(640, 280, 1000, 900);
        Assert.Equal((new Vector2(300, 50), new Vector2(550, 365)), (plate.Size, Mouse.PlaceOf(window)));
        for (int i = 0; i <= 20; i += 10) {             // a second finger on it moves nothing
            SimulatedInput.Touch(0, 500 - i, 365);
            SimulatedInput.Touch(1, 600 - i * 5, 365);
            App.RunFrames(1);
        }
        SimulatedInput.Lift(1);
        // The first finger returns to where it began before it is lifted, so a drag that goes on
        // with one finger ends with no movement.
        SimulatedInput.Touch(0, 500, 365);
        App.RunFrames(1);
        SimulatedInput.Lift(0);
        App.RunFrames(1);
        Assert.Equal(new Vector2(550, 365), Mouse.PlaceOf(window));
        // A window that names bound children can't be dragged, even when no window of that name is
        // open.
        window.SetBindChildren("b");
        Mouse.Drag(500, 365, 300, 200);
        Assert.Equal(new Vector2(550, 365), Mouse.PlaceOf(window));
    }

    [Fact]
    public void An_effect_that_was_used_before_lies_in_front_of_its_panel_too() {
        var (panel, template) = (Mouse.NewCanvas(3000), new SceneObject("effect") { Active = false });
        template.Add<MeshRenderer>().SortingOrder = 103;
        template.Add<UI_Comm_OrderControl>();
        var effect = template.CopyForReuse();
        // The same copy serves two users in turn. After Renew it must again arrive at 3003 from
        // its 103.
        for (int user = 0; user < 2; user++) {
            effect.Active = true;
            effect.Transform.SetParent(panel.Transform, false);
            App.RunFrames(1);
            Assert.Equal(3003, effect.Get<MeshRenderer>()!.SortingOrder);
            effect.Active = false;
            effect.Transform.SetParent(null, false);
            effect.Renew();
        }
    }

    [Fact]
    public void Sprite_masks_keep_their_range_each_time_the_panel_moves() {
        var panel = Mouse.NewCanvas(2000);
        var mask = new SceneObject("mask", panel.Transform).Add<SpriteMask>();
        var control = mask.SceneObject.Add<UI_Comm_OrderControl>();
        App.RunFrames(1);
        Assert.Equal((2099, 2000), (mask.FrontOrder, mask.BackOrder));
        panel.SortingOrder = 3000;
        // The range is set anew from the panel's order, 99 wide. Were it added to the last result,
        // the numbers would climb with each call.
        control.SetOrder();
        Assert.Equal((3099, 3000), (mask.FrontOrder, mask.BackOrder));
    }

    [Fact]
    public void A_window_that_is_fitted_to_its_list_keeps_its_height_however_often_it_is_resized() {
        var window = Open("a");
        var plate = (UIRect)window.Transform;
        var rig = new ScrollRig();
        rig.View.SetParent(plate, false);
        rig.View.Fill();
        var viewport = rig.Scroll.Viewport!;
        viewport.SizeDelta = new(0, -16);               // a margin, as most lists have one
        var list = window.m_kStretch!.m_kLooplist = rig.Add<LoopList>();
        list.defaultSize = new(40, 20);
        window.m_kStretch.m_kMaxSize = default;
        App.RunFrames(1);
        float height = plate.Size.Y;
        // Each pull of 13 is no multiple of the 40 wide items, so the width has to snap. Five
        // rounds would show a height that drifts by the margin of 16 at each resize.
        for (int i = 0; i < 5; i++) {
            var corner = Mouse.PlaceOf(window.m_kStretch);
            Mouse.Drag(corner.X, corner.Y, corner.X + 13, corner.Y);
            Assert.Equal((height, 0), (plate.Size.Y, MathF.Round(plate.Size.X) % 40));
        }
    }
}
