using Kestrix.Core;

namespace Kestrix.Rpc;

/// <summary>Receives the calls of a channel. The body is only valid during the call, which runs on the receiving thread.</summary>
public class ProtobufHandler : Handler {
    /// <summary>False when the frame is refused.</summary>
    public virtual bool DispatchProtobufRpc(ushort index, byte[] data, int offset, int length) =>
        Fail($"DispatchProtobufRpc, index: {index}");

    /// <summary>Takes the calls with an unknown method index.</summary>
    public virtual bool DispatchProtobufRpcFallback(ushort index, byte[] data, int offset, int length) =>
        Fail($"DispatchProtobufRpcFallback, index: {index}");

    static bool Fail(string text) {
        IOManager.Instance.ExecuteAsync(text => throw new NotImplementedException((string)text!), text);
        return true;
    }
}
