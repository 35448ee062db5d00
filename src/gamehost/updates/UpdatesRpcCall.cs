using Kestrix.Common;
using Kestrix.Core;
using MessagePack;

namespace Kestrix.GameHost.AOI;

/// <summary>A call of a method by name. Its bytes are the arguments, one after the other.</summary>
public sealed class UpdatesRpcCall : IUpdates, IResettable, IPoolManaged {
    public ReadOnlyMemory<byte> DataBytes { get; private set; }
    public long UpdateIndex { get; set; }
    public RpcCallType CallType { get; set; }
    public string? MethodName { get; set; }

    /// <summary>When pushed, the bytes stay where this thread writes all its MessagePack, until it writes again.</summary>
    public void Init<TArguments>(AOINotifyPolicy policy, RpcCallType callType, string methodName, TArguments arguments) where TArguments : struct, IRpcArguments {
        (MethodName, UpdateIndex, CallType) = (methodName, 0, callType);
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        ReadOnlyMemory<byte> written = GlobalMessagePackWriter.GetGlobalMessagePackWriterMemory(ref writer);
        DataBytes = policy == AOINotifyPolicy.PUSH ? written : written.ToArray();
    }

    public bool TryReset() {
        (DataBytes, MethodName) = (default, null);
        return true;
    }

    public void ReturnPool() => ObjectPoolManager.Instance.GetObjectPool<UpdatesRpcCall>().Return(this);
}
