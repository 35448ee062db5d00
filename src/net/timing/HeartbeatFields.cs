using System.Buffers.Binary;
using Kestrix.Protocol;

namespace TQ5.ClientTiming;

/// <summary>Looks into messages on their way, and never changes or refuses them: what is malformed just gives nothing.</summary>
static class HeartbeatFields {
    const int MostEntries = 1024, MostBatchBytes = 4 << 20;

    /// <summary>Which fields of a heartbeat are bytes, and which are numbers.</summary>
    public enum Side { Request, Reply }

    /// <summary>The last field of this number. False when any field is malformed, or not what the side sends.</summary>
    public static bool TryFind(ReadOnlySpan<byte> message, int wanted, Side side, out ReadOnlySpan<byte> content) {
        content = default;
        try {
            var fields = new CodedInput(message);
            for (uint tag = fields.ReadTag(out int field, out int type); tag != 0; tag = fields.ReadTag(out field, out type)) {
                bool isBytes = side == Side.Request ? field is 1 or 2 : field == 2, isNumber = side == Side.Reply && field is 1 or 3 && !isBytes;
                if (isBytes && type != 2 || isNumber && type != 0) return false;
                if (field == wanted) content = fields.ReadBlock(); else fields.SkipField(tag);
            }
            return true;
        } catch (MessageFormatException) { return false; }
    }

    /// <summary>The message with this tag as its field 1, in place of whatever stood there.</summary>
    public static byte[] Stamp(ReadOnlySpan<byte> message, byte[] tag) {
        var stamped = new MemoryStream(message.Length + tag.Length + 4);
        var fields = new CodedInput(message);
        for (uint head = fields.ReadTag(out int field, out _); head != 0; head = fields.ReadTag(out field, out _)) {
            var whole = fields.SkipField(head);
            if (field != 1) stamped.Write(whole);
        }
        stamped.WriteByte(1 << 3 | 2);
        uint length = (uint)tag.Length;
        for (; length > 0x7F; length >>= 7) stamped.WriteByte((byte)(length | 0x80));
        stamped.WriteByte((byte)length);
        stamped.Write(tag);
        return stamped.ToArray();
    }

    /// <summary>What an encoded gate message carries to an entity.</summary>
    public static ReadOnlySpan<byte> ParametersOf(ReadOnlySpan<byte> gateMessage) {
        ReadOnlySpan<byte> found = default;
        bool isFound = false;
        try {
            var fields = new CodedInput(gateMessage);
            for (uint tag = fields.ReadTag(out int field, out int type); tag != 0; tag = fields.ReadTag(out field, out type)) {
                if (field != 4) { fields.SkipField(tag); continue; }
                if (type != 2 || isFound) return default;
                found = fields.ReadBlock();
                isFound = true;
            }
            return found;
        } catch (MessageFormatException) { return default; }
    }

    /// <summary>The heartbeats in a message that bundles several; false when it isn't whole.</summary>
    public static bool TrySplit(ReadOnlyMemory<byte> batch, List<ReadOnlyMemory<byte>> heartbeats) {
        if (batch.Length > MostBatchBytes) return false;
        int entries = 0;
        for (int at = 0; at < batch.Length;) {
            if (++entries > MostEntries || batch.Length - at < 8) return false;
            int length = BinaryPrimitives.ReadInt32BigEndian(batch.Span[at..]), id = BinaryPrimitives.ReadInt32BigEndian(batch.Span[(at + 4)..]);
            at += 8;
            if (length < 0 || length > batch.Length - at) return false;
            if (id == HeartbeatCore.Heartbeat) heartbeats.Add(batch.Slice(at, length));
            at += length;
        }
        return true;
    }
}
