using System.Diagnostics.CodeAnalysis;

namespace Format;

/// <summary>Decoded texts of the buffers that start at one address.</summary>
public sealed class BufferStringPool {
    readonly Dictionary<StringOffset, string> _strings = new(64);

    public int RefCount { get; set; } = 1;

    public void AddRef() => RefCount++;
    public void Release() { if (--RefCount == 0) _strings.Clear(); }
    public bool GetString(StringOffset offset, [NotNullWhen(true)] out string? text) => _strings.TryGetValue(offset, out text);
    public void AddString(StringOffset offset, string text) => _strings.Add(offset, text);
}
