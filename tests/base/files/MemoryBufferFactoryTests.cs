/*
 * Tests the buffer pool and native blocks of MemoryBufferFactory, and the reuse of arrays by
 * SendBufManager. The factory is one shared instance that keeps a count of buffers in use next to
 * its free ones, and the tests follow how that count moves as buffers go out and come back. Its
 * complaints are read through the FileWorld.
 */
using Client.Base;
using Engine;
using Vexmoor;
using Vexmoor.Base;

namespace Base.Tests;

public sealed class MemoryBufferFactoryTests : IDisposable {
    readonly FileWorld world = new();
    readonly MemoryBufferFactory factory = MemoryBufferFactory.Instance;

    public void Dispose() => world.Dispose();

    [Fact]
    public void Hands_out_at_most_the_counted_buffers() {
        // ToList makes the lazy query run here and once; without it no buffer would be taken.
        var taken = Enumerable.Range(0, MemoryBufferFactory.MaxCount).Select(_ => factory.GetBuffer(false, MemoryTag.JobWorker)!).ToList();
        Assert.Null(factory.GetBuffer(false, MemoryTag.JobWorker));
        Assert.Empty(world.Take());

        // With true the limit is only a warning: a buffer is still handed out, but the count stays
        // at 256, as the memory size below shows.
        byte[] extra = factory.GetBuffer(true, MemoryTag.JobWorker)!;
        Assert.Equal("[MemoryBufferFactory] GetBuffer exceeded MaxCount! tag:JobWorker, curCount:256, MaxCount:256", Assert.Single(world.Take()));
        Assert.Equal(256 * 32_768, factory.GetCurUseMemorySize());
        extra[5] = 1;
        Assert.True(factory.Recycle(extra, MemoryTag.JobWorker));       // pooled like any other, and lowers the count
        Assert.Equal(255 * 32_768, factory.GetCurUseMemorySize());
        // The recycled buffer comes back, cleared, and the count rises from 255 to 256 again.
        Assert.Same(extra, factory.GetBufferSize(32_768, MemoryTag.Network));
        Assert.Equal(0, extra[5]);

        // These 256 returns bring the count to 0, so the two that follow find nothing to lower and
        // must not take it below zero.
        foreach (byte[] buffer in taken) factory.Recycle(buffer, MemoryTag.JobWorker);
        Assert.True(factory.Recycle(extra, MemoryTag.JobWorker));
        Assert.True(factory.Recycle(new byte[32_768], MemoryTag.JobWorker));    // nobody has one any more: dropped
        Assert.Equal(0, factory.GetCurUseMemorySize());
    }

    [Fact]
    public void Given_back_twice_a_buffer_has_one_user() {
        byte[] a = factory.GetBuffer(false, MemoryTag.Network)!;
        // This one stays out, so the count is still 1 after the first return of a. The second
        // return therefore cannot be turned away merely because no buffer is in use.
        factory.GetBuffer(false, MemoryTag.Network);
        factory.Recycle(a, MemoryTag.Network);
        factory.Recycle(a, MemoryTag.Network);
        Assert.NotSame(factory.GetBuffer(false, MemoryTag.Network), factory.GetBuffer(false, MemoryTag.Network));
    }

    [Fact]
    public void Odd_sizes_are_not_pooled() {
        // More than the 32,768 bytes of a pooled buffer, so an array of exactly this size is made
        // and the count stays 0. Recycle accepts it but does not keep it for others.
        byte[] large = factory.GetBufferSize(40_000, MemoryTag.Network);
        Assert.Equal(40_000, large.Length);
        Assert.Equal("[MemoryBufferFactory] GetBufferSize out of pool, tag:Network, size:40000, curCount:0", Assert.Single(world.Take()));
        Assert.True(factory.Recycle(large, MemoryTag.Network));
        Assert.NotSame(large, factory.GetBuffer(false, MemoryTag.Network));
        Assert.False(factory.Recycle(null, MemoryTag.Network));
        Assert.False(factory.Recycle([], MemoryTag.Network));
        Assert.All(world.Take(), text => Assert.Equal("[MemoryBufferFactory] Recycle failed: buffer is null or empty", text));
    }

    [Fact]
    public void Shrinks_to_the_recent_peak() {
        App.RunFrames(1);                               // from here on the clock moves with the frames
        Burst(44);
        App.RunFrames(1, 31);
        Burst(31);                                      // looks back on a peak of 44, and leaves one of 30
        Assert.Equal(44, factory.FreeBuffers);
        App.RunFrames(1, 31);
        Burst(1);                                       // 44 free ones are within one and a half times 30
        Assert.Equal(44, factory.FreeBuffers);
        App.RunFrames(1, 31);
        Burst(1);
        // 16 free buffers remain although the recent bursts needed just one.
        Assert.Equal(16, factory.FreeBuffers);
    }

    void Burst(int count) {
        // The whole number is out before the first goes back; returned one by one, they would give
        // a peak of 1.
        var taken = Enumerable.Range(0, count).Select(_ => factory.GetBuffer(false, MemoryTag.Network)!).ToList();
        foreach (byte[] buffer in taken) factory.Recycle(buffer, MemoryTag.Network);
    }

    [Fact]
    public unsafe void NativeBlocksAreClearAndFreedOnce() {
        nint block = factory.AllocateBlock(1000, MemoryTag.MapBlock);
        // The search for a byte other than 0 finds none, so the block was handed out cleared.
        Assert.Equal(-1, new ReadOnlySpan<byte>((void*)block, 1000).IndexOfAnyExcept((byte)0));
        Assert.True(factory.FreeBlock(block));
        Assert.False(factory.TryFreeBlock(block));
        Assert.False(factory.TryFreeBlock(0));
        Assert.Empty(world.Take());
        // For a block already freed and for 0, TryFreeBlock was silent; FreeBlock logs a complaint
        // for each.
        Assert.False(factory.FreeBlock(block));
        Assert.False(factory.FreeBlock(0));
        Assert.Equal(2, world.Take().Length);

        // Left unfreed on purpose, so that Uninit has a block to list under its tag: 1536 bytes
        // are 1.5 KB.
        factory.AllocateBlock(1536, MemoryTag.DynamicMap);
        factory.Init();
        factory.Uninit();
        Assert.Equal([
            "[MemoryBufferFactory] Init called multiple times, ignored.",
            "[MemoryBufferFactory] Uninit: 1 NativeArray blocks not freed! Leaking to avoid crash.",
            "  [DynamicMap] 1 块, 1.5 KB"
        ], world.Take());
    }

    [Fact]
    public void Send_buffers_are_reused_by_size() {
        var buffers = new SendBufManager();
        byte[] a = buffers.GetBuf(1000), b = buffers.GetBuf(1000), c = buffers.GetBuf(1000);
        // The first two requests get large buffers of 524,288 bytes; while both are out, the third
        // gets an array of just the size it asked for.
        Assert.Equal((524_288, 524_288, 1000, 1), (a.Length, b.Length, c.Length, buffers.ObjCount));
        buffers.ReleaseBuf(c);
        buffers.ReleaseBuf(new byte[2000]);             // was never handed out
        // A length of 1001 shows that the foreign array of 2000 bytes was not taken in, since it
        // would have been big enough to serve here.
        Assert.Equal(1001, buffers.GetBuf(1001).Length);
        Assert.Same(c, buffers.GetBuf(10));
    }
}
