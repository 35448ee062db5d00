using Kestrix.Rpc;

namespace Kestrix.Protocol;

/// <summary>A sender that gets the channel on which its calls go out.</summary>
public interface IServiceStub {
    void SetChannel(ProtobufChannel channel);
}

/// <summary>
/// The client's calls on its gate, from any thread. A message must not change after the call and belongs to no pool. Entity messages
/// are not here: they are pooled and go straight through the channel.
/// </summary>
public sealed class IClientGateServiceStub : IServiceStub {
    ProtobufChannel? _channel;

    public void SetChannel(ProtobufChannel channel) => _channel = channel;

    public ProtobufChannel? GetChannel() => _channel;

    public void requestEncryptToken(Void message) => Call(1, message);

    public void confirmEncryptKey(EncryptKeyString message) => Call(2, message);

    public void connectServer(ConnectServerReq message) => Call(3, message);

    public void channelMessage(ChannelMessage message) => Call(5, message);

    void Call(ushort index, IMessage message) {
        if (_channel == null) throw new InvalidOperationException("The stub has no channel yet.");
        _channel.CallRpcMethod(index, message);
    }
}
