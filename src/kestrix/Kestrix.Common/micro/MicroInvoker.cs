using System.Globalization;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;

namespace Kestrix.Common.Micro;

/// <summary>All that the framework does with micro services: one connection to their gate, and the calls on it.</summary>
public class MicroInvoker : IMicroRequestSender {
    readonly MicroClient _client;
    readonly MicroServiceManager manager;

    public MicroInvoker(bool isClusterClient, IMicroClientListener listener, IMicroPushDispatcher dispatcher) {
        _client = new MicroClient(this, listener, isClusterClient);
        manager = new MicroServiceManager(this, dispatcher, isClusterClient);
    }

    /// <summary>Connects to "host:port". What is no address fails like one where nobody answers.</summary>
    public void Start(string gateAddress) {
        int colon = gateAddress.LastIndexOf(':');
        if (colon <= 0 || !ushort.TryParse(gateAddress.AsSpan(colon + 1), NumberStyles.None, CultureInfo.InvariantCulture, out ushort port)) {
            Log.Error($"'{gateAddress}' is no gate address of the form host:port");
            IOManager.Instance.ExecuteAsync(_client.Listener.OnMicroConnectFailed);
            return;
        }
        string host = gateAddress[..colon].Trim('[', ']');
        Log.Info($"micro proxy connect to {host}:{port}");
        _client.Connect(host, port);
    }

    public void Stop(bool noCallback) => _client.Disconnect(noCallback);

    /// <summary>For good: the callers of open calls hear that there is no connection.</summary>
    public void End() {
        Stop(true);
        manager.End();
    }

    public ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
            RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        manager.CallServiceRaw(serviceName, methodName, request, callback, options, routeOptions, ctx);

    public void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
            RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        manager.CallService(serviceName, methodName, request, callback, options, routeOptions, ctx);

    public ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
            RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        manager.CallServiceExt(serviceName, methodName, request, callback, options, routeOptions, ctx);

    /// <summary>On behalf of a player, whose avatar receives the reply by the callback's name.</summary>
    public ulong CallByPlayer<M>(
        string avatarId, string serviceName, string methodName, M request, string? callbackMethodName, RequestOptions? options, RouteOptions? routeOptions) =>
        manager.CallByPlayer(avatarId, serviceName, methodName, request, callbackMethodName, options, routeOptions);

    public void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        manager.NotifyClientPlayer(entityIds, serviceName, methodName, args);

    public void NotifyClientWorld(string serviceName, string methodName, params object?[] args) => manager.NotifyClientWorld(serviceName, methodName, args);

    public void NotifyClientCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) =>
        manager.NotifyClientCluster(clusterIds, serviceName, methodName, args);

    public void NotifyClientTopic(string[] topics, string serviceName, string methodName, params object?[] args) =>
        manager.NotifyClientTopic(topics, serviceName, methodName, args);

    public void NotifyServerPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        manager.NotifyServerPlayer(entityIds, serviceName, methodName, args);

    public void NotifyServerWorld(string serviceName, string methodName, params object?[] args) => manager.NotifyServerWorld(serviceName, methodName, args);

    public void NotifyServerCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) =>
        manager.NotifyServerCluster(clusterIds, serviceName, methodName, args);

    public void NotifyServerTopic(string[] topics, string serviceName, string methodName, params object?[] args) =>
        manager.NotifyServerTopic(topics, serviceName, methodName, args);

    public void NotifyServerSingleton(string[] typeNames, string serviceName, string methodName, params object?[] args) =>
        manager.NotifyServerSingleton(typeNames, serviceName, methodName, args);

    /// <summary>To one entity, again and again until the push service has it.</summary>
    public void ReliablePush(string uuid, string entityId, string serviceName, string methodName, long expireAt, params object?[] args) =>
        manager.ReliablePush(uuid, entityId, serviceName, methodName, expireAt, args);

    void IMicroRequestSender.SendRequest(MsRequest request) {
        if (_client.Stub is { } stub) stub.MicroServiceRequest(request);
        else Log.Warn("_client.Stub is null, network is not connected");
    }

    public void OnResponse(MsResponse response, long frameTime) =>
        manager.OnResponse(response.Rid, response.Params.ToByteArray(), response.Context.ToByteArray(), response.ServiceId, frameTime);

    public void OnPush(MsPush push) => manager.OnPush(push.OrgType, push.EpIds, push.MsgUuid, push.Service, push.Method, push.Params);
}
