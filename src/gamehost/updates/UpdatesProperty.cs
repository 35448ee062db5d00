/*
 * Carries one property change to the watchers, filled by Init and, when pooled, given back through
 * ReturnPool.
 */
using Kestrix.Core;
using Kestrix.Property.Common;

namespace Kestrix.GameHost.AOI;

/// <summary>One property has changed. Its flags say whose clients may know.</summary>
public sealed class UpdatesProperty : IUpdates, IResettable, IPoolManaged {
    public ReadOnlyMemory<byte> DataBytes { get; private set; }
    public long UpdateIndex { get; set; }
    public PropertyChangeInfo Change { get; set; }

    public void Init(AOINotifyPolicy policy, in PropertyChange change) {
        UpdateIndex = 0;
        Change = new PropertyChangeInfo(change.ObjectType, change.OpType, change.PropertyId, change.Flag);
        // Bytes that are only pointed at must stay unchanged until delivery ends; the copy no
        // longer depends on the change's buffer.
        DataBytes = policy == AOINotifyPolicy.PUSH ? change.WritePayload : change.WritePayload.ToArray();
    }

    /// <summary>
    /// Lets go of the payload, so that an idle object doesn't keep its buffer alive.
    /// </summary>
    public bool TryReset() {
        (UpdateIndex, DataBytes, Change) = (0, default, default);
        return true;
    }

    public void ReturnPool() => ObjectPoolManager.Instance.GetObjectPool<UpdatesProperty>().Return(this);
}
