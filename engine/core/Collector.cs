namespace Engine;

/// <summary>
/// Looks for objects that nobody needs any more while the main thread waits for the display. In the middle of a frame all would wait for it.
/// </summary>
public static class Collector {
    static readonly AutoResetEvent begun = new(false);
    static Thread? thread;
    static int asked = -1;

    /// <summary>The next time a picture is shown, objects up to this age are looked through, as <see cref="GC.Collect(int)"/> counts it.</summary>
    public static void Ask(int generation) {
        MainThread.Check();
        asked = Math.Max(asked, generation);
    }

    /// <summary>Of all that were begun so far, the number of the last one. None that is still under way knows what has been let go of since it began.</summary>
    internal static long Begun => GC.CollectionCount(0);

    /// <summary>The number of the last one that has gone through all objects to the end.</summary>
    internal static long Whole => Math.Max(GC.GetGCMemoryInfo(GCKind.Background).Index, GC.GetGCMemoryInfo(GCKind.FullBlocking).Index);

    /// <summary>All is drawn, and goes to the display.</summary>
    internal static void Begin() {
        if (asked < 0) return;
        if (thread == null) (thread = new(Run) { Name = "Collector", IsBackground = true }).Start();
        begun.Set();
    }

    static void Run() {
        while (begun.WaitOne()) {
            int generation = Interlocked.Exchange(ref asked, -1);
            if (generation >= 0) GC.Collect(generation, GCCollectionMode.Forced, blocking: false);
        }
    }
}
