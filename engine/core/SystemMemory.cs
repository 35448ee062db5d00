using System.Runtime.InteropServices;

namespace Engine;

/// <summary>How the system's library deals out the memory that neither the runtime nor scripts collect. Where it can't be told, nothing happens.</summary>
static class SystemMemory {
    const int SmallBlocks = 1, TrimThreshold = -1, TopPad = -2, MapThreshold = -3;

    /// <summary>
    /// Small blocks join their neighbours when they are given back. Else all of them do when somebody next wants a large one: scripts give back thousands,
    /// and the frame waits half a millisecond.
    /// </summary>
    public static void JoinAtOnce() => Tell((SmallBlocks, 0));

    /// <summary>
    /// For a driver that draws with the processor: for every picture it takes many megabytes and gives them back. What the process keeps needn't be mapped
    /// and cleared each time, a quarter of a large picture's work.
    /// </summary>
    public static void KeepMuch() =>                    // what is larger are textures, and goes back with them
        Tell((MapThreshold, 1 << 20), (TrimThreshold, 64 << 20), (TopPad, 16 << 20));

    static void Tell(params ReadOnlySpan<(int What, int Value)> settings) {
        if (!OperatingSystem.IsLinux() || !NativeLibrary.TryLoad("libc.so.6", out nint library)) return;
        if (!NativeLibrary.TryGetExport(library, "mallopt", out _)) return;
        foreach (var (what, value) in settings) mallopt(what, value);
    }

    [DllImport("libc.so.6")] static extern int mallopt(int what, int value);
}
