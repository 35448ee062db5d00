using System.Runtime.InteropServices;
using Engine.Graphics;

namespace Engine.Tests;

/// <summary>A driver that draws with the processor may write into its locks after it has given them back: nobody else may have that memory so soon.</summary>
public sealed unsafe class DriverLockTests() : EngineTest(new AppOptions { Mode = AppMode.OffScreen }) {
    const int Blocks = 1000, Bytes = 112;               // more than a thread keeps for itself; as large as such a lock

    [StructLayout(LayoutKind.Sequential)]
    struct Figures { public nuint Arena, Free, SmallFree, Mapped, MappedBytes, MostUsed, SmallFreeBytes, Used, FreeBytes, Top; }

    [DllImport("libc.so.6")] static extern Figures mallinfo2();

    [Fact]
    public void They_are_held_for_some_frames() {
        if (!Gpu.IsSoftware) return;
        var context = GlContext.Current!;
        App.RunFrames(8);
        int held = context.Fences.Held;
        nint fence = context.Fences.Make();
        context.Fences.Give(fence);
        App.RunFrames(1);
        context.Fences.Hold();
        Assert.True(context.Gl.IsSync(fence));
        App.RunFrames(8);
        Assert.Equal(held, context.Fences.Held);
    }

    [Fact]
    public void Small_blocks_lie_apart() {
        if (!OperatingSystem.IsLinux() || !Gpu.IsSoftware) return;
        // They join when another thread wants a large one just then.
        Assert.Contains(Enumerable.Range(0, 20), static _ => {
            var all = new nint[Blocks];
            for (int i = 0; i < Blocks; i++) all[i] = (nint)NativeMemory.Alloc(Bytes);
            nuint before = mallinfo2().SmallFree;
            foreach (nint block in all) NativeMemory.Free((void*)block);
            return mallinfo2().SmallFree > before + Blocks / 2;
        });
    }
}
