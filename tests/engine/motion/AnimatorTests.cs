/*
 * Checks how an Animator poses a small figure from clips, mixers and controllers. Clips are
 * written as JSON text, mostly turning one transform about X at a steady rate, so an angle read
 * from the figure tells the time and weight that were used. Time moves either through
 * App.RunFrames, as in the running engine, or through Evaluate with a chosen step. The tests
 * follow the pose, the events that are called, what happens to transforms that are missing or
 * destroyed, and the memory used.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using Engine.Assets;
using Engine.Motion;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class AnimatorTests : EngineTest {
    /// <summary>
    /// Fixes the order of the angles that the states test compares.
    /// </summary>
    static readonly string[] names = ["Hips", "Hips/Leg", "Arm"];

    /// <summary>
    /// The hips rest at height 1, not 0, so that the share of the resting pose shows in a blend.
    /// </summary>
    static SceneObject Figure(string name = "figure") {
        var figure = new SceneObject(name);
        var hips = new SceneObject("Hips", figure.Transform);
        hips.Transform.LocalPosition = new(0, 1, 0);
        _ = new SceneObject("Leg", hips.Transform);
        _ = new SceneObject("Arm", figure.Transform);
        return figure;
    }

    // Turns one transform about X at so many degrees a second, from 0 to 1 s.
    static MotionClip Turning(string path, float angle, bool loops = true, string events = "") {
        // With two dollar signs only double braces are filled in, and the single ones stay JSON.
        // The events text goes into the array as it is, so callers pass objects separated by
        // commas.
        var clip = Asset.Parse<MotionClip>($$"""
            {
                "duration": 1, "loops": {{(loops ? "true" : "false")}}, "straight": true,
                "curves": { "{{path}}": { "rotation": [[0, 0, 0, 0], [1, {{angle}}, 0, 0]] } },
                "events": [{{events}}]
            }
            """);
        // Tells clips apart by name; the states test relies on it to see which clip a controller
        // holds.
        clip.Name = $"{path} {angle}";
        return clip;
    }

    /// <summary>
    /// Holds a single key at time 0, so the height is the same at whatever time it is sampled.
    /// </summary>
    static MotionClip Still(string path, float height) =>
        Asset.Parse<MotionClip>($$"""{ "duration": 0, "curves": { "{{path}}": { "position": [[0, 0, {{height}}, 0]] } } }""");

    /// <summary>
    /// Euler angles come back from 0 up to 360; this makes them signed, so 315 reads as (315 + 180)
    /// % 360 - 180 = -45.
    /// </summary>
    static float Angle(SceneObject figure, string path) => ((figure.Transform.Find(path)!.LocalEulerAngles.X + 180) % 360) - 180;

    /// <summary>
    /// The private methods are found by the names in the clip's events, one with an argument and
    /// one without.
    /// </summary>
    sealed class Ears : Component {
        public readonly List<string> Heard = [];
        void Step(int which) => Heard.Add($"step {which}");
        void Stop() => Heard.Add("stop");
    }

    [Fact]
    public void A_door_swings() {
        var door = new SceneObject("door").Add<Animator>();
        // The empty path stands for the animator's own transform. Without "loops" the clip stops
        // at its end, which is why the door still stands at 90 after one and a half seconds.
        door.Clip = Asset.Parse<MotionClip>("""{ "duration": 1, "curves": { "": { "rotation": [[0, 0, 0, 0], [1, 0, 90, 0]] } } }""");
        App.RunFrames(30);
        Assert.Equal(45, door.Transform.EulerAngles.Y, 0.1f);
        App.RunFrames(60);
        Assert.Equal(90, door.Transform.EulerAngles.Y, 0.1f);
        door.Transform.LocalRotation = Quaternion.Identity;
        door.Play(door.Clip, at: 0.5f);
        // A step of zero applies the pose at once. Taking the source away afterwards leaves the
        // door as it was last posed.
        door.Evaluate(0);
        door.Source = null;
        App.RunFrames(5);
        Assert.Equal(45, door.Transform.EulerAngles.Y, 0.1f);
    }

    [Theory]
    [InlineData(0.25, true, 9)]
    [InlineData(1, true, 36)]           // exactly at the end: the last picture
    [InlineData(1.25, true, 9)]
    [InlineData(-0.25, true, 27)]
    [InlineData(1.25, false, 36)]
    [InlineData(-1, false, 0)]
    public void Clips_repeat_or_hold_their_end(double time, bool loops, float angle) {
        var figure = Figure();
        // Time outside the clip is wrapped or held when sampled: a looping -0.25 reads as 0.75, so
        // 27 of 36 degrees, while without looping -1 reads as 0.
        var player = new ClipPlayer(Turning("Hips", 36, loops)) { Time = time };
        var animator = figure.Add<Animator>();
        animator.Source = player;
        animator.Evaluate(0);
        Assert.Equal(angle, Angle(figure, "Hips"), 0.05f);
    }

    [Fact]
    public void Mixers_share_by_weight_and_the_rest_is_the_resting_pose() {
        var figure = Figure();
        var animator = figure.Add<Animator>();
        var mixer = new MotionMixer();
        ClipPlayer low = new(Still("Hips", 0)), high = new(Still("Hips", 4));
        // Slots 0 and 2 leave a gap at 1, which the mixer must bear. A new input has weight 0
        // until SetWeight is called.
        mixer.Set(0, low);
        mixer.Set(2, high);
        animator.Source = mixer;
        // With a graph set, time moves only when the graph is evaluated, here by half a second in
        // each See.
        animator.Graph = new("half rate");
        void See(float height) {
            animator.Graph!.Evaluate(0.5f);
            Assert.Equal(height, figure.Transform.Find("Hips")!.LocalPosition.Y, 0.001f);
        }
        See(1);                                         // all weights 0
        mixer.SetWeight(2, 0.5f);
        See(2.5f);                                      // half of 4, half of the resting 1
        mixer.SetWeight(0, 0.5f);
        See(2);
        mixer.SetWeight(2, 0);
        // Half of 0 and half of the resting 1.
        See(0.5f);
        // Each player had weight in two of the four steps, so both stand at 1.0. The factor only
        // brings the first to 0.5.
        Assert.Equal((0.5, 1.0), (low.Time * 0.5, high.Time));      // what has no weight stood still
        App.RunFrames(10);
        Assert.Equal(1, low.Time);                      // the graph alone moves it
        high.DestroyNow();
        low.DestroyNow();
        figure.Transform.Find("Hips")!.LocalPosition = new(0, 7, 0);
        // With both players destroyed nothing is written, not even the resting pose, so the height
        // set by hand stays.
        See(7);
        Assert.Null(mixer.Get(0));
        Assert.Throws<ArgumentException>(() => mixer.Set(1, mixer));
        animator.Graph.DestroyNow();
        animator.Source = new ClipPlayer(Still("Hips", 3));
        App.RunFrames(2);
        // The destroyed graph still holds the animator back: the new source is not played by the
        // frames.
        Assert.Equal(7, figure.Transform.Find("Hips")!.LocalPosition.Y);
    }

    [Fact]
    public void Speeds_multiply_and_events_come_when_they_are_passed() {
        var figure = Figure();
        var ears = figure.Add<Ears>();
        var animator = figure.Add<Animator>();
        // The events are not in order of time, and the last one names a method that no component
        // has. It is passed at 0.7 without harm.
        var clip = Turning("Hips", 90, events: """
            { "time": 0, "call": "Step", "argument": 1 }, { "time": 0.5, "call": "Step", "argument": 2 },
            { "time": 1, "call": "Stop" }, { "time": 0.7, "call": "Unknown" }
            """);
        var player = new ClipPlayer(clip) { Speed = 2 };
        // 0.5 times the player's 2 gives 1, so the steps below are also seconds of the clip.
        animator.Speed = 0.5f;
        animator.Source = player;
        string Heard(float delta) {
            ears.Heard.Clear();
            animator.Evaluate(delta);
            return string.Join(", ", ears.Heard);
        }
        // The event at time 0 counts as passed when the clip starts there.
        Assert.Equal("step 1", Heard(0.25f));
        Assert.Equal(22.5f, Angle(figure, "Hips"), 0.05f);
        Assert.Equal("step 2", Heard(0.25f));
        Assert.Equal("", Heard(0.25f));
        // From 0.75 to 1.25: the end comes first, then the start of the next pass.
        Assert.Equal("stop, step 1", Heard(0.5f));
        // Setting the time passes no events, neither those jumped over nor those of earlier loops.
        player.Time = 0.75;                             // a jump
        Assert.Equal("", Heard(0));
        player.Time = 5.9;
        Assert.Equal("", Heard(0.05f));
        player.Time = 0.25;                             // slow frames pass all of them, in order
        // From 0.25 to 2.25 crosses 0.5, the end and start, 1.5, and the end and start again.
        Assert.Equal("step 2, stop, step 1, step 2, stop, step 1", Heard(2));
    }

    [Fact]
    public void States_play_by_name_by_id_and_by_their_parameters() {
        var figure = Figure();
        var animator = figure.Add<Animator>();
        // Names are unique over both layers. Fall plays while its parameter is true, Look takes
        // its time from a parameter, and Quiet has no clip, so layer 1 starts out moving nothing.
        var basis = new MotionController { States = [
            new() { Name = "Idle", Clip = Turning("Hips", 0) }, new() { Name = "Run", Clip = Turning("Hips", 40), Speed = 2 },
            new() { Name = "Fall", Clip = Turning("Hips", 80), While = "falling" }, new() { Name = "Look", Clip = Turning("Hips", 100), TimeFrom = "look" },
            new() { Name = "Quiet", Layer = 1 }, new() { Name = "Wave", Layer = 1, Clip = Turning("Arm", 60) } ] };
        animator.Controller = basis;
        float[] After(float delta) {
            animator.Evaluate(delta);
            return [.. names.Select(n => MathF.Round(Angle(figure, n), 1))];
        }
        Assert.Equal([0, 0, 0], After(0.5f));
        // Without a layer, HasState looks in layer 0 only, so Wave is found just when layer 1 is
        // named.
        Assert.Equal((2, true, false, true),
            (animator.LayerCount, animator.HasState(Animator.IdOf("Run")),
            animator.HasState(Animator.IdOf("Wave")), animator.HasState(Animator.IdOf("Wave"), 1)));
        animator.Play("Run");
        // Speed 2 makes a quarter second half a pass, so 20 of 40 degrees.
        Assert.Equal([20, 0, 0], After(0.25f));
        animator.Play("Wave", at: 0.5f);
        animator.Play("No such state");
        // Run reaches 0.75 and Wave 0.5 + 0.125 = 0.625 of 60 degrees. The unknown name changes
        // nothing.
        Assert.Equal([30, 0, 37.5f], After(0.125f));
        animator.SetBool("falling", true);
        // Fall begins at 0 and reaches a quarter of 80, while the other layer goes on undisturbed.
        Assert.Equal([20, 0, 52.5f], After(0.25f));
        animator.SetBool("falling", false);
        // The arm is cut out of the comparison because Wave is still running; the 0 only fills its
        // place.
        Assert.Equal([0, 0, 0], After(0.5f).AsSpan(0, 2).ToArray().Append(0));      // back to the first state
        animator.SetFloat("look", 0.25f);
        animator.Play("Look");
        // The parameter is the time, so the step of 9 has no effect: a quarter of 100.
        Assert.Equal(25, After(9)[0]);
        animator.Play("Idle");
        animator.Play("Run", at: 0.5f, fade: 1);
        // A fade begins with no weight for the new state, so Idle still shows alone.
        Assert.Equal(0, After(0)[0]);
        Assert.Equal(10, After(0.5f)[0], 0.3f);         // half way between 0 and the 20 of its second pass
        animator.Controller = new MotionController { Basis = basis };
        animator.Play("Run", at: 0.5f);
        // Replaces the clip for this controller only, even after Run was begun; the basis keeps
        // its own, as the last line checks.
        animator.Controller.SetClip("Run", Turning("Hips", -90));
        Assert.Equal(-45, After(0)[0]);
        Assert.Equal(40, Angle(figure, "Hips") + 85, 0.1f);
        Assert.Equal("Hips 40", basis.GetClip("Run")!.Name);
    }

    [Fact]
    public void No_number_is_too_odd_to_play_on() {
        var figure = Figure();
        var ears = figure.Add<Ears>();
        var animator = figure.Add<Animator>();
        var clip = Turning("Hips", 40, events: """{ "time": 0.5, "call": "Step", "argument": 1 }""");
        foreach (float odd in (float[])[float.NaN, float.PositiveInfinity, float.NegativeInfinity, 1e30f, 1e18f, 1e9f, -1e30f]) {
            // The fade gets the odd value only when it is not finite; otherwise it is 0, so that
            // the start time is tried without a blend.
            animator.Play(clip, at: odd, fade: float.IsFinite(odd) ? 0 : odd);
            (animator.Speed, animator.OwnSource.Speed) = (odd, odd);
            ears.Heard.Clear();
            animator.Evaluate(odd);
            App.RunFrames(1);
            // A huge step passes the event countless times, so the number of calls has to be
            // capped or the frame would never end.
            Assert.InRange(ears.Heard.Count, 0, 40);
            (animator.Speed, animator.OwnSource.Speed) = (1, 1);
            App.RunFrames(1);
            float before = Angle(figure, "Hips");
            animator.Evaluate(0.25f);
            // After all that the clip must run on normally: a quarter of 40 degrees. Adding 40
            // before the remainder covers a wrap, as from 35 to 5.
            Assert.Equal(10, (Angle(figure, "Hips") - before + 40) % 40, 0.1f);
        }
    }

    /// <summary>
    /// Kept out of line so that its locals are gone when the caller collects garbage. Inlined, a
    /// leftover reference on the stack could keep a clip alive.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static List<WeakReference> PlayAndDestroy(Animator animator, int count) {
        var played = new List<WeakReference>();
        for (int i = 0; i < count; i++) {
            var clip = Turning("Hips", i);
            animator.Play(clip);
            App.RunFrames(2);
            clip.DestroyNow();
            played.Add(new(clip));
        }
        return played;
    }

    [Fact]
    public void Clips_that_are_gone_leave_the_animators_that_played_them() {
        var played = PlayAndDestroy(Figure().Add<Animator>(), 20);
        GC.Collect();
        Assert.InRange(played.Count(static p => p.IsAlive), 0, 3);         // the last ones may still be on their way out
    }

    [Fact]
    public void Ids_never_change() {
        // Fixed numbers, so that ids stay valid across runs and builds; string.GetHashCode differs
        // from process to process and would fail here. The empty name gives 0.
        Assert.Equal((0, unchecked((int)0xE40C292C), unchecked((int)0xBF9CF968)), (Animator.IdOf(""), Animator.IdOf("a"), Animator.IdOf("foobar")));
    }

    [Fact]
    public void Missing_transforms_are_left_out_and_found_after_a_rebind() {
        var warnings = new List<string>();
        Log.Written += (text, _, kind) => { if (kind == LogKind.Warning) warnings.Add(text); };
        var figure = Figure();
        var animator = figure.Add<Animator>();
        animator.Clip = Asset.Parse<MotionClip>(
            """{ "duration": 0, "curves": { "Hips/Tail": { "scale": [[0, 2, 2, 2]] }, "Arm": { "scale": [[0, 3, 3, 3]] } } }""");
        App.RunFrames(3);
        Assert.Equal(3, figure.Transform.Find("Arm")!.LocalScale.X);
        // Three frames give a single warning, and the path that does exist plays regardless.
        Assert.Contains("Hips/Tail", Assert.Single(warnings));
        var tail = new SceneObject("Tail", figure.Transform.Find("Hips")).Transform;
        App.RunFrames(1);
        // Adding the missing transform is not enough; paths are looked up again only after Rebind.
        Assert.Equal(1, tail.LocalScale.X);
        animator.Rebind();
        // Taken away between Rebind and the next frame and not found, so the search happens when
        // posing and not in Rebind itself.
        tail.SetParent(null);
        App.RunFrames(1);
        Assert.Equal(1, tail.LocalScale.X);
        tail.SetParent(figure.Transform.Find("Hips"), false);
        animator.Rebind();
        App.RunFrames(1);
        Assert.Equal(2, tail.LocalScale.X);
        tail.SetParent(null);
        tail.LocalScale = Vector3.One;
        App.RunFrames(1);
        Assert.Equal(2, tail.LocalScale.X);             // what was found stays bound
        tail.SceneObject.DestroyNow();
        figure.Transform.Find("Arm")!.SceneObject.DestroyNow();
        // May be given the slots of the destroyed transforms. A binding that still wrote to them
        // would change the scale of this object.
        var next = new SceneObject("takes over their memory");
        App.RunFrames(1);
        Assert.Equal(Vector3.One, next.Transform.LocalScale);
    }

    /// <summary>Is enabled before all that lies below it.</summary>
    sealed class Opener : Component {
        public Action? Open;
        protected override void OnEnabled() => Open?.Invoke();
    }

    [Fact]
    public void What_is_begun_while_its_panel_opens_plays_and_goes_on_after_it_was_closed() {
        var panel = new SceneObject("panel") { Active = false };
        var figure = Figure();
        figure.Transform.SetParent(panel.Transform);
        var animator = figure.Add<Animator>();
        var clip = Turning("Hips", 80, loops: false);
        // Runs while the animator below is not enabled yet, so Play has to be remembered. The
        // lambda reads the variable at each opening, so setting clip to null later switches it
        // off.
        panel.Add<Opener>().Open = () => { if (clip != null) animator.Play(clip); };
        float After(bool isOpen) {
            panel.Active = isOpen;
            // Half a second, thus half of the 80 degrees. While the panel is closed nothing moves.
            App.RunFrames(5, 0.1f);
            return MathF.Round(Angle(figure, "Hips"));
        }
        Assert.Equal((40, 40), (After(isOpen: true), After(isOpen: false)));
        clip = null;
        // Play is not called this time: the clip goes on from 0.5 to its end instead of starting
        // over.
        Assert.Equal(80, After(isOpen: true));
        animator.Clip = Turning("Hips", -80, loops: false);
        Assert.Equal((-40, -40, -40), (After(isOpen: true), After(isOpen: false), After(isOpen: true)));          // its own begins anew
    }

    [Fact]
    public void What_only_one_state_moves_rests_in_the_others_and_a_clip_that_is_given_leaves_all_else_alone() {
        var figure = Figure();
        var animator = figure.Add<Animator>();
        // Each clip moves one transform only, so the arm shows what happens to a transform that
        // the current motion does not mention.
        MotionClip legs = Turning("Hips", 0), wave = Turning("Arm", 60);
        animator.Controller = new() { States = [new() { Name = "Idle", Clip = legs }, new() { Name = "Wave", Clip = wave }] };
        float Arm() {
            animator.Evaluate(0.5f);
            return MathF.Round(Angle(figure, "Arm"));
        }
        animator.Play("Wave");
        Assert.Equal(30, Arm());
        animator.Play("Idle");
        // Within a controller, what another state moved goes back to rest.
        Assert.Equal(0, Arm());
        figure.Transform.Find("Arm")!.LocalEulerAngles = new(20, 0, 0);
        // The rest is not written again in each step, or the 20 would be lost.
        Assert.Equal(20, Arm());                        // by a script
        var mixer = new MotionMixer();
        mixer.Set(0, new ClipPlayer(wave));
        mixer.Set(1, new ClipPlayer(legs));
        animator.Source = mixer;
        mixer.SetWeight(0, 1);
        Assert.Equal(30, Arm());
        mixer.SetWeight(0, 0);
        mixer.SetWeight(1, 1);
        // The arm returns to its first resting angle, not to the 20 set since.
        Assert.Equal(0, Arm());
        animator.Controller = null;
        animator.Play(wave);
        Assert.Equal(30, Arm());
        animator.Play(legs);
        // A clip played directly does not reset the arm, which stays where the last clip left it.
        Assert.Equal(30, Arm());
    }

    [Fact]
    public void Posing_allocates_nothing() {
        var clip = Turning("Hips", 90);
        for (int i = 0; i < 20; i++) {
            var animator = Figure().Add<Animator>();
            animator.Controller = new() {
                States = [
                    new() { Name = "Idle", Clip = clip },
                    new() { Name = "Run", Clip = Turning("Hips", 30) },
                    new() { Name = "Wave", Layer = 1, Clip = Turning("Arm", 30) },
                ],
            };
            // The long fade keeps two states blending throughout the measurement, besides the
            // second layer.
            animator.Play("Run", fade: 100);
        }
        // Lets first-time work such as binding happen before allocations are counted.
        App.RunFrames(10);
        Assert.Equal(0, LeastAllocated(() => App.RunFrames(20)));
    }
}
