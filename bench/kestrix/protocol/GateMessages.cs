/*
 * Times the Kestrix message classes against Google.Protobuf on three jobs: writing messages,
 * reading them, and building one entity call from raw bytes. Write and Read draw on Samples, which
 * yields encoded bytes with a parser of either library, so both sides work from the same input.
 * Samples first runs CheckSameSchema, which throws before anything is timed if the two schemas or
 * their encodings disagree. The comparisons also hand the report a delegate that turns the last
 * result into hex text, and in Write and Send that delegate empties the shared frame as well.
 */
using Google.Protobuf;
using Kestrix.Core;
using Kestrix.Protocol;
using Kestrix.Rpc;
using ByteString = Kestrix.Protocol.ByteString;
using Peer = Kestrix.Proto; // the same schema, compiled by protoc

namespace Bench.Kestrix.Protocol;

public static class GateMessages {
    [Bench("kestrix/protocol/write", "gate messages written, beside Google.Protobuf on the same schema")]
    public static void Write(BenchReport report) {
        foreach ((string name, byte[] bytes, global::Kestrix.Protocol.MessageParser ours, Google.Protobuf.MessageParser peers) in Samples()) {
            IRpcMessage message = ours.ParseFrom(bytes);
            Google.Protobuf.IMessage peer = peers.ParseFrom(bytes.AsSpan());
            // Large enough for the biggest sample, whose block of 65536 bytes is preceded by a tag
            // and a length of three bytes.
            var frame = new byte[70000];
            // The span must have the exact size of the message, so computing that size is part of
            // the time measured on both sides.
            report.Compare(name, () => message.WriteTo(frame.AsSpan(0, message.CalculateSize())), "Google.Protobuf",
                () => peer.WriteTo(frame.AsSpan(0, peer.CalculateSize())), () => Take(frame));
        }
    }

    [Bench("kestrix/protocol/send", "an entity call, from its arguments to the bytes of the frame")]
    public static void Send(BenchReport report) {
        // The three arguments lie end to end: the id in bytes 0 to 23, the method name in 24 to 31
        // and 60 bytes of parameters in 32 to 91. The slices below repeat these offsets, so a
        // change of a text's length has to be carried into all three variants.
        byte[] buffer = [.. "5f1e7a0123456789abcdef01OnMoveTo"u8, .. new byte[60]], frame = new byte[256];
        void Ours() {
            EntityMessage message = EntityMessage.PoolNew();
            message.AttachSlices(new(buffer, 0, 24), new(buffer, 24, 8), new(buffer, 32, 60));
            message.WriteTo(frame.AsSpan(0, message.CalculateSize()));
            // Goes back after the frame is written, because another user of the pool may then take
            // the message and overwrite it.
            message.ReturnPool();
        }
        // CopyFrom gives each argument an array of its own, so this variant pays for three copies
        // besides the message.
        void Copies() => Write(new Peer.EntityMessage {
            EntityId = Google.Protobuf.ByteString.CopyFrom(buffer, 0, 24),
            MethodName = Google.Protobuf.ByteString.CopyFrom(buffer, 24, 8),
            Parameters = Google.Protobuf.ByteString.CopyFrom(buffer, 32, 60),
        });
        // UnsafeWrap refers to the caller's memory without copying it. That demands that the
        // buffer stay unchanged while the message is in use, which holds here because nothing
        // writes to it after its creation.
        void Wraps() => Write(new Peer.EntityMessage {
            EntityId = UnsafeByteOperations.UnsafeWrap(buffer.AsMemory(0, 24)),
            MethodName = UnsafeByteOperations.UnsafeWrap(buffer.AsMemory(24, 8)),
            Parameters = UnsafeByteOperations.UnsafeWrap(buffer.AsMemory(32, 60)),
        });
        void Write(Peer.EntityMessage message) => message.WriteTo(frame.AsSpan(0, message.CalculateSize()));
        report.Compare("entity call", Ours, "Google.Protobuf", Copies, () => Take(frame));
        report.Compare("entity call", Ours, "Google.Protobuf with its unsafe byte strings", Wraps, () => Take(frame));
        report.Allocated("ours", Ours, 10000);
        report.Allocated("Google.Protobuf", Copies, 10000);
        report.Allocated("Google.Protobuf with its unsafe byte strings", Wraps, 10000);
    }

    // What was written, and an empty frame for the next.
    static string Take(byte[] frame) {
        // Takes the whole frame and not just the message's length, so a stray byte behind the
        // message would show up as a difference too.
        string written = Convert.ToHexString(frame);
        // Without this, a side that wrote too little would still show the bytes the other side had
        // left behind.
        Array.Clear(frame);
        return written;
    }

    [Bench("kestrix/protocol/read", "gate messages read, beside Google.Protobuf on the same schema")]
    public static void Read(BenchReport report) {
        foreach ((string name, byte[] bytes, global::Kestrix.Protocol.MessageParser ours, Google.Protobuf.MessageParser peers) in Samples()) {
            // One delegate shows the result of either side. Ours fills read, which wins over peer;
            // the other side sets read to null first, so the text comes from whichever ran last.
            global::Kestrix.Protocol.IMessage? read = null;
            Google.Protobuf.IMessage? peer = null;
            report.Compare(name, () => { read = ours.ParseFrom(bytes); }, "Google.Protobuf", () => { read = null; peer = peers.ParseFrom(bytes.AsSpan()); },
                () => Convert.ToHexString(read?.ToByteArray() ?? peer!.ToByteArray()));
            report.Allocated("    ours", () => ours.ParseFrom(bytes), 10000);
            report.Allocated("    Google.Protobuf", () => peers.ParseFrom(bytes.AsSpan()), 10000);
        }
    }

    /// <summary>
    /// As an iterator it runs nothing until the caller's loop asks for the first sample, so the
    /// schema check happens then, once for each benchmark that enumerates it.
    /// </summary>
    static IEnumerable<(string Name, byte[] Bytes, global::Kestrix.Protocol.MessageParser Ours, Google.Protobuf.MessageParser Peers)> Samples() {
        CheckSameSchema();
        ByteString id = ByteString.CopyFromUtf8("5f1e7a0123456789abcdef01"), block = ByteString.CopyFrom(new byte[60]);
        yield return ("entity call",
            new EntityMessage { EntityId = id, MethodName = ByteString.CopyFromUtf8("OnMoveTo"), Parameters = block }.ToByteArray(),
            EntityMessage.Parser, Peer.EntityMessage.Parser);
        yield return ("game message", new EntityMessage { Parameters = block }.ToByteArray(), EntityMessage.Parser, Peer.EntityMessage.Parser);
        yield return ("property change",
            new PropertySyncClientMessage { Ownerid = id, Propertyid = 37, Optype = 2, Name = ByteString.CopyFromUtf8("healthPoints") }.ToByteArray(),
            PropertySyncClientMessage.Parser, Peer.PropertySyncClientMessage.Parser);
        yield return ("service request",
            new MsRequest {
                Rid = 300, Service = "LoginService", Method = "verifySdk", Params = block, CallerId = "",
                Metadata = new MsMetadata { Service = "AvatarService", Hint = "5f1e7a0123456789abcdef01" },
            }.ToByteArray(),
            MsRequest.Parser, Peer.MsRequest.Parser);
        yield return ("heartbeat",
            new Heartbeat { Time = 1767225600000, ConnectionQuota = 100, ConnectionAllocated = 7 }.ToByteArray(),
            Heartbeat.Parser, Peer.Heartbeat.Parser);
        yield return ("64 KB block",
            new EntityMessage { Parameters = ByteString.CopyFrom(new byte[65536]) }.ToByteArray(),
            EntityMessage.Parser, Peer.EntityMessage.Parser);
    }

    /// <summary>Figures of two programs that write different bytes would say nothing.</summary>
    static void CheckSameSchema() {
        (FileDescriptor, Google.Protobuf.Reflection.FileDescriptor)[] files = [
            (CommonReflection.Descriptor, Peer.CommonReflection.Descriptor),
            (CommonServiceReflection.Descriptor, Peer.CommonServiceReflection.Descriptor),
            (ClientGateReflection.Descriptor, Peer.ClientGateReflection.Descriptor),
        ];
        // The fixed seed gives the same field values in each run, so a mismatch can be repeated.
        var random = new Random(1);
        foreach ((FileDescriptor ours, Google.Protobuf.Reflection.FileDescriptor peers) in files) {
            // Equal serialized descriptors mean the same messages and fields in the same order,
            // which is what lets the loop below pair message types by index.
            if (!ours.SerializedData.Span.SequenceEqual(peers.SerializedData.Span)) throw new InvalidOperationException($"{ours.Name}: the descriptors differ");
            for (int i = 0; i < ours.MessageTypes.Count; i++) {
                var bytes = new MemoryStream();
                var output = new CodedOutputStream(bytes);
                // Writes one value for each field by its wire type, the low three bits of the tag:
                // 0 is a varint, and anything else is written with a length in front. An embedded
                // message gets length zero, which parses as an empty message, while "text" would
                // be read as broken fields. A schema with fixed 32 or 64 bit fields would need a
                // case of its own.
                foreach (FieldDescriptor field in ours.MessageTypes[i].Fields) {
                    output.WriteTag(field.Tag);
                    // NextInt64 is never negative and has 63 bits, so the shift leaves 30, at most
                    // 1073741823, which fits a 32 bit field without being cut.
                    if ((field.Tag & 7) == 0) output.WriteInt64(field.Type == FieldType.Bool ? 1 : random.NextInt64() >> 33);
                    else output.WriteString(field.Type == FieldType.Message ? "" : "text");
                }
                // The coded stream keeps bytes in its own buffer; without the flush, ToArray would
                // miss the end.
                output.Flush();
                byte[] a = ours.MessageTypes[i].Parser.ParseFrom(bytes.ToArray()).ToByteArray();
                byte[] b = peers.MessageTypes[i].Parser.ParseFrom(bytes.ToArray()).ToByteArray();
                if (!a.AsSpan().SequenceEqual(b))
                    throw new InvalidOperationException($"{ours.MessageTypes[i].Name}: {Convert.ToHexString(a)} and {Convert.ToHexString(b)}");
            }
        }
    }
}
