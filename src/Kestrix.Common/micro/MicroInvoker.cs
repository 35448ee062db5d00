/*
 * Ties one MicroClient, which holds the connection, to one MicroServiceManager, which handles the
 * calls. The call methods pass straight to Manager; it receives this object, whose SendRequest
 * puts a request on the client's stub. Replies and pushes come back through OnResponse and OnPush,
 * which take the message apart for Manager. Start has to lead to a connection first, because a
 * request without a stub goes nowhere.
 */
using System.Globalization;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;

namespace Kestrix.Common.Micro;

/// <summary>All that the framework does with micro services: one connection to their gate, and the calls on it.</summary>
public class MicroInvoker : IMicroRequestSender {
    readonly MicroClient _client;

    public MicroInvoker(bool isClusterClient, IMicroClientListener listener, IMicroPushDispatcher dispatcher) {
        _client = new MicroClient(this, listener, isClusterClient);
        Manager = new MicroServiceManager(this, dispatcher, isClusterClient);
    }

    /// <summary>For pushes and calls on behalf of players.</summary>
    public MicroServiceManager Manager { get; }

    /// <summary>Connects to "host:port". What is no address fails like one where nobody answers.</summary>
    public void Start(string gateAddress) {
        int colon = gateAddress.LastIndexOf(':');
        // The last colon splits, so "[::1]:7000" gives port 7000. No colon (-1) or an empty host
        // (0) is refused, as are signs, spaces and ports above 65535.
        if (colon <= 0 || !ushort.TryParse(gateAddress.AsSpan(colon + 1), NumberStyles.None, CultureInfo.InvariantCulture, out ushort port)) {
            Log.Error($"'{gateAddress}' is no gate address of the form host:port");
            // The caller learns of a bad address through the listener, not by an exception or a
            // result.
            IOManager.Instance.ExecuteAsync(_client.Listener.OnMicroConnectFailed);
            return;
        }
        // Brackets only fence off an IPv6 host: "[::1]" becomes "::1".
        string host = gateAddress[..colon].Trim('[', ']');
        Log.Info($"micro proxy connect to {host}:{port}");
        _client.Connect(host, port);
    }

    public void Stop(bool noCallback) => _client.Disconnect(noCallback);

    public ulong CallServiceRaw(string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback, RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        Manager.CallServiceRaw(serviceName, methodName, request, callback, options, routeOptions, ctx);

    public void CallService<M, R>(string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback, RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        Manager.CallService(serviceName, methodName, request, callback, options, routeOptions, ctx);

    public ulong CallServiceExt<M>(string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback, RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        Manager.CallServiceExt(serviceName, methodName, request, callback, options, routeOptions, ctx);

    /// <summary>
    /// Without a stub the request is logged and dropped, not queued for a later connection, and the
    /// sender gets no exception.
    /// </summary>
    void IMicroRequestSender.SendRequest(MsRequest request) {
        if (_client.Stub is { } stub) stub.MicroServiceRequest(request);
        else Log.Warn("_client.Stub is null, network is not connected");
    }

    public void OnResponse(MsResponse response, long frameTime) => Manager.OnResponse(response.Rid, response.Params.ToByteArray(), response.Context.ToByteArray(), response.ServiceId, frameTime);

    public void OnPush(MsPush push) => Manager.OnPush(push.OrgType, push.EpIds, push.MsgUuid, push.Service, push.Method, push.Params);
}
