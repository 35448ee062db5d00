using Kestrix.Core;

namespace Kestrix.Rpc;

/// <summary>Receives the calls of a channel. The body is only valid during the call, which runs on the receiving thread.</summary>
public class ProtobufHandler : Handler {
    const int MostUnknownCalls = 1000;

    RpcChannel? channel;
    int unknownCalls; // that the main thread has not reported yet

    public override void SetChannel(Channel channel) => this.channel = channel as RpcChannel;

    /// <summary>What becomes of a call that comes before both sides share a session key, and has no part in agreeing on it.</summary>
    public virtual EarlyCall Early(ushort index) => EarlyCall.Refused;

    /// <summary>False when the frame is refused.</summary>
    public virtual bool DispatchProtobufRpc(ushort index, byte[] data, int offset, int length) =>
        Fail($"DispatchProtobufRpc, index: {index}");

    /// <summary>Takes the calls with an unknown method index.</summary>
    public virtual bool DispatchProtobufRpcFallback(ushort index, byte[] data, int offset, int length) =>
        Fail($"DispatchProtobufRpcFallback, index: {index}");

    bool Fail(string text) {
        if (Interlocked.Increment(ref unknownCalls) > MostUnknownCalls) {
            channel?.Refuse("the peer makes more unknown calls than can be reported");
            return false;
        }
        IOManager.Instance.ExecuteAsync(text => {
            Interlocked.Decrement(ref unknownCalls);
            throw new NotImplementedException((string)text!);
        }, text);
        return true;
    }

    /// <summary>Handles a message on the main thread. One that can only be meant to do harm ends the connection.</summary>
    protected void Handle<T>(Action<T> handler, T message) {
        try {
            handler(message);
        } catch (Exception e) when (HostileMessageException.IsBehind(e)) {
            channel?.Refuse($"a message was refused: {e.GetBaseException().Message}");
        }
    }
}
