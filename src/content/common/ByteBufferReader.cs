using System.Buffers.Binary;
using System.Text;
using Engine;

namespace ZkAsset;

/// <summary>
/// Reads what <see cref="ByteBufferWriter"/> wrote, also when it was packed with gzip since. A read past the end throws and moves
/// nothing. Equal texts are one string, whichever reader gives them.
/// </summary>
public sealed class ByteBufferReader : IDisposable {
    const int LargeInput = 4 * 1024 * 1024;

    readonly byte[] buff;
    readonly Dictionary<ReadOnlyMemory<byte>, string> m_charCache;
    int offset;

    public ByteBufferReader(byte[] data) {
        // Some plain files begin like packed ones: what can't be unpacked is read as it is.
        buff = ZipUtils.IsGzipCompressed(data) ? ZipUtils.GzipDecompress(data) ?? data : data;
        m_charCache = new(data.Length > LargeInput ? 65_535 : 128, new SameBytes());
    }

    public int Capacity => buff.Length;

    /// <summary>What is read, unpacked.</summary>
    public byte[] GetByteBuffer() => buff;

    public byte ReadByte() => Next(1)[0];
    public bool ReadBool() => ReadByte() != 0;
    public short ReadInt16() => BinaryPrimitives.ReadInt16LittleEndian(Next(sizeof(short)));
    public ushort ReadUInt16() => BinaryPrimitives.ReadUInt16LittleEndian(Next(sizeof(ushort)));
    public uint ReadUInt32() => BinaryPrimitives.ReadUInt32LittleEndian(Next(sizeof(uint)));

    public string ReadUTF8() {
        int length = ReadUInt16();
        if (length == 0) return "";
        Next(length);
        var bytes = buff.AsMemory(offset - length, length);
        if (!m_charCache.TryGetValue(bytes, out string? text)) m_charCache.Add(bytes, text = string.Intern(Encoding.Latin1.GetString(bytes.Span)));
        return text;
    }

    /// <summary>Passes over a text.</summary>
    public void MoveForwardUtf8() => Next(ReadUInt16());

    public string[] ReadUTF8Array() {
        uint count = ReadUInt32();
        if (count > (buff.Length - offset) / sizeof(ushort)) throw OutOfRange(count);          // even empty texts take their length
        var texts = new string[count];
        for (int i = 0; i < texts.Length; i++) texts[i] = ReadUTF8();
        return texts;
    }

    public ushort[] ReadUInt16Array() {
        var values = new ushort[ReadUInt16()];
        for (int i = 0; i < values.Length; i++) values[i] = ReadUInt16();
        return values;
    }

    public void Dispose() {
        offset = 0;
        m_charCache.Clear();
    }

    ReadOnlySpan<byte> Next(int count) {
        if (count > buff.Length - offset) throw OutOfRange((uint)count);
        offset += count;
        return buff.AsSpan(offset - count, count);
    }

    IndexOutOfRangeException OutOfRange(uint count) {
        string text = $"ByteBufferReader: Read index out of range. Offset: {offset}, Count: {count}, Capacity: {buff.Length}";
        Log.Error(text);
        return new(text);
    }

    sealed class SameBytes : IEqualityComparer<ReadOnlyMemory<byte>> {
        public bool Equals(ReadOnlyMemory<byte> a, ReadOnlyMemory<byte> b) => a.Span.SequenceEqual(b.Span);

        public int GetHashCode(ReadOnlyMemory<byte> bytes) {
            var hash = new HashCode();
            hash.AddBytes(bytes.Span);
            return hash.ToHashCode();
        }
    }
}
