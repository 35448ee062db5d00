/*
 * Runs timelines whose track, clips and markers write down each step they get, and compares the
 * whole list as one text. The track and clip types hand out behaviours that tell their steps into
 * one static list, and a receiver on the director's object adds the notes of markers. After each
 * entry a test's own handler is called, so a test can pause, stop, jump or fail in the middle of a
 * step. Frames last a quarter of a second, and reading the list also empties it, so each check
 * sees only what came since the last one. List and handler are static and are reset before each
 * test.
 */
using Engine.Assets;
using Engine.Motion;
using Engine.Scenes;

namespace Engine.Tests;

/// <summary>Tells every step that its behaviours get.</summary>
[Stored]
public class TellingTrack : TimelineTrack {
    /// <summary>What happened, in order; a test may act in any step.</summary>
    public static readonly List<string> Told = [];
    /// <summary>
    /// Called after the entry is in the list, so an exception thrown here does not lose it. It
    /// stays set until a test or the constructor clears it.
    /// </summary>
    public static Action<string, TimelineBehaviour>? Heard;

    protected override TimelineBehaviour CreateMixer(TimelineDirector director, int clipCount) => new Teller("mixer");

    public class Teller(string? name) : TimelineBehaviour {
        /// <summary>
        /// The mixer has a fixed name. A clip's behaviour has none and goes by the target of its
        /// clip, which is how "a" and "b" come into the list.
        /// </summary>
        string Who => name ?? Clip!.Target;
        void Tell(string step) {
            Told.Add($"{Who} {step}");
            Heard?.Invoke(Told[^1], this);
        }
        protected override void OnStart() => Tell("start");
        protected override void OnPlay() => Tell("play");
        /// <summary>
        /// The trimming takes off the space that is left when there is no target.
        /// </summary>
        protected override void OnFrame(float delta, EngineObject? target) => Tell($"frame {LocalTime} {target?.Name}".TrimEnd());
        protected override void OnPause() => Tell($"pause {LocalTime}");
        protected override void OnDestroyed() => Tell("destroyed");
    }
}

[Stored]
public class TellingClip : TimelineClip {
    protected override TimelineBehaviour CreateBehaviour(TimelineDirector director) => new TellingTrack.Teller(null);
}

[Stored]
public class NoteMarker : TimelineMarker {
    public string Note = "";
}

public sealed class TimelineTests : EngineTest {
    sealed class Ears : Component, IMarkerReceiver {
        public void OnMarker(TimelineMarker marker) {
            TellingTrack.Told.Add(((NoteMarker)marker).Note);
            // A marker has no behaviour to hand over, so handlers must not use their second
            // argument for these entries.
            TellingTrack.Heard?.Invoke(TellingTrack.Told[^1], null!);
        }
    }

    /// <summary>
    /// Clips and markers are deliberately not in order of time. "a" lasts from 0.25 to 0.65 and "b"
    /// from 0.75 to 1, so there is a gap between them, and the end of "b" is the end of the whole.
    /// </summary>
    const string Two = """
        { "type": "Timeline", "tracks": [ { "type": "TellingTrack", "name": "hero",
            "clips": [ { "type": "TellingClip", "target": "b", "start": 0.75, "duration": 0.25 }, { "type": "TellingClip", "target": "a", "start": 0.25, "duration": 0.4 } ],
            "markers": [ { "type": "NoteMarker", "time": 0.5, "note": "half" }, { "type": "NoteMarker", "time": 0, "note": "begin" } ] } ] }
        """;

    readonly TimelineDirector director;
    int stops;

    public TimelineTests() {
        TellingTrack.Told.Clear();
        TellingTrack.Heard = null;
        director = new SceneObject("director").Add<TimelineDirector>();
        // Without this the director would start by itself in the first frame, before a test gives
        // its order.
        director.PlayOnEnable = false;
        director.Timeline = Asset.Parse<Timeline>(Two);
        director.SceneObject.Add<Ears>();
        director.SetTarget("hero", new SceneObject("hero"));
        director.Stopped += _ => stops++;
    }

    // Quarters of a second are exact.
    static string Steps(int frames = 0) {
        // With 0 frames it only collects what was told outside of frames, or throws away what a
        // test does not care about.
        App.RunFrames(frames, 0.25f);
        var told = string.Join(", ", TellingTrack.Told);
        TellingTrack.Told.Clear();
        return told;
    }

    [Fact]
    public void A_run_takes_its_steps_in_order() {
        director.Play();
        // Behaviours start in the order of the text and not of time, the mixer after its clips.
        Assert.Equal("b start, a start, mixer start", Steps());
        // The frame goes from 0 to 0.25, where "a" just begins at its local time 0. Markers come
        // after all behaviours, and the one at 0 counts as passed.
        Assert.Equal("a play, mixer play, a frame 0 hero, mixer frame 0.25 hero, begin", Steps(1));
        Assert.Equal("a frame 0.25 hero, mixer frame 0.5 hero, half", Steps(1));
        // At 0.75 the local time of "a" would be 0.5, but it is held at the clip's length of 0.4.
        Assert.Equal("a pause 0.4, b play, b frame 0 hero, mixer frame 0.75 hero", Steps(1));
        Assert.True(director.IsPlaying);
        // The last picture is still shown at 1 before everything is paused and destroyed, and the
        // time then stays at 1.
        Assert.Equal("b frame 0.25 hero, mixer frame 1 hero, b pause 0.25, mixer pause 1, b destroyed, a destroyed, mixer destroyed", Steps(1));
        Assert.Equal((false, 1.0, 1), (director.IsPlaying, director.Time, stops));
        Assert.Equal("", Steps(2));
        director.Play();                                // at the end: from the beginning
        Assert.Equal("b start, a start, mixer start, a play, mixer play, a frame 0 hero, mixer frame 0.25 hero, begin", Steps(1));
    }

    [Fact]
    public void After_its_end_a_longer_one_begins_at_its_beginning() {
        director.Play();
        Steps(5);
        // Only the start of "b" is 0.75, so the timeline now lasts until 2. The director stands at
        // 1, which is no longer the end, and yet must begin at 0, as "begin" shows.
        director.Timeline = Asset.Parse<Timeline>(Two.Replace("0.75", "1.75"));
        director.Play();
        Assert.EndsWith(", begin", Steps(1));
    }

    [Fact]
    public void Pausing_reaches_what_is_active_and_resuming_too() {
        // Nothing is running yet, so this has no effect. The doubled calls further down must not
        // tell or count anything twice either.
        director.Resume();
        director.Play();
        Steps(2);
        director.Pause();
        director.Pause();
        Assert.Equal("a pause 0.25, mixer pause 0.5", Steps(3));
        Assert.Equal((false, 0.5), (director.IsPlaying, director.Time));
        director.Resume();
        director.Resume();
        Assert.Equal("a play, mixer play", Steps());
        director.Stop();
        director.Stop();
        Assert.Equal("a pause 0.25, mixer pause 0.5, b destroyed, a destroyed, mixer destroyed", Steps(1));
        Assert.Equal((0.0, 1), (director.Time, stops));
    }

    [Fact]
    public void Orders_given_in_a_step_wait_for_the_others() {
        // The pause is asked for while "a" gets its frame. The mixer and the marker still have
        // their turn, and only then is everything paused.
        TellingTrack.Heard = (step, _) => { if (step.StartsWith("a frame 0 ", StringComparison.Ordinal)) director.Pause(); };
        director.Play();
        Steps();
        Assert.Equal("a play, mixer play, a frame 0 hero, mixer frame 0.25 hero, begin, a pause 0, mixer pause 0.25", Steps(2));
        // Both orders wait and are then carried out as given: the old run is taken down completely
        // before the new one starts.
        TellingTrack.Heard = (step, _) => { if (step == "half") { director.Stop(); director.Play(); } };
        director.Play();
        Steps();
        Assert.Equal("a frame 0.25 hero, mixer frame 0.5 hero, half, a pause 0.25, mixer pause 0.5, "
            + "b destroyed, a destroyed, mixer destroyed, b start, a start, mixer start", Steps(1));
        Assert.Equal((true, 1), (director.IsPlaying, stops));
        // A pause in the very last frame comes before the end of the run, so the stop is not
        // counted until a frame runs after Resume.
        TellingTrack.Heard = (step, _) => { if (step.StartsWith("mixer frame 1", StringComparison.Ordinal)) director.Pause(); };
        Steps(6);
        Assert.Equal((false, 1.0, 1), (director.IsPlaying, director.Time, stops));      // paused on the last picture
        TellingTrack.Heard = null;
        director.Resume();
        Steps(1);
        Assert.Equal(2, stops);
    }

    [Theory]
    [InlineData("disabled", false)]
    [InlineData("disabled", true)]
    [InlineData("destroyed", false)]
    [InlineData("destroyed", true)]
    [InlineData("disabled at start", true)]
    public void A_director_that_goes_ends_its_run_once(string how, bool inside) {
        void Go() { if (how == "destroyed") director.SceneObject.DestroyNow(); else director.SceneObject.Active = false; }
        string moment = how == "disabled at start" ? "a start" : "a frame 0.25 hero";
        // "a start" is told within Play itself, the other moment in the second frame. Whichever
        // way the director goes, the run must end with one stop.
        if (inside) TellingTrack.Heard = (step, _) => { if (step == moment) Go(); };
        director.Play();
        Steps(1);
        if (!inside) Go();
        Steps(4);
        Assert.Equal((false, 1), (director.IsPlaying, stops));
        TellingTrack.Heard = null;
        if (!director.Alive()) return;
        director.SceneObject.Active = true;
        director.Play();
        Assert.StartsWith("b start", Steps());
    }

    [Fact]
    public void What_activates_it_can_still_keep_it_from_playing() {
        director.PlayOnEnable = true;
        director.SceneObject.Active = false;
        director.SceneObject.Active = true;
        // Activating only marks the director to play; the setting is looked at again in the next
        // frame. That is why clearing it here is in time, and why nothing is told below until a
        // frame has run.
        director.PlayOnEnable = false;
        Assert.Equal("", Steps(2));
        director.SceneObject.Active = false;
        director.PlayOnEnable = true;
        director.SceneObject.Active = true;
        Assert.Equal("", Steps());
        Assert.StartsWith("b start", Steps(1));
        Assert.Equal(0.25, director.Time);
    }

    [Fact]
    public void Jumps_pass_no_markers_and_time_can_loop() {
        // Starting from a jump, the marker exactly at the new time is still passed, but "begin",
        // which was jumped over, is not.
        director.Time = 0.5;
        director.Play();
        Steps();
        Assert.Equal("b play, mixer play, b frame 0 hero, mixer frame 0.75 hero, half", Steps(1));
        director.Time = 0.25;
        director.Speed = 0.5f;
        // At half speed the frame covers 0.125 s, from 0.25 to 0.375. "b" pauses at 0 because the
        // new time lies before its start.
        Assert.Equal("b pause 0, a play, a frame 0.125 hero, mixer frame 0.375 hero", Steps(1));
        director.Speed = 1;
        // The third frame would reach 1.125 and is held at 1. Setting the time back inside that
        // frame keeps the run from ending, so a timeline can be looped this way.
        TellingTrack.Heard = (step, _) => { if (step.StartsWith("mixer frame 1", StringComparison.Ordinal)) director.Time = 0; };
        Steps(3);
        Assert.Equal((true, 0), (director.IsPlaying, stops));
        Assert.Equal("b pause 0, a play, a frame 0 hero, mixer frame 0.25 hero, begin", Steps(1));
    }

    [Fact]
    public void A_step_that_fails_does_not_hold_up_the_others() {
        TellingTrack.Heard = (step, _) => { if (step == "a play") throw new InvalidOperationException("no"); };
        director.Play();
        Steps();
        Assert.Equal("a play, mixer play, a frame 0 hero, mixer frame 0.25 hero, begin", Steps(1));
        // The exception is kept as an error for the test to take, while the steps after it went
        // on.
        Assert.Contains("no", TakeError());
    }

    /// <summary>
    /// The clips last from 0 to 4 and from 2 to 6, so they share 2 to 4. The share follows the
    /// curve 3x² - 2x³: at 2.5, x is 0.25, which gives 0.1875 - 0.03125 = 0.15625 for the second
    /// and the rest for the first.
    /// </summary>
    [Theory]
    [InlineData(0, 0, 1, 0)]            // at its start, without easing
    [InlineData(3, 0, 0.5, 0.5)]        // in the middle of what both have
    [InlineData(2.5, 0, 0.84375, 0.15625)]
    [InlineData(4, 0, 0, 1)]
    [InlineData(5.5, 0, 0, 0.5)]        // on its way out
    [InlineData(6, 0, 0, 0)]
    [InlineData(0.5, 1, 0.5, 0)]        // on its way in
    public void Overlapping_clips_share(double at, float easeIn, float first, float second) {
        var track = new ActivationTrack {
            Clips = [new() { Start = 0, Duration = 4, EaseIn = easeIn }, new() { Start = 2, Duration = 4, EaseOut = 1 }],
            Markers = [new NoteMarker { Time = 9 }]
        };
        director.Timeline = new Timeline { Tracks = [track] };
        var lane = new TimelineLane(track, director, 9);
        lane.Place(at, isLast: false);
        Assert.Equal((first, second), (lane.Clips[0].Weight, lane.Clips[1].Weight));
    }

    [Fact]
    public void Fifty_tracks_leave_no_garbage() {
        var timeline = new Timeline();
        // Easing in over all 900 seconds makes the weight of each motion clip change in every
        // frame, so that work is measured too.
        for (int i = 0; i < 50; i++) {
            string name = $"track {i}";
            timeline.Tracks.Add(i % 2 == 0
                ? new ActivationTrack { Name = name, Clips = [new() { Duration = 900 }] }
                : new MotionTrack { Name = name, Clips = [new() { Duration = 900, EaseIn = 900 }] });
            director.SetTarget(name, new SceneObject(name).Add<Animator>());
        }
        director.Timeline = timeline;
        director.Play();
        Assert.Equal(0, LeastAllocated(() => App.RunFrames(10)));
        // Makes sure that the frames measured were those of a running timeline.
        Assert.True(director.IsPlaying);
    }
}
