using Kestrix.Core;

namespace Kestrix.GameHost.AOI;

/// <summary>
/// A message of the framework, such as the place of an entity. Its bytes are never copied: whoever wrote them leaves them
/// alone until all have read them.
/// </summary>
public sealed class UpdatesSys : IUpdates, IResettable, IPoolManaged {
    public ReadOnlyMemory<byte> DataBytes { get; private set; }
    public long UpdateIndex { get; set; }
    public RpcCallType CallType { get; set; }

    public void Init(RpcCallType callType, ReadOnlyMemory<byte> memory) => (UpdateIndex, CallType, DataBytes) = (0, callType, memory);

    public bool TryReset() {
        DataBytes = default;
        return true;
    }

    public void ReturnPool() => ObjectPoolManager.Instance.GetObjectPool<UpdatesSys>().Return(this);
}
