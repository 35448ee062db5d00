using System.Runtime.InteropServices;

namespace Engine.Graphics;

/// <summary>Eases the work of a driver that draws with the processor.</summary>
static class SoftwareDriver {
    const int TrimThreshold = -1, TopPad = -2, MapThreshold = -3;

    /// <summary>For every picture it takes many megabytes and gives them back. What the process keeps needn't be mapped and cleared each time: a quarter of a large picture's work.</summary>
    public static void KeepMemory() {
        if (!OperatingSystem.IsLinux() || !NativeLibrary.TryLoad("libc.so.6", out nint library) || !NativeLibrary.TryGetExport(library, "mallopt", out _)) return;
        mallopt(MapThreshold, 1 << 20);                 // what is larger are textures, and goes back with them
        mallopt(TrimThreshold, 64 << 20);
        mallopt(TopPad, 16 << 20);
    }

    [DllImport("libc.so.6")] static extern int mallopt(int what, int value);
}
