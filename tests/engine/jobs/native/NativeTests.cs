/*
 * Checks the native heap and the containers built on it: NativeArray, NativeList, NativeMap and
 * NativeBits. Heap tests fill blocks with telling values and look for them again, since memory
 * handed out twice shows up as a foreign value. List and map tests make the same random changes to
 * a base library collection and compare the two. The random seeds are fixed, so a failure comes
 * back on the next run.
 */
using Engine.Native;

namespace Engine.Tests;

public unsafe class NativeTests {
    [Fact]
    public void Blocks_are_aligned_and_clear() {
        foreach (int alignment in new[] { 1, 16, 64, 4096 })
            foreach (var lifetime in new[] { Lifetime.Permanent, Lifetime.Frame })
                for (int round = 0; round < 3; round++) {
                    byte* block = (byte*)NativeHeap.Allocate(1000, lifetime, true, alignment);
                    // 16 is the least alignment, even when 1 is asked for.
                    Assert.Equal(0, (nint)block % Math.Max(16, alignment));
                    Assert.False(new Span<byte>(block, 1000).ContainsAnyExcept((byte)0));
                    // Leaves the block dirty, so that the next round notices if a reused block is
                    // handed out without being cleared.
                    new Span<byte>(block, 1000).Fill(255);
                    NativeHeap.Free(block);
                }
        NativeHeap.Free(null);
        NativeHeap.Free(NativeHeap.Allocate(0));
        // 24 is not a power of two. Above it, freeing null and freeing a block of zero bytes must
        // both pass quietly.
        Assert.Throws<ArgumentException>(static () => NativeHeap.Allocate(8, alignment: 24));
    }

    [Fact]
    public void Frame_memory_lasts_until_the_end_of_the_next_frame() {
        // Every fifth frame takes eight arrays of 12 MB each; the others take 0 to 700 ints. The
        // fill value frame * 10 + i differs for each array of each frame, as i stays below 10.
        for (int frame = 0; frame < 20; frame++) {
            // Small ones, and some that find no room in the common area.
            var mine = Enumerable.Range(0, 8).Select(i => new NativeArray<int>(frame % 5 == 0 ? 3_000_000 : 100 * i, Lifetime.Frame)).ToArray();
            for (int i = 0; i < mine.Length; i++) mine[i].Span.Fill(frame * 10 + i);
            NativeHeap.EndFrame();
            // Taken after the frame has ended: were the memory of mine already free for use, these
            // -1 would land in it.
            using var later = new NativeArray<int>(5000, Lifetime.Frame);
            later.Span.Fill(-1);
            for (int i = 0; i < mine.Length; i++) Assert.False(mine[i].Span.ContainsAnyExcept(frame * 10 + i));
        }
    }

    [Fact]
    public void Threads_take_frame_memory_while_frames_end() {
        const int rounds = 40, each = 300;
        int mixedUp = 0;
        // Four threads and the test itself. They meet twice a round, so just one EndFrame falls
        // between taking the arrays and the end of checking them, and frame memory must survive
        // that.
        using var round = new Barrier(5);
        void Meet() => Assert.True(round.SignalAndWait(Waiting.Longest), "the others have not come");
        // LongRunning asks for threads outside the pool, as they block on the barrier. ToList
        // starts them all before the loop below waits for them.
        var threads = Enumerable.Range(1, 4).Select(n => Task.Factory.StartNew(() => {
            var mine = new NativeArray<int>[each];
            for (int r = 0; r < rounds; r++) {
                Meet();
                // Values are unique across threads: thread 1 writes 300 to 599, thread 2 writes
                // 600 to 899.
                for (int i = 0; i < each; i++) (mine[i] = new(i, Lifetime.Frame)).Span.Fill(n * each + i);
                for (int i = 0; i < each; i++) if (mine[i].Span.ContainsAnyExcept(n * each + i)) Interlocked.Increment(ref mixedUp);
                Meet();
            }
        }, TaskCreationOptions.LongRunning)).ToList();
        for (int r = 0; r < rounds; r++) {
            Meet();
            // The growing delay moves the end of the frame to another point of the threads' work
            // in each round.
            Thread.SpinWait(r * 300);
            NativeHeap.EndFrame();
            Meet();
        }
        Task.WhenAll(threads).Ends();
        Assert.Equal(0, mixedUp);
    }

    [Fact]
    public void Lists_change_like_those_of_the_base_library() {
        var random = new Random(1);
        var expected = new List<int>();
        using var list = new NativeList<int>();
        // Copied while the list is empty and read after all changes: copies must share count and
        // storage, even once the list has grown.
        var copy = list;
        for (int i = 0; i < 3000; i++) {
            // May equal Count, which is a valid place to insert. Removals need an existing item,
            // so their guards send that case on to default, which adds.
            int at = random.Next(expected.Count + 1);
            switch (random.Next(6)) {
                case 0 when at < expected.Count: expected.RemoveAt(at); list.RemoveAt(at); break;
                case 1: expected.Insert(at, i); list.Insert(at, i); break;
                case 2: expected.AddRange([i, i + 1]); list.AddRange([i, i + 1]); break;
                case 3 when at < expected.Count: expected.RemoveRange(at, expected.Count - at); list.RemoveRange(at, list.Count - at); break;
                default: expected.Add(i); list.Add(i); break;
            }
        }
        Assert.Equal(expected, copy.Span.ToArray());
        // Items gained this way must be zero, though their storage may still hold values removed
        // earlier.
        list.SetCount(expected.Count + 5);
        Assert.Equal([0, 0, 0, 0, 0], list.Span[expected.Count..].ToArray());
        list.Clear();
        for (int i = 0; i < 100; i++) if (list.Count > 0) list.Add(list[0]); else list.Add(7);      // its own item, while it grows
        Assert.False(list.Span.ContainsAnyExcept(7));
    }

    [Fact]
    public void Maps_change_like_those_of_the_base_library() {
        var random = new Random(2);
        var expected = new Dictionary<int, long>();
        using var map = new NativeMap<int, long>();
        for (int i = 0; i < 20000; i++) {
            // The shift leaves many keys with equal low bits, which provokes collisions. The
            // largest, 699 << 19, still fits an int, so no key is negative and -1 is surely
            // missing below.
            int key = random.Next(700) << random.Next(20);
            switch (random.Next(4)) {
                case 0: Assert.Equal(expected.Remove(key), map.Remove(key)); break;
                case 1: Assert.Equal(expected.TryAdd(key, i), map.TryAdd(key, i)); break;
                case 2: Assert.Equal(expected.TryGetValue(key, out long a), map.TryGetValue(key, out long b)); Assert.Equal(a, b); break;
                default: expected[key] = i; map[key] = i; break;
            }
            Assert.Equal(expected.Count, map.Count);
        }
        var (first, second) = (new List<int>(), new List<int>());
        foreach (var (key, value) in map) { first.Add(key); Assert.Equal(expected[key], value); }
        foreach (var (key, _) in map) second.Add(key);
        Assert.Equal(expected.Count, first.Count);
        // The order may differ from the dictionary's, but two passes over an unchanged map must
        // agree.
        Assert.Equal(first, second);
        Assert.Throws<KeyNotFoundException>(() => map[-1]);
        map.Clear();
        Assert.False(map.ContainsKey(first[0]));
        Assert.True(map.TryAdd(first[0], 1));
    }

    [Fact]
    public void Bits_stay_within_their_length() {
        using var bits = new NativeBits(70);
        bits[69] = bits[0] = true;
        // Bit 69 is bit 5 of the second word. Only 6 bits of that word are in use, so setting all
        // gives 63 there and leaves the rest clear.
        Assert.Equal([1UL, 1UL << 5], bits.Words.ToArray());
        bits.SetAll(true);
        Assert.Equal([ulong.MaxValue, 63UL], bits.Words.ToArray());
        bits[64] = false;
        Assert.False(bits[64]);
        Assert.True(bits[65]);
    }
}
