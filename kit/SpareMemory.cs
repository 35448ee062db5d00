using System.Runtime.InteropServices;

namespace Kit;

/// <summary>What a process has needed once and needs no more.</summary>
static class SpareMemory {
    const int MapThreshold = -3;

    /// <summary>Takes a moment, in which nothing else runs. Each connection also has memory outside of the collector's, for its compression.</summary>
    public static void GiveBack() {
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        GC.Collect(0);                                  // the first one after everything has moved takes five times as long: else that is a frame which somebody sees
        if (!OperatingSystem.IsLinux()) return;
        try {
            // From now on what is large goes back as soon as it is free. Otherwise each thread may keep some: after a few films a hundred megabytes.
            SetOption(MapThreshold, 1 << 20);
            Trim(0);
        } catch (EntryPointNotFoundException) {
            // Other C libraries than the usual one keep nothing back.
        }
    }

    [DllImport("libc", EntryPoint = "malloc_trim")]
    static extern int Trim(nint pad);

    [DllImport("libc", EntryPoint = "mallopt")]
    static extern int SetOption(int what, int value);
}
