/*
 * Holds the state that a game client's connections and entities share, and leaves the connecting
 * itself to abstract methods. Entities live in the manager of `ClientContext`, which the other
 * half of the class fills as the gates deliver them and which lookups and cleanups here read. The
 * token, cluster id and reconnect info are kept here as well, so that they don't depend on any one
 * entity. Timers go to the shared `TimerManager`.
 */
using Kestrix.Base;
using Kestrix.Common.Entity;
using Kestrix.Common.Internal;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using TimerCallback = Kestrix.Core.TimerCallback;
using Kestrix.Logging;
using Kestrix.Property.Common;

namespace Kestrix.Common;

/// <summary>Owns a client's entities, and gives the connections of <c>GameClient</c> their place.</summary>
public abstract partial class BaseGameClient : IGameClient {
    object? _globalCtx;
    /// <summary>
    /// `CreateEntity` sets this for a player on the main connection. It may still hold an entity
    /// that is destroyed, so `OnMicroServicePush` checks that before it delivers.
    /// </summary>
    ClientAvatarEntity? _onPushEntity;
    /// <summary>
    /// While this is set, parameters reach it with their array header still on; without it,
    /// `OnMicroServicePush` strips the header before it calls the entity's method.
    /// </summary>
    OnMicroServiceMsgPush? _pushHandler;

    /// <summary>
    /// `CreateEntity` makes entities by type name, so the types are registered before any message
    /// can arrive.
    /// </summary>
    protected BaseGameClient() => ClientContext.EntityFactory.RegisterAllEntityTypes();

    public BaseContext ClientContext { get; } = new(null);

    public IGameClientListener? Listener { get; set; }

    public byte[]? Token { get; set; }

    public ReconnectInfo? ReconnectInfo { get; set; }

    /// <summary>Changes of properties that this client doesn't know are dropped without a word.</summary>
    public bool IgnorePropertyNotFound { get; set; }

    /// <summary>
    /// `BaseClientAvatar.OnConstruction` sets this, and only for an avatar that has a server proxy;
    /// other players' figures leave it alone.
    /// </summary>
    public string? GlobalAvatarId { get; set; }

    /// <summary>
    /// Needed before a caller can be bound: while it is null, `OnGetAuth` throws and
    /// `BindWhenReconnectMicroService` returns false.
    /// </summary>
    public int? ClusterId { get; set; }

    public bool IsRealClient { get; set; } = true;

    public BaseEntity? GetEntity(string entityId) => ClientContext.EntityManager.GetEntity(entityId);

    public T? GetEntity<T>(string entityId) where T : BaseEntity => ClientContext.EntityManager.GetEntity<T>(entityId);

    /// <summary>
    /// Only takes the entity out of the table. `ClientEntity.Destroy` runs the hooks and calls this
    /// as its last step.
    /// </summary>
    public void RemoveEntity(string entityId) => ClientContext.EntityManager.RemoveEntity(entityId);

    public ulong AddTimer(TimeSpan timespan, TimerCallback cb) => TimerManager.Instance.AddTimer(timespan, cb);

    public ulong AddRepeatTimer(TimeSpan timespan, TimerCallback cb) => TimerManager.Instance.AddRepeatTimer(timespan, cb);

    public bool RemoveTimer(ulong timerId) => TimerManager.Instance.RemoveTimer(timerId);

    public void SetPropertyDebug(bool flag) => PropertyUtil.SetPropertyDebug(flag);

    public void SetGlobalContext(object? ctx) => _globalCtx = ctx;

    public object? GetGlobalContext() => _globalCtx;

    /// <summary>Receives the pushes that are meant for the whole world.</summary>
    public void SetOnPushEntity(ClientAvatarEntity? entity) => _onPushEntity = entity;

    /// <summary>Takes over the delivery of all pushes.</summary>
    public void SetOnPushCallback(OnMicroServiceMsgPush? callback) => _pushHandler = callback;

    public void ShutdownChannelManager() => ClientContext.ChannelManager.Shutdown();

    /// <summary>Destroys what came over the soul's connection: all but accounts and avatars.</summary>
    public void CleanSoulEntitites() {
        Log.Info("Cleanup Soul Entities");
        // The soul itself goes too, being neither of the two.
        Clean(entity => entity is not (BaseClientAccount or BaseClientAvatar));
    }

    public void CleanAvatarEntities() {
        Log.Info("Cleanup Avatar Entities");
        // A `BaseClientSoul` stays, since it derives from `ClientArenaEntity` directly.
        Clean(entity => entity is ClientAvatarEntity);
    }

    internal void Clean(Func<ClientEntity, bool> which) {
        // `Destroy` removes the entity from the manager during this loop, so `Entities()` has to
        // give a sequence that bears removal.
        foreach (ClientEntity entity in ClientContext.EntityManager.Entities().OfType<ClientEntity>().Where(which)) {
            // An entity's `OnDestroy` may already have destroyed others that come later here.
            if (!entity.IsDestroyed()) entity.Destroy();
        }
    }

    public void BindAvatarInternal(string username, LoginInfo loginInfo) => OnBindAvatarInternal(username, loginInfo);

    /// <summary>
    /// Reached from the push `OnBindAvatar`; a client that receives it must override this.
    /// </summary>
    protected virtual void OnBindAvatarInternal(string username, LoginInfo loginInfo) => throw new NotImplementedException();

    public void DisconnectAvatar() => DisconnectAvatar(false);

    public void DisconnectSoul() => DisconnectSoul(false);

    public abstract void DisconnectAvatar(bool noDisconnectCallBack);
    public abstract void DisconnectSoul(bool noDisconnectCallBack);
    public abstract void ConnectGate();
    public abstract bool ReconnectGate();
    public abstract bool ReconnectSoul();
    public abstract void Shutdown();
    public abstract bool Start(bool startWithoutConnect);
    public abstract void VerifyWithSdk(string ticket, Action<bool> cb);
    public abstract void VerifyWithoutSdk(string username, Action<bool> cb);
    public abstract void FetchServerGateInfo(int from, int to, Action<List<ServerGateInfo>?> cb);
    public abstract void ConnectServer(int clusterId, string[]? gateList);
    /// <summary>
    /// `ClientAvatarEntity` answers the server from `cb`, so an implementation must call it on
    /// failure too, or the server goes on waiting.
    /// </summary>
    public abstract void Bind(string id, byte[] auth, int clusterId, Action<RpcStatus, MicroResponse?>? cb);
    public abstract void Unbind();
    public abstract ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null);
    public abstract void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null);
    /// <summary>
    /// `ClientAvatarEntity.CallService` reads the returned number inside its callback, where it is
    /// still 0 if the callback runs before this returns.
    /// </summary>
    public abstract ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null);
}
