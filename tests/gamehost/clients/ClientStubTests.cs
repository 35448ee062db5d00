/*
 * Checks how ClientStub spreads a broadcast over the gates its clients hang on. Each GateClient
 * ties a session to a Gate, or to none, and each Gate writes down one line per message with the
 * sessions it was given. From these lines the test reads the grouping, the order and whether
 * anything is left over from an earlier call.
 */
using Kestrix.Common;
using Kestrix.GameHost;
using Kestrix.Protocol;

namespace GameHost.Tests.Clients;

public class ClientStubTests {
    [Fact]
    public void A_broadcast_is_one_message_for_each_gate() {
        Gate north = new(), south = new();
        ClientStub a = new(new GateClient(north, "a")), b = new(new GateClient(south, "b")), c = new(new GateClient(north, "c"));
        // Has no gate at all; the broadcast has to pass over it without failing.
        ClientStub nowhere = new(new GateClient(null, "d"));
        // Sessions keep their order within a gate, and a client named twice stays twice: "a c a".
        // Three rounds show that lists do not grow from call to call.
        for (int round = 0; round < 3; round++) ClientStub.BroadcastToClients([a, b, nowhere, c, a], "Wave", 3, "x");
        Assert.Equal(["Wave a c a", "Wave a c a", "Wave a c a"], north.Heard);
        Assert.Equal(["Wave b", "Wave b", "Wave b"], south.Heard);

        south.IsBroken = true;
        // The broken gate's client comes first, and the failure reaches the caller; north gets
        // nothing of message 7, as its count of 3 shows below.
        Assert.Throws<IOException>(() => ClientStub.BroadcastToClientsRaw([b, a], 7, default));
        south.IsBroken = false;
        ClientStub.BroadcastToClientsRaw([b], 8, default); // nothing of the failed one is left
        // Leftovers would show as further sessions, such as "8 b b" instead of "8 b".
        Assert.Equal("8 b", south.Heard[^1]);
        Assert.Equal(3, north.Heard.Count);
        // Without clients there is nothing to send, and it must not throw.
        ClientStub.BroadcastToClients([], "Wave");
    }

    sealed class GateClient(Gate? gate, string session) : TestClient {
        public override IGateHandler GateHandler => gate!;
        public override ByteString BinarySessionId { get; } = ByteString.CopyFromUtf8(session);
    }

    sealed class Gate : IGateHandler {
        public List<string> Heard { get; } = [];
        public bool IsBroken { get; set; }

        void Hear(string what, IReadOnlyCollection<ByteString> sessionIds) {
            // Fails before anything is written down, so a broken gate's Heard stays as it was.
            if (IsBroken) throw new IOException();
            // The sessions are turned into text at once, so a later change to the collection
            // cannot alter what was heard.
            Heard.Add($"{what} {string.Join(' ', sessionIds.Select(id => id.ToStringUtf8()))}");
        }

        public void BroadcastToClientRaw(IReadOnlyCollection<ByteString> sessionIds, uint msgId, ReadOnlyMemory<byte> msg) => Hear($"{msgId}", sessionIds);
        public void BroadcastToClient<TArguments>(IReadOnlyCollection<ByteString> sessionIds, string name, TArguments arguments)
            where TArguments : struct, IRpcArguments => Hear(name, sessionIds);
        /// <summary>
        /// Reaching everybody or a filtered set is not what these tests ask for, so falling back on
        /// it fails.
        /// </summary>
        public void BroadcastToAllClientsRaw(uint msgId, ReadOnlyMemory<byte> msg) => throw new NotSupportedException();
        public void BroadcastToAllClients<TArguments>(string name, TArguments arguments)
            where TArguments : struct, IRpcArguments => throw new NotSupportedException();
        public void BroadcastByFilterRaw(BroadcastFilter filter, uint msgId, ReadOnlyMemory<byte> msg) => throw new NotSupportedException();
        public void BroadcastByFilter<TArguments>(BroadcastFilter filter, string name, TArguments arguments)
            where TArguments : struct, IRpcArguments => throw new NotSupportedException();
    }
}
