using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost.AOI;
using Kestrix.Logging;
using Kestrix.Property.Common;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>How an entity hears of those it sees, and its client with it.</summary>
public partial class ArenaEntity : IWatchListener, ICollectorTarget, ICollectorListener {
    // What an update is, as clients know it.
    const byte CallOp = 0, RawMessageOp = 7;
    internal const byte SysMessageOp = 8;

    /// <summary>The entity begins to see another one in its space, or no longer does.</summary>
    internal void HandleAOIEvent(string otherId, bool isEnter) {
        if (_space?.GetEntity(otherId) is not { } other) return;
        if (_watcher != null) {
            if (isEnter) _watcher.AddToAOI(otherId, other.UpdateCollector);
            else _watcher.RemoveFromAOI(otherId, other.UpdateCollector);
        } else if (isEnter) {
            Guard(() => OnEnterView(other));
        } else {
            Guard(() => OnLeaveView(other));
        }
    }

    /// <summary>A client has come to the entity. From now on it hears of all in view, and of what they do.</summary>
    public void OnClientAttachedInternal() {
        _watcher?.TearDown(); // what has changed since the client got its entity comes before all else
        SetClientReady(); // first: what the hooks of those in view change must reach the client too
        _watcher?.OnClientAttached();
        Guard(OnClientAttached);
    }

    /// <summary>The client has gone. The next one gets to know all in view anew.</summary>
    public void OnClientDetachedInternal() {
        ResetClientReady();
        _watcher?.TearDown();
    }

    /// <summary>The own client gets the entity as it is now.</summary>
    private protected void OnOwnImage() => (_watcher as PullUpdateWatcher)?.SkipOwn();

    public virtual bool CanNotify() => GetClient() != null;

    public virtual void OnNotifiedEntityEnter(string entityId, byte[]? cachedProperties, int length) {
        if (GameServer.GetEntity(entityId) is not ArenaEntity other) {
            Log.Error($"notify entity to client, entity of id: {entityId} not found in the space");
            return;
        }
        if (GetClient() is { } client) {
            try {
                Introduce(client, other, cachedProperties, length);
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
        }
        OnEnterView(other);
    }

    static void Introduce(IClientProxy client, ArenaEntity other, byte[]? properties, int length) {
        if (properties != null) {
            client.CreateClientEntity(other.GetClientName(), other.Id, properties.AsSpan(0, length));
            return;
        }
        (properties, length) = other.GetOtherPropertyBytes();
        try {
            client.CreateClientEntity(other.GetClientName(), other.Id, properties.AsSpan(0, length));
        } finally {
            IOManager.ArrayPool.Return(properties);
        }
    }

    public virtual void OnNotifiedEntityLeave(string entityId) {
        Guard(() => OnLeaveView(GameServer.GetEntity(entityId) as ArenaEntity));
        if (_watcher?.IsInView(entityId) != true) DeleteClientEntity(entityId); // else the hook has brought it back
    }

    /// <summary>The own client drops its copy of that entity.</summary>
    public void DeleteClientEntity(string entityId) => CallOwn("DelegateDestroyEntity", new LeaverId(entityId));

    // A type of its own, or the call would only be compiled when the first one leaves.
    readonly record struct LeaverId(string Id) : IRpcArguments {
        public void Write(ref MessagePackWriter writer) => writer.Write(Id);
    }

    public virtual void OnNotifiedEntityChanged(string entityId, IUpdates update) {
        bool isOwn = entityId == Id;
        if (GetClient() is not { } client || !IsClientReady() && !(isOwn && update is UpdatesProperty && HasOwnClientEntity)) return;
        switch (update) {
            case UpdatesProperty property when isOwn ? PropertyFlag.IsOwnClient(property.Change.Flag) : PropertyFlag.IsOtherClient(property.Change.Flag):
                client.SyncPropertiesToClient(entityId, property.Change.PropertyId, property.Change.OpType, update.DataBytes);
                break;
            case UpdatesRpcCall call when IsMeant(call.CallType, isOwn):
                client.SyncArenaRpcToClient(entityId, call.MethodName!, CallOp, update.DataBytes);
                break;
            case UpdatesRaw raw when IsMeant(raw.CallType, isOwn):
                client.SyncArenaRawMessageToClient(entityId, RawMessageOp, update.DataBytes);
                break;
            case UpdatesSys sys when IsMeant(sys.CallType, isOwn):
                client.SyncArenaRawMessageToClient(entityId, SysMessageOp, update.DataBytes);
                break;
        }
    }

    /// <summary>Whether the client has this entity already, as it was a moment ago; what changes while its player logs in must follow.</summary>
    private protected virtual bool HasOwnClientEntity => false;

    static bool IsMeant(RpcCallType callType, bool isOwn) => callType switch {
        RpcCallType.CALL_OWN => isOwn,
        RpcCallType.CALL_OTHER => !isOwn,
        RpcCallType.CALL_ALL => true,
        _ => false,
    };

    public virtual (byte[] Properties, int Length) CollectOtherProperties() => GetOtherPropertyBytes();

    /// <summary>No collector has an entity as its listener.</summary>
    public virtual void OnUpdateCollected(string selfId, IUpdates update, string[] notifyList, int count) =>
        throw new NotImplementedException("An entity listens to no collector");
}
