using Kestrix.Protocol;
using Kestrix.Rpc;
using Void = Kestrix.Protocol.Void;

namespace Kestrix.Common.Micro;

/// <summary>The client's calls on the micro-service gate.</summary>
public class IClientGateMicroServiceStub : IServiceStub {
    public const ushort CLIENT_TO_GATE_REQUEST_ENCRYPT_TOKEN = 1;
    public const ushort CLIENT_TO_GATE_CONFIRM_ENCRYPT_KEY = 2;
    public const ushort CLIENT_TO_GATE_HEARTBEAT = 6;
    public const ushort MICRO_REPLY_HEARTBEAT = 16;
    public const ushort MICRO_REQUEST = 33;

    ProtobufChannel? channel;

    public virtual void SetChannel(ProtobufChannel channel) => this.channel = channel;

    public ProtobufChannel? GetChannel() => channel;

    public void RequestEncryptToken(Void message) => Call(CLIENT_TO_GATE_REQUEST_ENCRYPT_TOKEN, message);

    public void ConfirmEncryptKey(EncryptKeyString message) => Call(CLIENT_TO_GATE_CONFIRM_ENCRYPT_KEY, message);

    public void SendHeartbeat(Heartbeat message) => Call(CLIENT_TO_GATE_HEARTBEAT, message);

    public void MicroReplyHeartbeat(Heartbeat message) => Call(MICRO_REPLY_HEARTBEAT, message);

    public void MicroServiceRequest(MsRequest message) => Call(MICRO_REQUEST, message);

    void Call(ushort index, IMessage message) => channel!.CallRpcMethod(index, message);
}
