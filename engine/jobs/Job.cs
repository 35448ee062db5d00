using System.Diagnostics;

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

    /// <summary>
    /// Runs a job for every index below the count. Each batch of neighbours stays on one thread. What would be over before another
    /// thread has woken is done inside the call.
    /// </summary>
    public static JobHandle Each<T>(in T job, int count, int batch = 64, JobHandle after = default) where T : unmanaged, IItemJob {
        var record = job;
        if (count > 0 && count * Cost<T>.OfItem < MostAtOnce && after.IsDone) {
            try { Items<T>(&record, 0, count); } catch (Exception e) { Log.Exception(e); }
            return default;
        }
        return Beside(record, count, batch, after);
    }

    /// <summary>The same, never inside the call: others may go on with what the job waits for.</summary>
    internal static JobHandle Beside<T>(in T job, int count, int batch, JobHandle after) where T : unmanaged, IItemJob {
        var record = job;
        return Workers.Schedule(&Items<T>, &record, sizeof(T), count, batch, after);
    }

    /// <summary>Sorts numbers by a given order, which may count nearly equal ones as equal; equal ones keep their places.</summary>
    public static JobHandle Sort<T>(NativeArray<int> items, in T order, JobHandle after = default) where T : unmanaged, IComparer<int> =>
        Run(new SortJob<T>(items, order), after);

    static void Once<T>(void* record, int from, int to) where T : unmanaged, IJob => ((T*)record)->Run();

    static void Items<T>(void* record, int from, int to) where T : unmanaged, IItemJob {
        var job = *(T*)record;                          // a copy of its own can live in registers
        long start = Stopwatch.GetTimestamp();
        for (int i = from; i < to; i++) job.Run(i);
        Cost<T>.Note(Stopwatch.GetTimestamp() - start, to - from);
    }

    static readonly float MostAtOnce = Stopwatch.Frequency * 20e-6f;

    /// <summary>What an item of a job takes, in ticks of the clock. Whoever reads or writes it at the same time as others only gets an older figure.</summary>
    static class Cost<T> {
        public static float OfItem = float.PositiveInfinity;        // unknown: to threads, since it may take long

        public static void Note(long ticks, int items) {
            float now = (float)ticks / items;
            OfItem = now > OfItem || !float.IsFinite(OfItem) ? now : OfItem + (now - OfItem) / 4;
        }
    }
}
