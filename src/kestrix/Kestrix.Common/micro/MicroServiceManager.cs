using System.Globalization;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using MessagePack;

namespace Kestrix.Common.Micro.Internal;

/// <summary>Writes finished requests to the micro-service gate.</summary>
public interface IMicroRequestSender {
    void SendRequest(MsRequest request);
}

/// <summary>Counts from 1; 0 names no request.</summary>
public sealed class MicroIdGenerator {
    ulong last;

    public ulong Next() => ++last;
}

/// <summary>Numbers the calls of services, finds the caller of each reply, and tells callers when none comes. Lives on the main thread.</summary>
public sealed partial class MicroServiceManager(IMicroRequestSender requestSender, IMicroPushDispatcher pushDispatcher, bool isClusterClient)
    : IPushServiceCaller {
    readonly record struct OutstandingRequest(MicroRequest Request, ulong TimerId);

    readonly MicroIdGenerator idGenerator = new();
    readonly MicroIdGenerator callByPlayerIdGenerator = new();
    readonly Dictionary<ulong, OutstandingRequest> _outstandingRequests = [];
    readonly IMicroRequestSender requestSender = requestSender;
    readonly IMicroPushDispatcher pushDispatcher = pushDispatcher;

    public bool IsClusterClient { get; } = isClusterClient;

    public ulong CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        SendRequestImpl(new MicroRequestImpl<M, R>(NewId(callback), serviceName, methodName, request, callback, options, routeOptions, ctx));

    public ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        SendRequestImpl(new MicroRequestExt<M>(NewId(callback), serviceName, methodName, request, callback, options, routeOptions, ctx));

    public ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) =>
        SendRequestImpl(new MicroRequestRaw(NewId(callback), serviceName, methodName, request, callback, options, routeOptions, ctx));

    ulong NewId(object? callback) => callback == null ? 0 : idGenerator.Next();

    ulong SendRequestImpl(MicroRequest request) {
        byte[] options = request.SerializeRouteOptions(), parameters = request.SerializeArgs();
        if (request.Rid != 0) {
            ulong timer = TimerManager.Instance.AddTimeout(request.Options!.Timeout, _ => OnRequestTimeout(request.Rid));
            _outstandingRequests.Add(request.Rid, new OutstandingRequest(request, timer));
        }
        requestSender.SendRequest(new MsRequest {
            Rid = request.Rid,
            CallerId = request.CallerId,
            Service = request.ServiceName,
            Method = request.MethodName,
            Options = ByteString.CopyFrom(options),
            Params = ByteString.CopyFrom(parameters),
        });
        return request.Rid;
    }

    public void OnResponse(ulong rid, byte[] data, byte[]? context, string serviceId, long frameTime) {
        if (Take(rid) is { } request) {
            request.DeserializeArgs(data);
            return;
        }
        string received = "N/A";
        if (frameTime > 0) received = DateTimeOffset.FromUnixTimeSeconds(frameTime).LocalDateTime.ToString("HH:mm:ss", CultureInfo.InvariantCulture);
        long wait = frameTime < 1 ? 0 : DateTimeOffset.UtcNow.ToUnixTimeSeconds() - frameTime;
        Log.Warn($"OnResponse, received rpc response, but rpc context was gone (timeout), rid: {rid}, serviceId: {serviceId}, "
            + $"frameTime: {received}, queueWait: {wait}s");
    }

    public void OnRequestTimeout(ulong rid) {
        if (Take(rid) is not { } request) return;
        Log.Warn($"rpc request timeout, rid: {rid}, service name: {request.ServiceName}, method name: {request.MethodName}");
        request.Fail(RpcStatus.TIMEOUT);
    }

    /// <summary>The client ends: nobody waits for its replies any more.</summary>
    public void End() {
        foreach (ulong rid in _outstandingRequests.Keys.ToArray()) Take(rid)?.Fail(RpcStatus.NO_CONNECTION);
    }

    MicroRequest? Take(ulong rid) {
        if (!_outstandingRequests.Remove(rid, out OutstandingRequest outstanding)) return null;
        TimerManager.Instance.RemoveTimer(outstanding.TimerId);
        return outstanding.Request;
    }

    /// <summary>On behalf of a player, whose avatar receives the reply by the callback's name.</summary>
    public ulong CallByPlayer<M>(
        string avatarId, string serviceName, string methodName, M request, string? callbackMethodName, RequestOptions? options, RouteOptions? routeOptions) {
        ulong rid = NewId(callbackMethodName);
        var metadata = new MsMetadata { Hint = avatarId, Service = ServiceNames.AVATAR_SERVICE };
        if (callbackMethodName != null) metadata.Callback = callbackMethodName;
        requestSender.SendRequest(new MsRequest {
            Rid = rid,
            CallerId = options?.CallerId ?? "",
            Service = serviceName,
            Method = methodName,
            Options = ByteString.CopyFrom(MessagePackSerializer.Serialize(routeOptions)),
            Params = ByteString.CopyFrom(MessagePackSerializer.Serialize(request)),
            Metadata = metadata,
        });
        return rid;
    }

    /// <summary>The same through a call of the avatar service itself, as older services expect it.</summary>
    public ulong CallByPlayerDeprecated<M>(
        string avatarId, string serviceName, string methodName, M request, string? callbackMethodName, RequestOptions? options, RouteOptions? routeOptions) {
        ulong contextId = callByPlayerIdGenerator.Next();
        var call = new CallByPlayerRequest {
            ServiceName = serviceName,
            MethodName = methodName,
            RequestData = MessagePackSerializer.Serialize(request),
            CallerId = options?.CallerId ?? "",
            RouteOptions = MessagePackSerializer.Serialize(routeOptions),
            CallbackMethodName = callbackMethodName,
            AvatarId = avatarId,
            ContextId = contextId,
        };
        requestSender.SendRequest(new MsRequest {
            Rid = 0,
            Service = ClientServiceNames.PLAYER_SERVICE,
            Method = "CallByPlayer",
            Options = ByteString.CopyFrom(MessagePackSerializer.Serialize(new RouteOptions { Hint = avatarId })),
            Params = ByteString.CopyFrom(MessagePackSerializer.Serialize(call)),
        });
        return contextId;
    }

    public void OnPush(string orgType, IEnumerable<string> epIds, string uuid, string serviceName, string methodName, ByteString parameters) =>
        pushDispatcher.OnMicroServicePush(epIds, new OnPushContext(uuid, serviceName, orgType), methodName, parameters.Memory);
}
