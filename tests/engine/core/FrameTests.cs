/*
 * Checks what happens in a frame and in which order, by running a headless engine for a set number
 * of frames. Small components write their callbacks into lists, which are then compared with the
 * expected order. Further tests cover routines, the log, quitting and stopping, work that comes
 * back from other threads, and memory. A headless frame lasts a sixtieth of a second, so 60 of
 * them make one second of game time; many of the numbers rest on that.
 */
using System.Collections;
using System.Runtime.InteropServices;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class FrameTests : EngineTest {
    sealed class Spinner : Component {
        /// <summary>
        /// A quarter turn per second, whatever the length of a frame.
        /// </summary>
        protected override void OnUpdate() => Transform.Rotation *= System.Numerics.Quaternion.Euler(0, 90 * Time.Delta, 0);
    }

    sealed class Counter : Component {
        public readonly List<string> Seen = [];
        protected override void OnStart() => Seen.Add("start");
        protected override void OnFixedStep() => Seen.Add("fixed");
        protected override void OnUpdate() => Seen.Add("update");
        protected override void OnLateUpdate() => Seen.Add("late");
    }

    sealed class Maker : Component {
        public Counter? Made;
        protected override void OnUpdate() { Made ??= new SceneObject("made").Add<Counter>(); }
    }

    sealed class Panel : Component {
        public readonly List<string> Seen = [];
        protected override void OnStart() => Seen.Add("start");
        protected override void OnGui() => Seen.Add("gui");
    }

    /// <summary>
    /// Makes its panel after the updates are over, so the panel has to be started between that
    /// point and the drawing of the same frame.
    /// </summary>
    sealed class LateMaker : Component {
        public Panel? Made;
        protected override void OnLateUpdate() { Made ??= new SceneObject().Add<Panel>(); }
    }

    readonly SynchronizationContext context;

    /// <summary>
    /// The base constructor has started the engine by now, so this is the context of that first
    /// engine; one test uses it after the engine has stopped.
    /// </summary>
    public FrameTests() => context = SynchronizationContext.Current!;

    sealed class Owner : Component {
        public readonly Engine.Graphics.Mesh Thing = new();
        protected override void OnDestroyed() => Thing.Destroy();
    }

    sealed class Thrower : Component { protected override void OnUpdate() => throw new InvalidOperationException("on purpose"); }

    [Fact]
    public void A_component_ticks() {
        var spinner = new SceneObject("spinner").Add<Spinner>();
        App.RunFrames(60);
        Assert.Equal(90, spinner.Transform.EulerAngles.Y, 0.01f);
    }

    [Fact]
    public void What_an_update_makes_starts_and_ends_the_same_frame() {
        var maker = new SceneObject().Add<Maker>();
        App.RunFrames(1);
        // The counter is made during the updates: it starts and gets its late update at once, but
        // its own first update waits for the next frame.
        Assert.Equal(["start", "late"], maker.Made!.Seen);
    }

    [Fact]
    public void A_panel_starts_before_it_is_drawn() {
        var maker = new SceneObject().Add<LateMaker>();
        App.RunFrames(1);
        Assert.Equal(["start", "gui"], maker.Made!.Seen.Take(2));
    }

    [Fact]
    public void Fixed_steps_keep_up_with_game_time() {
        var counter = new SceneObject().Add<Counter>();
        App.RunFrames(60);
        // One second at 0.02 per step makes 50 steps. With the scale at 0 they stand still while
        // updates go on, hence 60 + 10 = 70.
        Assert.Equal(50, counter.Seen.Count(s => s == "fixed"));
        Time.Scale = 0;
        App.RunFrames(10);
        Assert.Equal(50, counter.Seen.Count(s => s == "fixed"));
        Assert.Equal(70, counter.Seen.Count(s => s == "update"));
    }

    [Fact]
    public void An_error_ends_only_its_own_callback() {
        new SceneObject("bad").Add<Thrower>();
        var after = new SceneObject().Add<Counter>();
        App.RunFrames(1);
        Assert.Contains("on purpose", TakeError());
        Assert.Contains("update", after.Seen);
    }

    [Fact]
    public void Added_steps_run_last_and_may_take_themselves_out() {
        var seen = new List<string>();
        // Takes itself out while its stage is running; the step after it must not be skipped
        // because of that.
        void Once() { seen.Add("once"); FrameLoop.Remove(FrameStage.Update, Once); }
        FrameLoop.Add(FrameStage.Update, Once);
        FrameLoop.Add(FrameStage.Update, () => seen.Add("always"));
        App.RunFrames(2);
        Assert.Equal(["once", "always", "always"], seen);
    }

    [Fact]
    public void What_never_ends_by_itself_gives_the_frame_back() {
        // Three kinds of endless work: steps that add themselves again, a routine whose parts end
        // at once, and one that starts anew while it is cleaned up. None may hold a frame for
        // ever.
        int steps = 0, polls = 0, cleanUps = 0;
        var again = new Action[2];
        for (int i = 0; i < 2; i++) {
            int me = i;
            // A step that is added during its stage waits for the next frame, so two steps over
            // three frames make 6.
            again[me] = () => { steps++; FrameLoop.Remove(FrameStage.Update, again[me]); FrameLoop.Add(FrameStage.Update, again[me]); };
            FrameLoop.Add(FrameStage.Update, again[me]);
        }
        var on = new SceneObject().Add<Spinner>();
        IEnumerator Poll() { polls++; yield break; }
        IEnumerator Forever() { while (true) yield return Poll(); }
        // The bound of 3 lets the test end even if stopping went on to chase each new routine.
        IEnumerator Phoenix() { try { yield return Wait.Seconds(9); } finally { if (++cleanUps < 3) on.StartRoutine(Phoenix()); } }
        var forever = on.StartRoutine(Forever());
        on.StartRoutine(Phoenix());
        int first = polls;
        App.RunFrames(3);
        Assert.Equal((6, true), (steps, polls > first && forever.IsRunning));
        // Only routines that run at the time of the call are stopped. The one started by the
        // clean-up lives on, so the second call raises the count to 2.
        on.StopRoutines();
        Assert.Equal((1, false), (cleanUps, forever.IsRunning));
        on.StopRoutines();                              // the one that came meanwhile
        Assert.Equal(2, cleanUps);
    }

    [Fact]
    public void Fixed_steps_that_were_switched_off_are_not_made_up_for() {
        var counter = new SceneObject().Add<Counter>();
        // With steps this long none comes due. The 600 frames are ten seconds, which would be 500
        // steps at 0.02 if they were made up for afterwards.
        Time.FixedDelta = 1e9f;
        App.RunFrames(600);
        Time.FixedDelta = 0.02f;
        App.RunFrames(1);
        Assert.InRange(counter.Seen.Count(s => s == "fixed"), 0, 2);
    }

    /// <summary>
    /// A console that takes nothing until Reads is set. The letters are counted with Interlocked
    /// because they may be written on another thread than the one that looks.
    /// </summary>
    sealed class DeafConsole : StringWriter {
        public readonly ManualResetEventSlim Reads = new();
        long letters;
        public long Letters => Interlocked.Read(ref letters);
        public override void Write(string? value) { Reads.Comes(); Interlocked.Add(ref letters, value!.Length); }
    }

    [Fact]
    public void Nobody_waits_for_ever_for_a_console_that_is_not_read() {
        var (console, before) = (new DeafConsole(), Console.Out);
        Console.SetOut(console);
        try {
            // 40 million letters are logged while nobody reads. Both the logging and the flush
            // have to come back all the same.
            for (int i = 0; i < 40; i++) Log.Info(new string('x', 1_000_000));
            Log.Flush();
            console.Reads.Set();
            Waiting.Until(() => console.Letters > 16_000_000);
            Log.Flush();
        } finally { Console.SetOut(before); }
        // Of the 40 million, between 16 and 20 million were kept for the console.
        Assert.InRange(console.Letters, 16_000_000, 20_000_000);        // the rest was dropped, which the other output says
    }

    [Fact]
    public void A_routine_goes_down_into_its_parts_and_cleans_up() {
        var seen = new List<string>();
        var on = new SceneObject().Add<Spinner>();
        IEnumerator Inner() { try { seen.Add("in"); yield return null; seen.Add("in2"); } finally { seen.Add("in-end"); } }
        IEnumerator Outer() {
            yield return Inner();
            seen.Add("out " + Time.Frame);
            yield return Wait.Seconds(0.1f);
            seen.Add("out " + Time.Frame);
            try { yield return Wait.Seconds(100); } finally { seen.Add("out-end"); }
        }
        var routine = on.StartRoutine(Outer());
        // A routine runs up to its first pause as soon as it is started, down into the inner one.
        Assert.Equal(["in"], seen);
        App.RunFrames(1);
        // When the inner routine ends, the outer one goes on in the same frame without losing one.
        Assert.Equal(["in", "in2", "in-end", "out 1"], seen);
        // A wait of 0.1 seconds is six frames, from 1 to 7. The eighth frame finds the routine in
        // its long wait, within the try block.
        App.RunFrames(7);
        Assert.Equal("out 7", seen[^1]);
        // Switching the object off ends the routine and runs its finally block at once.
        on.SceneObject.Active = false;
        Assert.Equal("out-end", seen[^1]);
        Assert.False(routine.IsRunning);
    }

    [Fact]
    public void Waiting_for_the_end_of_the_frame_is_over_in_the_same_one() {
        var on = new SceneObject().Add<Spinner>();
        var frames = new List<int>();
        IEnumerator Steps() { for (int i = 0; i < 3; i++) { yield return Wait.EndOfFrame; frames.Add(Time.Frame); } }
        App.RunFrames(1);
        on.StartRoutine(Steps());
        App.RunFrames(3);
        // Started between frames 1 and 2, it first wakes at the end of frame 2. The next wait
        // begins after that end and so lasts until the end of the frame that follows.
        Assert.Equal([2, 3, 4], frames);
    }

    [Fact]
    public void Quitting_asks_first_and_then_ends_everything() {
        bool allowed = false;
        var order = new List<string>();
        App.QuitRequested += () => { order.Add("asked"); return allowed; };
        App.Quitting += () => order.Add("quitting");
        App.Quit(3);
        App.RunFrames(2);
        // A refused request is forgotten: two frames pass, but the question is asked only once.
        Assert.Equal(["asked"], order);
        allowed = true;
        App.Quit(3);
        Assert.Equal(3, App.Run());
        Assert.Equal(["asked", "asked", "quitting"], order);
    }

    /// <summary>As "timeout" and others do, who tell a program and its group: what was done last would be lost.</summary>
    [Fact]
    public void Two_signals_at_once_are_one_request_to_end() {
        if (OperatingSystem.IsWindows()) return;
        int heard = 0;
        bool quits = false;
        App.Quitting += () => quits = true;
        App.RunFrames(1);
        using var ear = PosixSignalRegistration.Create(PosixSignal.SIGTERM, _ => Interlocked.Increment(ref heard));
        // The second signal is sent only when the first has been heard, as two of the same kind
        // that are pending together can melt into one.
        for (int i = 1; i < 3; i++) {
            _ = Kill(Environment.ProcessId, 15);
            SpinWait.SpinUntil(() => Volatile.Read(ref heard) == i);
        }
        App.RunFrames(1);
        Assert.True(quits);
    }

    [DllImport("libc", EntryPoint = "kill")] static extern int Kill(int process, int signal);

    [Fact]
    public void Whoever_stops_the_program_from_inside_sees_the_frame_through() {
        // Stops the engine in the middle of a frame. The late update of that frame still comes,
        // and the two frames asked for after it do not.
        FrameLoop.Add(FrameStage.Update, App.Stop);
        var counter = new SceneObject().Add<Counter>();
        var thing = new SceneObject().Add<Owner>().Thing;
        // Stopping again while the engine is already quitting must not start the end anew.
        App.Quitting += App.Stop;
        App.RunFrames(3);
        Assert.Equal((false, false, false), (App.IsStarted, counter.Alive(), thing.Alive()));
        Assert.Equal(["start", "update", "late"], counter.Seen);
    }

    [Fact]
    public void A_program_that_rests_without_focus_can_be_quit() {
        App.RunInBackground = false;
        App.ReportFocus(false);
        App.Quit(4);
        // If the request were not noticed, this would wake the program after five seconds, so the
        // test would fail rather than hang. The last line shows that it was not needed.
        using var help = new Timer(static _ => App.RunInBackground = true, null, 5000, Timeout.Infinite);
        App.Run();
        Assert.False(App.RunInBackground);
    }

    [Fact]
    public void What_comes_after_the_end_is_dropped() {
        bool ran = false;
        // The work is posted to the old engine's context after its end, and the engine started
        // next must not run it.
        App.Stop();
        context.Post(_ => ran = true, null);
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = TemporaryFolder });
        App.RunFrames(2);
        Assert.False(ran);
    }

    [Fact]
    public async Task What_follows_an_await_runs_in_a_later_frame_of_the_main_thread() {
        bool back = false;
        // Stays false if the rest of the method runs on another thread, so the wait for it would
        // fail.
        async void Work() { await Task.Run(() => { }); back = MainThread.IsCurrent; }
        Work();
        Assert.True(App.RunUntil(() => back));
        await Task.CompletedTask;
    }

    [Fact]
    public void A_steady_frame_allocates_nothing() {
        for (int i = 0; i < 200; i++) {
            var a = new SceneObject().Add<Spinner>();
            new SceneObject("", a.Transform).Add<Spinner>();
        }
        // Lets starting and growing buffers happen first, so that only steady frames are measured.
        App.RunFrames(100);
        Assert.Equal(0, LeastAllocated(() => App.RunFrames(50)));
    }

    [Fact]
    public void What_nobody_needs_goes_while_frames_go_on() {
        var dropped = Dropped();
        Collector.Ask(1);
        Assert.True(App.RunUntil(() => !dropped.IsAlive));

        // Kept apart and not inlined, so that no reference to the object is left on the stack of
        // the test, which would keep it alive.
        [System.Runtime.CompilerServices.MethodImpl(System.Runtime.CompilerServices.MethodImplOptions.NoInlining)]
        static WeakReference Dropped() => new(new object());
    }
}
