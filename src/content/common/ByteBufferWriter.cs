using System.Buffers.Binary;
using Engine;

namespace ZkAsset;

/// <summary>
/// Writes a little-endian file in memory, as <see cref="PtrBufferReader"/> and <see cref="ByteBufferReader"/> read it. What can't be written leaves nothing
/// behind.
/// </summary>
public sealed class ByteBufferWriter(int capacity) {
    byte[] buffer = new byte[Math.Max(capacity, 16)];
    int position;

    public int Capacity => buffer.Length;

    public void WriteByte(byte value) => Next(1)[0] = value;
    public void WriteBool(bool value) => WriteByte(value ? (byte)1 : (byte)0);
    public void WriteUInt16(ushort value) => BinaryPrimitives.WriteUInt16LittleEndian(Next(sizeof(ushort)), value);
    public void WriteUInt32(uint value) => BinaryPrimitives.WriteUInt32LittleEndian(Next(sizeof(uint)), value);
    public void WriteUInt64(ulong value) => BinaryPrimitives.WriteUInt64LittleEndian(Next(sizeof(ulong)), value);
    public void WriteBytes(ReadOnlySpan<byte> data) => data.CopyTo(Next(data.Length));

    /// <summary>The length as two bytes, then a byte for each letter.</summary>
    public void WriteAscii(string? text) {
        if ((text ??= "").Length > ushort.MaxValue) throw new ArgumentOutOfRangeException("value", "String too long for ushort length prefix.");
        WriteText(text);
    }

    /// <summary>The same bytes as <see cref="WriteAscii"/>: stored names have no other letters.</summary>
    public void WriteUTF8(string? text) {
        if ((text ??= "").Length > ushort.MaxValue) throw new FormatException("max");
        WriteText(text);
    }

    /// <summary>The count as two bytes, then the numbers.</summary>
    public void WriteUInt16Array(ushort[]? values) {
        if (values?.Length > ushort.MaxValue) throw new ArgumentOutOfRangeException(nameof(values), "Too many numbers for a ushort count.");
        WriteUInt16((ushort)(values?.Length ?? 0));
        foreach (ushort value in values ?? []) WriteUInt16(value);
    }

    /// <summary>The count as four bytes, then the texts in small letters.</summary>
    public void WriteUTF8Array(string[]? texts) {
        int before = position;
        WriteUInt32((uint)(texts?.Length ?? 0));
        try { foreach (string text in texts ?? []) WriteUTF8(text.ToLowerInvariant()); } catch {
            position = before;
            throw;
        }
    }

    /// <summary>A byte for each letter; throws for one that needs more.</summary>
    public static byte[] StringToAsciiBytesChecked(string text) {
        ArgumentNullException.ThrowIfNull(text, "value");
        Check(text);
        var bytes = new byte[text.Length];
        Copy(text, bytes);
        return bytes;
    }

    /// <summary>A copy of what was written so far.</summary>
    public byte[] GetOutByteBuffer() => buffer.AsSpan(0, position).ToArray();

    void WriteText(string text) {
        Check(text);
        WriteUInt16((ushort)text.Length);
        Copy(text, Next(text.Length));
    }

    static void Check(string text) {
        foreach (char letter in text)
            if (letter > 127) throw new ArgumentException($"Non-ASCII character detected: '{letter}' (U+{(int)letter:X4})");
    }

    static void Copy(string text, Span<byte> target) { for (int i = 0; i < text.Length; i++) target[i] = (byte)text[i]; }

    Span<byte> Next(int count) {
        if (count > buffer.Length - position) {
            Log.Info("ByteBufferWriter:CheckWritePos:Capacity is not enough");
            long size = buffer.Length;
            while (size < (long)position + count) size *= 2;
            Array.Resize(ref buffer, (int)Math.Min(size, Array.MaxLength));
        }
        position += count;
        return buffer.AsSpan(position - count, count);
    }
}
