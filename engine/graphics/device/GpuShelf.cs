using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Memory that both sides see, for constants that stay: written once, then read by frame after frame until it is given back.</summary>
internal sealed unsafe class GpuShelf(GL gl, GpuFences fences) {
    const int PageBytes = 1 << 20, Step = 256;          // constants may begin at its multiples on every card

    /// <summary>Room for one block; empty without a buffer.</summary>
    public readonly record struct Place(uint Buffer, int Offset, int Bytes, nint Memory);

    readonly Dictionary<int, Stack<Place>> free = [];   // by size
    readonly Queue<(List<Place> Places, nint Fence)> busy = [];
    readonly Stack<List<Place>> spare = [];             // empty lists, for what comes back next
    List<Place> given = [];
    Place page;                                         // what is left of the newest one

    /// <summary>Room that nobody reads any more.</summary>
    public Place Take(int bytes) {
        bytes = (bytes + Step - 1) / Step * Step;
        if (free.TryGetValue(bytes, out var places) && places.TryPop(out var place)) return place;
        if (page.Bytes < bytes) page = MakePage(Math.Max(PageBytes, bytes));
        place = page with { Bytes = bytes };
        page = new(page.Buffer, page.Offset + bytes, page.Bytes - bytes, page.Memory + bytes);
        return place;
    }

    /// <summary>Nothing that is recorded from now on reads it.</summary>
    public void Give(Place place) => given.Add(place);

    /// <summary>What was given back is free once the GPU is through with all that was recorded before.</summary>
    public void EndFrame(bool isAllRun) {
        if (given.Count > 0 && isAllRun) {
            busy.Enqueue((given, fences.Make()));
            given = spare.TryPop(out var list) ? list : [];
        }
        while (busy.TryPeek(out var oldest) && fences.IsPassed(oldest.Fence)) {
            fences.Give(oldest.Fence);
            busy.Dequeue();
            foreach (var place in oldest.Places) {
                if (!free.TryGetValue(place.Bytes, out var places)) free.Add(place.Bytes, places = []);
                places.Push(place);
            }
            oldest.Places.Clear();
            spare.Push(oldest.Places);
        }
    }

    Place MakePage(int bytes) {
        uint buffer = gl.CreateBuffer();
        const uint both = (uint)(MapBufferAccessMask.WriteBit | MapBufferAccessMask.PersistentBit | MapBufferAccessMask.CoherentBit);
        gl.NamedBufferStorage(buffer, (nuint)bytes, null, (BufferStorageMask)both);
        GpuMemory.CountBuffer(bytes);
        return new(buffer, 0, bytes, (nint)gl.MapNamedBufferRange(buffer, 0, (nuint)bytes, (MapBufferAccessMask)both));
    }
}
