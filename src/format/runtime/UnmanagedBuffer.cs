using Engine;
using Engine.Native;

namespace Format;

/// <summary>
/// A window on native memory. Buffers are made, disposed and asked for texts on the main thread;
/// numbers may be read anywhere while the memory is there.
/// </summary>
public sealed unsafe class UnmanagedBuffer : IByteBuffer {
    // Decoded texts by the address that a buffer starts at.
    static readonly Dictionary<nint, BufferStringPool> _stringPool = [];

    int _length;

    /// <summary>Memory to be owned must come from <see cref="NativeHeap"/>.</summary>
    public UnmanagedBuffer(byte* buffer, int length, bool ownsBuffer) : this(new UnmanagedBufferHandle(buffer, length, ownsBuffer), 0, length) { }

    public UnmanagedBuffer(UnmanagedBufferHandle handle, int offset, int length) {
        if (offset < 0 || length < 0 || handle.Length < (long)offset + length) throw new ArgumentOutOfRangeException(nameof(offset));
        handle.AddRef();
        BufferHandle = handle;
        Buffer = (byte*)handle.Buffer + offset;
        _length = length;
        RegisterStringPool(Buffer);
        _stringPool[(nint)Buffer].BelongTo(handle);
    }

    /// <summary>A buffer over a copy of its own.</summary>
    public static UnmanagedBuffer FromBytes(byte[] bytes) {
        ArgumentOutOfRangeException.ThrowIfZero(bytes.Length);
        byte* memory = (byte*)NativeHeap.Allocate(bytes.Length, clear: false);
        bytes.CopyTo(new Span<byte>(memory, bytes.Length));
        return new UnmanagedBuffer(memory, bytes.Length, true);
    }

    public byte* Buffer { get; private set; }
    public UnmanagedBufferHandle BufferHandle { get; }
    public int Length => _length;

    public IByteBuffer Slice(int offset, int length) {
        if (offset < 0 || length < 0 || _length < (long)offset + length) throw new IndexOutOfRangeException();
        return new UnmanagedBuffer(BufferHandle, offset, length);
    }

    public void Dispose() {
        if (Buffer == null) return;
        UnregisterStringPool(Buffer);
        BufferHandle.Release();
        Buffer = null;
        _length = 0;
    }

    public static void RegisterStringPool(byte* start) {
        if (_stringPool.TryGetValue((nint)start, out var pool)) pool.AddRef();
        else _stringPool.Add((nint)start, new BufferStringPool());
    }

    public static void UnregisterStringPool(byte* start) {
        if (!_stringPool.TryGetValue((nint)start, out var pool)) {
            Log.Warning("String pool not registered");
            return;
        }
        pool.Release();
        if (pool.RefCount == 0) _stringPool.Remove((nint)start);
    }

    /// <summary>The text at a position, always the same string while a buffer starts where this one does.</summary>
    public static string RetrieveString(StringOffset offset) {
        if (!_stringPool.TryGetValue((nint)offset.Offset.Buffer, out var pool)) {
            Log.Warning("String pool not registered");
            return "";
        }
        if (!pool.GetString(offset, out string? text)) pool.AddString(offset, text = UnmanagedBufferOp.ReadStringUtf16(offset.Offset));
        return text;
    }
}
