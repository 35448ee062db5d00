/*
 * Runs SingleThreadEventLoop on real threads and checks its order of work, its shutdown, its
 * scheduler and the LoopQueue that wakes it, and then checks the PriorityQueue by itself. Each
 * test that makes a loop also shuts it down: the synchronous ones block on the returned task with
 * Ends, the asynchronous ones await it. Logging.Log holds one logger for the whole process, so a
 * test that sets its own puts null back before it asserts.
 */
using Kestrix.Core.IO;

namespace Kestrix.Tests.Runtime;

public class EventLoopTests {
    [Fact]
    public void Work_runs_in_order_past_a_failure_and_all_of_it_before_the_end() {
        var log = new LogCapture();
        Logging.Log.SetLogger(log);
        var loop = new SingleThreadEventLoop("");
        var ran = new List<int>();
        using var gate = new ManualResetEventSlim();
        string? name = null;
        // Holds the loop's thread until the gate opens, so that the 200 items and the request to
        // shut down are all waiting before the first item runs.
        loop.ExecuteAsync(() => {
            name = Thread.CurrentThread.Name;
            gate.Comes();
        });
        for (int i = 0; i < 200; i++) loop.ExecuteAsync(new Work(i, ran));
        Task ended = loop.ShutdownGracefullyAsync(TimeSpan.Zero, TimeSpan.Zero);
        gate.Set();
        ended.Ends();
        Logging.Log.SetLogger(null);

        // Item 7 adds its number before it throws, so the full range 0 to 199 appears only if the
        // loop went on after the failure.
        Assert.Equal(Enumerable.Range(0, 200), ran);
        Assert.True(log.Has("A task raised an exception. Task: work 7, msg: seven"));
        Assert.Equal("KestrixSingleThreadEventExecutor worker", name);
        Assert.Equal(5, loop.State);
        // Work handed over after the end must neither throw nor run; if it ran, the list would be
        // emptied.
        loop.ExecuteAsync(() => ran.Clear());
        Assert.Equal(200, ran.Count);
    }

    sealed class Work(int number, List<int> ran) : IRunnable {
        public void Run() {
            ran.Add(number);
            if (number == 7) throw new InvalidOperationException("seven");
        }

        /// <summary>
        /// The loop's log line names the failed work by this text, hence "Task: work 7".
        /// </summary>
        public override string ToString() => $"work {number}";
    }

    [Fact]
    public void Work_that_never_ends_and_a_log_that_fails_end_no_loop_badly() {
        Logging.Log.SetLogger(new BrokenLog());
        var loop = new SingleThreadEventLoop("");
        int ran = 0;
        // Fails at once, which gives the loop an exception to report while the logger itself
        // throws on warnings.
        loop.ExecuteAsync(new Work(7, []));
        // Queues itself again on each run, so there is always more work and a shutdown that waited
        // for an empty queue would not come to an end. The limit of 50 ms has to end it.
        void Again() {
            ran++;
            loop.ExecuteAsync(Again);
        }
        loop.ExecuteAsync(Again);
        loop.ShutdownGracefullyAsync(TimeSpan.Zero, TimeSpan.FromMilliseconds(50)).Ends();
        Logging.Log.SetLogger(null);
        Assert.True(ran > 0);
    }

    sealed class BrokenLog : Logging.ILogger {
        public bool IsEnabled(Logging.LogLevel level) => true;
        public void Log<TState>(Logging.LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
            if (level == Logging.LogLevel.Warning) throw new IOException("the disk is full");
        }
    }

    [Fact]
    public async Task Asynchronous_work_resumes_on_its_loop() {
        var loop = new SingleThreadEventLoop("test");
        Assert.False(ExecutionEnvironment.TryGetCurrentExecutor(out _));
        (IEventExecutor?, bool)[] seen = await await Task.Factory.StartNew(async () => {
            // The executor is looked up before and after a real suspension, since a continuation
            // on a pool thread would find a different one or none.
            ExecutionEnvironment.TryGetCurrentExecutor(out IEventExecutor? before);
            await Task.Delay(1);
            ExecutionEnvironment.TryGetCurrentExecutor(out IEventExecutor? after);
            var signal = new LoopSignal(loop);
            // Sets the signal from a pool thread, so the code that awaits it has to be brought
            // back to the loop.
            _ = Task.Run(signal.Set);
            await signal;
            await Task.Delay(1);
            // Both InEventLoop values are read here, after the last await; only the executors tell
            // of the earlier moments.
            return new[] { (before, loop.InEventLoop), (after, loop.InEventLoop) };
        }, default, default, loop.Scheduler);
        Assert.All(seen, it => Assert.Equal((loop, true), it));
        Assert.True(loop.FrameTimeSeconds > 0);
        await loop.ShutdownGracefullyAsync(TimeSpan.Zero, TimeSpan.Zero);
    }

    [Fact]
    public async Task A_queue_loses_no_wake_up_and_no_item() {
        const int writers = 4, each = 50_000;
        var loop = new SingleThreadEventLoop("test");
        int dropped = 0, read = 0, refused = 0;
        // Counts the items that were accepted but not read. With the refused writes they make up
        // the sum checked at the end.
        var queue = new LoopQueue<int>(loop, _ => Interlocked.Increment(ref dropped));
        Task reader = Task.Factory.StartNew(async () => {
            while (true) {
                while (queue.TryRead(out _)) read++;
                if (read >= writers * each / 2) break;              // before it waits: all may have been written by now
                await queue.Signal;
            }
            // The reader stops at 100,000 or somewhat more, as it empties the queue before it
            // looks at the count. Writers may still be busy, so later items end up as dropped or
            // refused.
            queue.End();
        }, default, default, loop.Scheduler).Unwrap();
        await Task.WhenAll(Enumerable.Range(0, writers).Select(_ => Task.Run(() => {
            for (int i = 0; i < each; i++) {
                if (!queue.TryWrite(i)) Interlocked.Increment(ref refused);
            }
        }))).WaitAsync(Waiting.Longest);
        await reader.WaitAsync(Waiting.Longest);
        Assert.Equal(writers * each, read + dropped + refused);
        await loop.ShutdownGracefullyAsync(TimeSpan.Zero, TimeSpan.Zero);
    }

    [Fact]
    public void The_heap_gives_its_elements_in_order() {
        // The items are numbers as text in ordinal order, so "10" comes before "9", and duplicates
        // can occur. About one round in four also removes the smallest, which mixes growing with
        // shrinking.
        var random = new Random(1);
        var heap = new PriorityQueue<string>(StringComparer.Ordinal);
        var expected = new List<string>();
        var capacities = new List<int> { heap.Capacity };
        for (int i = 0; i < 400; i++) {
            string item = random.Next(1000).ToString();
            heap.Enqueue(item);
            expected.Add(item);
            if (heap.Capacity != capacities[^1]) capacities.Add(heap.Capacity);
            if (random.Next(4) != 0) continue;
            expected.Sort(StringComparer.Ordinal);
            Assert.Equal(expected[0], heap.Dequeue());
            expected.RemoveAt(0);
        }
        expected.Sort(StringComparer.Ordinal);
        Assert.Equal(expected, Enumerable.Range(0, expected.Count).Select(_ => heap.Dequeue()!));
        Assert.Null(heap.Dequeue());
        // Small heaps grow to twice their capacity plus two (11 + 11 + 2 = 24, 50 + 50 + 2 = 102),
        // larger ones by half (102 + 51 = 153).
        Assert.Equal([11, 24, 50, 102, 153], capacities[..5]);
    }
}
