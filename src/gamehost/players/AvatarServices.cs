using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.GameHost;

/// <summary>
/// Calls of services in a player's name. The avatar service brings the answer to wherever the figure is by then, and so does the time-out,
/// which travels with it.
/// </summary>
public partial class BaseAvatar {
    static readonly TimeSpan answerTimeout = TimeSpan.FromSeconds(10);

    Dictionary<ulong, ulong>? _outstandingMicroRequests; // the timer of each request that waits

    private protected override bool MayAwaitReplies => false;

    /// <summary>The answer goes to the figure's method of that name. Without one nobody waits.</summary>
    public override ulong CallService<T>(
        string serviceName, string methodName, T request, string? callbackName, RequestOptions? options = null, RouteOptions? routeOptions = null) {
        ulong id = GameServer.CallByPlayer(Id, serviceName, methodName, request, callbackName, options, routeOptions);
        if (callbackName == null) return id;
        TimeSpan timeout = options is { Timeout.Ticks: > 0 } ? options.Timeout : answerTimeout;
        (_outstandingMicroRequests ??= [])[id] = AddTimerContext(timeout, new MicroRequestAvatarCallContext { RequestId = id, CallbackName = callbackName });
        return id;
    }

    [RpcMethod(RpcKind.SRV_PUSH_STUB)]
    public void OnCallByPlayerInternal(OnPushContext ctx, string method, ulong requestId, byte[]? responseData) {
        if (TimerContexts.OfType<MicroRequestAvatarCallContext>()
            .FirstOrDefault(call => call.RequestId == requestId && call.CallbackName == method) is { } call) {
            RemoveTimerContext(call.ContextId);
            Forget(call);
        }
        OnCallMicroServiceImpl(RpcStatus.SUCCESS, method, requestId, responseData);
    }

    /// <summary>A call from another entity, which knew only the figure's id.</summary>
    [RpcMethod(RpcKind.SRV_PUSH_STUB)]
    public void OnEntityMessageByPlayerInternal(OnPushContext ctx, string method, byte[] parameters) =>
        CallEntityRpcMethod(RpcKind.SERVER_ONLY, method, parameters, null);

    public override void OnHandlerTimerContextInternal(BaseTimerContext timerCtx) {
        if (timerCtx is MicroRequestAvatarCallContext call) {
            Forget(call);
            Log.Warn($"{this} micro request timeout, rid: {call.RequestId}");
            OnCallMicroServiceImpl(RpcStatus.TIMEOUT, call.CallbackName, call.RequestId, null);
        }
        base.OnHandlerTimerContextInternal(timerCtx);
    }

    /// <summary>Servers count their requests from 1, so one that came along may have the number of another one that waits.</summary>
    void Forget(MicroRequestAvatarCallContext call) {
        if (_outstandingMicroRequests?.GetValueOrDefault(call.RequestId) == call.ContextId) _outstandingMicroRequests.Remove(call.RequestId);
    }

    public void OnTeleportWrite(ref MessagePackWriter writer) {
        if (_outstandingMicroRequests != null) {
            writer.WriteMapHeader(_outstandingMicroRequests.Count);
            foreach ((ulong request, ulong timer) in _outstandingMicroRequests) {
                writer.WriteUInt64(request);
                writer.WriteUInt64(timer);
            }
        }
        Log.Info($"{this} OnTeleportWrite");
    }

    public void OnTeleportRead(byte[]? data) {
        if (data is not { Length: > 0 }) return;
        var reader = new MessagePackReader(data);
        for (int count = reader.ReadMapHeader(); count > 0; count--) (_outstandingMicroRequests ??= [])[reader.ReadUInt64()] = reader.ReadUInt64();
        Log.Info($"{this} OnTeleportRead");
    }
}
