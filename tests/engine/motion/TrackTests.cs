/*
 * Plays timeline tracks on real scene objects and checks, frame by frame, what they do to them. A
 * test hands one track to Play, which binds it to its target by name and starts the director;
 * App.RunFrames then moves time on in steps of 0.25 s and the test reads the object in between.
 * The expected values belong to exact points on the timeline, so a frame added or removed shifts
 * what follows it in that test. xUnit makes a new instance of the class, and so a new director,
 * for each test.
 */
using Engine.Assets;
using Engine.Cameras;
using Engine.Effects;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class TrackTests : EngineTest {
    readonly TimelineDirector director;

    public TrackTests() {
        director = new SceneObject("director").Add<TimelineDirector>();
        // Nothing may run before Play has set both the timeline and its targets.
        director.PlayOnEnable = false;
    }

    /// <summary>
    /// Track and target meet through the name "it", so both calls need the same string. The camera
    /// test passes null, as its clips name their own targets.
    /// </summary>
    void Play(TimelineTrack track, EngineObject? target) {
        track.Name = "it";
        director.SetTarget("it", target);
        director.Timeline = new() { Tracks = [track] };
        director.Play();
    }

    /// <summary>
    /// Step is called by its name, which stands in the event of a motion clip; no code here calls
    /// it directly.
    /// </summary>
    sealed class Ears : Component {
        public int Steps;
        void Step() => Steps++;
    }

    /// <summary>
    /// A single key at time 0 holds the height throughout, so the Y that a test reads depends on
    /// the weights of the clips and not on the time within them. As the clip loops after 1 s, an
    /// event at 0.25 comes again at 1.25.
    /// </summary>
    static MotionClip Height(float height, string events = "") =>
        Asset.Parse<MotionClip>($$"""{ "duration": 1, "loops": true, "curves": { "": { "position": [[0, 0, {{height}}, 0]] } }, "events": [{{events}}] }""");

    static TimelineClip Clip(double start, double duration, Asset? content = null, string target = "") =>
        new() { Start = start, Duration = duration, Content = content, Target = target };

    [Fact]
    public void Motion_clips_share_with_each_other_and_with_the_animator() {
        var figure = new SceneObject("figure").Add<Animator>();
        figure.Clip = Height(8);
        var ears = figure.SceneObject.Add<Ears>();
        var walk = Clip(0, 2, Height(2, """{ "time": 0.25, "call": "Step" }"""));
        walk.EaseIn = 1;
        Play(new MotionTrack { Clips = [walk, Clip(1.5, 1.5, Height(4)), Clip(4, 1, Height(1))] }, figure.SceneObject);
        // The frames run before the position is read, and rounding takes away the float error of
        // the blending.
        float Y(int quarters = 0) { App.RunFrames(quarters, 0.25f); return MathF.Round(figure.Transform.Position.Y, 3); }
        Assert.Equal(5, Y(2));                          // half of the clip, half of what the animator plays
        director.Pause();
        // Three frames pass at time 0.5: the blend must stay applied, and the event at 0.25 must
        // not be called again.
        Assert.Equal(5, Y(3));
        Assert.Equal(1, ears.Steps);
        director.Resume();
        // At time 1 the ease-in is over and the walk hides the animator.
        Assert.Equal(2, Y(2));
        Assert.Equal(3, Y(3));                          // at 1.75 both count half
        // The second call came at 1.25, when the clip had begun its second round.
        Assert.Equal(2, ears.Steps);
        Assert.Equal(4, Y(2));
        Assert.Equal(8, Y(4));                          // no clip: the animator alone
        director.Time = 4;
        Assert.Equal(1, Y(1));
        director.Stop();
        Assert.Equal(8, Y(1));
    }

    [Fact]
    public void Objects_are_active_exactly_while_a_clip_runs() {
        var lamp = new SceneObject("lamp");
        // The frames fall at 0.25, 0.5 and so on up to 2.25. A start counts and an end does not:
        // the lamp goes on at 0.5, stays on at 1 because the next clip takes over, and goes off at
        // 1.25.
        Play(new ActivationTrack { Clips = [Clip(0.5, 0.5), Clip(1, 0.25), Clip(1.75, 0.25)] }, lamp);
        string seen = "";
        for (int i = 0; i < 9; i++) { App.RunFrames(1, 0.25f); seen += lamp.Active ? 'x' : '.'; }
        Assert.Equal(".xxx..xxx", seen);                // the last picture stays
    }

    [Fact]
    public void Control_starts_what_lies_below_anew_and_pauses_it_too() {
        var fire = new SceneObject("fire") { Active = false };
        var emitter = new SceneObject("sparks", fire.Transform).Add<ParticleEmitter>();
        (emitter.PlayOnEnable, emitter.Rate) = (false, 100);
        var inner = new SceneObject("inner", fire.Transform).Add<TimelineDirector>();
        (inner.PlayOnEnable, inner.Timeline) = (false, new() { Tracks = [new ActivationTrack { Clips = [Clip(0, 9)] }] });
        Play(new ControlTrack { Clips = [Clip(0.5, 0.5), Clip(1, 1)] }, fire);
        App.RunFrames(1, 0.25f);
        Assert.Equal((false, false), (fire.Active, emitter.IsPlaying));
        App.RunFrames(2, 0.25f);
        // The inner director already moves on in the frame that starts it, at 0.5, so it stands at
        // 0.5 when the outer one is at 0.75.
        Assert.Equal((true, 0.5), (emitter.IsPlaying, inner.Time));
        int most = emitter.Count;
        App.RunFrames(1, 0.25f);
        Assert.Equal(0.25, inner.Time);                 // the next clip begins anew
        // Fewer particles than before, but not none: the old ones were cleared and the emitter
        // runs again.
        Assert.InRange(emitter.Count, 1, most - 1);
        director.Pause();
        (most, double time) = (emitter.Count, inner.Time);
        App.RunFrames(3, 0.25f);
        Assert.Equal((most, time), (emitter.Count, inner.Time));
        director.Resume();
        App.RunFrames(1, 0.25f);
        Assert.True(emitter.Count > most && inner.Time > time);
        emitter.Stop(clear: true);                      // what was over before the pause stays so
        director.Pause();
        director.Resume();
        App.RunFrames(1, 0.25f);
        Assert.Equal(0, emitter.Count);
    }

    [Fact]
    public void Cameras_go_over_into_each_other_and_stay_while_paused() {
        var eye = new SceneObject("eye") { Tag = "MainCamera" }.Add<Camera>().SceneObject.Add<CameraBrain>();
        foreach (var (name, x) in ((string, float)[])[("game", 0), ("a", 10), ("b", 20)]) {
            // The game camera has the higher priority, so a and b can be seen only because the
            // track asks for them.
            var camera = new SceneObject(name).Add<VirtualCamera>();
            (camera.Transform.Position, camera.Priority) = (new(x, 0, 0), name == "game" ? 5 : 0);
            director.SetTarget(name, camera.SceneObject);
        }
        var first = Clip(0, 2, target: "a");
        first.EaseIn = 0.5f;
        // The later clip is listed first, so the result must not hang on the order in the array.
        Play(new CameraTrack { Clips = [Clip(1, 2, target: "b"), first] }, null);
        string seen = "";
        for (int i = 0; i < 8; i++) {
            App.RunFrames(1, 0.25f);
            seen += $"{eye.Transform.Position.X:0.##} ";
            if (i != 5) continue;
            director.Pause();
            App.RunFrames(2, 0.25f);
            Assert.Equal(15, eye.Transform.Position.X, 1e-3f);
            director.Resume();
        }
        // At 0.25 the ease-in from the game camera is half done, which gives 5. From 1 to 2 the
        // clips overlap and the weight follows a smooth step: a quarter of the way gives 0.15625,
        // so 10 + 1.5625 is shown as 11.56.
        Assert.Equal("5 10 10 10 11.56 15 18.44 20 ", seen);
        director.Stop();
        App.RunFrames(1, 0.25f);
        Assert.Equal(0, eye.Transform.Position.X);
    }
}
