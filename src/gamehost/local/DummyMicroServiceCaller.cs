/*
 * Replaces remote services within one process by turning two kinds of request into pushes to the
 * same GameServer: messages to an avatar and avatar heartbeats. Push packs them in the layout that
 * OnMicroServicePush unpacks and queues them on IOManager, so the receiver runs later and its
 * failure doesn't reach the sender. The remaining calls end in Refuse, which throws or does
 * nothing depending on makeSound.
 */
using System.Runtime.CompilerServices;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Core;
using MessagePack;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// The services of a server in the process: it only finds players' figures for their channels and calls. Anything else raises an error, or
/// is silently never answered.
/// </summary>
sealed class DummyMicroServiceCaller(GameServer gameServer, bool makeSound) : IMicroServiceServerCaller, IPlayerServiceCaller {
    readonly GameServer _gameServer = gameServer;
    /// <summary>
    /// True makes Refuse throw; false lets unsupported calls return as if accepted, with their
    /// callbacks never run.
    /// </summary>
    readonly bool _makeSound = makeSound;
    ulong playerCalls;

    public void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) {
        // Only the type of the request decides; the names of service and method are not looked at.
        if (request is not EntityMessageRequest message) {
            Refuse();
            return;
        }
        string method = message.Method!;
        // Writes the method's name and then its arguments as one binary value, the order in which
        // RefuseChannelOfAvatar reads them. ToArray is needed because SendToAvatar returns the
        // rented array to its pool right after this call, long before the push is read.
        Push([message.AvatarId!], AvatarServiceConstants.ENTITY_MESSAGE_HANDLER_NAME, new RpcArguments().And(method).And(message.Parameters.ToArray()));
        // Reports success even if no such avatar exists, since the push has only been queued. The
        // cast goes through object because R is unconstrained; an R that doesn't fit
        // EntityMessageResponse throws inside the queued action.
        if (callback != null) IOManager.Instance.ExecuteAsync(() => callback(RpcStatus.SUCCESS, (R?)(object)new EntityMessageResponse()));
    }

    public ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) {
        // The keys of the map are the ids of the target avatars, and all of them share one push.
        if (request is AvatarChannelHeartbeatRequest beats)
            Push([.. beats.HeartbeatMap!.Keys], AvatarServiceConstants.CHANNEL_HEARTBEAT_HANDLER_NAME, new RpcArguments().And(beats));
        else Refuse();
        return 0;
    }

    /// <summary>As the avatar service sends it, and not before the caller is done.</summary>
    void Push<TArguments>(string[] avatarIds, string method, TArguments arguments) where TArguments : struct, IRpcArguments {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        // The header must be there, because OnMicroServicePush skips one before it takes the body.
        writer.WriteArrayHeader(1); // nobody counts them
        arguments.Write(ref writer);
        // Copied out of the writer at once, as the queued action reads it only later, when the
        // writer may be in use again.
        byte[] parameters = GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
        var context = new OnPushContext("", AvatarServiceConstants.INNER_AVATAR_SERVICE_NAME, PushType.PUSH_ORG_TYPE_ENTITY);
        IOManager.Instance.ExecuteAsync(() => _gameServer.OnMicroServicePush(avatarIds, context, method, parameters));
    }

    /// <summary>
    /// The compiler fills in the calling method's name: Refuse() inside ReliablePush passes
    /// "ReliablePush", so the error names the missing operation.
    /// </summary>
    void Refuse([CallerMemberName] string what = "") {
        if (_makeSound) throw InProcess.Lacks(what);
    }

    /// <summary>Each has a number of its own, so that each caller hears of its time-out.</summary>
    public ulong CallByPlayer<TRequest>(
        string avatarId, string serviceName, string methodName, TRequest request, string? callbackName, RequestOptions? options, RouteOptions? routeOptions) {
        // Refuses before counting, so a call that throws uses up no number. With makeSound false
        // the first call returns 1 and the next 2.
        Refuse();
        return ++playerCalls;
    }

    public ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) {
        // If this doesn't throw, the caller gets 0 and the callback is never run.
        Refuse();
        return 0;
    }

    public void RequireAuthAsync(string id, Action<RpcStatus, ServerMicroInvoker.GetAuthResponse?>? callback) => Refuse();
    public void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyClientWorld(string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyClientCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyClientTopic(string[] topics, string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyServerPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyServerWorld(string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyServerCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyServerTopic(string[] topics, string serviceName, string methodName, params object?[] args) => Refuse();
    public void NotifyServerSingleton(string[] typeNames, string serviceName, string methodName, params object?[] args) => Refuse();
    public void ReliablePush(string uuid, string entityId, string serviceName, string methodName, long expireAt, params object?[] args) => Refuse();
}
