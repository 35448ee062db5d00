using Engine.Assets;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>Memory of the GPU for any use: data, constants, arguments of draws. Zeros at first.</summary>
public sealed unsafe class GpuBuffer : Asset {
    uint id;
    int generation;

    /// <summary>Room for so many elements of so many bytes, without gaps.</summary>
    public GpuBuffer(int count, int stride, string name = "") {
        if (count < 1 || stride < 1) throw new ArgumentException($"A buffer of {count} elements of {stride} bytes");
        long bytes = (long)count * stride, most = Gpu.Limit(GpuLimit.BufferBytes);
        if (bytes > most) throw new ArgumentException($"A buffer of {bytes} bytes: {most} are possible");
        (Count, Stride, Name) = (count, stride, name);
    }

    /// <summary>Its elements.</summary>
    public int Count { get; }
    /// <summary>Bytes of each.</summary>
    public int Stride { get; }
    /// <summary>Brings what it contains without holding up the frame.</summary>
    public Operation<byte[]> ReadAsync() => new ReadBack(this);

    internal int Bytes => Count * Stride;

    internal uint GlId {
        get {
            if (id != 0 && generation == GlContext.Generation) return id;
            if (IsGone || GlContext.Current is not { } context) return 0;
            id = context.Gl.CreateBuffer();
            generation = GlContext.Generation;
            context.Gl.NamedBufferStorage(id, BufferTexels.Room(Bytes), null, BufferStorageMask.DynamicStorageBit);
            byte zero = 0;
            context.Gl.ClearNamedBufferData(id, SizedInternalFormat.R8, PixelFormat.Red, PixelType.UnsignedByte, &zero);
            GpuMemory.CountBuffer(Bytes);
            return id;
        }
    }

    /// <inheritdoc/>
    protected override void OnReleased() {
        if (id != 0 && generation == GlContext.Generation && GlContext.Current is { } context) {
            context.ForgetBuffer(id);
            context.Gl.DeleteBuffer(id);
            GpuMemory.CountBuffer(-Bytes);
        }
        id = 0;
    }
}
