using System.Buffers.Binary;
using Kestrix.Core;
using Kestrix.Core.IO;
using Kestrix.Logging;

namespace Kestrix.Rpc;

/// <summary>Carries calls: a 16-bit method index and one message each. Calls may come from any thread; one thread encodes them all in order.</summary>
public class ProtobufChannel : RpcChannel {
    static readonly ObjectPool<EncodeTask> s_encodeTaskPool = ObjectPoolManager.Instance.GetObjectPool<EncodeTask>();

    readonly KeyExchange? keyExchange;
    IExecutor? _executor;

    /// <param name="needsKey">Nothing passes before both sides share a session key.</param>
    public ProtobufChannel(ProtobufHandler? handler, bool needsKey = false) : base(handler) {
        if (needsKey) keyExchange = new KeyExchange();
        handler?.SetChannel(this);
    }

    /// <summary>Sends a message that belongs to no pool; it must not change any more.</summary>
    public void CallRpcMethod(ushort index, IRpcMessage message) => Queue(index, message, null, false);

    /// <summary>
    /// Sends a pooled message whose byte fields point into <paramref name="ownBytes"/>. Once sent, the message goes back to its
    /// pool and the array to <see cref="IOManager.ArrayPool"/>.
    /// </summary>
    public void CallRpcMethod(ushort index, IRpcMessage message, byte[]? ownBytes) => Queue(index, message, ownBytes, true);

    void Queue(ushort index, IRpcMessage message, byte[]? ownBytes, bool pooled) {
        if (keyExchange?.Sends(index) == false) {
            if (pooled) EncodeTask.Release(message, ownBytes);
            Refuse($"call {index} was to go out before both sides share a session key");
            return;
        }
        EncodeTask task = s_encodeTaskPool.Get();
        task.Index = index;
        task.Message = message;
        task.Channel = this;
        task.OwnBytes = ownBytes;
        task.Pooled = pooled;
        _executor ??= IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.Worker);
        _executor.ExecuteAsync(task);
    }

    protected override bool OnParse(byte[] data, int size) {
        if (size < 2) {
            Log.Warn("bad protobuf method index");
            return false;
        }
        ushort index = BinaryPrimitives.ReadUInt16LittleEndian(data);
        bool isLast = false;
        if (keyExchange?.Takes(index, IsConverted) == false) {
            switch (keyExchange.Early(index, Handler as ProtobufHandler)) {
                case EarlyCall.Refused:
                    Refuse($"call {index} has come before the gate showed that it shares the session key");
                    return false;
                case EarlyCall.Ignored:
                    Log.Info($"call {index} has come before there is a session key, and is ignored");
                    return true;
                case EarlyCall.Last:
                    isLast = true;
                    break;
            }
        }
        if (Handler == null) return false;              // nobody here wants to hear any more, and the other side doesn't know yet
        if (Handler is not ProtobufHandler handler) {
            Log.Warn("OnParse failed, no protobuf handler found");
            return false;
        }
        bool isTaken = handler.DispatchProtobufRpc(index, data, 2, size - 2);
        if (!isTaken) Log.Warn($"dispatch protobuf rpc fail for method of index {index}");
        if (isLast) End();
        return isTaken;
    }
}
