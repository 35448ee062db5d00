using Engine;

namespace Kit;

/// <summary>What a process has needed once and needs no more.</summary>
static class SpareMemory {
    /// <summary>
    /// Takes a moment, in which nothing else runs. Each connection also has memory outside of the collector's, for its compression. From now on
    /// blocks of so many bytes go back as soon as they are free: else each thread of a film keeps its pictures, 20 MB every time that it begins anew.
    /// </summary>
    public static void GiveBack(int large = 1 << 19) {
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
        // The first one after everything has moved takes five times as long: else that is a frame which somebody sees.
        GC.Collect(0);
        SystemMemory.KeepBelow(large);
        SystemMemory.GiveBack();
    }
}
