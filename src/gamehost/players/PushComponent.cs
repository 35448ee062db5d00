/*
 * Sends requests for the owning figure to the push service and logs what comes back. Registering
 * and subscribing both build a request under the figure's id and go through Ask, which reports the
 * outcome to the log and then to the caller's callback. TestPush asks a different service, and the
 * two push stubs at the end only log what reaches them.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>Has the push service send a figure what is meant for it, and for the topics that it subscribes to.</summary>
public class PushComponent : BaseAvatarComponent {
    const string PushService = "PushService";

    /// <summary>
    /// Captures nothing, so one static delegate serves all components. A call that got through can
    /// still be refused: SUCCESS with Status false, or with no response, is logged as an error.
    /// </summary>
    static readonly Action<RpcStatus, PushTestResponse?> tested = static (status, response) => {
        if (status != RpcStatus.SUCCESS) Log.Error("StateService TestPush send failed");
        else if (response is { Status: true }) Log.Info($"StateService TestPush: {response.Message}");
        else Log.Error($"StateService TestPush: {response?.Message}");
    };

    /// <summary>
    /// The owner has to be an AvatarEntity: the null-forgiving mark only quiets the compiler and
    /// checks nothing.
    /// </summary>
    AvatarEntity Avatar => GetOwner<AvatarEntity>()!;

    public void RegisterPushServiceAsync(Action<bool>? callback = null) {
        var request = new PushServiceRegisterRequest { EndpointId = Avatar.Id, GameServerId = Avatar.GameServer.ServerName, IsAvatar = true };
        Ask<PushServiceRegisterRequest, PushServiceRegisterResponse>("register", request, callback);
    }

    public void SubscribePushService(string topic, Action<bool>? callback = null) {
        var request = new PushServiceSubscribeRequest { EndpointId = Avatar.Id, Topic = topic };
        Ask<PushServiceSubscribeRequest, PushServiceSubscribeResponse>("subscribe", request, callback);
    }

    void Ask<M, R>(string method, M request, Action<bool>? callback) where R : MicroResponse =>
        Avatar.GameServer.CallService<M, R>(PushService, method, request, (status, response) => {
            bool isOk = ServiceUtil.IsResponseOk(status, response, out _);
            if (isOk) Log.Info($"PushService-{method} micro rpc success");
            else Log.Error($"PushService-{method} micro rpc failure");
            // Reached on failure too, so the caller learns of either outcome, but not of the
            // reason, which is discarded above.
            callback.Tell(isOk);
        });

    /// <summary>Asks for a push to <see cref="OnTestPush"/>, to see whether pushes arrive.</summary>
    public void TestPush() =>
        Avatar.GameServer.CallService("StateService", "TestPush",
            new PushTestRequest { EntityId = Avatar.Id }, tested, null, new RouteOptions { Hint = Avatar.Id });

    [RpcMethod(RpcKind.SRV_PUSH_STUB)]
    public void OnTestPush(OnPushContext ctx, int a, int b, int c) =>
        Log.Info($"OnTestPush service_name: {ctx.ServiceName}, msg_uuid: {ctx.MessageUUID}, {a} {b} {c}");

    [RpcMethod(RpcKind.SRV_PUSH_STUB)]
    public void OnTestPushTopic(OnPushContext ctx, int a, int b, int c) =>
        Log.Info($"OnTestPushTopic service_name: {ctx.ServiceName}, msg_uuid: {ctx.MessageUUID}, {a} {b} {c}");
}
