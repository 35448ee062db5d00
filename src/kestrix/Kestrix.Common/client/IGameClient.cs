using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using TimerCallback = Kestrix.Core.TimerCallback;

namespace Kestrix.Common;

/// <summary>Calls micro services. A callback runs later on the main thread, always, and once.</summary>
public interface IMicroServiceCaller {
    /// <summary>Request and reply as MessagePack bytes. Returns the request's number, 0 if it was not sent.</summary>
    ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null);

    void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null);

    ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null);
}

/// <summary>Says on the micro-service gate who this client is.</summary>
public interface IMicroServiceClientCaller {
    void Bind(string id, byte[] auth, int clusterId, Action<RpcStatus, MicroResponse?>? cb);
    void Unbind();
}

/// <summary>A client of the framework, as entities and listeners see it.</summary>
public interface IGameClient : IMicroServiceClientCaller, IMicroServiceCaller, IMicroPushDispatcher, IBindAvatarListener {
    IGameClientListener? Listener { get; set; }
    int? ClusterId { get; }
    ReconnectInfo? ReconnectInfo { get; set; }

    /// <summary>The login token, once the player has been verified.</summary>
    byte[]? Token { get; }
    bool IsRealClient { get; }
    string? GlobalAvatarId { get; set; }
    bool Start(bool startWithoutConnect);
    void ConnectGate();
    void ConnectServer(int clusterId, string[]? gateList);
    bool ReconnectGate();
    bool ReconnectSoul();
    void VerifyWithSdk(string ticket, Action<bool> cb);
    void VerifyWithoutSdk(string username, Action<bool> cb);
    void FetchServerGateInfo(int from, int to, Action<List<ServerGateInfo>?> cb);
    void Shutdown();
    BaseEntity? GetEntity(string entityId);
    T? GetEntity<T>(string entityId) where T : BaseEntity;
    void RemoveEntity(string entityId);
    void SetPropertyDebug(bool flag);
    ulong AddTimer(TimeSpan timespan, TimerCallback cb);
    ulong AddRepeatTimer(TimeSpan timespan, TimerCallback cb);
    bool RemoveTimer(ulong timerId);
    void DisconnectAvatar();
    void DisconnectSoul();
    void SetGlobalContext(object? ctx);
    object? GetGlobalContext();
    void SetOnPushEntity(ClientAvatarEntity? entity);
}

/// <summary>A cluster that a player can enter. Endpoints are "host:port".</summary>
public sealed record ServerGateInfo(int ClusterId, string? ClusterName, string? Status, string[]? Endpoints);

public enum GateConnectFailReason {
    Unknown,
    NetworkError,
    ClusterShutdown,
    Full,
    Busy,
}
