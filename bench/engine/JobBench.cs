/*
 * Sets the engine's jobs beside ordinary code: Job.Each against a plain loop or Parallel.ForEach,
 * and Job.Sort against Span.Sort. Both sides work on the same native memory through raw pointers.
 * That memory is freed when the method ends, so every job is waited for inside the delegate that
 * starts it.
 */
using System.Collections.Concurrent;
using Engine.Jobs;
using Engine.Native;

namespace Bench;

public static unsafe class JobBench {
    const int Count = 10_000_000;

    /// <summary>
    /// Has to do the same arithmetic as Loop, or the two sides would no longer be comparable.
    /// </summary>
    struct Grow : IItemJob {
        public float* Values;
        public readonly void Run(int index) => Values[index] = Values[index] * 0.75f + 1;
    }
    /// <summary>
    /// Orders indices by the values they point to: for values 30, 10, 20 the indices 0, 1, 2 become
    /// 1, 2, 0. Each index must lie within the array, as the pointer checks nothing.
    /// </summary>
    readonly struct Ascending(int* values) : IComparer<int> {
        readonly int* values = values;
        public int Compare(int a, int b) => values[a].CompareTo(values[b]);
    }

    static void Loop(float* values, int from, int to) { for (int i = from; i < to; i++) values[i] = values[i] * 0.75f + 1; }

    [Bench("engine/jobs", "Job.Each over few and many floats, beside what one writes for as many: a plain loop, or the parallel one of the base library")]
    public static void Run(BenchReport report) {
        using var values = new NativeArray<float>(Count);
        float* all = values.Pointer;
        // Reads a sample of the outcome and then sets everything back to 5, so that the next run
        // starts from the same numbers. Repeated runs go 5, 4.75, 4.5625 and on towards 4, so the
        // values stay ordinary however often they run.
        float Result() {
            float sum = values.Span[..1000].ToArray().Sum();
            values.Span.Fill(5);
            return sum;
        }
        foreach (int count in (ReadOnlySpan<int>)[100, 1000, 10_000, 100_000, Count]) {
            // Called for the refill only; the sum is dropped.
            Result();
            void Ours() => Job.Each(new Grow { Values = all }, count).Wait();
            if (count < Count) report.Compare($"{count:N0} items", Ours, "a plain loop", () => Loop(all, 0, count), Result);
            else report.Compare($"{count:N0} items", Ours, "Parallel.ForEach over ranges",
                () => Parallel.ForEach(Partitioner.Create(0, count), range => Loop(all, range.Item1, range.Item2)), Result);
            report.Allocated($"{count:N0} items", Ours, 10);
        }
    }

    [Bench("engine/jobs/sort", "a stable sort of 10,000 numbers by a given order")]
    public static void Sort(BenchReport report) {
        using var keys = new NativeArray<int>(10_000);
        using var items = new NativeArray<int>(10_000);
        // A fixed seed gives the same keys in each run.
        var random = new Random(1);
        foreach (ref int key in keys) key = random.Next();
        int* key0 = keys.Pointer;
        // Both sides start from the order 0, 1, 2 and so on. Without this the second run would
        // sort what is already sorted.
        void Fill() { for (int i = 0; i < items.Length; i++) items[i] = i; }
        report.Compare("sort", () => { Fill(); Job.Sort(items, new Ascending(key0)).Wait(); },
            "Span.Sort", () => { Fill(); items.Span.Sort(new Ascending(key0)); }, () => string.Join(' ', items.Span.ToArray()));
    }
}
