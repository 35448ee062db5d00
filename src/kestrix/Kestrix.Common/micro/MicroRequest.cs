using Kestrix.Base;
using Kestrix.Logging;
using Kestrix.Rpc;
using MessagePack;

namespace Kestrix.Common.Micro.Internal;

/// <summary>One call of a service, while its reply is awaited.</summary>
public abstract class MicroRequest {
    static readonly TimeSpan defaultTimeout = TimeSpan.FromSeconds(10);

    readonly RouteOptions? routeOptions;

    protected MicroRequest(ulong rid, string serviceName, string methodName, RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx) {
        (Rid, ServiceName, MethodName, Options, this.routeOptions, Context) = (rid, serviceName, methodName, options, routeOptions, ctx);
        CallerId = options?.CallerId ?? "";
        if (rid == 0) return;
        Options ??= new RequestOptions();
        if (Options.Timeout == TimeSpan.Zero) Options.Timeout = defaultTimeout;
    }

    /// <summary>0 when no reply is wanted.</summary>
    public ulong Rid { get; }
    public string CallerId { get; }
    public string ServiceName { get; }
    public string MethodName { get; }
    public RequestOptions? Options { get; }
    public RequestContext? Context { get; }

    public abstract byte[] SerializeArgs();

    /// <summary>The reply has come.</summary>
    public abstract void DeserializeArgs(byte[] data);

    /// <summary>None will come.</summary>
    public abstract void Fail(RpcStatus status);

    public byte[] SerializeRouteOptions() => MessagePackSerializer.Serialize(routeOptions);

    protected static void Call<R>(Action<RpcStatus, R?>? callback, RpcStatus status, R? reply) => callback.Tell(status, reply);
}

/// <summary>Request and reply as bytes.</summary>
public sealed class MicroRequestRaw(
    ulong rid, string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
    RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx)
    : MicroRequest(rid, serviceName, methodName, options, routeOptions, ctx) {
    public override byte[] SerializeArgs() => request;
    public override void DeserializeArgs(byte[] data) => Call(callback, RpcStatus.SUCCESS, data);
    public override void Fail(RpcStatus status) => Call(callback, status, null);
}

/// <summary>The reply as bytes.</summary>
public sealed class MicroRequestExt<T>(
    ulong rid, string serviceName, string methodName, T request, Action<RpcStatus, byte[]?>? callback,
    RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx)
    : MicroRequest(rid, serviceName, methodName, options, routeOptions, ctx) {
    public override byte[] SerializeArgs() => MessagePackSerializer.Serialize(request);
    public override void DeserializeArgs(byte[] data) => Call(callback, RpcStatus.SUCCESS, data);
    public override void Fail(RpcStatus status) => Call(callback, status, null);
}

/// <summary>Request and reply as records.</summary>
public sealed class MicroRequestImpl<T, R>(
    ulong rid, string serviceName, string methodName, T request, Action<RpcStatus, R?>? callback,
    RequestOptions? options, RouteOptions? routeOptions, RequestContext? ctx)
    : MicroRequest(rid, serviceName, methodName, options, routeOptions, ctx) {
    public override byte[] SerializeArgs() => MessagePackSerializer.Serialize(request);

    public override void DeserializeArgs(byte[] data) {
        R? reply;
        try {
            reply = MessagePackSerializer.Deserialize<R?>(data);
        } catch (Exception e) {
            // Whoever waits must hear something; for him no reply came that he can use.
            Log.Error($"the reply of {ServiceName}.{MethodName} cannot be read, rid: {Rid}");
            ExceptionHandler.Default.HandleException(e);
            Fail(RpcStatus.TIMEOUT);
            if (HostileMessageException.IsBehind(e)) throw;
            return;
        }
        Call(callback, RpcStatus.SUCCESS, reply);
    }

    public override void Fail(RpcStatus status) => Call(callback, status, default);
}
