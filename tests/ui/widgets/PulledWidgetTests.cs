/*
 * Pulls and binds widgets on one canvas through simulated mouse input, scripted calls and stepped
 * frames. The tests build their widget, drive it through a gesture or a change of pose, and
 * compare positions, values and the callbacks collected in told. Several of them break in halfway,
 * by deactivating an object or reusing a widget, to check that no stale state is left. Places are
 * screen coordinates, so the expected numbers follow from where the plates were put.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

/// <summary>Sticks that come to the finger, entries that leave their list, pulls that lead an animation, marks over heads, puppets.</summary>
public sealed class PulledWidgetTests : EngineTest {
    readonly Canvas screen;
    readonly List<string> told = [];

    public PulledWidgetTests() => screen = Mouse.NewCanvas();

    [Fact]
    public void A_stick_comes_to_the_finger_and_goes_home() {
        var area = Mouse.Plate(screen.Transform, 600, 300, 300, 300).SceneObject.Add<ETCRightJoyExtend>();
        var holder = new SceneObject("stick", screen.Transform);
        holder.Add<UIRect>();
        var stick = area.m_kJoyStick = holder.Add<Joystick>();
        Mouse.Press(650, 350);
        Assert.Equal((new Vector2(650, 350), Vector2.Zero), (Mouse.PlaceOf(stick), stick.Value));
        Mouse.Pull(700, 350);
        // The stick's base moved to the press at 650, so the pull to 700 is 50 to the right and
        // reads as 0.5.
        Assert.Equal(new(0.5f, 0), stick.Value);
        Mouse.Release();
        // Home is the centre of the area, and -1 stands for no pointer.
        Assert.Equal((new Vector2(600, 300), Vector2.Zero, -1), (Mouse.PlaceOf(stick), stick.Value, stick.PointerId));

        Mouse.Press(650, 350);
        // The area stays active and still gets the release, so the stick has to be home once it is
        // shown again.
        holder.Active = false;                          // only the stick, under the finger
        Mouse.Release();
        holder.Active = true;
        Assert.Equal(new(600, 300), Mouse.PlaceOf(stick));

        Mouse.Press(650, 350);
        Mouse.Pull(700, 350);
        // Here the area itself goes away during the pull, and no release follows that could clear
        // the stick.
        area.SceneObject.Active = false;                // under the finger
        App.RunFrames(1);
        Assert.Equal((Vector2.Zero, -1), (stick.Value, stick.PointerId));
    }

    [Fact]
    public void An_entry_scrolls_its_list_until_it_is_pulled_over_the_edge() {
        var rig = new ScrollRig();
        rig.Content.Size = new(300, 900);
        rig.View.Position = new(100, 600, 0);
        var entry = Mouse.Plate(rig.Content, 200, 500, 80, 80).SceneObject.Add<CP_PetListDraggable>();
        (entry.m_PassThroughDragSceneNode, entry.m_UnDragArea) = (rig.View.SceneObject, rig.View);
        entry.m_LuaOnBeginDrag = () => told.Add("begin");
        entry.m_LuaOnEndDrag = () => told.Add("end");
        Mouse.Press(200, 500);
        // Still inside the view: the pull goes on to the scroll list and the entry's own callbacks
        // stay silent.
        Mouse.Pull(200, 560);
        Assert.Equal((true, 0), (rig.Scroll.IsDragging, told.Count));
        // Now outside the view: scrolling stops, the entry's drag begins, and a second child
        // beside the view follows the pointer until the release.
        Mouse.Pull(600, 560);
        Assert.Equal((false, "begin", 2), (rig.Scroll.IsDragging, told.Single(), rig.View.Parent!.ChildCount));
        Assert.Equal(new(600, 560), Mouse.PlaceOf(rig.View.Parent.Child(1)));
        Mouse.Release();
        Assert.Equal(["begin", "end"], told);
        Assert.Equal((1, rig.Content), (rig.View.Parent.ChildCount, entry.Transform.Parent));
    }

    [Fact]
    public void A_pull_to_the_left_counts_once_it_lasts_long_enough() {
        var pull = Mouse.Plate(screen.Transform, 400, 300, 400, 100).SceneObject.Add<PetRecruitDragger>();
        float part = 0;
        pull._beginDragAction = () => told.Add("begin");
        pull._dragAction = now => part = now;
        pull._InValidDragAction = () => told.Add("too short");
        pull._finishAction = () => told.Add("done");
        pull.Reset(10, 200, "");
        // 100 to the left out of 200 gives 0.5. With the first setting at 10 this pull is reported
        // as too short.
        Mouse.Drag(500, 300, 400, 300);
        Assert.Equal(0.5f, part);
        pull.Reset(0.02f, 200, "");
        // 250 out of 200 would be 1.25; the part stops at 1.
        Mouse.Drag(500, 300, 250, 300);
        // After the finish a further pull must change neither part nor told until Renew.
        Mouse.Drag(500, 300, 400, 300);                  // it is over
        Assert.Equal(1, part);
        Assert.Equal(["begin", "too short", "begin", "done"], told);
        pull.Renew();                                   // for its next user it isn't
        // Set again after Renew, as the next user would do.
        pull._dragAction = now => part = now;
        Mouse.Drag(500, 300, 400, 300);
        Assert.Equal(0.5f, part);
    }

    [Fact]
    public void A_mark_stays_over_somebody_as_long_as_he_is_seen() {
        var eye = new SceneObject("eye").Add<Camera>();
        (eye.FieldOfView, eye.Transform.Position) = (25, new(0, 0, -55));
        Transform unit = new SceneObject("unit").Transform, player = new SceneObject("player").Transform;
        var mark = Mouse.Plate(screen.Transform, 0, 0, 40, 40).SceneObject.Add<UI_UnitBind>();
        mark.BindUnitTransoform(unit, player, eye, null);
        mark.SetUIOffset(0, 30);
        App.RunFrames(1);
        // The unit stands at the origin, straight ahead of the camera, so the mark sits at the
        // middle of the screen plus its offset of 30.
        Assert.Equal(new(Screen.Width / 2, Screen.Height / 2 + 30), Mouse.PlaceOf(mark));
        Assert.Equal(1, mark.Transform.LocalScale.X, 0.001f);
        player.Position = new(0, 0, 500);
        // The camera is at z -55 and looks towards the origin, so -60 lies behind it and the mark
        // has to fade out.
        unit.Position = new(0, 0, -60);                 // behind the camera
        App.RunFrames(1);
        Assert.Equal(0, mark.SceneObject.Get<UIGroup>()!.Alpha);
        unit.Position = default;
        App.RunFrames(1);
        // Unit and camera are back as at the first check; only the player is 500 away now, which
        // brings the scale from 1 to 0.8.
        Assert.Equal((1, 0.8f), (mark.SceneObject.Get<UIGroup>()!.Alpha, mark.Transform.LocalScale.X));
    }

    [Fact]
    public void Scripts_lead_a_puppet() {
        var holder = new SceneObject("puppet", screen.Transform) { Active = false };
        var graphic = holder.Add<PuppetGraphic>();
        graphic.Puppet = new() { Name = "Arm", Bones = [new() { Name = "Upper" }], Animations = [new() { Name = "rest" }, new() { Name = "wave" }] };
        var player = holder.Add<SpineAniamtionPlayer>();
        player.PlayAnimationWithFade("wave", false, 0.5f, 0);
        // Playing on an inactive puppet has to log an error and return instead of throwing.
        Assert.Contains("为空", TakeError());
        holder.Active = true;
        // Gives entry 0 something to fade from.
        player.SetAnimation(0, "rest", true);
        player.PlayAnimationWithFade("wave", false, 0.5f, 0);
        Assert.Equal(("wave", 0.5f, false), (graphic.GetEntry(0)!.Animation, graphic.GetEntry(0)!.Fade, graphic.GetEntry(0)!.Loops));
        player.OnPlaySkeletonAnimationByIndex(0, "wave", true, true);
        // This call leaves entry 0 empty and plays on entry 1.
        Assert.Equal((null, "wave"), (graphic.GetEntry(0)?.Animation, graphic.GetEntry(1)?.Animation));
    }
}
