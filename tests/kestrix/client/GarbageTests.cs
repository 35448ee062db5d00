/*
 * Feeds a client 5000 rounds of damaged input and checks that it survives. In a round one
 * well-formed message gets up to three random bytes overwritten and goes through the gate handler,
 * then an entity is built from an image with one byte overwritten. Work queued on the runtime is
 * drained along the way, and the failures it collected are judged at the end. The avatar p must
 * still be there after the last round.
 */
using Kestrix.Client;
using Kestrix.Protocol;
using Kestrix.Tests.Runtime;
using MessagePack;

namespace Kestrix.Tests.Client;

public class GarbageTests {
    /// <summary>Whatever a gate says, the client stays up: it logs, drops, or reports to the exception handler.</summary>
    [Fact]
    public void A_gate_that_talks_nonsense_costs_nothing_but_log_lines() {
        using var runtime = new RunningRuntime();
        Records.Ready();
        GameClient client = new GameClient.Builder().Build();
        var handler = new GateClientHandler(new GateClient(client), client);
        // The image is a zero byte followed by a message pack map; 0x80 is a map with no entries,
        // so the entity keeps its defaults.
        client.CreateEntity("PropertyEntity", "e", new byte[] { 0, 0x80 }, null);
        client.CreateEntity("ClientAvatarEntity", "p", new byte[] { 0, 0x80 }, handler.GetOrNewServerProxy());
        ByteString Text(string text) => ByteString.CopyFromUtf8(text);
        ByteString Pack(params object[] values) => ByteString.CopyFrom(Convert.FromHexString(Records.WriteExt(values)));
        (ushort Index, IMessage Message)[] sound = [
            (2, new EntityMessage { EntityId = Text("e"), MethodName = Text("DelegateDestroyEntity"), Parameters = Pack("nobody") }),
            (2, new EntityMessage { Parameters = Pack(1, 2, 3, "four") }),
            (3, new ChannelMessage { ChannelId = 3, Message = Pack(new object[] { 0, 0, 0 }) }),
            (6, new BindAccountInfo { ActMailbox = Pack(1), Auth = Pack(2), OnlineInfo = Pack(new Dictionary<string, object> { ["ClusterId"] = 3 }) }),
            (14, new PropertySyncClientMessage { Ownerid = Text("e"), Optype = 1, Name = Pack("Title", "x") }),
            (14, new PropertySyncClientMessage { Ownerid = Text("e"), Optype = 0, Name = Text("DelegateDestroyEntity"), Value = Pack("nobody") }),
            (14, new PropertySyncClientMessage { Ownerid = Text("e"), Optype = 8, Name = ByteString.CopyFrom(new byte[25]) }),
        ];
        // Spelled out, a map of two: Title is "a", "#" maps PropertyPart to 1, and "@" gives the
        // fields of PropertyPart, Heat 0.0. 0xAC announces the twelve letters of the name.
        byte[] image = [
            0, 0x82, 0xA5, .. "Title"u8, 0xA1, 0x61, 0xA1, (byte)'#', 0x81, 0xAC, .. "PropertyPart"u8, 1,
            0xA1, (byte)'@', 0x81, 0xAC, .. "PropertyPart"u8, 0x81, 0xA4, .. "Heat"u8, 0xCA, 0, 0, 0, 0,
        ];
        // The fixed seed repeats the same damage on a rerun, so a failure can be looked into.
        var random = new Random(5);
        for (int i = 0; i < 5000; i++) {
            (ushort index, IMessage message) = sound[random.Next(sound.Length)];
            byte[] bytes = message.ToByteArray();
            // Next(4) gives 0 to 3 changes, so some messages arrive intact and reach the code
            // behind the parser.
            for (int change = random.Next(4); change > 0; change--) bytes[random.Next(bytes.Length)] = (byte)random.Next(256);
            try {
                handler.DispatchProtobufRpc(index, bytes, 0, bytes.Length);
            } catch (MessageFormatException) {
                continue; // the transport drops the frame
            }
            byte[] shown = [.. image];
            shown[random.Next(shown.Length)] = (byte)random.Next(256);
            // A damaged image may give no entity, hence the null check; one that was built is
            // destroyed before the next round.
            client.CreateEntity("PropertyEntity", null, shown, null)?.Destroy();
            if (i % 50 == 0) runtime.PollUntil(() => runtime.Manager.PendingCallCount == 0);
        }
        runtime.PollUntil(() => runtime.Manager.PendingCallCount == 0);
        // Other kinds of exception are allowed here, since bad input may well be refused by
        // throwing.
        Assert.All(runtime.Failures, failure => Assert.False(failure is NullReferenceException or OutOfMemoryException, failure.ToString()));
        Assert.NotNull(client.GetEntity("p"));
        client.ShutdownChannelManager();
    }
}
