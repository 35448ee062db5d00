using Kestrix.Core;
using Kestrix.Core.IO;
using Kestrix.Protocol;
using Kestrix.Rpc;
using Void = Kestrix.Protocol.Void;

namespace Kestrix.Common.Micro;

/// <summary>Turns the frames of the micro-service gate into calls on the main thread.</summary>
public class IGateClientMicroService<T> : ProtobufHandler where T : IServiceStub, new() {
    public const ushort MICRO_REG_GATE_SERVER = 5;
    public const ushort MICRO_HEARTBEAT = 8;
    public const ushort MSG_RESPONSE_ENCRYPT_TOKEN = 10;
    public const ushort MSG_CONFIRM_ENCRYPT_KEY_ACK = 11;
    public const ushort MSG_RESPONSE_HEART_BEAT = 12;
    public const ushort MICRO_RESPONSE = 34;
    public const ushort MICRO_PUSH = 35;

    SingleThreadEventExecutor? executor; // of the thread that receives

    public T Stub { get; } = new();

    public override void SetChannel(Channel channel) {
        base.SetChannel(channel);
        Stub.SetChannel((ProtobufChannel)channel);
    }

    /// <summary>A gate may register and beat from the first moment on; nothing of that is needed here.</summary>
    public override EarlyCall Early(ushort index) =>
        index is MICRO_REG_GATE_SERVER or MICRO_HEARTBEAT or MSG_RESPONSE_HEART_BEAT ? EarlyCall.Ignored : EarlyCall.Refused;

    public override bool DispatchProtobufRpc(ushort index, byte[] data, int offset, int length) {
        ReadOnlySpan<byte> body = data.AsSpan(offset, length);
        switch (index) {
            case MICRO_REG_GATE_SERVER or MSG_RESPONSE_HEART_BEAT: break;
            case MICRO_HEARTBEAT: Post(Heartbeat.Parser.ParseFrom(body), MicroHeartbeat); break;
            case MSG_RESPONSE_ENCRYPT_TOKEN: Post(EncryptToken.Parser.ParseFrom(body), ResponseEncryptToken); break;
            case MSG_CONFIRM_ENCRYPT_KEY_ACK: Post(Void.Parser.ParseFrom(body), ConfirmEncryptKeyAck); break;
            case MICRO_RESPONSE:
                if (this.executor == null && ExecutionEnvironment.TryGetCurrentExecutor(out IEventExecutor? executor))
                    this.executor = executor as SingleThreadEventExecutor;
                long frameTime = this.executor?.FrameTimeSeconds ?? 0;
                Post(MsResponse.Parser.ParseFrom(body), message => MicroServiceResponse(message, frameTime));
                break;
            case MICRO_PUSH: Post(MsPush.Parser.ParseFrom(body), MicroServicePush); break;
            default: return DispatchProtobufRpcFallback(index, data, offset, length);
        }
        return true;
    }

    void Post<TMessage>(TMessage message, Action<TMessage> handler) => IOManager.Instance.ExecuteAsync(() => Handle(handler, message));

    public virtual void MicroHeartbeat(Heartbeat message) => throw new NotImplementedException();

    public virtual void MicroServiceResponse(MsResponse message, long frameTime) => throw new NotImplementedException();

    public virtual void MicroServicePush(MsPush message) => throw new NotImplementedException();

    public virtual void ResponseEncryptToken(EncryptToken message) => throw new NotImplementedException();

    public virtual void ConfirmEncryptKeyAck(Void message) => throw new NotImplementedException();
}
