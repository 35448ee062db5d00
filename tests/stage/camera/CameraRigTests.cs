/*
 * Checks how CA_VirtualCameraNode, CA_CameraAnim and CA_MainCamera steer the picture that a
 * CameraBrain shows. The constructor sets up a fresh rig for each test: an eye object with the
 * brain, two scripted cameras with a blend in each direction, and a follow point with its lock. A
 * test then calls the node or an animation, lets App.RunFrames pass the time, and reads brain.Live
 * or the brain's own transform. Expected states are therefore tied to frame counts and step
 * lengths, and changing one means working out the other again.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Cameras;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests;

public sealed class CameraRigTests : EngineTest {
    readonly CameraBrain brain;
    readonly CA_VirtualCameraNode node;
    readonly Transform hero;

    public CameraRigTests() {
        hero = new SceneObject("Hero").Transform;
        var eye = new SceneObject("eye") { Tag = "MainCamera" };
        eye.Add<Camera>();
        brain = eye.Add<CameraBrain>();
        node = new SceneObject("Cameras").Add<CA_VirtualCameraNode>();
        (node.railcamBrain, node.m_kLuaCameraFollowDefine) = (brain, new SceneObject("Point").Transform);
        // The lock sits on the object of the follow point itself, which is why SetFollowLock is
        // later seen to move that point.
        node.m_kLuaCameraFollowLock = node.m_kLuaCameraFollowDefine.SceneObject.Add<CA_LuaCameraFollowLock>();
        (node.m_kLuaCamera, node.m_kLuaCamera2) = (Lua(), Lua());
        node.cameras = [node.m_kLuaCamera, new SceneObject("Debug").Add<VirtualCamera>()];
        // A blend has a direction, so the pair needs two entries: tests go from the first camera
        // to the second and back again.
        brain.Blends = [new() { From = node.m_kLuaCamera, To = node.m_kLuaCamera2 }, new() { From = node.m_kLuaCamera2, To = node.m_kLuaCamera }];
        eye.Add<CA_MainCamera>().m_VirtualCameraNode = node;
        App.RunFrames(1);

        static VirtualCamera Lua() {
            // Each scripted camera gets a FramingBody of its own, so a distance set on one leaves
            // the other where it was.
            var camera = new SceneObject("Lua").Add<VirtualCamera>();
            camera.Body = new FramingBody();
            return camera;
        }
    }

    [Fact]
    public void New_settings_are_reached_softly_by_the_other_of_two_cameras() {
        node.SetLuaVirtualCameraFollow(hero);
        App.RunFrames(2);
        // With the hero at the origin and no distance set yet, the picture is taken from 10 behind
        // it along Z.
        Assert.Equal(-10, brain.Transform.Position.Z, 0.01f);
        foreach (var (distance, between) in new[] { (4f, (-10f, -4f)), (12f, (-12f, -4f)) }) {
            var before = node.ActiveLuaCamera;
            // The transition comes first, so the distance goes to the camera that has just become
            // active. The other keeps its old distance and gives the blend a place to start from.
            node.TransitionLuaVirtualCamera(1);
            node.SetLuaVirtualCameraDistance(distance);
            Assert.NotEqual(before, node.ActiveLuaCamera);
            float last = brain.Transform.Position.Z;
            // Twelve frames of 0.1 make 1.2 seconds, by the end of which the camera must have
            // arrived.
            for (int i = 0; i < 12; i++) {
                App.RunFrames(1, 0.1f);
                // The ways are 6 long (from -10 to -4) and then 8 long (from -4 to -12). Spread
                // over the frames that is well below 1.3 a frame, while a cut would show up as the
                // whole 6 or 8 at once.
                Assert.InRange(MathF.Abs(brain.Transform.Position.Z - last), 0, 1.3f);       // no jump
                last = brain.Transform.Position.Z;
            }
            Assert.Equal(-distance, last, 0.01f);
        }
    }

    /// <summary>Scripts lead it from one to the next before it has arrived, and from place to place.</summary>
    [Fact]
    public void Transitions_in_a_row_never_jump() {
        node.SetLuaVirtualCameraFollow(hero);
        App.RunFrames(2);
        float last = brain.Transform.Position.X;
        // Targets lie 3 apart on X, from 3 up to 24. Odd steps lead to the defined follow point
        // and even ones to a new object, so both kinds of target follow each other.
        for (int to = 1; to <= 8; to++) {
            node.TransitionLuaVirtualCamera(1);
            if (to % 2 == 0) node.SetLuaVirtualCameraFollow(new SceneObject("Next") { Transform = { Position = new(to * 3, 0, 0) } }.Transform);
            else node.SetLuaVirtualCameraFollowDefine(new(to * 3, 0, 0));
            // The first four steps get 4 frames of 0.05, or 0.2 seconds, and are interrupted on
            // the way. The later ones get 1.2 seconds, enough to catch up and settle at 8 * 3 =
            // 24.
            for (int i = 0; i < (to < 5 ? 4 : 24); i++) {
                App.RunFrames(1, 0.05f);
                Assert.InRange(MathF.Abs(brain.Transform.Position.X - last), 0, 0.8f);
                last = brain.Transform.Position.X;
            }
        }
        Assert.Equal(24, last, 0.01f);
    }

    [Fact]
    public void The_follow_point_goes_along_the_chosen_axes_only() {
        hero.Position = new(3, 4, 5);
        node.SetFollowLock(hero, true, false, false, 1, 0, 0);              // it doesn't follow the point yet
        App.RunFrames(1);
        Assert.Equal(default, node.m_kLuaCameraFollowDefine!.Position);
        // Only from here on is the follow point in use, so the same lock that had no effect before
        // is asked for again below.
        node.SetLuaVirtualCameraFollowDefine(new(0, 1, 2));
        node.SetFollowLock(hero, true, false, false, 1, 0, 0);
        App.RunFrames(1);
        // X is taken from the hero with its offset, 3 + 1 = 4. Y and Z are not locked and stay at
        // the 1 and 2 that the point was given.
        Assert.True(Vector3.Distance(new(4, 1, 2), node.m_kLuaCameraFollowDefine.Position) < 1e-3f);
    }

    [Fact]
    public void Animations_at_the_same_time_leave_the_blend_as_it_was() {
        // Seven differs from the 1 that a running animation puts here, so the assertions can tell
        // which of the two is in force.
        brain.DefaultBlend.Seconds = 7;
        int ended = 0;
        var animations = new[] { Make(), Make() };
        animations[0].ActiveCamera(0, 1, () => ended++);
        // Half a second in, the first animation is still running when the second begins. The
        // second therefore meets a blend of 1, and must not take that for the value to bring back.
        App.RunFrames(5, 0.1f);
        animations[1].ActiveCamera(0, 1, () => ended++);
        Assert.Equal(animations[1].m_kCamera, Live());
        Assert.Equal(1, brain.DefaultBlend.Seconds);
        App.RunFrames(30, 0.1f);
        // Both callbacks have run once and the 7 is back. Live() stands last in the tuple because
        // it runs another frame.
        Assert.Equal((2, 7, node.m_kLuaCamera), (ended, brain.DefaultBlend.Seconds, Live()));

        static CA_CameraAnim Make() {
            var holder = new SceneObject("Animation");
            holder.Add<VirtualCamera>();
            holder.Add<Animator>();
            var animation = holder.Add<CA_CameraAnim>();
            animation.m_fOutBlendTime = 0.3f;
            return animation;
        }

        // Runs a short frame before it answers, since the brain picks its camera during a frame.
        // Each call thus moves time on by 0.01.
        VirtualCamera? Live() { App.RunFrames(1, 0.01f); return brain.Live; }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_animation_that_nobody_ends_gives_the_picture_back(bool losesCamera) {
        // Without blend times the change of camera is a cut, so brain.Live can be compared
        // directly after a few frames.
        brain.DefaultBlend.Seconds = 0;
        var holder = new SceneObject("Animation");
        holder.Add<Animator>();
        var animation = holder.Add<CA_CameraAnim>();
        // The camera has an object of its own, so it can be destroyed while the animation lives
        // on.
        var camera = animation.m_kCamera = new SceneObject("Eye").Add<VirtualCamera>();
        (animation.m_fInBlendTime, animation.m_fOutBlendTime) = (0, 0);
        App.RunFrames(2, 0.1f);
        Assert.Equal(node.m_kLuaCamera, brain.Live);
        int ended = 0;
        // Both ways are left without an explicit end. With -1 the run has no time limit and stops
        // when its camera is gone, calling back once; Init takes no callback and gives the picture
        // back by itself, here after more than 0.5 and at most 1.3 seconds.
        if (losesCamera) animation.ActiveCamera(0, -1, () => ended++); else animation.Init();
        App.RunFrames(5, 0.1f);
        Assert.Equal((camera, 0), (brain.Live, ended));
        if (losesCamera) camera.Destroy();
        App.RunFrames(8, 0.1f);
        Assert.Equal((node.m_kLuaCamera, losesCamera ? 1 : 0), (brain.Live, ended));
    }

    [Fact]
    public void An_animation_that_is_cut_short_leaves_the_blend_as_it_was() {
        brain.DefaultBlend.Seconds = 7;
        var holder = new SceneObject("Animation");
        holder.Add<VirtualCamera>();
        holder.Add<Animator>();
        var animation = holder.Add<CA_CameraAnim>();
        animation.ActiveCamera(0, -1, null);
        Assert.Equal(1, brain.DefaultBlend.Seconds);
        holder.Active = false;                          // its pool has it
        // Switching the object off must restore the blend at once: no frame runs between the two
        // lines.
        Assert.Equal(7, brain.DefaultBlend.Seconds);
        App.RunFrames(2, 0.1f);
        Assert.Equal(node.m_kLuaCamera, brain.Live);
    }

    [Fact]
    public void An_animation_begins_anew_each_time() {
        var holder = new SceneObject("Animation");
        holder.Add<VirtualCamera>();
        holder.Add<Animator>().Clip = Asset.Parse<MotionClip>("""
            { "duration": 1, "curves": { "": { "position": [[0, 0, 0, 0], [1, 10, 0, 0]] } } }
            """);
        var animation = holder.Add<CA_CameraAnim>();
        for (int i = 0; i < 2; i++) {
            animation.ActiveCamera(0, 1.5f, null);
            App.RunFrames(3, 0.1f);
            // The clip moves X by 10 in a second, so 0.3 seconds bring it to about 3. A second run
            // that went on from the end of the first would stand at 10.
            Assert.InRange(holder.Transform.Position.X, 1, 4);
            App.RunFrames(20, 0.1f);
        }
    }

    [Fact]
    public void An_animation_that_only_plays_is_seen_for_its_time() {
        // Made inactive, so that the times are set before the animation is switched on for the
        // first time.
        var holder = new SceneObject("Animation") { Active = false };
        var camera = holder.Add<VirtualCamera>();
        holder.Add<Animator>();
        var animation = holder.Add<CA_CameraAnim>();
        (animation.m_fTotalTime, animation.m_fOutBlendTime) = (0.5f, 0);
        holder.Active = true;
        animation.PlayCameraAnim();
        App.RunFrames(2, 0.1f);
        Assert.Equal(camera, brain.Live);
        // 0.2 seconds lie within m_fTotalTime of 0.5; with these six frames 0.8 have passed and
        // the scripted camera is back.
        App.RunFrames(6, 0.1f);
        Assert.Equal(node.m_kLuaCamera, brain.Live);
    }

    [Fact]
    public void Whichever_camera_is_live_leans() {
        // The roll is set before a camera is chosen, and must reach whichever camera is made live
        // afterwards.
        node.SetGlobalRoll(new(0, 0, 10));
        node.LiveVirtualCamera(2);
        Assert.Equal(10, node.GetVirtualCamera(2)!.PictureRotation.Z);
        node.LiveVirtualCamera(1);
        node.AddLuaVirtualCameraPOV();                  // whatever it hangs below doesn't lean it any more
        Assert.Equal(10, node.ActiveLuaCamera!.PictureRotation.Z);
        node.SetLuaVirtualCameraAimDoNothing();
        Assert.Equal(0, node.ActiveLuaCamera.PictureRotation.Z);
        node.SetGlobalRoll(default);
        App.RunFrames(1);
        Assert.Equal(0, brain.Transform.EulerAngles.Z, 0.01f);
    }

    [Fact]
    public void The_next_scripts_begin_with_the_usual_camera() {
        node.LiveVirtualCamera(2);
        node.SetGlobalRoll(new(0, 0, 10));
        node.ForgetScripts();
        // The state is reset within the call; the picture follows when frames have run.
        Assert.Equal((CA_VirtualCameraNode.enumVirtualCamera.VC_LUA, 0), (node.GetWhichIsLive(), node.GetVirtualCamera(2)!.PictureRotation.Z));
        App.RunFrames(2);
        Assert.Equal((node.m_kLuaCamera, 0), (brain.Live, brain.Transform.EulerAngles.Z));
    }

    [Fact]
    public void In_a_trigger_volume_nothing_is_left_out() {
        var main = brain.SceneObject.Get<CA_MainCamera>()!;
        // The sphere and the kinematic body let the eye be noticed by trigger volumes.
        brain.SceneObject.Add<SphereCollider>().Radius = 0.1f;
        brain.SceneObject.Add<RigidBody>().IsKinematic = true;
        // Both volumes are centred on the origin and reach 2 and 1 to each side. At x = 0 the eye
        // is in both, at 1.5 only in the larger, at 9 in neither, and culling may return only when
        // the count is 0.
        foreach (float size in (float[])[4, 2]) {
            var volume = new SceneObject("Volume").Add<BoxCollider>();
            (volume.IsTrigger, volume.Size) = (true, new(size, size, size));
        }
        // An enabled brain would move the eye to its live camera and away from the places set
        // below.
        brain.Enabled = false;
        foreach (var (x, count) in new[] { (9f, 0), (0, 2), (1.5f, 1), (9, 0) }) {
            brain.Transform.Position = new(x, 0, 0);
            App.RunFrames(3, 0.05f);
            Assert.Equal((count, count == 0), (main.m_iUseOcclusionCount, main.m_MainCamera!.OcclusionCulling));
        }
    }

    [Fact]
    public void Angles_across_and_up_belong_together() {
        Assert.Equal(60, CA_MainCamera.FovH2V(CA_MainCamera.FovV2H(60, 16.0 / 9), 16.0 / 9), 0.001);
        var main = brain.SceneObject.Get<CA_MainCamera>()!;
        main.CloseCameraMask(CA_CameraLayer.RoleLayer);
        Assert.True(main.IsEliminateRole());
        main.ResetDefaultMask();
        Assert.False(main.IsEliminateRole());
        Assert.Equal(-999.7f, main.CastOcclusionRay(hero), 0.01f);
    }
}
