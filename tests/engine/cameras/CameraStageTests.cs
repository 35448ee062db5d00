/*
 * Checks what a virtual camera makes of its target, judged by the picture of the real one. The
 * constructor sets up an eye with a CameraBrain and one VirtualCamera that follows and looks at
 * the same target; a test then gives it a Body or an Aim and moves things. The eye is read after a
 * frame has run, mostly through Seen. The path test needs no frames and asks CameraPath directly.
 */
using System.Numerics;
using Engine.Cameras;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class CameraStageTests : EngineTest {
    readonly Camera eye;
    readonly VirtualCamera camera;
    readonly Transform target;

    public CameraStageTests() {
        eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>();
        camera = new SceneObject("camera").Add<VirtualCamera>();
        target = new SceneObject("target").Transform;
        eye.SceneObject.Add<CameraBrain>();
        (camera.Follow, camera.LookAt) = (target, target);
        target.Position = new(5, 3, 20);
    }

    /// <summary>
    /// Runs one frame first, so the result shows the last change. X and Y are fractions of the
    /// picture and Z is the distance ahead; a delta of 0 gives damping no time to work.
    /// </summary>
    Vector3 Seen(float delta = 0.1f) {
        App.RunFrames(1, delta);
        return eye.WorldToViewport(target.Position);
    }

    static void Near(Vector3 expected, Vector3 actual) => Assert.True(Vector3.Distance(expected, actual) < 2e-3f, $"{actual} instead of {expected}");

    [Fact]
    public void The_framing_body_keeps_its_target_in_place_whatever_turns() {
        var body = new FramingBody { ScreenPosition = new(0.25f, 0.6f), Distance = 8, Damping = Vector3.One };
        camera.Body = body;
        Near(new(0.25f, 0.6f, 8), Seen());
        camera.Transform.EulerAngles = new(40, 120, 0);
        // Despite a damping of one second the new distance must show in full after a single frame.
        body.Distance = 12;
        Near(new(0.25f, 0.6f, 12), Seen());
        // A pitch of 200 must end at 80, as the view goes no steeper.
        camera.Aim = new FreeView { Yaw = 30, Pitch = 200 };
        Near(new(0.25f, 0.6f, 12), Seen());
        Assert.Equal(80, eye.Transform.EulerAngles.X, 0.01f);
    }

    [Fact]
    public void A_lag_is_made_up_in_time_and_never_leaves_the_soft_zone() {
        var body = new FramingBody { Damping = new(1, 1, 1), SoftZone = new(0.5f, 0.5f) };
        camera.Body = body;
        Seen();
        target.Position += new Vector3(1, 0, 0);
        for (int i = 0; i < 10; i++) App.RunFrames(1, 0.1f);
        // Damping is the time after which a hundredth of the lag is left: ten frames of 0.1 s make
        // 5 + 1 * (1 - 0.01) = 5.99.
        Assert.Equal(5.99f, eye.Transform.Position.X, 1e-3f);
        target.Position += new Vector3(1000, 0, 0);
        // Without time to catch up, the soft zone alone pulls the camera along: half a picture
        // wide around 0.5, it ends at 0.75.
        Near(new(0.75f, 0.5f, 10), Seen(0));
        target.Position += new Vector3(0, 0, 1000);
        // Depth may lag by a quarter of the picture's height at distance 10: 0.25 * 2 * 10 * tan
        // 30° = 2.89 for a view of 60 degrees.
        Assert.Equal(10 + 5 * MathF.Tan(MathF.PI / 6), Seen(0).Z, 1e-3f);
        body.UnlimitedSoftZone = true;
        target.Position += new Vector3(0, 0, 1000);
        Assert.InRange(Seen(0).Z, 1000, 1100);

        camera.Enabled = false;
        App.RunFrames(2);
        camera.Enabled = true;                          // back in the picture: no lag
        Near(new(0.5f, 0.5f, 10), Seen());
    }

    [Fact]
    public void The_composer_turns_until_the_target_is_at_its_place() {
        camera.Aim = new Composer { ScreenPosition = new(0.3f, 0.8f), HorizontalDamping = 1 };
        var seen = Seen();
        Near(new(0.3f, 0.8f, seen.Z), seen);
        float before = eye.Transform.EulerAngles.Y;
        target.Position = new(-5, -4, 20);
        seen = Seen(0.25f);
        float between = eye.Transform.EulerAngles.Y;
        for (int i = 0; i < 60; i++) seen = Seen();
        Near(new(0.3f, 0.8f, seen.Z), seen);
        // The remainder brings differences into -180 to 180, so crossing 0 does no harm. A quarter
        // of the damping time leaves 0.01^0.25 = 0.316 of the turn.
        float left = MathF.IEEERemainder(between - eye.Transform.EulerAngles.Y, 360) / MathF.IEEERemainder(before - eye.Transform.EulerAngles.Y, 360);
        Assert.Equal(0.316f, left, 1e-2f);

        camera.Aim = new HardLook();
        Near(new(0.5f, 0.5f, 0), Seen() with { Z = 0 });
        camera.LookAt = null;
        target.Position = new(5, 5, 5);
        var rotation = eye.Transform.Rotation;
        App.RunFrames(1);
        Assert.Equal(rotation, eye.Transform.Rotation);
    }

    [Fact]
    public void Offset_and_turn_change_only_the_picture() {
        camera.Transform.EulerAngles = new(0, 90, 0);
        (camera.PictureOffset, camera.PictureRotation) = (new(1, 2, 3), new(0, 90, 0));
        App.RunFrames(1);
        // The offset is in the camera's own axes: at yaw 90 its right is -Z and its forward +X, so
        // (1, 2, 3) becomes (3, 2, -1).
        Near(new(3, 2, -1), eye.Transform.Position);
        Near(new(0, 0, -1), eye.Transform.Forward);
        Near(Vector3.Zero, camera.Transform.Position);
    }

    [Fact]
    public void A_path_goes_through_its_points() {
        var path = new SceneObject("path").Add<CameraPath>();
        Near(Vector3.Zero, path.PositionAlong(0.5f));
        path.Transform.SetPose(new(0, 1, 0), Quaternion.Euler(0, 90, 0));
        path.Points = [new() { Position = new(0, 0, 0) }, new() { Position = new(0, 0, 1) }, new() { Position = new(0, 0, 9), Roll = 90 }];
        Near(new(1, 1, 0), path.PositionAt(1));
        Near(new(9, 1, 0), path.PositionAt(7));
        // Goes by length, not by points: half of 9 is 4.5, though the middle point lies at 1.
        Near(new(4.5f, 1, 0), path.PositionAlong(0.5f));
        Near(new(0, 1, 0), path.PositionAlong(-1));
        Near(new(1, 0, 0), path.RotationAt(0.5f).Turn(Vector3.UnitZ));
        Near(new(0, 0, 1), path.RotationAt(2).Turn(Vector3.UnitY));
        path.Points = [new(), new(), new() { Position = new(0, 0, 2) }];        // two at one place
        Near(new(1, 1, 0), path.PositionAlong(0.5f));
    }
}
