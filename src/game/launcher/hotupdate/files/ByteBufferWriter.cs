/*
 * Collects numbers and texts in a growing block of memory and hands out the whole as an array. The
 * order of the calls is the layout, so it must match the order of the reads.
 */
using System.Text;

namespace Vexmoor.Tidecore;

/// <summary>Writes what <see cref="ByteBufferReader"/> reads.</summary>
public sealed class ByteBufferWriter {
    readonly MemoryStream bytes = new(1024);
    readonly BinaryWriter writer;

    public ByteBufferWriter() => writer = new(bytes);

    public void WriteInt32(int value) => writer.Write(value);
    public void WriteUInt32(uint value) => writer.Write(value);
    public void WriteInt64(long value) => writer.Write(value);
    public void WriteUInt64(ulong value) => writer.Write(value);

    /// <summary>Other letters become question marks.</summary>
    public void WriteAscii(string? value) {
        byte[] text = Encoding.ASCII.GetBytes(value ?? "");
        // The length counts bytes, as ReadUTF8 expects, and ASCII bytes are valid UTF-8.
        writer.Write(text.Length);
        writer.Write(text);
    }

    /// <summary>A copy.</summary>
    public byte[] GetOutByteBuffer() => bytes.ToArray();
}
