/*
 * Checks HeapAllocator, which hands out aligned ranges of a span, first by worked cases and then
 * by 4000 random steps that are compared with a plain table of who holds what.
 */
using Vexmoor.CustomScene.Runtime.Rendering;

namespace Stage.Tests;

public class HeapAllocatorTests {
    [Fact]
    public void Blocks_are_cut_at_their_alignment() {
        using var heap = new HeapAllocator(1024, 64);
        var first = heap.Allocate(1);
        Assert.Equal("[0, 64)", first.ToString());
        Assert.Equal((64ul, 960ul), (heap.OnePastHighestUsedAddress, heap.Free));
        Assert.Equal("[256, 384)", heap.Allocate(128, 256).ToString());
        // Free are [64, 256) with 192 and [384, 1024) with 640: 832 together, but 704 fits in
        // neither.
        Assert.True(heap.Allocate(704).Empty);          // as much is free, but not in one piece
        Assert.Equal("[64, 192)", heap.Allocate(128).ToString());        // the smallest that fits
        // A smaller size is refused, although no block reaches beyond 384. Growing to 1088 makes
        // the last free range 704 long.
        Assert.False(heap.Resize(512));
        Assert.True(heap.Resize(1088));
        Assert.Equal("[384, 1088)", heap.Allocate(704).ToString());
    }

    [Fact]
    public void Blocks_never_overlap_and_all_come_back() {
        const int size = 1 << 16;
        using var heap = new HeapAllocator(size, 16);
        // The seed is fixed, so a failure can be repeated.
        var random = new Random(3);
        var taken = new HeapBlock?[size / 16];          // by the block that holds it
        var held = new List<HeapBlock>();
        for (int round = 0; round < 4000; round++) {
            if (held.Count > 0 && random.Next(5) < 2) {
                int which = random.Next(held.Count);
                heap.Release(held[which]);
                for (ulong at = held[which].begin; at < held[which].end; at += 16) taken[at / 16] = null;
                held.RemoveAt(which);
                continue;
            }
            // Alignments run from 1 to 256, also below the heap's own 16. Lengths are rounded up
            // to 16, so 17 becomes 32.
            uint alignment = 1u << random.Next(9);
            ulong wanted = (ulong)random.Next(1, 900);
            var block = heap.Allocate(wanted, alignment);
            if (block.Empty) continue;
            Assert.Equal((0ul, (wanted + 15) / 16 * 16), (block.begin % alignment, block.Length));
            for (ulong at = block.begin; at < block.end; at += 16) {
                Assert.Null(taken[at / 16]);
                taken[at / 16] = block;
            }
            held.Add(block);
            Assert.Equal(held.Max(static b => b.end), heap.OnePastHighestUsedAddress);
        }
        foreach (var block in held) heap.Release(block);
        Assert.Equal((0ul, (ulong)size), (heap.OnePastHighestUsedAddress, heap.Free));
        // One block over the whole span is possible only if released neighbours have been joined
        // again.
        Assert.Equal($"[0, {size})", heap.Allocate(size).ToString());
    }
}
