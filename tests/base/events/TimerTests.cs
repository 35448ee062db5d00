/*
 * Checks when timers fire, using frames of a chosen length. The constructor adds TimerManager's
 * OnTick to the Update stage and Dispose removes it, so App.RunFrames drives the timers made with
 * AddTimer. One Timer is updated by hand, and UT_TimeManager and UT_Timer are read between frames
 * without the manager.
 */
using Client.Base;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class TimerTests : EngineTest {
    readonly TimerManager timers = TimerManager.Instance;

    public TimerTests() => FrameLoop.Add(FrameStage.Update, timers.OnTick);

    public override void Dispose() {
        // Delegates are equal when target and method are, so this finds the one added by the
        // constructor.
        FrameLoop.Remove(FrameStage.Update, timers.OnTick);
        base.Dispose();
    }

    /// <summary>
    /// Frames last 0.3, so a delay of 0.7 is reached at 0.9, in frame 3. Counting starts anew from
    /// there, which gives 6 and 9; carrying the 0.2 over would fire in frame 5. A count of 0 fires
    /// once, and a negative delay acts like 0.
    /// </summary>
    [Theory]
    [InlineData(0, 1, "1")]
    [InlineData(0.7f, 1, "3")]
    [InlineData(0.7f, 3, "3 6 9")]              // what was too long each time is not made up for
    [InlineData(0, 0, "1")]
    [InlineData(-5, 2, "1 2")]
    public void A_timer_fires_when_its_delay_has_passed(float delay, int count, string frames) {
        var fired = new List<int>();
        int frame = 0;
        timers.AddTimer(() => fired.Add(frame), delay, count, false);
        // The callback captures this same variable and so logs the frame it fires in.
        for (frame = 1; frame <= 12; frame++) App.RunFrames(1, 0.3f);
        Assert.Equal(frames, string.Join(" ", fired));
    }

    [Fact]
    public void Real_time_goes_on_when_game_time_stands() {
        int game = 0, real = 0;
        Time.Scale = 0;
        // A count of -1 repeats until the timer is removed.
        var a = timers.AddTimer(() => game++, 0.1f, -1, false);
        var b = timers.AddTimer(() => real++, 0.1f, -1, true);
        App.RunFrames(20, 0.1f);
        Assert.Equal((0, 20), (game, real));
        timers.RemoveTimer(a);
        timers.RemoveTimer(b);
        App.RunFrames(2, 0.1f);
        Assert.Equal(20, real);
    }

    [Fact]
    public void Callbacks_may_add_remove_and_fail() {
        var log = new List<string>();
        Vexmoor.Base.Timer? self = null;
        // The callback reads self only in a later frame, when AddTimer has already returned and
        // set it.
        self = timers.AddTimer(() => { log.Add("self"); timers.RemoveTimer(self); }, 0, -1, false);
        timers.AddTimer(() => timers.AddTimer(() => log.Add("inner"), 0, 1, false), 0, 1, false);
        // A failing callback uses up its count like any other, hence three errors. The braces
        // check that the message is not taken for a format string.
        timers.AddTimer(() => throw new Exception("{on purpose}"), 0, 3, false);
        Assert.Null(timers.AddTimer(null, 0, 1, false));
        App.RunFrames(5);
        Assert.Equal(["self", "inner"], log);
        Assert.Equal(3, Errors.Count);
        Assert.All(Errors, e => Assert.Matches(@"^\[Timer\] Error executing timer \d+: \{on purpose\}\n", e));
        Errors.Clear();
    }

    [Fact]
    public void A_timer_that_starts_the_next_one_lets_the_frame_end() {
        int fired = 0;
        void Again() { if (++fired < 1000) timers.AddTimer(Again, 0.01f, 1, false); }
        Again();
        App.RunFrames(3, 0.1f);
        Assert.Equal(1 + 3 * 2, fired);                 // what a callback adds may fire in the same frame, what that one adds waits
        // The timer still pending then counts to 1001 and adds no successor, so none is left in
        // the shared manager.
        fired = 1000;
        App.RunFrames(1, 0.1f);
    }

    [Fact]
    public void Removing_a_timer_that_is_over_stops_nobody_else() {
        int fired = 0;
        var first = timers.AddTimer(() => { }, 0, 1, false)!;
        App.RunFrames(1);
        Assert.Equal((0, null), (first.TimerId, first.Callback));
        var second = timers.AddTimer(() => fired++, 0, 2, false);
        // The finished timer has id 0 and no callback any more, so removing it must not hit the
        // second one.
        timers.RemoveTimer(first);
        App.RunFrames(3);
        Assert.Equal(2, fired);
        timers.RemoveTimer(second);
    }

    [Fact]
    public void Long_times_stay_exact_at_any_frame_rate() {
        int frames = 0;
        var hour = new Vexmoor.Base.Timer();
        // An hour takes 518400 steps of 1/144. Adding them up in a float would drift by far more
        // than the one frame allowed here.
        hour.Initialize(null, 3600, 1, false, 1);
        while (hour.Update(1 / 144f)) frames++;
        Assert.Equal(3600 * 144, frames, 1.0);

        var clock = new SceneObject().Add<UT_TimeManager>();
        // Near 200000 neighbouring floats lie 1/64 apart, and 1/144 is less than half of that.
        // Adding each frame to a float would change nothing, so the time must be summed up more
        // finely.
        clock.m_fProcessTime = 200_000;
        App.RunFrames(1);
        float before = clock.m_fProcessTime;
        App.RunFrames(1000, 1 / 144f);
        Assert.Equal(1000 / 144f, clock.m_fProcessTime - before, 0.05f);
    }

    [Fact]
    public void An_interval_is_not_caught_up() {
        var timer = new UT_Timer();
        timer.Init(0.2f, false);
        App.RunFrames(1, 0.05f);
        Assert.False(timer.IsExpire());
        Assert.Equal(0.25f, timer.GetUnExpirePercent(), 0.01f);
        // About 0.95 seconds have passed, more than four intervals, yet only one expiry is
        // reported: the call that returns true also starts the next interval.
        App.RunFrames(3, 0.3f);
        Assert.True(timer.IsExpire());
        Assert.False(timer.IsExpire());
    }
}
