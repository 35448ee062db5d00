/*
 * Checks the job scheduler by running small job structs that write through raw pointers or a
 * native list, then inspecting that memory. Each test schedules with Job.Run, Job.Each or
 * Job.Sort, passes handles on to form chains, and waits before it reads. The memory belongs to the
 * test, so the wait must also come before its scope ends and frees it. Whether workers run is
 * state shared by the whole process, which the class puts back after each test.
 */
using Engine.Jobs;
using Engine.Native;

namespace Engine.Tests;

public unsafe class JobTests : IDisposable {
    /// <summary>
    /// Items may run on several threads, so the count is atomic. An entry other than the expected
    /// number betrays an item that was skipped or run twice.
    /// </summary>
    struct Count : IItemJob {
        public int* Seen;
        public readonly void Run(int index) => Interlocked.Increment(ref Seen[index]);
    }
    /// <summary>
    /// Add takes no lock here, so only the chain of handles keeps the values in order. Spinning
    /// first gives a follower that starts too early the time to overtake.
    /// </summary>
    struct Append : IJob {
        public NativeList<int> To;
        public int Value, SpinFor;
        public readonly void Run() {
            Thread.SpinWait(SpinFor);
            To.Add(Value);
        }
    }
    struct Fail : IItemJob {
        public int* Runs;
        public readonly void Run(int index) {
            Interlocked.Increment(ref *Runs);
            throw new InvalidDataException("on purpose");
        }
    }
    /// <summary>
    /// Waits inside a running job: one Large job adds to Sum[1], then a single-item Count that
    /// follows it adds to Sum[0]. 500 items therefore give 500 in both.
    /// </summary>
    struct Nested : IItemJob {
        public int* Sum;
        public readonly void Run(int index) => Job.Each(new Count { Seen = Sum }, 1, 1, Job.Run(new Large { To = Sum + 1 })).Wait();
    }
    /// <summary>
    /// The pointer lies behind 400 bytes of padding, so it arrives intact only if the whole struct
    /// is carried over to the job.
    /// </summary>
    struct Large : IJob {
        public fixed long Padding[50];
        public int* To;
        public readonly void Run() => Interlocked.Increment(ref *To);
    }
    /// <summary>
    /// Not transitive: depths 0, 0.0008 and 0.0016 are equal as neighbours, but the first is less
    /// than the last.
    /// </summary>
    readonly struct ByThousandths(NativeArray<float> depth) : IComparer<int> {
        public int Compare(int a, int b) => MathF.Abs(depth[a] - depth[b]) < 0.001f ? 0 : depth[a].CompareTo(depth[b]);
    }
    /// <summary>
    /// 12 and 17 compare as equal yet can be told apart, which makes a change in their order
    /// visible.
    /// </summary>
    readonly struct ByTens : IComparer<int> {
        public int Compare(int a, int b) => (a / 10).CompareTo(b / 10);
    }

    public void Dispose() => Workers.SwitchOff(false);

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Every_item_runs_once(bool withoutWorkers) {
        Workers.SwitchOff(withoutWorkers);
        Assert.Equal(withoutWorkers || Environment.ProcessorCount == 1, Job.WorkerCount == 0);
        // Covers no items, less than one batch, a batch size of zero, and one so large that count
        // + batch would overflow an int.
        foreach (var (count, batch) in new[] { (0, 64), (1, 64), (63, 64), (1000, 1), (1000, 0), (200_000, 64), (100, int.MaxValue) }) {
            using var seen = new NativeArray<int>(count);
            var job = Job.Each(new Count { Seen = seen.Pointer }, count, batch);
            job.Wait();
            job.Wait();
            Assert.True(job.IsDone);
            Assert.False(seen.Span.ContainsAnyExcept(1));
        }
        Assert.True(default(JobHandle).IsDone);
        default(JobHandle).Wait();
    }

    [Fact]
    public void Waiting_for_the_last_of_a_chain_waits_for_all() {
        for (int round = 0; round < 300; round++) {
            using var list = new NativeList<int>();
            JobHandle last = default;
            for (int i = 0; i < 20; i++) {
                last = Job.Run(new Append { To = list, Value = i, SpinFor = round % 3 * 100 }, last);
                // The pointer in default(Count) is null, which does no harm because there are no
                // items to run.
                if (i % 5 == 0) last = Job.Each(default(Count), 0, after: last);         // an empty one holds the chain together
            }
            last.Wait();
            Assert.Equal(Enumerable.Range(0, 20), list.Span.ToArray());
        }
    }

    [Fact]
    public void A_short_job_still_comes_after_the_one_that_it_follows() {
        using var list = new NativeList<int>();
        for (int i = 0; i < 50; i++) Job.Run(new Append { To = list, Value = i }, items: 1).Wait();            // how long it takes is known now
        var before = Job.Run(new Append { To = list, Value = 50, SpinFor = 1_000_000 });
        Job.Run(new Append { To = list, Value = 51 }, items: 1, before).Wait();
        Assert.Equal(Enumerable.Range(0, 52), list.Span.ToArray());
    }

    [Fact]
    public void Several_jobs_may_follow_one() {
        using var seen = new NativeArray<int>(1000);
        using var list = new NativeList<int>();
        var first = Job.Run(new Append { To = list, Value = 1, SpinFor = 100_000 });
        // ToArray schedules all fifty at once; a lazy query would schedule one, wait for it, and
        // only then make the next.
        var followers = Enumerable.Range(0, 50).Select(_ => Job.Each(new Count { Seen = seen.Pointer }, 1000, 64, first)).ToArray();
        foreach (var job in followers) job.Wait();
        Assert.Equal(1, list.Count);
        Assert.False(seen.Span.ContainsAnyExcept(50));
    }

    [Fact]
    public void A_failing_job_is_logged_and_counts_as_done() {
        // The job writes to runs on this method's stack, so it has to be finished before the
        // method returns.
        int logged = 0, runs = 0;
        void Listen(string text, string stack, LogKind kind) { if (kind == LogKind.Exception) logged++; }
        MainThread.Claim();
        Log.Written += Listen;
        try {
            var job = Job.Each(new Fail { Runs = &runs }, 100_000, 1);
            using var list = new NativeList<int>();
            Job.Run(new Append { To = list, Value = 3 }, job).Wait();
            Assert.Equal(3, list[0]);
            Log.Deliver();
            Assert.Equal(runs, logged);
            // At most one failure for each worker and one for the waiting thread.
            Assert.InRange(runs, 1, Job.WorkerCount + 1);                               // the rest is left out
        } finally {
            Log.Written -= Listen;
            MainThread.Release();
        }
    }

    [Fact]
    public void Jobs_may_schedule_and_wait_for_others() {
        using var sum = new NativeArray<int>(2);
        Job.Each(new Nested { Sum = sum.Pointer }, 500, 1).Wait();
        Assert.Equal([500, 500], sum.Span.ToArray());
    }

    [Fact]
    public void Sorting_is_stable_with_any_order() {
        var random = new Random(3);
        foreach (int count in new[] { 0, 1, 16, 17, 1000, 4097 }) {
            using var items = new NativeArray<int>(count);
            foreach (ref int item in items) item = random.Next(count);
            // OrderBy is stable, so it can serve as the model; Array.Sort could not.
            int[] expected = [.. items.Span.ToArray().OrderBy(static i => i / 10)];
            Job.Sort(items, new ByTens()).Wait();
            Assert.Equal(expected, items.Span.ToArray());

            // "Nearly equal" contradicts itself along a row of close depths; no item may get lost.
            using var depth = new NativeArray<float>(count);
            for (int i = 0; i < count; i++) { depth[i] = random.NextSingle() * 0.01f; items[i] = i; }
            Job.Sort(items, new ByThousandths(depth)).Wait();
            // With such an order no sequence is the right one, so only the set of indices is
            // compared.
            Assert.Equal(Enumerable.Range(0, count), items.Span.ToArray().Order());
        }
    }

    [Fact]
    public void Scheduling_allocates_nothing() {
        using var seen = new NativeArray<int>(10_000);
        void Frame() {
            JobHandle last = default;
            for (int i = 0; i < 100; i++) last = Job.Each(new Count { Seen = seen.Pointer }, 10_000 / (i + 1), 64, last);
            new NativeArray<int>(10).DisposeAfter(last).Wait();
        }
        long least = long.MaxValue;                     // the test host allocates too, now and then
        for (int round = 0; round < 20 && least > 0; round++) {
            // Counts the allocations of all threads, workers included. The least of up to twenty
            // rounds is kept, so first-time costs drop out too.
            long before = GC.GetTotalAllocatedBytes(true);
            for (int i = 0; i < 20; i++) Frame();
            least = Math.Min(least, GC.GetTotalAllocatedBytes(true) - before);
        }
        Assert.Equal(0, least);
    }
}
