using System.Buffers;

namespace MessagePack;

public static class MessagePackBytes {
    /// <summary>A copy of the binary value that follows; none for nil.</summary>
    public static byte[]? Read(ref MessagePackReader reader) => reader.ReadBytes() is { } bytes ? bytes.ToArray() : null;
}
