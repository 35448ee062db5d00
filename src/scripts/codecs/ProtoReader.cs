/*
 * Walks over the bytes of one protobuf message without copying them: rest holds what is still
 * unread, and reads cut their bytes off its front. A caller takes a field's number and wire type
 * from Next and must then read or Skip its value before calling Next again. Bytes that run out
 * throw InvalidDataException.
 */
using System.Buffers.Binary;

namespace Client.Scripts;

/// <summary>Reads the wire format of protobuf. Ends early or makes no sense: throws.</summary>
ref struct ProtoReader(ReadOnlySpan<byte> bytes) {
    ReadOnlySpan<byte> rest = bytes;

    public readonly bool IsAtEnd => rest.Length == 0;

    /// <summary>The next field; false at the end.</summary>
    public bool Next(out int number, out int wire) {
        (number, wire) = (0, 0);
        if (IsAtEnd) return false;
        ulong tag = Varint();
        (number, wire) = ((int)(tag >> 3), (int)(tag & 7));
        return number > 0 ? true : throw Bad();
    }

    public ulong Varint() {
        ulong value = 0;
        for (int i = 0; i < rest.Length && i < 10; i++) {
            // The lowest seven bits come first: AC 02 in hex gives 44 + 2 * 128 = 300.
            value |= (ulong)(rest[i] & 0x7F) << 7 * i;
            if (rest[i] >= 0x80) continue;
            rest = rest[(i + 1)..];
            return value;
        }
        throw Bad();
    }

    public uint Fixed32() => BinaryPrimitives.ReadUInt32LittleEndian(Take(4));

    public ulong Fixed64() => BinaryPrimitives.ReadUInt64LittleEndian(Take(8));

    public ReadOnlySpan<byte> Bytes() {
        ulong length = Varint();
        // Compared as ulong, since a huge length cast to int first could turn negative and pass.
        return length <= (ulong)rest.Length ? Take((int)length) : throw Bad();
    }

    public string Text() => System.Text.Encoding.UTF8.GetString(Bytes());

    public void Skip(int wire) {
        switch (wire) {
            case 0: Varint(); break;
            case 1: Take(8); break;
            case 2: Bytes(); break;
            case 3: SkipGroup(); break;
            case 5: Take(4); break;
            default: throw Bad();
        }
    }

    void SkipGroup() {
        // Groups carry no length, so the end is found by counting start tags (3) and end tags (4).
        for (int depth = 1; depth > 0;) {
            if (!Next(out _, out int wire)) throw Bad();
            if (wire == 3) depth++;
            else if (wire == 4) depth--;
            else Skip(wire);
        }
    }

    ReadOnlySpan<byte> Take(int count) {
        if (count > rest.Length) throw Bad();
        var taken = rest[..count];
        rest = rest[count..];
        return taken;
    }

    static InvalidDataException Bad() => new("these bytes are no whole protobuf message");
}
