using System.Runtime.InteropServices;

namespace Kit;

/// <summary>What a process has needed once and needs no more.</summary>
static class SpareMemory {
    /// <summary>Takes a moment, in which nothing else runs. Each connection also has memory outside of the collector's, for its compression.</summary>
    public static void GiveBack() {
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        if (!OperatingSystem.IsLinux()) return;
        try {
            Trim(0);
        } catch (EntryPointNotFoundException) {
            // Other C libraries than the usual one keep nothing back.
        }
    }

    [DllImport("libc", EntryPoint = "malloc_trim")]
    static extern int Trim(nint pad);
}
