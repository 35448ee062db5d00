using System.Buffers.Binary;
using Kestrix.Core;
using Kestrix.Core.IO;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Rpc;

/// <summary>Encodes one call into a frame and sends it, on the worker thread.</summary>
sealed class EncodeTask : IRunnable, IResettable {
    const int HeadSize = 6;

    static readonly ObjectPool<EncodeTask> s_encodeTaskPool = ObjectPoolManager.Instance.GetObjectPool<EncodeTask>();

    public ushort Index;
    public IRpcMessage? Message;
    public ProtobufChannel? Channel;
    public byte[]? OwnBytes;

    /// <summary>The message and its bytes go back to their pools afterwards.</summary>
    public bool Pooled;

    public void Run() {
        IRpcMessage message = Message!;
        int size = message.CalculateSize();
        if (size + 2 > RpcParser.MaxBodySize) {
            // The peer would cut the connection.
            Log.Error($"a message of {size} bytes is too long for a frame and was not sent, method index: {Index}");
            if (Pooled) Release(message, OwnBytes);
            s_encodeTaskPool.Return(this);
            return;
        }
        byte[] frame = IOManager.ArrayPool.Rent(HeadSize + size);
        try {
            BinaryPrimitives.WriteInt32LittleEndian(frame, size + 2);
            BinaryPrimitives.WriteUInt16LittleEndian(frame.AsSpan(4), Index);
            message.WriteTo(frame.AsSpan(HeadSize, size));
        } catch {
            IOManager.ArrayPool.Return(frame);
            throw;
        }
        if (Pooled) NetworkHooks.FrameEncoded(Index, frame, HeadSize, size);
        // The answer to this frame may switch it on before this thread goes on; that is for the next frame to tell.
        bool hasConvertor = Channel!.HasConvertor;
        Channel.SendChannelData(frame, 0, HeadSize + size, true);
        if (Pooled) Release(message, OwnBytes);
        if (hasConvertor) Channel.CheckChannelUpdated();
        s_encodeTaskPool.Return(this);
    }

    /// <summary>Gives a pooled message and its bytes back.</summary>
    public static void Release(IRpcMessage message, byte[]? ownBytes) {
        ((IPoolManaged)message).ReturnPool();
        if (ownBytes != null) IOManager.ArrayPool.Return(ownBytes);
    }

    public bool TryReset() {
        (Message, Channel, OwnBytes) = (null, null, null);
        return true;
    }
}
