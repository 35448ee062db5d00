/*
 * Checks the timer managers that TimerManager.Create returns, with the wheel flag false and, in
 * most tests, true as well. A test adds timers, and their callbacks run while Tick is called,
 * which returns how many timers it handled. TickUntil repeats the tick until a condition holds.
 * Delays are real time, so the tests sleep past a due time before they count what has fired.
 */
using System.Diagnostics;
using Kestrix.Core;

namespace Kestrix.Tests.Runtime;

public class TimerTests {
    static int Tick(ITimerManager timers, int max = 10) => ((ITimerManagerTick)timers).HandleScheduledTasks(max, max);

    static void TickUntil(ITimerManager timers, Func<bool> so) => Waiting.Until(so, () => Tick(timers), "a timer fired");

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Timers_fire_repeat_and_go(bool wheel) {
        ITimerManager timers = TimerManager.Create(wheel);
        bool removedItself = false;
        int fired = 0, repeated = 0;
        // The callback tries to remove its own timer, and the result tells the two managers apart
        // at the end.
        ulong once = timers.AddTimer(TimeSpan.FromMilliseconds(5), id => {
            removedItself = timers.RemoveTimer(id);
            fired++;
        });
        ulong repeating = timers.AddRepeatTimer(TimeSpan.FromMilliseconds(11), id => {
            // Returning false here would fail the test, so a repeating timer must still be
            // registered while its callback runs, in both managers.
            if (++repeated == 3) Assert.True(timers.RemoveTimer(id));
        });
        ulong cancelled = timers.AddTimer(TimeSpan.FromMilliseconds(1), _ => Assert.Fail("was removed"));
        // Ids go up in steps of two from 1, so 2 below is an id that was never given out.
        Assert.Equal((1ul, 3ul, 5ul), (once, repeating, cancelled));
        Assert.True(timers.RemoveTimer(cancelled));
        Assert.False(timers.RemoveTimer(cancelled));
        Assert.False(timers.RemoveTimer(2));
        Assert.Equal(2, timers.TotalTimerCount);

        TickUntil(timers, () => repeated == 3);
        // 25 ms is more than two periods of 11 ms, so a repeating timer that outlived its removal
        // would fire in the next tick and make the count 4.
        Thread.Sleep(25);
        Tick(timers);
        Assert.Equal((1, 3, 0), (fired, repeated, timers.TotalTimerCount));
        // The wheel keeps a timer registered while it fires, the other one does not.
        Assert.Equal(wheel, removedItself);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_tick_runs_ten_and_the_earliest_first(bool wheel) {
        ITimerManager timers = TimerManager.Create(wheel);
        var order = new List<int>();
        // One timer runs to its end first, so the first calls to add and tick are compiled before
        // the clock is read.
        timers.AddTimer(default, _ => { });
        TickUntil(timers, () => timers.TotalTimerCount == 0);
        long start;
        do {                                            // a pause in between would change who is first
            timers.RemoveAllTimer();
            start = Stopwatch.GetTimestamp();
            for (int i = 14; i >= 0; i--) {
                // The callback needs its own copy: a for loop has one shared variable, which is -1
                // by the time the timers fire.
                int timer = i;
                // Added last to first, from 290 ms for timer 14 down to 10 ms for timer 0, so the
                // order of adding can't pass for the order of firing.
                timers.AddTimer(TimeSpan.FromMilliseconds(10 + 20 * i), _ => order.Add(timer));
            }
        } while (Stopwatch.GetElapsedTime(start).TotalMilliseconds > 15);
        // The latest timer is due at 290 ms, so after 330 ms all 15 wait together and the limit of
        // ten per tick splits them into 10, 5 and 0.
        Thread.Sleep(330);
        Assert.Equal([10, 5, 0], [Tick(timers), Tick(timers), Tick(timers)]);
        Assert.Equal(Enumerable.Range(0, 15), order);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Neither_a_pause_nor_a_time_without_end_fires_early(bool wheel) {
        ITimerManager timers = TimerManager.Create(wheel);
        // The manager stands idle for longer than the 150 ms delay below. If a delay were counted
        // from its creation or last tick, that timer would fire at once.
        Thread.Sleep(200);
        bool fired = false;
        long start = Stopwatch.GetTimestamp();
        // 1000 days are 86,400,000,000 ms, which overflows 32 bits, and a due time of now plus
        // TimeSpan.MaxValue can overflow too. Either could wrap round to a time already past.
        foreach (TimeSpan never in (TimeSpan[])[TimeSpan.FromMilliseconds(150), TimeSpan.FromDays(1000), TimeSpan.MaxValue])
            timers.AddTimer(never, _ => fired = true);
        TickUntil(timers, () => fired);
        Assert.True(Stopwatch.GetElapsedTime(start).TotalMilliseconds >= 150);
        Assert.Equal(2, timers.TotalTimerCount);
    }

    [Fact]
    public void Removed_timers_are_neither_work_nor_a_burden() {
        ITimerManager timers = TimerManager.Create(false);
        for (int i = 0; i < 100; i++) timers.RemoveTimer(timers.AddTimer(TimeSpan.FromMilliseconds(1), _ => { }));
        bool fired = false;
        timers.AddTimer(TimeSpan.FromMilliseconds(1), _ => fired = true);
        int handled = 0;
        Waiting.Until(() => handled > 0, () => handled = Tick(timers));
        // A hundred removed timers were due before this one. A count of 1 shows that they use up
        // none of the ten that a tick may handle.
        Assert.Equal((1, true), (handled, fired));

        // Lets the inner collections grow to their usual size before memory is measured.
        for (int i = 0; i < 5000; i++) timers.RemoveTimer(timers.AddTimer(TimeSpan.FromHours(1), _ => { }));
        long before = GC.GetTotalMemory(true);
        for (int i = 0; i < 100_000; i++) timers.RemoveTimer(timers.AddTimer(TimeSpan.FromHours(1), _ => { }));
        // 1,000,000 bytes over 100,000 timers leaves about 10 bytes for each, too little for a
        // removed timer that is still held. Shrinking is fine, hence the open lower end.
        Assert.InRange(GC.GetTotalMemory(true) - before, long.MinValue, 1_000_000);
        // Without this the manager could be collected before the second measurement, which would
        // then prove nothing.
        GC.KeepAlive(timers);
    }

    [Fact]
    public void Only_the_owner_adds() {
        foreach (bool wheel in (bool[])[false, true]) {
            ITimerManager timers = TimerManager.Create(wheel);
            string message = Waiting.OnOtherThread(() => Assert.Throws<InvalidOperationException>(() => timers.AddTimer(default, _ => { })).Message);
            Assert.Contains($"from different thread. Owner thread: {Environment.CurrentManagedThreadId}, Current thread: ", message);
            // The refused call must leave nothing registered.
            Assert.Equal(0, timers.TotalTimerCount);
        }
    }

    [Fact]
    public void Removing_all_from_inside_a_repeating_timer_ends_it_too() {
        foreach (bool wheel in (bool[])[false, true]) {
            ITimerManager timers = TimerManager.Create(wheel);
            int fired = 0;
            timers.AddRepeatTimer(TimeSpan.FromMilliseconds(1), _ => {
                fired++;
                timers.RemoveAllTimer();
            });
            TickUntil(timers, () => fired > 0);
            // Long enough for many periods of 1 ms: a manager that put the timer back after its
            // callback would fire it again here.
            Thread.Sleep(25);
            Tick(timers);
            Assert.Equal((1, 0), (fired, timers.TotalTimerCount));
        }
    }
}
