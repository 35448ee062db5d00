using System.Diagnostics;
using System.Runtime.CompilerServices;

namespace Engine.Jobs;

/// <summary>Gives work to other threads. A job begins as soon as the one given as "after" is done. Any thread; allocates nothing.</summary>
public static unsafe class Job {
    /// <summary>How many threads there are for jobs. With 0, jobs run inside the call that schedules them.</summary>
    public static int WorkerCount => Workers.Count;

    /// <summary>Runs a job once.</summary>
    public static JobHandle Run<T>(in T job, JobHandle after = default) where T : unmanaged, IJob {
        var record = job;                               // the caller's may lie in an object that moves
        return Workers.Schedule(&Once<T>, &record, sizeof(T), 1, 1, after);
    }

    /// <summary>Runs a job once that goes through so many things. What would be over before another thread has woken is done inside the call.</summary>
    public static JobHandle Run<T>(in T job, int items, JobHandle after = default) where T : unmanaged, IJob {
        var counted = new Counted<T>(job, Math.Max(1, items));
        if (AlwaysBeside || !(counted.Items * Cost<T>.OfItem < MostAtOnce) || !after.IsDone) return Run(counted, after);
        try { counted.Run(); } catch (Exception e) { Log.Exception(e); }
        return default;
    }

    readonly struct Counted<T>(T job, int items) : IJob where T : unmanaged, IJob {
        public int Items => items;
        public void Run() {
            long start = Stopwatch.GetTimestamp();
            job.Run();
            Cost<T>.Note(Stopwatch.GetTimestamp() - start, items);
        }
    }

    /// <summary>
    /// Runs a job for every index below the count. Each batch of neighbours stays on one thread. What would be over before another
    /// thread has woken is done inside the call.
    /// </summary>
    public static JobHandle Each<T>(in T job, int count, int batch = 64, JobHandle after = default) where T : unmanaged, IItemJob {
        if (!IsShort<T>(count) || !after.IsDone) return Beside(job, count, batch, after);
        Now(job, count);
        return default;
    }

    /// <summary>So many items would be over before another thread has woken.</summary>
    internal static bool IsShort<T>(int count) where T : unmanaged, IItemJob => count > 0 && count * Cost<T>.OfItem < MostAtOnce && !AlwaysBeside;

    /// <summary>For tests whose jobs wait for their caller: then none runs inside the call, however short its kind has been.</summary>
    internal static bool AlwaysBeside;

    /// <summary>Does all of it inside the call. Of the smallest jobs few look at the clock, which takes as long as they do.</summary>
    internal static void Now<T>(in T job, int count) where T : unmanaged, IItemJob {
        fixed (T* record = &job) Guarded(count * Cost<T>.OfItem > LeastTimed || (++Cost<T>.Runs & 15) == 0 ? &Items<T> : &Plain<T>, record, count);
    }

    // Apart from what is made for each kind of job: with a "catch" in it, that is only compiled while the game runs.
    static void Guarded(delegate*<void*, int, int, void> run, void* record, int count) {
        try { run(record, 0, count); } catch (Exception e) { Log.Exception(e); }
    }

    /// <summary>Never inside the call: others may go on with what the job waits for.</summary>
    internal static JobHandle Beside<T>(in T job, int count, int batch, JobHandle after) where T : unmanaged, IItemJob {
        var record = job;
        float least = LeastShare / Cost<T>.OfItem;      // threads that take less than this only meet each other
        batch = Math.Max(1, batch);
        if (least > batch) batch *= (int)Math.Min(count, least) / batch + 1;
        return Workers.Schedule(&Items<T>, &record, sizeof(T), count, batch, after);
    }

    /// <summary>Sorts numbers by a given order, which may count nearly equal ones as equal; equal ones keep their places.</summary>
    public static JobHandle Sort<T>(NativeArray<int> items, in T order, JobHandle after = default) where T : unmanaged, IComparer<int> =>
        Run(new SortJob<T>(items, order), items.Length, after);

    static void Once<T>(void* record, int from, int to) where T : unmanaged, IJob => ((T*)record)->Run();

    static void Items<T>(void* record, int from, int to) where T : unmanaged, IItemJob => Timed(*(T*)record, from, to);

    static void Plain<T>(void* record, int from, int to) where T : unmanaged, IItemJob => Loop(*(T*)record, from, to);

    static void Timed<T>(in T job, int from, int to) where T : unmanaged, IItemJob {
        long start = Stopwatch.GetTimestamp();
        Loop(job, from, to);
        Cost<T>.Note(Stopwatch.GetTimestamp() - start, to - from);
    }

    // Apart, and with a copy of its own, so that all of it can live in registers.
    [MethodImpl(MethodImplOptions.NoInlining)]
    static void Loop<T>(T job, int from, int to) where T : unmanaged, IItemJob {
        for (int i = from; i < to; i++) job.Run(i);
    }

    static readonly float MostAtOnce = Stopwatch.Frequency * 30e-6f, LeastShare = Stopwatch.Frequency * 5e-6f, LeastTimed = Stopwatch.Frequency * 1e-6f;

    /// <summary>What an item of a job takes, in ticks of the clock. Whoever reads or writes it at the same time as others only gets an older figure.</summary>
    static class Cost<T> {
        public static float OfItem = float.PositiveInfinity;        // unknown: to threads, since it may take long
        public static int Runs;
        static float last;

        /// <summary>The system may take a thread away for a while, so only two long times in a row count.</summary>
        public static void Note(long ticks, int items) {
            float now = (float)ticks / items, sure = Math.Min(now, last);
            if (!float.IsFinite(OfItem)) OfItem = now;
            else if (sure > OfItem) OfItem = sure;
            else if (now > OfItem) Runs = -1;           // the next one tells
            else OfItem += (now - OfItem) / 4;
            last = now;
        }
    }
}
