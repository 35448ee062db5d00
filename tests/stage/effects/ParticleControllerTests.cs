/*
 * Checks the components that start and stop particles: by distance to the player, before the
 * camera, and from events of animations and motions. The tests move time on with App.RunFrames;
 * the streaming controller is a singleton outside the scene's frames, so Stand calls its Update
 * too. That controller and its player are static state, which Dispose clears for the next test.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Stage;

public sealed class ParticleControllerTests : EngineTest {
    readonly SceneObject player;

    /// <summary>
    /// Made here and not in a field initializer, which would run before the constructor of
    /// EngineTest.
    /// </summary>
    public ParticleControllerTests() => player = new("Player");

    public override void Dispose() {
        SC_SceneStreamingParticleSystemController.SetPlayer(null);
        SC_SceneStreamingParticleSystemController.Instance.Uninit();
        base.Dispose();
    }

    static ParticleEmitter Fire(Transform? above = null) => new SceneObject("Fire", above).Add<ParticleEmitter>();

    /// <summary>
    /// Fires stand at the origin, so x is the player's distance from them. Several frames are run
    /// because the controllers need not check in each one.
    /// </summary>
    void Stand(float x, int frames = 4) {
        player.Transform.Position = new(x, 0, 0);
        for (int i = 0; i < frames; i++) {
            App.RunFrames(1, 0.1f);
            SC_SceneStreamingParticleSystemController.Instance.Update();
        }
    }

    /// <summary>
    /// Start and stop have different distances. Coming closer, a fire is still off at 45 and on at
    /// 39; going away it is still on at 45 and off at 51. The gap keeps it from flickering when the
    /// player stands at the border.
    /// </summary>
    [Fact]
    public void Particles_play_only_near_the_player() {
        var holder = new SceneObject("Fires");
        ParticleEmitter placed = Fire(holder.Transform), streamed = Fire(), gone = Fire();
        streamed.SceneObject.Active = false;
        var controller = holder.Add<SC_SceneParticleSystemController>();
        SC_SceneStreamingParticleSystemController.Instance.AddStreamingParticleSystems([streamed, gone]);
        // A destroyed fire stays in the list and must not disturb the others.
        gone.SceneObject.Destroy();
        Stand(0);
        Assert.False(streamed.SceneObject.Active);      // nobody is there yet
        holder.Active = false;                          // the group is off just then
        controller.SetPlayer(player.Transform);
        SC_SceneStreamingParticleSystemController.SetPlayer(player.Transform);
        holder.Active = true;
        foreach (var (x, plays) in new[] { (45f, false), (39f, true), (45f, true), (51f, false), (45f, false) }) {
            Stand(x);
            Assert.Equal((x, plays, plays), (x, placed.SceneObject.Active, streamed.SceneObject.Active));
        }
        var all = SC_SceneStreamingParticleSystemController.Instance;
        // Taking out and adding again within one step must leave the fire in the list, not removed
        // by a late clean-up.
        all.RemoveStreamingParticleSystems([streamed]);
        all.AddStreamingParticleSystems([streamed]);    // out of a pool, before the next step
        Stand(39);
        Assert.True(streamed.SceneObject.Active);
        // A controller without particles removes itself and must not take the place of the first
        // as Instance.
        var empty = new SceneObject("Empty").Add<SC_SceneParticleSystemController>();
        Stand(0);
        Assert.False(empty.Alive());
        Assert.Same(controller, SC_SceneParticleSystemController.Instance);
    }

    /// <summary>
    /// An end must be told once for each number, though the listener itself stops effects while it
    /// is being told, one number is played twice and another belongs to nothing.
    /// </summary>
    [Fact]
    public void Each_effect_before_the_camera_ends_once_also_when_one_stops_another() {
        var camera = new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>();
        camera.FieldOfView = 44;
        int Effect() {
            var gfx = new SceneObject("Effect").Add<RD_Gfx>();
            Fire(gfx.Transform);
            return RD_GfxManager.Instance.RegisterGfx(gfx, false, 0, 1);
        }
        var controller = SC_CameraParticleSystemController.Instance!;
        int first = Effect(), second = Effect(), lost = Effect();
        List<int> ended = [];
        controller.OnPlayEnd = id => {
            ended.Add(id);
            controller.StopParticle(first);
            controller.StopParticle(second);
        };
        controller.PlayParticle(12345, false);
        foreach (int id in (int[])[first, second, lost, first]) controller.PlayParticle(id, false);
        controller.Update();
        // Half of the 44 degree field of view is 22, so the expected scale is sin 22 / sin 11,
        // about 1.963.
        float size = MathF.Sin(22 * MathF.PI / 180) / MathF.Sin(11 * MathF.PI / 180);
        Assert.Equal(size, RD_GfxManager.Instance.FindGfxRegisterEntity(first)!.Transform.LocalScale.Y, 1e-3f);
        RD_GfxManager.Instance.FindGfxRegisterEntity(lost)!.SceneObject.Destroy();
        controller.StopParticle(first);
        App.RunFrames(2);
        // Sorted, because the order of the ends isn't part of the check. The unknown number 12345
        // is told as well, so nobody waits for it in vain.
        Assert.Equal([first, second, lost, 12345], ended.Order());

        controller.OnPlayEnd = ended.Add;
        ended.Clear();
        int old = Effect(), last = Effect();
        var gfx = RD_GfxManager.Instance.FindGfxRegisterEntity(old)!;
        controller.PlayParticle(old, false);
        controller.PlayParticle(last, false);
        // The effect gets a new registration while the controller still holds the old number. The
        // controller must report the old one as ended and leave the scale and the particles to the
        // new user.
        RD_GfxManager.Instance.UnRegisterGfx(old);          // somebody else takes it for the world
        RD_GfxManager.Instance.RegisterGfx(gfx, false, 0, 1);
        gfx.Transform.LocalScale = new(1);
        gfx.SceneObject.GetBelow<ParticleEmitter>()!.Play();
        App.RunFrames(1);
        Assert.Equal((1, old), (gfx.Transform.LocalScale.Y, ended.Single()));
        camera.SceneObject.DestroyNow();                    // the scene goes
        Assert.Equal([old, last], ended);
        new SceneObject("Next eye") { Tag = "MainCamera" }.Add<Camera>();
        // The listener was set before the scene went, yet it must hear from the controller of the
        // next camera too.
        SC_CameraParticleSystemController.Instance!.PlayParticle(12345, false);
        Assert.Equal([old, last, 12345], ended);
    }

    /// <summary>
    /// A missing list, an index outside it and an empty place each give their own error instead of
    /// an exception, and a good index still plays afterwards.
    /// </summary>
    [Fact]
    public void Events_of_motions_say_what_they_lack() {
        var events = new SceneObject("Events").Add<SC_AnimationEventComponent>();
        events.PlayParticle(0);
        Assert.StartsWith("m_kParticles == null", TakeError());
        events.m_kParticles = [Fire(), null];
        foreach (var (index, error) in new[] { (2, "m_kParticles.length=2 index=2 out of range"), (-1, "index must >= 0"), (1, "m_kParticles[1] == null") }) {
            events.PlayParticle(index);
            Assert.StartsWith(error, TakeError());
        }
        events.PlayParticle(0);
        Assert.True(events.m_kParticles[0]!.IsPlaying);
    }

    /// <summary>
    /// Three frames of 0.3 seconds reach 0.9 and so 90 degrees. The fourth reaches 1.2, which is
    /// 0.2 into the next loop and 20 degrees. The event at time 1 lies in the part that was stepped
    /// over and must still fire.
    /// </summary>
    [Fact]
    public void A_loop_fires_all_its_events_before_it_begins_again() {
        var last = Fire();
        // Stopped and kept from starting by itself, so only the event can set it playing.
        last.PlayOnEnable = false;
        last.Stop(clear: true);
        var turning = new SceneObject("Mill") { Active = false }.Add<SC_SimpleMotion>();
        (turning.enableRotation, turning.rotationDuration, turning.rotationAxis) = (true, 1, SC_SimpleMotion.Axis.Y);
        turning.rotationCurve = Curve.Line(0, 0, 1, 100);
        // The later event stands first, and the other has no object, so neither the order of the
        // list nor an empty entry may keep an event from firing.
        turning.m_kRotationEvents = [
            new() { Object = last.SceneObject, Time = 1, EventType = SC_SimpleMotion.MotionEventType.PlayParticle },
            new() { Time = 0.5f, EventType = SC_SimpleMotion.MotionEventType.PlayParticle },
        ];
        turning.SceneObject.Active = true;
        App.RunFrames(3, 0.3f);
        Assert.Equal(90, turning.Transform.EulerAngles.Y, 1e-2f);
        Assert.False(last.IsPlaying);
        App.RunFrames(1, 0.3f);
        Assert.Equal(20, turning.Transform.EulerAngles.Y, 1e-2f);
        Assert.True(last.IsPlaying);
    }
}
