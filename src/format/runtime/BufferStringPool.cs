using System.Diagnostics.CodeAnalysis;

namespace Format;

/// <summary>Decoded texts of the buffers that start at one address.</summary>
public sealed class BufferStringPool {
    readonly Dictionary<StringOffset, string> _strings = new(64);
    UnmanagedBufferHandle? memory;

    public int RefCount { get; set; } = 1;

    /// <summary>Borrowed memory may carry the next file before the buffers of the last one are gone: its texts are others.</summary>
    internal void BelongTo(UnmanagedBufferHandle handle) {
        if (memory != handle) _strings.Clear();
        memory = handle;
    }

    public void AddRef() => RefCount++;
    public void Release() { if (--RefCount == 0) _strings.Clear(); }
    public bool GetString(StringOffset offset, [NotNullWhen(true)] out string? text) => _strings.TryGetValue(offset, out text);
    public void AddString(StringOffset offset, string text) => _strings.Add(offset, text);
}
