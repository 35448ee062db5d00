using System.Runtime.InteropServices;
using Engine.Native;

namespace Engine.Jobs;

/// <summary>The worker threads behind <see cref="Job"/>, and the queue of jobs that may run. Idle ones sleep.</summary>
static unsafe class Workers {
    const int SpinsBeforeSleep = 30;
    // Waking takes long, for whoever calls too: each calls two, the main thread only one, and those the others.
    const int MostCalls = 2;

    static readonly Lock gate = new();                  // guards all of these
    static JobNode* free;
    static JobHandle[] ready = new JobHandle[256];      // a ring; a job stays in it until somebody finds nothing left to take
    static int first, waiting, sleeping;

    static readonly object ended = new();               // for threads that wait for a job and can't help
    static int endedCount, watchers;

    static readonly int threads = Math.Max(0, Environment.ProcessorCount - 1);

    static Workers() {
        for (int i = 0; i < threads; i++) new Thread(Work) { IsBackground = true, Name = $"Job {i + 1}" }.Start();
    }

    public static int Count { get; private set; } = threads;

    /// <summary>For tests: as on a machine with one processor.</summary>
    internal static void SwitchOff(bool off) => Count = off ? 0 : threads;

    // ---- scheduling ----

    public static JobHandle Schedule(delegate*<void*, int, int, void> code, void* record, int size, int count, int batch, JobHandle after) {
        ArgumentOutOfRangeException.ThrowIfNegative(count);
        if (Count == 0) {
            after.Wait();
            try { if (count > 0) code(record, 0, count); } catch (Exception e) { Log.Exception(e); }
            return default;
        }
        void* block = size > JobNode.Room ? NativeHeap.Allocate(size, clear: false) : null;
        int calls = 0;
        JobHandle handle;
        lock (gate) {
            if (free == null) AddPlaces();
            var node = free;
            free = node->Next;
            node->Next = null;
            (node->Count, node->Left, node->Batch, node->After) = (count, count, Math.Max(1, batch), after);
            node->Code = code;
            node->Data = block != null ? block : node->Record;
            Buffer.MemoryCopy(record, node->Data, size, size);
            handle = new(node, node->VersionNow);
            if (after.IsDone) calls = Open(node);
            else {
                var before = after.Node;
                if (before->FirstFollower == null) before->FirstFollower = node; else before->LastFollower->Next = node;
                before->LastFollower = node;
            }
        }
        if (calls > 0) Sleepers.Wake(calls);
        return handle;
    }

    static void AddPlaces() {
        const int count = 64;
        var places = (JobNode*)NativeHeap.Allocate(count * sizeof(JobNode), alignment: 64);
        for (int i = count - 1; i >= 0; i--) {
            places[i].Cursor = JobNode.At(0, JobNode.Closed);
            places[i].Next = free;
            free = places + i;
        }
    }

    // Lets a row of jobs begin. One without items is done at once, and those that wait for it begin in turn.
    // Gives the number of sleeping workers to wake. Inside the lock.
    static int Open(JobNode* node) {
        int calls = 0;
        while (node != null) {
            var next = node->Next;
            if (node->Count == 0) {
                if (node->FirstFollower != null) {
                    node->LastFollower->Next = next;
                    next = node->FirstFollower;
                }
                Close(node);
            } else {
                var job = new JobHandle(node, node->VersionNow);
                Volatile.Write(ref node->Cursor, JobNode.At(job.Version, 0));
                if (waiting == ready.Length) GrowRing();
                ready[first + waiting++ & ready.Length - 1] = job;
                calls += TakeSleepers(node->Count, node->Batch, calls);
            }
            node = next;
        }
        return calls;
    }

    // How many more to wake for so many items. Inside the lock.
    static int TakeSleepers(int items, int batch, int called = 0) {
        int calls = (int)Math.Min(Math.Min(sleeping, (MainThread.IsCurrent ? 1 : MostCalls) - called), ((long)items + batch - 1) / batch);
        sleeping -= calls;
        return calls;
    }

    // The job counts as done from here on, and its place is free. Inside the lock.
    static void Close(JobNode* node) {
        if (node->Data != node->Record) NativeHeap.Free(node->Data);
        node->FirstFollower = node->LastFollower = null;
        node->Next = free;
        free = node;
        Interlocked.Exchange(ref node->Cursor, JobNode.At(node->VersionNow + 1, JobNode.Closed));
    }

    static void GrowRing() {
        var larger = new JobHandle[ready.Length * 2];
        for (int i = 0; i < waiting; i++) larger[i] = ready[first + i & ready.Length - 1];
        (ready, first) = (larger, 0);
    }

    // ---- working ----

    static void Work() {
        Sleepers.GiveWay();
        while (true) {
            JobHandle job = default;
            int calls = 0;
            lock (gate) {
                while (waiting > 0 && ItemsLeft(ready[first]) <= 0) {
                    first = first + 1 & ready.Length - 1;
                    waiting--;
                }
                if (waiting == 0) sleeping++;
                else {
                    job = ready[first];
                    calls = waiting > 1 ? TakeSleepers(2, 1) : TakeSleepers(Math.Max(0, ItemsLeft(job) - job.Node->Batch), job.Node->Batch);
                }
            }
            if (calls > 0) Sleepers.Wake(calls);
            if (job.Node != null) Help(job); else Sleepers.Wait();
        }
    }

    // Items that nobody has taken yet.
    static int ItemsLeft(JobHandle job) {
        long cursor = Volatile.Read(ref job.Node->Cursor);
        return (uint)(cursor >> 32) == job.Version ? job.Node->Count - (int)cursor : 0;
    }

    // Works on a job until no item is left to take; false when there was none.
    static bool Help(JobHandle job) {
        var node = job.Node;
        bool helped = false;
        while (true) {
            long cursor = Volatile.Read(ref node->Cursor);
            int from = (int)cursor, left = node->Count - from, batch = node->Batch;
            if ((uint)(cursor >> 32) != job.Version || from == JobNode.Closed || left <= 0) return helped;
            // Large shares at first, so that threads seldom meet; small ones at the end, so that all end together.
            int share = Math.Min(left, Math.Max(batch, left / (4 * (threads + 1)) / batch * batch));
            if (Interlocked.CompareExchange(ref node->Cursor, cursor + share, cursor) != cursor) continue;
            helped = true;
            Exception? error = null;
            try { node->Code(node->Data, from, from + share); } catch (Exception e) {
                error = e;
                share += TakeRest(node, job.Version);
            }
            // On the main thread, whoever reads the log gets the line inside the call, and may wait for this very job.
            if (error != null && !MainThread.IsCurrent) Log.Exception(error);
            if (Interlocked.Add(ref node->Left, -share) == 0) End(node);
            if (error != null && MainThread.IsCurrent) Log.Exception(error);
        }
    }

    static int TakeRest(JobNode* node, uint version) {
        long cursor;
        do cursor = Volatile.Read(ref node->Cursor);
        while (Interlocked.CompareExchange(ref node->Cursor, JobNode.At(version, node->Count), cursor) != cursor);
        return node->Count - (int)cursor;
    }

    static void End(JobNode* node) {
        int calls = 0;
        lock (gate) {
            var followers = node->FirstFollower;
            Close(node);
            if (followers != null) calls = Open(followers);
        }
        if (calls > 0) Sleepers.Wake(calls);
        Interlocked.Increment(ref endedCount);
        if (Volatile.Read(ref watchers) > 0) lock (ended) Monitor.PulseAll(ended);
    }

    // ---- waiting ----

    public static void Wait(JobHandle job) {
        int spins = 0;
        while (!job.IsDone) {
            int seen = Volatile.Read(ref endedCount);
            if (HelpChain(job)) spins = 0;
            else if (spins++ < SpinsBeforeSleep) Thread.SpinWait(20);
            else {
                // All that is left is in the hands of other threads.
                Interlocked.Increment(ref watchers);
                lock (ended) while (!job.IsDone && Volatile.Read(ref endedCount) == seen) Monitor.Wait(ended);
                Interlocked.Decrement(ref watchers);
            }
        }
    }

    // Helps with the job or, while that one can't begin, with those before it. Never with others: they may take long.
    static bool HelpChain(JobHandle job) {
        while (job.Node != null) {
            if (Help(job)) return true;
            var before = job.Node->After;
            Interlocked.MemoryBarrier();                // only if it is still not done, that was this job's own
            if (job.IsDone) return false;
            job = before;
        }
        return false;
    }
}
