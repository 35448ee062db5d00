/*
 * Turns values into bytes and back over one growing buffer: writing adds at count, reading moves
 * pos forward. Wider values get their space from Room, and reads take their bytes through Next,
 * which checks the length before pos moves. No types are written, so a reader must call the
 * matching methods in the same order. Who may find half a message calls Begin, reads, and then
 * Commit, or Rollback when a MarshalException comes.
 */
using System.Buffers.Binary;
using System.Text;

namespace Brenk.Common;

/// <summary>
/// Writes values at its end and reads them from its position on; numbers have their least byte first. A read that finds too little throws, and the position
/// stays.
/// </summary>
public class OctetsStream : Octets {
    public const int MAXSPARE = 16384;

    int pos, tranpos;

    public OctetsStream() { }
    public OctetsStream(int size) : base(size) { }
    public OctetsStream(Octets octets) : base(octets) { }

    /// <summary>Takes over the bytes of another, which is empty then.</summary>
    public static OctetsStream wrap(Octets octets) {
        var stream = new OctetsStream();
        stream.swap(octets);
        return stream;
    }

    /// <summary>
    /// The copy holds the bytes already read as well, so pos means the same in both; its mark
    /// starts at pos, not at this stream's mark.
    /// </summary>
    public override object Clone() => new OctetsStream(this) { pos = pos, tranpos = pos };

    public bool eos() => pos == count;
    public int position() => pos;
    public int position(int p) => pos = p;
    public int remain() => count - pos;

    /// <summary>Notes the position, for <see cref="Rollback"/>.</summary>
    public OctetsStream Begin() { tranpos = pos; return this; }
    public OctetsStream Rollback() { pos = tranpos; return this; }

    /// <summary>Lets go of what has been read, once it is much.</summary>
    public OctetsStream Commit() {
        // With 20000 read of 20010, the last 10 bytes move to the front; below the limit nothing
        // moves. tranpos isn't shifted, so Begin has to come again before a Rollback.
        if (pos >= MAXSPARE) {
            erase(0, pos);
            pos = 0;
        }
        return this;
    }

    public OctetsStream push_bytes(byte[] bytes) => push_bytes(bytes, bytes.Length);
    /// <summary>
    /// No length goes along: the reader must know it, as for unmarshal(Octets, int).
    /// </summary>
    public OctetsStream push_bytes(byte[] bytes, int len) => Push(bytes.AsSpan(0, len));

    // ---- writing ----

    public OctetsStream marshal(byte x) { push_back(x); return this; }
    public OctetsStream marshal(sbyte x) => marshal((byte)x);
    public OctetsStream marshal(bool x) => marshal(x ? (byte)1 : (byte)0);
    public OctetsStream marshal(short x) => marshal((ushort)x);
    public OctetsStream marshal(ushort x) { BinaryPrimitives.WriteUInt16LittleEndian(Room(2), x); return this; }
    public OctetsStream marshal(int x) => marshal((uint)x);
    public OctetsStream marshal(uint x) { BinaryPrimitives.WriteUInt32LittleEndian(Room(4), x); return this; }
    public OctetsStream marshal(long x) => marshal((ulong)x);
    public OctetsStream marshal(ulong x) { BinaryPrimitives.WriteUInt64LittleEndian(Room(8), x); return this; }
    public OctetsStream marshal(float x) => marshal(BitConverter.SingleToUInt32Bits(x));
    public OctetsStream marshal(double x) => marshal(BitConverter.DoubleToUInt64Bits(x));
    public OctetsStream marshal(Marshal x) => x.marshal(this);
    /// <summary>
    /// The length takes four bytes: {7, 8} becomes 2 0 0 0 7 8. A stream given here goes whole,
    /// with what has been read of it.
    /// </summary>
    public OctetsStream marshal(Octets x) => marshal((uint)x.size()).Push(x.Span);
    public OctetsStream marshal(byte[] x) => marshal((uint)x.Length).Push(x);
    public OctetsStream marshal(string x) => marshal(Encoding.UTF8.GetBytes(x));
    public OctetsStream marshal(string x, string charset) => marshal(Encoding.GetEncoding(charset).GetBytes(x));

    public OctetsStream marshal_sbyte(sbyte x) => marshal(x);
    public OctetsStream marshal_byte(byte x) => marshal(x);
    public OctetsStream marshal_boolean(bool x) => marshal(x);
    public OctetsStream marshal_short(short x) => marshal(x);
    public OctetsStream marshal_ushort(ushort x) => marshal(x);
    public OctetsStream marshal_int(int x) => marshal(x);
    public OctetsStream marshal_uint(uint x) => marshal(x);
    public OctetsStream marshal_long(long x) => marshal(x);
    public OctetsStream marshal_ulong(ulong x) => marshal(x);
    public OctetsStream marshal_float(float x) => marshal(x);
    public OctetsStream marshal_double(double x) => marshal(x);
    public OctetsStream marshal_Octets(Octets x) => marshal(x);
    public OctetsStream marshal_string(string x) => marshal(x);

    /// <summary>Small numbers take one byte, larger ones two, four or five.</summary>
    public OctetsStream compact_uint32(uint x) => x switch {
        < 0x40 => marshal((byte)x),
        < 0x4000 => marshal(ByteOrder.byteorder_16((ushort)(0x8000 | x))),
        < 0x20000000 => marshal(ByteOrder.byteorder_32(0xC0000000 | x)),
        _ => marshal((byte)0xE0).marshal(x)
    };

    /// <summary>The same for numbers on both sides of 0.</summary>
    public OctetsStream compact_sint32(int x) {
        // By way of long, since the magnitude of int.MinValue, 2147483648, doesn't fit an int.
        uint size = x < 0 ? (uint)-(long)x : (uint)x;
        bool isNegative = x < 0;
        // The top bits tell width and sign: -5 becomes 0x45, 300 is tagged as 0x812C and -300 as
        // 0xA12C. The sign takes a bit of its own, so two bytes end at 0x1FFF here, not at 0x3FFF.
        return size switch {
            < 0x40 => marshal((byte)(size | (isNegative ? 0x40u : 0))),
            < 0x2000 => marshal(ByteOrder.byteorder_16((ushort)(size | (isNegative ? 0xA000u : 0x8000u)))),
            < 0x10000000 => marshal(ByteOrder.byteorder_32(size | (isNegative ? 0xD0000000 : 0xC0000000))),
            _ => marshal((byte)(isNegative ? 0xF0 : 0xE0)).marshal(size)
        };
    }

    public OctetsStream lua_compact_uint32(uint x) => compact_uint32(x);
    public OctetsStream lua_compact_sint32(int x) => compact_sint32(x);

    // ---- reading ----

    public byte unmarshal_byte() => Next(1)[0];
    public sbyte unmarshal_sbyte() => (sbyte)unmarshal_byte();
    /// <summary>
    /// Anything but 1 counts as false.
    /// </summary>
    public bool unmarshal_boolean() => unmarshal_byte() == 1;
    public short unmarshal_short() => (short)unmarshal_ushort();
    public ushort unmarshal_ushort() => BinaryPrimitives.ReadUInt16LittleEndian(Next(2));
    public int unmarshal_int() => (int)unmarshal_uint();
    public uint unmarshal_uint() => BinaryPrimitives.ReadUInt32LittleEndian(Next(4));
    public long unmarshal_long() => (long)unmarshal_ulong();
    public ulong unmarshal_ulong() => BinaryPrimitives.ReadUInt64LittleEndian(Next(8));
    public float unmarshal_float() => BitConverter.UInt32BitsToSingle(unmarshal_uint());
    public double unmarshal_double() => BitConverter.UInt64BitsToDouble(unmarshal_ulong());
    public byte[] unmarshal_bytes() => NextBlock().ToArray();
    public Octets unmarshal_Octets() => new(unmarshal_bytes());
    public string unmarshal_string() => Encoding.UTF8.GetString(NextBlock());
    public string unmarshal_string(string charset) => Encoding.GetEncoding(charset).GetString(NextBlock());
    public OctetsStream unmarshal(Marshal x) => x.unmarshal(this);
    /// <summary>
    /// The read comes first, so into keeps its content when the stream is too short.
    /// </summary>
    public OctetsStream unmarshal(Octets into) { into.replace(NextBlock().ToArray()); return this; }
    public OctetsStream unmarshal(Octets into, int len) { into.replace(Next(len).ToArray()); return this; }

    /// <summary>
    /// Look leaves the first byte in place, as it can hold tag and number together. 0x81 0x2C is
    /// 0x812C, and without its top bit 0x012C, which is 300. After 0xE0 the number has four bytes
    /// of its own.
    /// </summary>
    public uint uncompact_uint32() => (Look() & 0xE0) switch {
        0xE0 => Number(),
        0xC0 => BinaryPrimitives.ReadUInt32BigEndian(Next(4)) & 0x3FFFFFFF,
        0x80 or 0xA0 => (uint)BinaryPrimitives.ReadUInt16BigEndian(Next(2)) & 0x7FFF,
        _ => unmarshal_byte()
    };

    /// <summary>
    /// The upper half of the first byte picks the case: 0x45 gives 4, hence -5; 0xA1 0x2C gives
    /// 0xA, hence -300. What compact_uint32 wrote doesn't belong here: it tags 8193 as 0xA001,
    /// which would read as -1.
    /// </summary>
    public int uncompact_sint32() => (Look() >> 4) switch {
        < 4 => unmarshal_byte(),
        < 8 => -(unmarshal_byte() & 0x3F),
        8 or 9 => BinaryPrimitives.ReadUInt16BigEndian(Next(2)) & 0x7FFF,
        0xA or 0xB => -(BinaryPrimitives.ReadUInt16BigEndian(Next(2)) & 0x1FFF),
        0xC => (int)(BinaryPrimitives.ReadUInt32BigEndian(Next(4)) & 0x3FFFFFFF),
        0xD => -(int)(BinaryPrimitives.ReadUInt32BigEndian(Next(4)) & 0x0FFFFFFF),
        0xE => (int)Number(),
        _ => unchecked(-(int)Number())
    };

    byte Look() => pos < count ? _buffer[pos] : throw new MarshalException();

    // Behind a byte that says so.
    uint Number() => BinaryPrimitives.ReadUInt32LittleEndian(Next(5)[1..]);

    ReadOnlySpan<byte> Next(int size) {
        // Subtracting avoids the overflow that pos + size could run into. The span returned is a
        // view of the storage, to be used before the next write.
        if (size < 0 || size > count - pos) throw new MarshalException();
        pos += size;
        return _buffer.AsSpan(pos - size, size);
    }

    ReadOnlySpan<byte> NextBlock() {
        // Reading the length moves pos, so it is put back when the content is short.
        int start = pos;
        uint size = unmarshal_uint();
        // Both sides are compared as long, so a length past int.MaxValue fails here, and the cast
        // can't overflow.
        if (size <= count - pos) return Next((int)size);
        pos = start;
        throw new MarshalException();
    }

    Span<byte> Room(int size) {
        // count grows first, then the new end is handed out; the caller must fill all of it, as
        // old bytes may lie there.
        resize(count + size);
        return _buffer.AsSpan(count - size, size);
    }

    OctetsStream Push(ReadOnlySpan<byte> bytes) {
        bytes.CopyTo(Room(bytes.Length));
        return this;
    }
}
