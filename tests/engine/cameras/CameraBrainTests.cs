/*
 * Checks which virtual camera the brain follows, how it blends from one to the next, and that the
 * result stays usable with odd targets and walls. The constructor sets up the main camera with its
 * brain, New places virtual cameras along the x axis, and X runs frames and reads the brain's
 * position. As the cameras differ in x, that one number tells which is shown or how far a blend
 * has come. Time passes only with the frames a test runs, so the expected numbers can be worked
 * out by hand.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Cameras;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class CameraBrainTests : EngineTest {
    readonly CameraBrain brain;

    /// <summary>
    /// xUnit makes an instance for each test, so each one has its own brain.
    /// </summary>
    public CameraBrainTests() => brain = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>().SceneObject.Add<CameraBrain>();

    static VirtualCamera New(string name, float x, int priority = 0) {
        var camera = new SceneObject(name).Add<VirtualCamera>();
        camera.Transform.Position = new(x, 0, 0);
        camera.Priority = priority;
        return camera;
    }

    /// <summary>
    /// Without arguments it only reads. A frame lasts a tenth of a second by default, so ten make
    /// up a blend of one second, and rounding hides float errors from exact comparisons.
    /// </summary>
    float X(int frames = 0, float delta = 0.1f) {
        App.RunFrames(frames, delta);
        return MathF.Round(brain.Transform.Position.X, 3);
    }

    sealed class Walker : Component {
        protected override void OnUpdate() { if (Input.IsDown(Key.W)) Transform.Position += new Vector3(0, 0, 2 * Time.Delta); }
    }

    [Fact]
    public void Keys_move_a_cube_and_the_camera_follows() {
        var cube = new SceneObject("cube").Add<Walker>();
        // Being a child of the cube is enough to move the camera, so no target or body is set.
        var camera = new SceneObject("view", cube.Transform).Add<VirtualCamera>();
        SimulatedInput.Press(Key.W);
        App.RunFrames(60);
        Assert.True(brain.Transform.Position.Z > 1 && brain.Live == camera);
    }

    [Fact]
    public void A_camera_whose_target_was_nowhere_finds_it_again() {
        var target = new SceneObject("hero").Transform;
        var camera = New("view", 0);
        (camera.Follow, camera.Body) = (target, new FramingBody { Damping = new(0.5f) });
        App.RunFrames(3);
        // NaN spreads through any sum, so a damped position that once took it in would never come
        // back. Thirty frames, three seconds, must be enough to reach 3 again.
        foreach (float odd in (float[])[float.NaN, float.PositiveInfinity]) {
            target.Position = new(odd, 0, 0);
            camera.FieldOfView = odd;
            App.RunFrames(2);
            target.Position = new(3, 0, 0);
            camera.FieldOfView = 60;
            Assert.Equal(3, X(30));
        }
    }

    [Fact]
    public void It_never_looks_out_of_a_wall_however_it_trails_its_target() {
        var wall = new SceneObject("wall") { Layer = 5 }.Add<BoxCollider>();
        (wall.Transform.Position, wall.Size) = (new(0, 0, -4), new(20, 20, 4));
        var target = new SceneObject("hero").Transform;
        var camera = New("view", 0);
        (camera.Follow, camera.Body, camera.Walls) = (target, new FramingBody { Distance = 3, Damping = new(1) }, 1 << 5);
        App.RunFrames(3);
        // The wall is 4 deep around z = -4, so its face is at -2, the lower bound of the check.
        // Three behind a target at -1 would be -4, in the middle of the wall.
        for (float z = 5; z > -1.5f; z -= 0.5f) {
            target.Position = new(0, 0, z);
            App.RunFrames(1);
            Assert.InRange(brain.Transform.Position.Z, -2, 5);
        }

        // Nor does a corner of the picture when it stands close beside one.
        (wall.Transform.Position, camera.PictureOffset) = (new(10.6f, 0, -4), new(0.55f, 0, 0));
        App.RunFrames(1);
        // The wall is 20 wide around 10.6 and begins at x = 0.6. The camera has to keep at least
        // 0.35 away from it, as the edge of its picture reaches further than its position.
        Assert.InRange(brain.Transform.Position.X, 0.1f, 0.25f);
    }

    [Fact]
    public void The_highest_is_live_among_equals_the_latest_and_without_any_nothing_moves() {
        brain.DefaultBlend.Style = BlendStyle.Cut;
        brain.Transform.Position = new(9, 0, 0);
        // Without a virtual camera the brain leaves its transform alone, so the position set by
        // hand remains.
        Assert.Equal(9, X(1));
        Assert.Null(brain.Live);
        var (a, b) = (New("a", 1), New("b", 2));
        Assert.Equal(2, X(1));
        b.Enabled = false;
        Assert.Equal(1, X(1));
        // Both have priority 0, so the one enabled last wins, and b is that again.
        b.Enabled = true;
        Assert.Equal(2, X(1));
        a.Priority = 1;
        Assert.Equal((1, a), (X(1), brain.Live));
        a.SceneObject.DestroyNow();
        b.SceneObject.DestroyNow();
        brain.Transform.Position = new(9, 0, 0);
        Assert.Equal(9, X(1));
    }

    [Fact]
    public void A_change_takes_the_blend_of_its_pair_and_another_one_begins_at_the_mixed_picture() {
        var (a, b, c) = (New("a", 0, 1), New("b", 10), New("c", 100));
        b.FieldOfView = 20;
        // The opposite direction is a cut. If the order of the pair were ignored, the change from
        // a to b would jump to 10.
        brain.Blends.Add(new() { From = b, To = a, Style = BlendStyle.Cut });
        brain.Blends.Add(new() { From = a, To = b, Style = BlendStyle.Linear, Seconds = 1 });
        brain.DefaultBlend = new() { Style = BlendStyle.Linear, Seconds = 1 };
        App.RunFrames(1);
        b.Priority = 2;
        // Half of a one-second blend lies halfway between 0 and 10. The field of view is mixed
        // likewise: 40 is the middle of 60 and 20.
        Assert.Equal((5, b), (X(5), brain.Live));
        Assert.Equal(40, brain.SceneObject.Get<Camera>()!.FieldOfView, 0.01f);
        brain.Blends[1].Seconds = 100;                  // too late for this change
        Assert.Equal(6, X(1));
        c.Priority = 3;
        Assert.Equal(16.3f, X(1));                      // 7, and a tenth of the way to 100
        a.Transform.Position = new(-10, 0, 0);          // all go on
        b.SceneObject.DestroyNow();                     // and what is gone stays where it was
        // The first blend runs on beneath the second: at 0.8 between -10 and the kept 10 it gives
        // 6. The second is at 0.2, so 0.8 * 6 + 0.2 * 100 = 24.8.
        Assert.Equal(0.8f * (0.2f * -10 + 0.8f * 10) + 20, X(1), 0.01f);
        Assert.Equal(100, X(9));
        // A frame that takes no time must not disturb a finished blend.
        Assert.Equal(100, X(1, 0));
    }

    [Theory]
    [InlineData(BlendStyle.EaseInOut, 0.15625f)]
    [InlineData(BlendStyle.EaseIn, 0.4375f)]
    [InlineData(BlendStyle.EaseOut, 0.0625f)]
    [InlineData(BlendStyle.HardIn, 0.015625f)]
    [InlineData(BlendStyle.HardOut, 0.578125f)]
    [InlineData(BlendStyle.Custom, 0.5f)]
    public void Styles(BlendStyle style, float quarter) {
        // The cameras stand at 0 and 1, so the position is the blended share itself after a
        // quarter of the time. EaseInOut, for example, gives 3 * 0.0625 - 2 * 0.015625 = 0.15625,
        // and the custom line, which reaches 1 at 0.5, gives 0.5.
        New("a", 0);
        brain.DefaultBlend = new() { Style = style, Seconds = 1, Curve = Curve.Line(0, 0, 0.5f, 1) };
        App.RunFrames(1);
        New("b", 1);
        App.RunFrames(1, 0.25f);
        Assert.Equal(quarter, brain.Transform.Position.X, 1e-4f);
    }

    [Fact]
    public void Timelines_lay_cameras_over_the_picture_of_one_step() {
        var (a, b) = (New("a", 10), New("b", 20));
        New("live", 0, 1);
        App.RunFrames(1);
        brain.Show(a);
        brain.Show(b, 0.7f);
        // The first call covers the live camera fully, and the second lies over it with 0.7: 10 +
        // 0.7 * 10 = 17. The one shown last counts as live.
        Assert.Equal((17, b), (X(1), brain.Live));
        brain.Show(a, 0.5f);
        brain.Step();
        brain.Step();                                   // the next step is without them, and no time has passed
        Assert.Equal(0, X());
    }

    [Fact]
    public void A_rig_out_of_a_scene_file() {
        var rig = Asset.Parse<ObjectTemplate>("""
            { "name": "rig", "children": [
                { "name": "Main Camera", "components": [ { "type": "Camera" },
                    { "type": "CameraBrain", "defaultBlend": { "seconds": 1 }, "blends": [ { "from": "#far", "to": "#near", "style": "Linear", "seconds": 0.5 } ] } ] },
                { "id": "far", "name": "Far", "rotation": [40, 0, 0], "components": [
                    { "type": "VirtualCamera", "priority": 20, "follow": "#player", "fieldOfView": 40, "body": { "type": "FramingBody", "distance": 15, "damping": [0.3, 0.3, 0.3] } } ] },
                { "id": "near", "name": "Near", "components": [ { "type": "VirtualCamera", "aim": { "type": "Composer", "verticalDamping": 1 }, "lookAt": "#player" } ] },
                { "id": "player", "name": "Player", "position": [3, 0, 0] } ] }
            """).Instantiate();
        // The scene now has two brains, so this one is looked up below the rig.
        var other = rig.GetBelow<CameraBrain>()!;
        var (far, near) = (rig.Transform.Find("Far")!.SceneObject.Get<VirtualCamera>(), rig.Transform.Find("Near")!.SceneObject.Get<VirtualCamera>());
        // An id such as "#far" names an object, yet the field receives the VirtualCamera component
        // on it.
        Assert.Equal((far, near, 0.5f, 1f), (other.Blends[0].From, other.Blends[0].To, other.Blends[0].Seconds, other.DefaultBlend.Seconds));
        App.RunFrames(1);
        // The first picture already has the full distance of 15, so damping doesn't delay the
        // start.
        Assert.Equal(15, Vector3.Distance(other.Transform.Position, new(3, 0, 0)), 0.001f);
        Assert.Equal(0.3f, Assert.IsType<FramingBody>(far!.Body).Damping.Y);
        Assert.Equal(1, Assert.IsType<Composer>(near!.Aim).VerticalDamping);
    }

    [Fact]
    public void Blending_and_following_allocate_nothing() {
        var target = new SceneObject("target").Transform;
        foreach (int i in (int[])[0, 1]) (New("c" + i, i).Follow, Scene.Find<VirtualCamera>()!.Body) = (target, new FramingBody { Damping = Vector3.One });
        App.RunFrames(1);
        // A higher priority starts a change of cameras, and the frames after it let one-time setup
        // happen before allocations are measured.
        New("c", 3);
        App.RunFrames(3);
        Assert.Equal(0, LeastAllocated(() => { for (int i = 0; i < 10; i++) brain.Step(); }));
    }
}
