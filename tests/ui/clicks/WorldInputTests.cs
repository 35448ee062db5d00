/*
 * Checks how clicks, touches, hovering and keys act on the world behind the panels: picking units
 * by ray, the cursor, dragging with the right button, aiming skills and the joystick. A camera at
 * the origin looks along z, Put places things on that line, and Middle is the point on the screen
 * that hits them. MyInput and the managers are static or singletons, so the constructor hooks them
 * up and Dispose has to unhook them. Results are collected in heard, mostly as short texts in the
 * order in which they came.
 */
using System.Numerics;
using Client.Base;
using Client.UI;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using Game.Collider;

namespace Client.Tests;

public sealed class WorldInputTests : EngineTest {
    const long Chatty = 1, Path = 2, Foe = 3;

    readonly Camera eye;
    readonly List<string> heard = [];

    public WorldInputTests() {
        eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        LC_CursorManager.Instance.Init();
        MyInput.m_iCurGameMode = (int)Tq5GameMode.Mobile;
        MyInput.Init();
        // Decides by id what kind of unit a hit is. Whatever is neither Chatty nor Path counts as
        // an enemy.
        MyInput.GetUnitType = static id => (int)(id switch { Chatty => MyTouchType.ChatNPC, Path => MyTouchType.WalkUnitArea, _ => MyTouchType.Enemy });
        // A click is noted as the unit's id with "!", such as "1!" for Chatty. 0 stands for a hit
        // without a unit.
        MyInput.TouchRaycastPos = (_, unit, isClick, _) => heard.Add($"{unit?.m_iUUID ?? 0}{(isClick ? "!" : "")}");
    }

    /// <summary>
    /// The handlers are static and would otherwise write into the list of a finished test, so they
    /// are cleared before the engine is torn down.
    /// </summary>
    public override void Dispose() {
        MyInput.UnInit();
        (MyInput.RightDragHandler, MyInput.RightDragStart, MyInput.RightDragEnd) = (null, null, null);
        SkillInputManager.Instance.ForgetScripts();
        base.Dispose();
    }

    [Fact]
    public void Hits_are_sorted_by_their_distance_and_equal_ones_keep_their_order() {
        CastHit Hit(float distance, float mark) => new() { Distance = distance, Point = new(mark, 0, 0) };
        CastHit[] hits = [Hit(3, 1), Hit(1, 2), Hit(3, 3), Hit(2, 4), Hit(0, 5)];
        // Sorts the first 4 and leaves the rest alone, so mark 5 stays last despite its distance
        // of 0. Marks 1 and 3 are both 3 away and keep their order, which a plain Array.Sort would
        // not promise.
        MyInput.SortRaycastHitsByDistance(hits, 4);
        Assert.Equal([2, 4, 1, 3, 5], hits.Select(hit => hit.Point.X));
    }

    static Vector3 Middle => new(Screen.Width / 2, Screen.Height / 2, 0);

    /// <summary>
    /// Without an id it makes ground, which belongs to no unit. With one, the box hangs below a
    /// parent that carries the CP_ColliderBase, so a pick has to look upwards from what the ray
    /// hit.
    /// </summary>
    static void Put(float z, long id = 0) {
        var thing = new SceneObject { Layer = id == 0 ? UT_Layer.ID_GROUND : 0 };
        thing.Transform.Position = new(0, 0, z);
        thing.Add<BoxCollider>();
        if (id == 0) return;
        thing.Transform.SetParent(new SceneObject("unit").Transform);
        thing.Transform.Parent!.SceneObject.Add<CP_ColliderBase>().Build(id, 0, false, false, 0);
    }

    [Fact]
    public void A_pick_finds_units_before_ground_but_no_areas_to_walk_in() {
        Assert.Null(MyInput.GetTouchRaycastData(Middle, false));
        Put(20);
        Put(10, Path);
        // The area to walk in is nearer than the ground, but the pick passes over it and gives the
        // ground, which has no component.
        Assert.Null(MyInput.GetTouchRaycastData(Middle, false)!.Value.HitComponent);
        Put(30, Chatty);                                // behind the ground
        Assert.Equal(Chatty, MyInput.GetTouchRaycastData(Middle, false)!.Value.HitComponent!.m_iUUID);
        // With true the ground is wanted and units are passed over. The box at 20 is one unit
        // deep, so its front is at 19.5.
        Assert.Equal(19.5f, MyInput.GetTouchRaycastData(Middle, true)!.Value.RayHit.Point.Z, 0.01f);

        SimulatedInput.Touch(0, Middle.X, Middle.Y);
        App.RunFrames(1);
        SimulatedInput.Lift(0);
        App.RunFrames(1);
        // Down and up without a move is one click, and it goes to the unit although the ground is
        // nearer.
        Assert.Equal([$"{Chatty}!"], heard);
        // Without a main camera there is no ray, so the answer is null and not an error.
        eye.DestroyNow();
        Assert.Null(MyInput.GetTouchRaycastData(Middle, false));
    }

    [Fact]
    public void The_cursor_tells_what_a_click_would_do() {
        MyInput.m_iCurGameMode = (int)Tq5GameMode.OldSchool;
        Put(20);
        Put(10, Chatty);
        SimulatedInput.MoveMouse(Middle.X, Middle.Y);
        App.RunFrames(1);
        MyInput.InputBase_On_Hover();
        Assert.Equal(enum_CursorType.Chat, LC_CursorManager.Instance.m_eCurCursorType);
        // Hovering for 1.2 seconds in steps of 0.1 lets the chat cursor run through to its last
        // picture.
        for (int i = 0; i < 12; i++) { App.RunFrames(1, 0.1f); MyInput.InputBase_On_Hover(); }
        Assert.Equal((enum_CursorType.ChatFinal, true), (LC_CursorManager.Instance.m_eCurCursorType, MyInput.m_bIsHoverOnUnit));
        // The foe is nearer than Chatty, and the cursor changes with the very next hover, without
        // waiting for the chat cursor to end.
        Put(5, Foe);
        MyInput.InputBase_On_Hover();
        Assert.Equal(enum_CursorType.Attack, LC_CursorManager.Instance.m_eCurCursorType);
        // Turned away so that the ray hits nothing: both the cursor and the flag must fall back.
        eye.Transform.EulerAngles = new(-90, 0, 0);
        MyInput.InputBase_On_Hover();
        Assert.Equal((enum_CursorType.NormalAble, false), (LC_CursorManager.Instance.m_eCurCursorType, MyInput.m_bIsHoverOnUnit));
    }

    [Fact]
    public void The_mouse_snaps_to_the_middle_of_whoever_is_near_it() {
        Put(10, Foe);
        MyInput.ForceSelectUnit = (_, id) => heard.Add($"{id}");
        MyInput.isNeedAdsorb = true;
        // The mouse is 40 pixels beside the foe, near enough to be drawn to it. The position that
        // is reported becomes the foe's middle, not the mouse's.
        SimulatedInput.MoveMouse(Middle.X + 40, Middle.Y);
        App.RunFrames(1);
        MyInput.InputBase_On_Hover();
        Assert.Equal((true, Middle.AsVector2()), (MyInput.isCursorAdsorbed, MyInput.m_kCursorPos));
        Scene.Find<CP_ColliderBase>()!.SceneObject.DestroyNow();
        // The target is gone, so the selection is taken back. That is a second call whose id
        // prints as nothing, hence the empty text in the list.
        MyInput.InputBase_On_Hover();
        // Static like the rest of MyInput and not reset by Dispose above, so it is done here.
        MyInput.isNeedAdsorb = false;
        Assert.Equal([$"{Foe}", ""], heard);
    }

    [Fact]
    public void A_drag_with_the_right_button_ends_when_the_window_loses_the_mouse() {
        var turned = default(Vector2);
        MyInput.RightDragHandler = by => turned += by;
        MyInput.RightDragStart = () => heard.Add("start");
        MyInput.RightDragEnd = () => heard.Add("end");
        SimulatedInput.MoveMouse(100, 100);
        SimulatedInput.Press(Key.MouseRight);
        App.RunFrames(1);
        SimulatedInput.MoveMouse(160, 100);
        App.RunFrames(1);
        // From 100 to 160 gives a turn of 60, and while the drag lasts other touches are blocked.
        Assert.Equal((60, true), (turned.X, MyInput.m_bIsBlockTouch));
        // The button is never released in this test. Losing focus alone must end the drag, and
        // getting it back must not start a second one.
        App.ReportFocus(false);
        App.RunFrames(1);
        App.ReportFocus(true);
        App.RunFrames(1);
        Assert.Equal(["start", "end"], heard);
        Assert.False(MyInput.m_bIsBlockTouch);
    }

    [Theory]
    [InlineData(Key.MouseLeft, null, "7 True")]
    [InlineData(Key.MouseRight, null, "7 False")]
    [InlineData(Key.MouseLeft, false, "7 True")]    // an area for fingers is no panel
    [InlineData(Key.MouseLeft, true, "7 False")]
    public void A_click_ends_an_aim(Key button, bool? isPanel, string told) {
        if (isPanel != null)
            Mouse.Plate(Mouse.NewCanvas().Transform, Middle.X, Middle.Y, 200, 200).SceneObject.Layer = isPanel.Value ? UT_Layer.ID_UI : UT_Layer.ID_DEFAULT;
        SimulatedInput.MoveMouse(Middle.X, Middle.Y);
        App.RunFrames(1);
        var skill = SkillInputManager.Instance;
        skill.OnSkillRelease += (id, _, isReleased) => heard.Add($"{id} {isReleased}");
        skill.SetState((int)SkillState.ReleasingSkill, 7, 0);
        Put(10, Chatty);
        // While a skill is aimed the pointer selects nobody, although Chatty stands right below
        // it. Otherwise the click would both release the skill and start a chat.
        Assert.False(MyInput.PointerSelection(Middle));
        SimulatedInput.Press(button);
        App.RunFrames(1);
        skill.Update();
        Assert.Equal([told], heard);
        // The aim is over, and moving is held back for a moment, so that the same click doesn't
        // send the player off.
        Assert.Equal((0, true), (skill.GetState(), skill.IsInMoveCooldown()));
    }

    [Fact]
    public void An_aim_that_begins_at_the_end_of_another_goes_on() {
        var skill = SkillInputManager.Instance;
        // Starts skill 8 from within the event that ends skill 7. The state must be cleared before
        // the event is raised, or the new aim would be wiped out with the old one.
        skill.OnSkillRelease += (_, _, _) => skill.SetState((int)SkillState.ReleasingSkill, 8, 0);
        skill.SetState((int)SkillState.ReleasingSkill, 7, 0);
        SimulatedInput.Press(Key.MouseLeft);
        App.RunFrames(1);
        skill.Update();
        Assert.Equal((1, 8), (skill.GetState(), skill.GetHoldSkillId()));
    }

    [Fact]
    public void Keys_move_the_stick_until_a_finger_takes_it() {
        var input = new SceneObject().Add<InputSystemManager>();
        (input.defaultSetting, input.keyDisplayMappingAsset) = (new(), new());
        input.defaultSetting.Maps.AddRange([
            new() { Name = "TQ5", Actions = [new("MoveForward", "<Keyboard>/w"), new("MoveRight", "<Keyboard>/d"), new("MoveLeft", "<Keyboard>/a")] },
            new() { Name = "TQ5_Fixed" }
        ]);
        input.LoadInputActionAsset();
        var canvas = new SceneObject().Add<Canvas>();
        var area = new SceneObject("stick", canvas.Transform);
        area.Add<Image>().Rect.Size = new(400, 400);
        var stick = area.Add<MyJoyStick>();
        stick.MoveStarted.Add(() => heard.Add("start"));
        stick.MoveEnded.Add(() => heard.Add("end"));

        SimulatedInput.Press(Key.W);
        SimulatedInput.Press(Key.D);
        App.RunFrames(1);
        // Forward and right together have the length of one, not of 1.41, so each part is 1 / √2,
        // about 0.707.
        Assert.Equal(0.707f, stick.Value.X, 0.001f);
        Assert.Equal(0.707f, stick.Value.Y, 0.001f);
        SimulatedInput.Release(Key.W);
        // D is still down, so left and right cancel out and the stick rests, which counts as an
        // end.
        SimulatedInput.Press(Key.A);
        App.RunFrames(1);
        Assert.Equal(default, stick.Value);
        SimulatedInput.Release(Key.A);
        SimulatedInput.Touch(0, Middle.X, Middle.Y);
        App.RunFrames(1);
        SimulatedInput.Touch(0, Middle.X - 50, Middle.Y);
        App.RunFrames(2);
        // D is held the whole time and would push to the right. The finger, 50 pixels to the left,
        // wins over it.
        Assert.True(stick.Value.X < 0);
        // Switching it off lets go of the finger and tells the end within the call, so nobody
        // keeps walking with a stick that is gone.
        stick.Enabled = false;
        Assert.Equal((default, -1), (stick.Value, stick.PointerId));
        Assert.Equal(["start", "end", "start", "end"], heard);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_loses_the_window_lets_go_of_the_stick(bool byMouse) {
        Put(10, Chatty);
        var screen = new SceneObject().Add<Canvas>().Transform;
        var area = new SceneObject("stick", screen);
        area.Add<Image>().Rect.Size = new(400, 400);
        var stick = area.Add<MyJoyStick>();
        (stick.Pad, stick.Radius) = (new SceneObject("pad", stick.Transform).Add<UIRect>(), 50);
        stick.MoveEnded.Add(() => heard.Add("end"));
        stick.Released.Add(() => heard.Add("up"));
        Move(0);
        if (byMouse) SimulatedInput.Press(Key.MouseLeft);
        App.RunFrames(1);
        // 60 pixels is more than the radius of 50, so the value stops at 1.
        Move(60);
        App.RunFrames(3);
        Assert.Equal(1, stick.Value.X);
        App.ReportFocus(false);
        App.RunFrames(2);
        Assert.Equal((default, -1), (stick.Value, stick.PointerId));
        App.ReportFocus(true);
        // The mouse button was never let go, but coming back to the window must not take up the
        // stick again. This is checked for the mouse alone.
        Move(30);
        App.RunFrames(2);
        if (byMouse) Assert.Equal(default, stick.Value);
        // Chatty stands behind the stick. A press that is broken off must not count as a tap on
        // whoever is there.
        Assert.Equal(["up", "end"], heard);             // and nobody was clicked

        void Move(float x) { if (byMouse) SimulatedInput.MoveMouse(Middle.X + x, Middle.Y); else SimulatedInput.Touch(0, Middle.X + x, Middle.Y); }
    }

    [Theory]
    [InlineData(3, true)]
    [InlineData(30, false)]
    public void A_finger_that_trembles_on_the_stick_taps_whoever_stands_behind_it(float pixels, bool taps) {
        Put(10, Chatty);
        var area = new SceneObject("stick", new SceneObject().Add<Canvas>().Transform);
        area.Add<Image>().Rect.Size = new(400, 400);
        area.Add<MyJoyStick>();
        // The finger comes down beside the middle and is lifted right on it, so in both cases it
        // ends on Chatty. The way it went decides: 3 pixels is still a tap, 30 is steering.
        SimulatedInput.Touch(0, Middle.X - pixels, Middle.Y);
        App.RunFrames(1);
        SimulatedInput.Touch(0, Middle.X, Middle.Y);
        App.RunFrames(1);
        SimulatedInput.Lift(0);
        App.RunFrames(1);
        Assert.Equal(taps ? [$"{Chatty}!"] : [], heard);
    }

    [Fact]
    public void The_thumb_comes_after_the_finger_from_the_second_step_on() {
        var screen = new SceneObject().Add<Canvas>().Transform;
        var area = new SceneObject("stick", screen);
        area.Add<Image>().Rect.Size = new(50, 50);
        var stick = area.Add<MyJoyStick>();
        (stick.Floating, stick.ThumbMoveSpeed, stick.Radius, stick.Area) = (true, 5, 100, JoystickArea.Left);
        stick.Pad = new SceneObject("pad", stick.Transform).Add<UIRect>();
        stick.Thumb = new SceneObject("thumb", stick.Pad).Add<UIRect>();
        stick.MoveStarted.Add(() => heard.Add("start"));
        stick.Moved.Add(by => heard.Add($"{by.X:0.00}"));
        stick.MoveEnded.Add(() => heard.Add("end"));
        App.RunFrames(1);

        // The stick belongs to the left half of the screen, so a finger just right of the middle
        // must not take it.
        SimulatedInput.Touch(0, Middle.X + 40, Middle.Y);       // the other half of the screen
        App.RunFrames(1);
        Assert.Equal(-1, stick.PointerId);
        SimulatedInput.Lift(0);
        App.RunFrames(1);
        SimulatedInput.Touch(0, 60, 40);
        App.RunFrames(2, 0.1f);
        Assert.True(stick.PointerId >= 0 && stick.Pad.SceneObject.Active);
        // Where the pad may stand, measured from the middle of the left half and kept one radius
        // away from its edges. A screen of 800 by 600 would give x -100, y -200, width 200 and
        // height 400.
        Assert.Equal(new(100 - Screen.Width / 4, 100 - Screen.Height / 2, Screen.Width / 2 - 200, Screen.Height - 200), stick.inSideRect);
        SimulatedInput.Touch(0, 160, 40);
        App.RunFrames(1, 0.1f);
        // The first step after the finger moves tells the start and leaves the thumb where it is.
        Assert.Equal(["start"], heard);
        Assert.Equal(0, stick.Thumb.LocalPosition.X);
        App.RunFrames(2, 0.1f);                         // held still it goes on
        // The finger is 100 away: half of that is 50, and half of the rest makes 75. Divided by
        // the radius these are the 0.50 and 0.75 heard below.
        Assert.Equal(75, stick.Thumb.LocalPosition.X, 0.01f);
        SimulatedInput.Lift(0);
        App.RunFrames(2, 0.1f);
        Assert.Equal(["start", "0.50", "0.75", "end"], heard);
        // Dividing by a radius of zero would give no usable number. The stick must stay at zero
        // however far the finger goes.
        stick.Radius = 0;
        SimulatedInput.Touch(0, 60, 40);
        App.RunFrames(1);
        SimulatedInput.Touch(0, 160, 40);
        App.RunFrames(3);
        Assert.Equal(default, stick.Value);
    }
}
