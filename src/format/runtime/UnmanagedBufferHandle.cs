using Engine.Native;

namespace Format;

/// <summary>A block of native memory and the number of buffers over it. The last one to go frees the block, if it is owned.</summary>
public sealed unsafe class UnmanagedBufferHandle(void* buffer, int length, bool ownsBuffer) {
    public int RefCount { get; set; }
    public bool OwnsBuffer { get; set; } = ownsBuffer;
    public void* Buffer { get; set; } = buffer;
    public int Length { get; set; } = length;

    public void AddRef() => RefCount++;

    public void Release() {
        if (--RefCount != 0 || !OwnsBuffer) return;
        NativeHeap.Free(Buffer);
        Buffer = null;
        Length = 0;
    }
}
