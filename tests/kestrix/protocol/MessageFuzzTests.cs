using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Kestrix.Tests.Protocol;

/// <summary>Whatever comes from the wire is either a message or refused, at a price in proportion to its length.</summary>
public class MessageFuzzTests {
    static readonly MessageDescriptor[] types = [.. new[] { CommonReflection.Descriptor, CommonServiceReflection.Descriptor, ClientGateReflection.Descriptor }
        .SelectMany(file => file.MessageTypes)];

    [Fact]
    public void Damaged_messages_are_read_whole_or_refused() {
        var random = new Random(20261222);
        int read = 0, refused = 0;
        for (int round = 0; round < 60_000; round++) {
            MessageDescriptor type = types[round % types.Length];
            byte[] data = Damage(random, Fill(random, type));
            IMessage message;
            long before = GC.GetAllocatedBytesForCurrentThread();
            try {
                message = type.Parser.ParseFrom(data);
                read++;
            } catch (MessageFormatException) {
                refused++;
                continue;
            }
            // The worst is a list of empty parts: two bytes that become an object.
            Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1000 + 100 * data.Length);

            byte[] written = message.ToByteArray();
            Assert.Equal(message.CalculateSize(), written.Length);
            Assert.Equal(written, type.Parser.ParseFrom(written).ToByteArray());
            if (round % 50 < 5) message.ToString();
        }
        Assert.True(read > 5000 && refused > 5000, $"{read} read, {refused} refused: the damage is too great or too small to show anything");
    }

    [Fact]
    public void Damaged_calls_do_not_stop_the_ones_behind_them() {
        using var framework = new Framework();
        var client = new IGateClientService<IClientGateServiceStub>();
        var channel = new ProtobufChannel(client);
        var random = new Random(1);
        byte[] good = Convert.FromHexString("03000000" + "0A00" + "08"); // cut off in its field, so that it is refused by name
        for (int round = 0; round < 5_000; round++) {
            byte[] body = Damage(random, Fill(random, types[random.Next(types.Length)]));
            byte[] frame = [.. BitConverter.GetBytes(body.Length + 2), (byte)random.Next(25), 0, .. body];
            try {
                channel.OnMessage(frame, frame.Length);
            } catch (MessageFormatException) {
                // Told to the transport, which logs it.
            }
            Assert.Throws<MessageFormatException>(() => channel.OnMessage(good, good.Length));
        }
        framework.Until(() => Kestrix.Core.IOManager.Instance.PendingCallCount == 0);
        Assert.All(framework.Errors, error => Assert.IsType<NotImplementedException>(error));
    }

    static byte[] Fill(Random random, MessageDescriptor type) {
        var body = new byte[4096];
        var output = new CodedOutput(body);
        foreach (FieldDescriptor field in type.Fields) {
            if (random.Next(4) == 0) continue;
            if ((field.Tag & 7) == 0) output.WriteInt64(field.Tag, random.NextInt64() >> random.Next(64));
            else if (field.MessageType != null) output.WriteBytes(field.Tag, ByteString.CopyFrom(Fill(random, field.MessageType)));
            else output.WriteBytes(field.Tag, ByteString.CopyFrom(new byte[random.Next(20)]));
        }
        return body[..output.Position];
    }

    static byte[] Damage(Random random, byte[] data) {
        if (data.Length == 0) return data;
        for (int hits = random.Next(4); hits > 0; hits--) data[random.Next(data.Length)] = (byte)random.Next(256);
        return random.Next(4) == 0 ? data[..random.Next(data.Length)] : data;
    }
}
