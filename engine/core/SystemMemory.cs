using System.Runtime.InteropServices;

namespace Engine;

/// <summary>How the system's library deals out the memory that neither the runtime nor scripts collect. Where it can't be told, nothing happens.</summary>
public static class SystemMemory {
    const int SmallBlocks = 1, TrimThreshold = -1, TopPad = -2, MapThreshold = -3;
    const int UsualSmall = 128;                         // bytes

    /// <summary>
    /// Small blocks join their neighbours when they are given back. Else all of them do when somebody next wants a large one: scripts give back thousands,
    /// and the frame waits half a millisecond.
    /// </summary>
    internal static void JoinAtOnce() => Tell((SmallBlocks, 0));

    /// <summary>
    /// For a driver that draws with the processor: for every picture it takes many megabytes and gives them back. What the process keeps needn't be mapped
    /// and cleared each time, a quarter of a large picture's work. Its threads write into locks that were given back a moment ago: small blocks must lie
    /// apart again, where that does no harm, or the process ends.
    /// </summary>
    internal static void KeepMuch() =>                  // what is larger are textures, and goes back with them
        Tell((MapThreshold, 1 << 20), (TrimThreshold, 64 << 20), (TopPad, 16 << 20), (SmallBlocks, UsualSmall));

    /// <summary>Blocks of so many bytes go back to the system as soon as they are free.</summary>
    public static void KeepBelow(int large) => Tell((MapThreshold, large));

    /// <summary>
    /// What lies free between the blocks in use goes back to the system. It takes up to a tenth of a second, so it belongs where nobody sees a frame.
    /// </summary>
    public static void GiveBack() {
        if (Library("malloc_trim")) malloc_trim(0);
    }

    static void Tell(params ReadOnlySpan<(int What, int Value)> settings) {
        if (!Library("mallopt")) return;
        foreach (var (what, value) in settings) mallopt(what, value);
    }

    static bool Library(string has) =>
        OperatingSystem.IsLinux() && NativeLibrary.TryLoad("libc.so.6", out nint library) && NativeLibrary.TryGetExport(library, has, out _);

    [DllImport("libc.so.6")] static extern int mallopt(int what, int value);
    [DllImport("libc.so.6")] static extern int malloc_trim(nint pad);
}
