using System.Buffers.Binary;
using Engine;

namespace ZkAsset;

/// <summary>Writes a little-endian file in memory, as <see cref="PtrBufferReader"/> reads it.</summary>
public sealed class ByteBufferWriter(int capacity) {
    byte[] buffer = new byte[Math.Max(capacity, 16)];
    int position;

    public void WriteUInt16(ushort value) => BinaryPrimitives.WriteUInt16LittleEndian(Next(sizeof(ushort)), value);
    public void WriteUInt32(uint value) => BinaryPrimitives.WriteUInt32LittleEndian(Next(sizeof(uint)), value);
    public void WriteUInt64(ulong value) => BinaryPrimitives.WriteUInt64LittleEndian(Next(sizeof(ulong)), value);

    /// <summary>The length as two bytes, then a byte for each letter.</summary>
    public void WriteAscii(string? text) {
        text ??= "";
        if (text.Length > ushort.MaxValue) throw new ArgumentException("String too long for ushort length prefix.");
        foreach (char letter in text) if (letter > 127) throw new ArgumentException($"Non-ASCII character detected: '{letter}' (U+{(int)letter:X4})");
        WriteUInt16((ushort)text.Length);
        var target = Next(text.Length);
        for (int i = 0; i < text.Length; i++) target[i] = (byte)text[i];
    }

    /// <summary>A copy of what was written so far.</summary>
    public byte[] GetOutByteBuffer() => buffer.AsSpan(0, position).ToArray();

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
