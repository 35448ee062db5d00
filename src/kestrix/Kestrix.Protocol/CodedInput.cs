/*
 * Walks once over a span of bytes and decodes it field by field. A caller loops on ReadTag until
 * it gives 0 and after each tag calls the read method that fits the wire type, or SkipField. All
 * reads advance the same position and check the remaining length first. Nested messages get a
 * reader of their own over just their block.
 */
using System.Buffers.Binary;
using System.Runtime.CompilerServices;
using System.Text;

namespace Kestrix.Protocol;

/// <summary>Reads tagged fields. Whatever is no message ends in a <see cref="MessageFormatException"/>.</summary>
public ref struct CodedInput(ReadOnlySpan<byte> data) {
    const int MaxGroupDepth = 100;

    readonly ReadOnlySpan<byte> data = data;
    int position;
    /// <summary>
    /// Where the last tag began, so that SkipField can give back the tag along with the value.
    /// </summary>
    int fieldStart;

    /// <summary>Field number × 8 + wire type of the next field; 0 at the end.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public uint ReadTag() {
        fieldStart = position;
        if (position == data.Length) return 0;
        ulong tag = ReadUInt64();
        // Tags below 8 would mean field number 0; the smallest valid one is 8, field 1 with wire
        // type 0.
        if (tag is < 8 or > uint.MaxValue) throw new MessageFormatException($"no field has the tag {tag}");
        return (uint)tag;
    }

    /// <summary>The same, taken apart.</summary>
    public uint ReadTag(out int field, out int wireType) {
        uint tag = ReadTag();
        (field, wireType) = ((int)(tag >> 3), (int)(tag & 7));
        return tag;
    }

    public readonly bool IsAtEnd => position == data.Length;

    /// <summary>
    /// Values below 128 take one byte and are read here; longer ones, and the end of the data, go
    /// to ReadLongVarint.
    /// </summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public ulong ReadUInt64() {
        if (position < data.Length && data[position] < 0x80) return data[position++];
        return ReadLongVarint();
    }

    public uint ReadUInt32() => (uint)ReadUInt64();

    public long ReadInt64() => (long)ReadUInt64();

    /// <summary>
    /// A negative number arrives sign-extended to 64 bits; the cast keeps the low 32, which gives
    /// the same number again.
    /// </summary>
    public int ReadInt32() => (int)ReadUInt64();

    public bool ReadBool() => ReadUInt64() != 0;

    public uint ReadFixed32() => BinaryPrimitives.ReadUInt32LittleEndian(ReadNumber(4));

    public ulong ReadFixed64() => BinaryPrimitives.ReadUInt64LittleEndian(ReadNumber(8));

    public ByteString ReadBytes() => ByteString.CopyFrom(ReadBlock());

    public string ReadString() => Encoding.UTF8.GetString(ReadBlock());

    public void ReadMessage(IMessage message) {
        var inner = new CodedInput(ReadBlock());
        message.MergeFrom(ref inner);
    }

    /// <summary>A length, then as many bytes.</summary>
    public ReadOnlySpan<byte> ReadBlock() {
        ulong length = ReadUInt64();
        // Compared as ulong before the cast, so a huge length can't turn into a negative int and
        // slip through.
        if (length > (ulong)(data.Length - position)) throw new MessageFormatException($"a field of {length} bytes runs past the end");
        ReadOnlySpan<byte> block = data.Slice(position, (int)length);
        position += (int)length;
        return block;
    }

    /// <summary>Passes over the field whose tag was read last and gives all of it, tag included.</summary>
    public ReadOnlySpan<byte> SkipField(uint tag) {
        // Copied first, because skipping a group reads further tags and each of them moves
        // fieldStart.
        int start = fieldStart;
        SkipValue(tag, 0);
        return data[start..position];
    }

    void SkipValue(uint tag, int depth) {
        switch (tag & 7) {
            case 0: ReadUInt64(); break;
            case 1: ReadNumber(8); break;
            case 2: ReadBlock(); break;
            case 3: SkipGroup(tag, depth + 1); break;
            case 5: ReadNumber(4); break;
            default: throw new MessageFormatException($"unexpected wire type {tag & 7} in field {tag >> 3}");
        }
    }

    void SkipGroup(uint start, int depth) {
        // Each nested group is another recursion, so the limit keeps input from exhausting the
        // stack.
        if (depth > MaxGroupDepth) throw new MessageFormatException("groups are nested too deeply");
        // The end tag has the same field number and wire type 4 instead of 3: group 2 starts with
        // 19 and ends with 20.
        uint end = start + 1;
        for (uint tag = ReadTag(); tag != end; tag = ReadTag()) {
            if (tag == 0) throw new MessageFormatException($"group {start >> 3} has no end");
            SkipValue(tag, depth);
        }
    }

    ReadOnlySpan<byte> ReadNumber(int size) {
        if (size > data.Length - position) throw new MessageFormatException("a number runs past the end");
        position += size;
        return data.Slice(position - size, size);
    }

    ulong ReadLongVarint() {
        ulong value = 0;
        // Seven bits a byte, lowest first: AC 02 gives 44 + (2 << 7) = 300. Shifts run from 0 to
        // 63, which makes ten bytes at most.
        for (int shift = 0; shift < 70; shift += 7) {
            if (position == data.Length) throw new MessageFormatException("a number runs past the end");
            byte next = data[position++];
            value |= (ulong)(next & 0x7F) << shift;
            if (next < 0x80) return value;
        }
        throw new MessageFormatException("a number is longer than ten bytes");
    }
}
