/*
 * Writes and reads four records with the framework's formatters and with MessagePack's generated
 * ones. Compare first checks that both give the same bytes, so one byte array serves both readers,
 * and then times each side.
 */
using System.Buffers;
using global::Kestrix.Common;
using global::Kestrix.Common.Micro;
using MessagePack;
using MessagePack.Resolvers;

namespace Bench.Kestrix.Client;

/// <summary>The framework's formatters beside those that MessagePack generates for the same classes.</summary>
public static class RecordSpeed {
    static readonly MessagePackSerializerOptions theirs = MessagePackSerializerOptions.Standard.WithResolver(StandardResolver.Instance);

    [Bench("kestrix/client/records", "records written and read, beside MessagePack's own generated formatters")]
    public static void Run(BenchReport report) {
        Runtime.Start();
        Compare(report, "mailbox", new Mailbox("5f1e7a0123456789abcdef01", "game-17", 3, false));
        Compare(report, "login info", new LoginInfo {
            Auth = "token", BinaryMailbox = new byte[40], OnlineInfo = new OnlineInfo { BornClusterId = 1, ClusterId = 300 }, isActiveCross = true,
        });
        Compare(report, "channel data", new ChannelDataPack { RequestId = 7, MethodName = "Ask", Parameters = new byte[30], Type = 1 });
        Compare(report, "route options", new RouteOptions { Hint = "5f1e7a0123456789abcdef01" });
    }

    static void Compare<T>(BenchReport report, string name, T record) {
        // Read only after Runtime.Start has run, as the default options are where the framework's
        // formatters are expected.
        MessagePackSerializerOptions ours = MessagePackSerializer.DefaultOptions;
        byte[] bytes = MessagePackSerializer.Serialize(record, ours);
        if (!bytes.AsSpan().SequenceEqual(MessagePackSerializer.Serialize(record, theirs)))
            throw new InvalidOperationException($"{name}: the two write different bytes");
        var buffer = new ArrayBufferWriter<byte>(1024);
        void Write(MessagePackSerializerOptions options) {
            // Keeps the memory and only sets the count back to 0, so growing the buffer isn't
            // timed again and again.
            buffer.ResetWrittenCount();
            var writer = new MessagePackWriter(buffer);
            options.Resolver.GetFormatterWithVerify<T>().Serialize(ref writer, record, options);
            writer.Flush();
        }
        T last = record;
        void Read(MessagePackSerializerOptions options) {
            // A reader moves on as it reads, so each run starts a new one at the first byte.
            var reader = new MessagePackReader(bytes);
            last = options.Resolver.GetFormatterWithVerify<T>().Deserialize(ref reader, options);
        }
        // The last argument gives what was written as hex text, from the buffer that both sides
        // fill.
        report.Compare($"{name} written", () => Write(ours), "MessagePack", () => Write(theirs), () => Convert.ToHexString(buffer.WrittenSpan));
        // What either side has read is written again with the same options, so that equal records
        // give equal text.
        report.Compare($"{name} read", () => Read(ours),
            "MessagePack", () => Read(theirs), () => Convert.ToHexString(MessagePackSerializer.Serialize(last, ours)));
    }
}
