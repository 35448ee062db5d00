using System.Runtime.InteropServices;

namespace Engine.Native;

/// <summary>The allocator of memory that the garbage collector doesn't know: blocks that never move. Any thread, jobs included.</summary>
public static unsafe class NativeHeap {
    // Stands right before every block, so that Free needs nothing but the block.
    struct Header {
        public void* Start;                             // what the system gave; for frame memory of its own: the next one
        public long Kind;
    }
    const long Permanent = 0x4D4F4F5250454E44, Frame = 0x4D4F4F524652414D;

    /// <summary>A block of memory, zeroed unless told otherwise. The alignment is a power of two.</summary>
    public static void* Allocate(nint bytes, Lifetime lifetime = Lifetime.Permanent, bool clear = true, int alignment = 16) {
        ArgumentOutOfRangeException.ThrowIfNegative(bytes);
        if (alignment <= 0 || (alignment & alignment - 1) != 0) throw new ArgumentException("Must be a power of two", nameof(alignment));
        alignment = Math.Max(alignment, 16);
        nuint room = checked((nuint)bytes + (nuint)alignment + (nuint)sizeof(Header) - 16);     // the system's own blocks begin at multiples of 16
        if (lifetime == Lifetime.Frame) return FrameMemory.Take(room, bytes, clear, alignment);
        void* start = clear ? NativeMemory.AllocZeroed(room) : NativeMemory.Alloc(room);
        return Place(start, alignment, new() { Start = start, Kind = Permanent });
    }

    /// <summary>Gives a block back. None, and frame memory, need nothing.</summary>
    public static void Free(void* block) {
        if (block == null) return;
        var header = (Header*)block - 1;
        if (header->Kind == Frame) return;
        if (header->Kind != Permanent) throw new InvalidOperationException("Not a block of this heap, or freed before");
        header->Kind = 0;
        NativeMemory.Free(header->Start);
    }

    /// <summary>Frees the frame memory taken in the frame before this one. Called at the very end of each frame.</summary>
    internal static void EndFrame() => FrameMemory.EndFrame();

    static void* Place(void* start, int alignment, Header header) {
        var block = (byte*)((nint)start + sizeof(Header) + alignment - 1 & -alignment);
        ((Header*)block)[-1] = header;
        return block;
    }

    // Two areas take turns: one for this frame, one that still holds the last frame's blocks.
    // Frame number and position lie in one value, so threads need no lock, also while the frame ends.
    static class FrameMemory {
        struct Area {
            public byte* Memory;
            public long Size;
            public nint Extra;                          // blocks that found no room in it
        }
        const int PositionBits = 40;
        const long Largest = 16 << 20;
        static readonly Area* areas = (Area*)NativeMemory.AllocZeroed(2, (nuint)sizeof(Area));
        static long cursor;

        public static void* Take(nuint room, nint bytes, bool clear, int alignment) {
            long size = (long)room + 15 & -16, end = Interlocked.Add(ref cursor, size), position = (end & (1L << PositionBits) - 1) - size;
            var area = areas + (end >> PositionBits & 1);
            void* start;
            if (position + size <= area->Size) start = area->Memory + position;
            else {
                var extra = (Header*)NativeMemory.Alloc(room + (nuint)sizeof(Header));
                nint next;
                do extra->Start = (void*)(next = Volatile.Read(ref area->Extra));
                while (Interlocked.CompareExchange(ref area->Extra, (nint)extra, next) != next);
                start = extra + 1;
            }
            void* block = Place(start, alignment, new() { Kind = Frame });
            if (clear) NativeMemory.Clear(block, (nuint)bytes);
            return block;
        }

        public static void EndFrame() {
            long frame = (Volatile.Read(ref cursor) >> PositionBits) + 1;
            var area = areas + (frame & 1);
            for (var extra = (Header*)Interlocked.Exchange(ref area->Extra, 0); extra != null;) {
                var next = (Header*)extra->Start;
                NativeMemory.Free(extra);
                extra = next;
            }
            // The other area's filling tells how much room a frame needs.
            long used = Math.Min(Volatile.Read(ref cursor) & (1L << PositionBits) - 1, Largest);
            if (used > area->Size) {
                NativeMemory.Free(area->Memory);
                area->Size = (long)BitOperations.RoundUpToPowerOf2((ulong)Math.Max(used, 1 << 16));
                area->Memory = (byte*)NativeMemory.Alloc((nuint)area->Size);
            }
            Interlocked.Exchange(ref cursor, frame << PositionBits);
        }
    }
}
