using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Memory that both sides see, for what goes to the GPU once: written, used by the next commands, free again when they are done.</summary>
internal sealed unsafe class GpuStream(GL gl, GpuFences fences) {
    const int ChunkBytes = 4 << 20;

    sealed class Chunk { public uint Buffer; public int Number; public byte* Memory; public int Bytes, Used; public nint Fence; }

    readonly List<Chunk> free = [], busy = [], full = [];
    Chunk? current;
    int lastChunk;

    /// <summary>Memory for one use. Numbers of chunks are never given out again, unlike the ids of OpenGL.</summary>
    public readonly record struct Place(uint Buffer, int Offset, int Chunk);

    /// <summary>Copies data into memory that lives until the commands that follow are done.</summary>
    public Place Write(ReadOnlySpan<byte> data, int alignment = 256) {
        var place = Take(data.Length, alignment, out var memory);
        data.CopyTo(new(memory, data.Length));
        return place;
    }

    public Place Take(int bytes, int alignment, out byte* memory) {
        int at = current == null ? 0 : (current.Used + alignment - 1) / alignment * alignment;
        if (current == null || at + bytes > current.Bytes) {
            if (current != null) full.Add(current);
            current = TakeChunk(bytes);
            at = 0;
        }
        current.Used = at + bytes;
        memory = current.Memory + at;
        return new(current.Buffer, at, current.Number);
    }

    /// <summary>After the last command of a frame: what was used may be written again once the GPU has passed this point.</summary>
    public void EndFrame() {
        if (current is { Used: > 0 }) { full.Add(current); current = null; }
        foreach (var c in full) {
            c.Fence = fences.Make();
            busy.Add(c);
        }
        full.Clear();
        for (int i = 0; i < busy.Count; i++) {
            var c = busy[i];
            if (!fences.IsPassed(c.Fence)) break;      // later ones are not done either
            fences.Give(c.Fence);
            (c.Fence, c.Used) = (0, 0);
            if (c.Bytes > ChunkBytes && free.Count > 4) Delete(c); else free.Add(c);
            busy.RemoveAt(i--);
        }
    }

    Chunk TakeChunk(int bytes) {
        for (int i = free.Count - 1; i >= 0; i--)
            if (free[i].Bytes >= bytes) { var c = free[i]; free.RemoveAt(i); return c; }
        int room = Math.Max(ChunkBytes, (int)BitOperations.RoundUpToPowerOf2((uint)bytes));
        var made = new Chunk { Number = ++lastChunk, Bytes = room, Buffer = gl.CreateBuffer() };
        const uint both = (uint)(MapBufferAccessMask.WriteBit | MapBufferAccessMask.PersistentBit | MapBufferAccessMask.CoherentBit);
        gl.NamedBufferStorage(made.Buffer, (nuint)made.Bytes, null, (BufferStorageMask)both);
        made.Memory = (byte*)gl.MapNamedBufferRange(made.Buffer, 0, (nuint)made.Bytes, (MapBufferAccessMask)both);
        return made;
    }

    void Delete(Chunk c) {
        GlContext.Current?.ForgetBuffer(c.Buffer);
        gl.DeleteBuffer(c.Buffer);
    }
}
