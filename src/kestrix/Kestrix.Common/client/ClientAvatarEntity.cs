using Kestrix.Base;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.Common.Entity;

/// <summary>
/// An entity that talks to the server. Once the server has named its caller id, it binds that on the micro-service gate, and renews
/// the authorisation every hour.
/// </summary>
public class ClientAvatarEntity(string? entityId) : ClientArenaEntity(entityId), IClientAvatarEntity, IServiceCallerEntity {
    static readonly TimeSpan refreshAuthPeriod = TimeSpan.FromHours(1);

    string? _callerId;
    byte[]? _auth;
    ulong _refreshAuthTimerId;
    int bindings;
    readonly List<(int Binding, Action<bool> Tell)> asked = []; // servers that wait to hear whether the caller is bound

    bool hasEntered;

    public bool HasSoul;

    /// <summary>None while the entity has no connection.</summary>
    public IServerProxy? Server { get; set; }

    public void CallServer<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments {
        if (Server != null) Server.Call(methodName, arguments);
        else Log.Warn($"CallServer, but network is not connected, method: {methodName}");
    }

    public void SendRpcMessage(uint messageTypeId, ReadOnlySpan<byte> payload) {
        if (Server != null) Server.CallRpcMessage(messageTypeId, payload);
        else Log.Warn("SendRpcMessage, but network is not connected");
    }

    public void InvokeServer(string methodName, params object?[] args) {
        if (Server != null) Server.Invoke(methodName, args);
        else Log.Warn($"InvokerServer, but network is not connected, method: {methodName}");
    }

    public ulong CallService<T>(
        string serviceName, string methodName, T request, string callbackName, RequestOptions? options = null, RouteOptions? routeOptions = null) {
        ulong contextId = 0;
        return contextId = GameClient.CallServiceExt(serviceName, methodName, request, (status, response) => {
            if (!IsDestroyed()) OnCallMicroServiceImpl(status, callbackName, contextId, response);
        }, options, routeOptions);
    }

    /// <summary>The player plays it from now on. With the call of the base the game's other parts hear of it.</summary>
    public virtual void OnBecomePlayer() {
        Log.Info($"{this} OnBecomePlayer");
        Enter();
    }

    /// <summary>Once, when the game's hook calls its base, or after it, whatever went wrong there.</summary>
    internal void Enter() {
        if (hasEntered) return;
        hasEntered = true;
        EnterClient();
    }

    /// <summary>The other end of <see cref="LeaveClient"/>.</summary>
    private protected virtual void EnterClient() { }

    private protected override void LeaveClient() {
        StopRefreshAuth();
        base.LeaveClient();
    }

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void OnGetAuth(string callerId, bool relogin, bool reconnect, byte[] auth) {
        Log.Info($"OnGetAuth, callerId: {callerId}, relogin: {relogin}, reconnect: {reconnect}");
        BindCaller(callerId, auth, "ClusterId is null", success => {
            Log.Info($"send OnClientReadyInternal({(success ? "true" : "false")}, {relogin}, {reconnect})");
            Server?.Call("OnClientReadyInternal", success, relogin, reconnect);
        });
    }

    /// <summary>The same after a move to another cluster.</summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void OnGetCrossAuth(string callerId, bool IsActive, byte[] auth) {
        Log.Info($"OnGetCrossAuth, callerId: {callerId}");
        BindCaller(callerId, auth, "OnGetCrossAuth ClusterId is null", success => {
            Log.Info($"send OnClientCrossReadyInternal({(success ? "true" : "false")}, {IsActive})");
            Server?.Call("OnClientCrossReadyInternal", success, IsActive);
        });
    }

    void BindCaller(string callerId, byte[] auth, string noCluster, Action<bool> tellServer) {
        int clusterId = GameClient.ClusterId ?? throw new InvalidOperationException(noCluster);
        (_callerId, _auth) = (callerId, auth);
        int binding = ++bindings;
        asked.Add((binding, tellServer));
        GameClient.Bind(callerId, auth, clusterId, (status, response) => {
            bool success = ServiceUtil.IsResponseOk(status, response, out string message);
            if (success) Log.Info($"bind caller id {callerId} success");
            else if (!IsDestroyed()) Log.Error($"bind caller id {callerId} failed, status: {status}, errmsg: {message}");
            Answer(binding, success);
            if (success) RestartRefreshAuth();
            if (IsLast(binding)) TellBound(success, callerId, auth, false);
        });
    }

    /// <summary>The micro-service gate has forgotten the caller. False when there is none to bind yet.</summary>
    public bool BindWhenReconnectMicroService() {
        if (_callerId is not { } callerId || _auth is not { } auth || GameClient.ClusterId is not { } clusterId) {
            Log.Error($"_callerId == null || _auth == null || GameClient.ClusterId == null, bind caller id {_callerId} failed");
            return false;
        }
        int binding = ++bindings;
        GameClient.Bind(callerId, auth, clusterId, (status, response) => {
            bool success = ServiceUtil.IsResponseOk(status, response, out string message);
            Answer(binding, success);
            if (!IsLast(binding)) return;
            if (success) {
                Log.Info($".bind caller id {callerId} success");
                RestartRefreshAuth();
            } else {
                Log.Error($".bind caller id {callerId} failed, status: {status}, errmsg: {message}");
            }
            TellBound(success, callerId, auth, true);
        });
        return true;
    }

    /// <summary>A binding answers all that were asked for before it, too. One that fails while a later one is on its way says nothing yet.</summary>
    void Answer(int binding, bool success) {
        if (!success && binding != bindings) return;
        foreach ((int Binding, Action<bool> Tell) one in asked.ToArray()) {
            if (one.Binding > binding || !asked.Remove(one)) continue;
            one.Tell(success);
        }
    }

    bool IsLast(int binding) => binding == bindings && !IsDestroyed();

    private protected virtual void OnBound(bool status) { }

    void TellBound(bool status, string callerId, byte[] auth, bool isReconnectMicroService) {
        OnBound(status);
        try {
            OnGateCallerIdBinded(status, callerId, auth, isReconnectMicroService);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    public virtual void OnGateCallerIdBinded(bool status, string callerId, byte[] auth, bool isReconnectMicroService) =>
        Log.Info($"bind status: {status}, callerId: {callerId}");

    public void RestartRefreshAuth() {
        if (_refreshAuthTimerId != 0) TimerManager.Instance.RemoveTimer(_refreshAuthTimerId);
        _refreshAuthTimerId = 0;
        if (IsDestroyed()) return;
        Log.Info("RestartRefreshAuth");
        _refreshAuthTimerId = TimerManager.Instance.AddRepeatTimer(refreshAuthPeriod, _ => RefreshAuth());
    }

    public void StopRefreshAuth() {
        if (_refreshAuthTimerId == 0) return;
        Log.Info("StopRefreshAuth");
        TimerManager.Instance.RemoveTimer(_refreshAuthTimerId);
        _refreshAuthTimerId = 0;
    }

    internal void RefreshAuth() {
        Log.Info("refresh auth");
        byte[]? old = _auth;
        var request = new ClientRefreshAuthRequest { Id = Id, OldAuth = old };
        GameClient.CallService<ClientRefreshAuthRequest, MicroResponse>("KestrixGate", "refreshAuth", request, (status, response) => {
            if (!ServiceUtil.IsResponseOk(status, response, out string message)) {
                Log.Error($"refreshAuth failed, avatar id {Id} failed, status: {status}, errmsg: {message}");
                return;
            }
            Log.Info($"refreshAuth success, avatar id {Id}");
            if (_auth != old) return; // there has been another login since
            try {
                _auth = Convert.FromBase64String(message);
            } catch (FormatException e) {
                Log.Exception(e, "decode base64 failed, exception: ");
            }
        });
    }

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void OnUpdateReconnectInfo(byte[] reconnectInfoBytes) {
        GameClient.ReconnectInfo = MessagePackSerializer.Deserialize<ReconnectInfo?>(reconnectInfoBytes);
        Log.Info("OnUpdateReconnectInfo");
    }

    /// <summary>A login through the micro-service gate has finished.</summary>
    [RpcMethod(RpcKind.SRV_PUSH_STUB)]
    public void OnBindAvatar(OnPushContext ctx, string username, LoginInfo loginInfo) =>
        ((IBindAvatarListener)GameClient).BindAvatarInternal(username, loginInfo);
}

/// <summary>Base of a game's avatar class.</summary>
public class BaseClientAvatar(string? entityId) : ClientAvatarEntity(entityId) {
    /// <summary>Only the player's own figure has a way to its other half. Others may be of the same class.</summary>
    public override void OnConstruction() {
        if (Server != null) GameClient.GlobalAvatarId = Id;
    }
}
