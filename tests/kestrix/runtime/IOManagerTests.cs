/*
 * Checks the polls of IOManager, its start and stop, and the helpers around it: console lines,
 * queue timing, object pools and ids. RunningRuntime starts the manager with the given options and
 * stops it when disposed, and it collects log lines and failures on the way. IOManager.Instance,
 * the pools and EngineConsole are shared by the whole process, so what one test leaves behind
 * could reach the next. Queued calls run only when a test polls, which makes their order and
 * number exact.
 */
using Kestrix.Core;
using Kestrix.Core.IO;
using Kestrix.Logging;

namespace Kestrix.Tests.Runtime;

public class IOManagerTests {
    [Fact]
    public void One_poll_runs_the_oldest_ten_calls_and_a_failing_one_stops_nobody() {
        using var runtime = new RunningRuntime();
        var ran = new List<int>();
        for (int i = 0; i < 25; i++) {
            // A copy for each round; the lambda would otherwise see the loop variable's last
            // value, 25.
            int call = i;
            runtime.Manager.ExecuteAsync(() => {
                ran.Add(call);
                if (call == 3) throw new InvalidOperationException("three");
            });
        }
        Assert.Equal(25, runtime.Manager.PendingCallCount);
        // A poll takes at most ten calls, so 25 need three polls. Call 3 fails in the first one
        // and still counts among its ten.
        Assert.Equal([10, 10, 5, 0], Enumerable.Range(0, 4).Select(_ => runtime.Manager.PollWithoutSleep()));
        Assert.Equal(Enumerable.Range(0, 25), ran);
        Assert.Equal("three", Assert.Single(runtime.Failures).Message);
        Assert.Equal(0, runtime.Manager.PendingCallCount);
    }

    [Fact]
    public void A_refused_start_keeps_the_queue_and_a_new_start_counts_from_zero() {
        using (var runtime = new RunningRuntime()) {
            bool ran = false;
            runtime.Manager.ExecuteAsync(() => ran = true);
            // The manager is already running, so this start is refused and logged. The call queued
            // before it must still run.
            runtime.Manager.Start();
            Assert.True(runtime.Log.Has("failed to start worker group"));
            runtime.Manager.PollWithoutSleep();
            Assert.True(ran);
            // Left in the queue on purpose: neither a poll after the stop nor the count after the
            // next start may find it.
            runtime.Manager.ExecuteAsync(() => { });
        }
        Assert.Equal(0, IOManager.Instance.PollWithoutSleep());
        using (var runtime = new RunningRuntime()) Assert.Equal(0, runtime.Manager.PendingCallCount);
    }

    [Fact]
    public void Stop_ends_the_threads_in_order_and_lets_start_make_new_ones() {
        var runtime = new RunningRuntime(options => options.EnableJournal = true);
        // Only marks the manager as stopped; the lines about ended threads are read after Dispose.
        runtime.Manager.NotifyStop();
        Assert.False(runtime.Manager.IsRunning());
        runtime.Dispose();
        string[] ends = [.. runtime.Log.Lines.Select(line => line.Text).Where(text => text.EndsWith("thread successfully"))];
        // Takes the third word from the end, which is the thread's name in a line that ends with
        // "worker thread successfully".
        Assert.Equal(["recv", "send", "journal", "worker"], ends.Select(text => text.Split(' ')[^3]));
        // A second stop must do no harm.
        runtime.Manager.Stop();

        using var again = new RunningRuntime();
        using var ran = new ManualResetEventSlim();
        // Proves that the new start made a new worker thread, since nobody polls here.
        again.Manager.GetExecutor(ExecutorWorkerFlavor.Worker).ExecuteAsync(ran.Set);
        ran.Comes();
        Assert.Equal("Journal thread is disabled (EnableJournal=false).",
            Assert.Throws<InvalidOperationException>(() => again.Manager.GetExecutor(ExecutorWorkerFlavor.Journal)).Message);
    }

    [Fact]
    public void Without_threads_everything_runs_in_the_polls() {
        // With this option there is no worker thread, so work given to the worker's executor waits
        // for a poll and runs on the thread that polls.
        using var runtime = new RunningRuntime(options => options.WeiXinMiniGame = true);
        int thread = 0;
        runtime.Manager.GetExecutor(ExecutorWorkerFlavor.Worker).ExecuteAsync(() => thread = Environment.CurrentManagedThreadId);
        runtime.Manager.PollWithoutSleep();
        Assert.Equal(Environment.CurrentManagedThreadId, thread);
    }

    [Fact]
    public void Console_lines_of_other_threads_wait_for_the_polls_one_each() {
        using var runtime = new RunningRuntime();
        var lines = new List<string>();
        // The console hook is static, so it is put back in the finally block even when an
        // assertion fails.
        Action<string> before = EngineConsole.LogNormal;
        EngineConsole.LogNormal = lines.Add;
        try {
            Waiting.OnOtherThread(() => {
                runtime.Manager.EngineLogNormal("a");
                runtime.Manager.EngineLogNormal("b");
            });
            runtime.Manager.EngineLogNormal("main");
            // The main thread's line is written at once and so overtakes the two that wait from
            // the other thread.
            Assert.Equal(["main"], lines);
            Assert.Equal(1, runtime.Manager.PollWithoutSleep());
            Assert.Equal(["main", "a"], lines);
            runtime.Manager.PollWithoutSleep();
            Assert.Equal(["main", "a", "b"], lines);
        } finally {
            EngineConsole.LogNormal = before;
        }
    }

    [Fact]
    public void A_call_knows_how_long_it_waited_and_nobody_else_does() {
        using var runtime = new RunningRuntime();
        (bool, double, float, float) inside = default;
        bool inTick = true;
        // Starts as true, so the later check for false also proves that the tick function ran.
        runtime.Manager.SetTickFunc(() => inTick = RecoveryDispatchTiming.TryGetQueueWait(out _));
        runtime.Manager.ExecuteAsync(() => inside = (RecoveryDispatchTiming.TryGetQueueWait(out double wait), wait,
            RecoveryDispatchTiming.CorrectHeartbeat(60_000), RecoveryDispatchTiming.CorrectHeartbeat(1)));
        // Gives the queued call a wait that can be measured; the check below allows one
        // millisecond less than 30.
        Thread.Sleep(30);
        runtime.Manager.PollWithoutSleep();

        Assert.True(inside.Item1);
        Assert.InRange(inside.Item2, 29, 59_999);
        // The wait is taken off the heartbeat: after 30 ms in the queue, 60,000 becomes 59,970. A
        // heartbeat of 1 stays 1 and does not turn negative.
        Assert.Equal((float)(60_000 - inside.Item2), inside.Item3);
        Assert.Equal(1, inside.Item4);
        Assert.False(inTick);
        // Outside a queued call there is no wait to take off, so the value comes back unchanged.
        Assert.Equal(500, RecoveryDispatchTiming.CorrectHeartbeat(500));
    }

    [Fact]
    public void Pools_hand_back_what_resets_and_drop_what_does_not() {
        ObjectPool<Pooled> pool = ObjectPoolManager.Instance.GetObjectPool<Pooled>();
        Assert.Same(pool, ObjectPoolManager.Instance.GetObjectPool<Pooled>());
        Pooled first = pool.Get(), second = pool.Get(), broken = pool.Get();
        // Makes TryReset return false, so the pool has to drop this one and the third Get hands
        // out some other object.
        broken.Usable = false;
        foreach (Pooled item in (Pooled[])[first, second, broken]) pool.Return(item);
        Pooled[] got = [pool.Get(), pool.Get(), pool.Get()];
        // Only membership is checked; the order in which the pool gives things back is left open.
        Assert.Contains(first, got);
        Assert.Contains(second, got);
        Assert.DoesNotContain(broken, got);
    }

    sealed class Pooled : IResettable {
        public bool Usable = true;

        public bool TryReset() => Usable;
    }

    [Fact]
    public void Ids_travel_as_their_characters() {
        // Each character becomes its own ASCII byte, '5' being 0x35, so six characters give six
        // bytes. The text is not read as hex digits.
        Assert.Equal([0x35, 0x66, 0x31, 0x65, 0x37, 0x61], IdManager.StrToBin("5f1e7a"));
        Assert.Equal("5f1e7a", IdManager.BinToStr("5f1e7a"u8));
        Assert.Equal("00abff", IdManager.ToHexStringLower([0, 0xAB, 0xFF]));
        // Three characters from offset 2 would need five bytes, and the array has four.
        Assert.Throws<ArgumentException>(() => IdManager.StrToBin("abc", new byte[4], 2));
        string[] ids = [.. Enumerable.Range(0, 1000).Select(_ => IdManager.GenerateId())];
        Assert.Equal(1000, ids.Distinct().Count());
        Assert.All(ids, id => Assert.Matches("^[0-9a-f]{24}$", id));
    }
}
