using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>Calls of other entities and of services, by the method's name.</summary>
public partial class ServerEntity : IServiceCallerEntity {
    IGateProxy? _gateProxy;
    IHubProxy? _hubProxy;

    /// <summary>Calls a player's figure, wherever it is. Also takes up to seven plain arguments.</summary>
    [PlainArguments]
    public void CallAvatar<TArguments>(string avatarId, string methodName, TArguments arguments) where TArguments : struct, IRpcArguments =>
        SendToAvatar(avatarId, methodName, arguments, null);

    private protected void SendToAvatar<TArguments>(
        string avatarId, string methodName, TArguments arguments, Action<RpcStatus, EntityMessageResponse?>? callback)
        where TArguments : struct, IRpcArguments =>
        GameServer.SendToAvatar(avatarId, methodName, arguments, callback);

    /// <summary>Calls the entity with that mailbox. Nobody hears whether it arrived.</summary>
    public void CallServer(Mailbox mailbox, string name, params object?[] args) {
        if (mailbox.ClusterId == GameServer.ClusterId) {
            if (GetGateProxy() is { } gate) gate.ForwardEntityMessage(Utils.CreateForwardEntityMessage(mailbox.IsProxy, name, args), mailbox);
            else Log.Error($"{this} CallMethod {name}, but no available gate proxy found");
        } else {
            if (GetHubProxy() is { } hub) hub.SendForwardEntityMessage(Utils.CreateForwardEntityMessage(mailbox.IsProxy, name, args), mailbox);
            else Log.Error($"{this} CallMethod {name}, but no available hub proxy found");
        }
    }

    /// <summary>
    /// Calls a service. The reply goes to the entity's method of that name, which takes a <see cref="CallServiceContext"/> and the response;
    /// it must be marked for it. Returns the request's number.
    /// </summary>
    public virtual ulong CallService<T>(
        string serviceName, string methodName, T request, string callbackName, RequestOptions? options = null, RouteOptions? routeOptions = null) {
        ulong id = 0;
        id = GameServer.CallServiceExt(serviceName, methodName, request, (status, response) => {
            if (!IsDestroyed()) OnCallMicroServiceImpl(status, callbackName, id, response);
        }, options, routeOptions);
        return id;
    }

    /// <summary>The same gate as long as the cluster has it, so that calls keep their order.</summary>
    public IGateProxy? GetGateProxy() {
        if (_gateProxy is { Connected: true }) return _gateProxy;
        return _gateProxy = (_gateProxy == null ? null : GameServer.ClusterImpl.GetGateProxy(_gateProxy.GateId)) ?? GameServer.ClusterImpl.GetRandomGateProxy();
    }

    public IHubProxy? GetHubProxy() => _hubProxy is { Connected: true } ? _hubProxy : _hubProxy = GameServer.ClusterImpl.GetRandomHubProxy();
}
