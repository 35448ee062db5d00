using Kestrix.Core;

namespace MessagePack;

/// <summary>Takes the bytes out of a thread's shared writer (<see cref="GlobalMessagePackWriter"/>), if possible without a copy.</summary>
public static class MessagePackWriterExt {
    public static int FlushAndGetLength(this ref MessagePackWriter writer) => GlobalMessagePackWriter.Written(ref writer, out _).Length;

    /// <summary>Copies all that was written.</summary>
    public static void PeekArray(this ref MessagePackWriter writer, byte[] buffer, int start) =>
        GlobalMessagePackWriter.Written(ref writer, out _).CopyTo(buffer.AsSpan(start));

    /// <summary>The written bytes themselves, as long as they fit into the array that the thread keeps.</summary>
    public static bool GetUncommittedSpan(this ref MessagePackWriter writer, out ReadOnlySpan<byte> span) {
        ReadOnlySpan<byte> written = GlobalMessagePackWriter.Written(ref writer, out bool isKept);
        span = isKept ? written : default;
        return isKept;
    }

    /// <summary>A copy of what has outgrown that array.</summary>
    public static byte[] GetFlushedArray(this ref MessagePackWriter writer) {
        ReadOnlySpan<byte> written = GlobalMessagePackWriter.Written(ref writer, out bool isKept);
        return isKept ? throw new NotSupportedException("This instance was not initialized to support this operation.") : written.ToArray();
    }
}
