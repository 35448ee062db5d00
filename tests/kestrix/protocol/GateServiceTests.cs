using Kestrix.Core;
using Kestrix.Net;
using Kestrix.Protocol;
using Kestrix.Rpc;
using Void = Kestrix.Protocol.Void;

namespace Kestrix.Tests.Protocol;

public class GateServiceTests {
    sealed class Client : IGateClientService<IClientGateServiceStub> {
        public readonly List<string> Calls = [];
        public IClientGateServiceStub Stub => _stub;

        public override void entityMessage(EntityMessage message) => Calls.Add("entity " + message.Parameters.Length);
        public override void responseEncryptToken(EncryptToken message) => Calls.Add("token " + message.Token);
        public override void confirmEncryptKeyAck(Void message) => Calls.Add("ack");
    }

    sealed class Wire : IConnection {
        public readonly List<string> Sent = [];

        public void SetHandler(IConnectionHandler handler) { }
        public void Abort() { }
        public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) {
            lock (Sent) Sent.Add(Convert.ToHexString(data, startIndex, byteCount));
            if (pooled) IOManager.ArrayPool.Return(data);
        }
    }

    [Fact]
    public void Frames_become_calls_on_the_main_thread_in_their_order() {
        using var framework = new Framework();
        var client = new Client();
        var channel = new ProtobufChannel(client);
        // Token 1, acknowledgement, entity message without a field; then one that the client does not handle and two unknown methods.
        byte[] block = Convert.FromHexString(
            "04000000" + "0A00" + "0801" + "02000000" + "0B00" + "02000000" + "0200"
            + "02000000" + "0C00" + "02000000" + "0000" + "02000000" + "1500");
        Assert.True(Waiting.OnOtherThread(() => channel.OnMessage(block, block.Length)));
        Assert.Empty(client.Calls);
        framework.Until(() => framework.Errors.Count == 3);
        Assert.Equal(["token 1", "ack", "entity 0"], client.Calls);
        Assert.All(framework.Errors, error => Assert.IsType<NotImplementedException>(error));
        Assert.Equal("DispatchProtobufRpcFallback, index: 0", framework.Errors[1].Message);
        Assert.Equal("DispatchProtobufRpcFallback, index: 21", framework.Errors[2].Message);
    }

    [Fact]
    public void An_undecodable_message_is_reported_to_the_receiver_and_calls_nothing() {
        using var framework = new Framework();
        var client = new Client();
        Assert.Throws<MessageFormatException>(() => client.DispatchProtobufRpc(10, [0x08], 0, 1));
        framework.Until(() => IOManager.Instance.PendingCallCount == 0);
        Assert.Empty(client.Calls);
    }

    [Fact]
    public void The_stub_sends_on_the_channel_that_delivers_the_calls() {
        using var framework = new Framework();
        var client = new Client();
        Assert.Throws<InvalidOperationException>(() => client.Stub.requestEncryptToken(new Void()));
        var wire = new Wire();
        new ProtobufChannel(client).SetConnection(wire);
        client.Stub.requestEncryptToken(new Void());
        client.Stub.connectServer(new ConnectServerReq { Type = ConnectServerReq.ReqType.SwitchToAccount });
        client.Stub.channelMessage(new ChannelMessage { ChannelId = 5 });
        framework.Until(() => wire.Sent.Count == 3);
        Assert.Equal(["020000000100", "0400000003000806", "0400000005001005"], wire.Sent);
    }

    [Fact]
    public void Methods_are_numbered_as_the_schema_declares_them() {
        // The dispatcher's table is written by hand; the schema is what peers go by.
        ServiceDescriptor service = ClientGateReflection.Descriptor.Services[1];
        using var framework = new Framework();
        var silent = new IGateClientService<IClientGateServiceStub>();
        Assert.Equal(20, service.Methods.Count);
        for (int i = 0; i < service.Methods.Count; i++) {
            framework.Errors.Clear();
            Assert.True(silent.DispatchProtobufRpc((ushort)(i + 1), [], 0, 0));
            framework.Until(() => framework.Errors.Count == 1);
            Assert.Contains($".{service.Methods[i].Name}({service.Methods[i].InputType.Name} ", framework.Errors[0].StackTrace);
        }
    }
}
