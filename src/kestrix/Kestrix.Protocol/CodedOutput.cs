/*
 * Encodes fields one after another into a span that the caller has sized beforehand, normally with
 * CalculateSize and CodedSize. Each write method puts down the tag, then the value, and moves the
 * position on; the buffer never grows, so a write past its end throws. CheckFull afterwards shows
 * whether the computed size and the written bytes agree.
 */
using System.Runtime.CompilerServices;
using System.Text;

namespace Kestrix.Protocol;

/// <summary>Writes tagged fields into a buffer of the right size.</summary>
public ref struct CodedOutput(Span<byte> buffer) {
    readonly Span<byte> buffer = buffer;
    int position;

    public readonly int Position => position;

    public void WriteUInt64(uint tag, ulong value) {
        WriteVarint(tag);
        WriteVarint(value);
    }

    public void WriteUInt32(uint tag, uint value) => WriteUInt64(tag, value);

    public void WriteInt64(uint tag, long value) => WriteUInt64(tag, (ulong)value);

    /// <summary>
    /// Sign extension makes each negative number ten bytes long, the size that CodedSize.Int32
    /// counts.
    /// </summary>
    public void WriteInt32(uint tag, int value) => WriteUInt64(tag, (ulong)(long)value);

    public void WriteBool(uint tag, bool value) => WriteUInt64(tag, value ? 1UL : 0UL);

    public void WriteBytes(uint tag, ByteString value) {
        ReadOnlySpan<byte> bytes = value.Span;
        WriteVarint(tag);
        WriteVarint((ulong)bytes.Length);
        WriteRaw(bytes);
    }

    public void WriteString(uint tag, string value) {
        WriteVarint(tag);
        // A UTF-16 unit becomes at most three bytes, so 42 units give at most 126; 43 could give
        // 129, whose length needs two bytes.
        if (value.Length <= 127 / 3) { // the length takes one byte whatever the characters are, so it can be filled in afterwards
            int length = Encoding.UTF8.GetBytes(value, buffer[(position + 1)..]);
            buffer[position] = (byte)length;
            position += 1 + length;
        } else {
            WriteVarint((ulong)Encoding.UTF8.GetByteCount(value));
            position += Encoding.UTF8.GetBytes(value, buffer[position..]);
        }
    }

    public void WriteMessage(uint tag, IMessage value) {
        WriteVarint(tag);
        // The length goes out before the content, so CalculateSize must equal exactly what WriteTo
        // writes, or the reader loses its place.
        WriteVarint((ulong)value.CalculateSize());
        value.WriteTo(ref this);
    }

    public void WriteRaw(ReadOnlySpan<byte> bytes) {
        bytes.CopyTo(buffer[position..]);
        position += bytes.Length;
    }

    /// <summary>Bytes left over would go out with whatever the buffer held before.</summary>
    public readonly void CheckFull() {
        if (position != buffer.Length) throw new InvalidOperationException($"message wrote {position} of {buffer.Length} bytes");
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    void WriteVarint(ulong value) {
        if (value < 0x80) buffer[position++] = (byte)value;
        else WriteLongVarint(value);
    }

    void WriteLongVarint(ulong value) {
        // Lowest seven bits first, the high bit meaning that more follow: 300 becomes AC 02.
        for (; value >= 0x80; value >>= 7) buffer[position++] = (byte)(value | 0x80);
        buffer[position++] = (byte)value;
    }
}
