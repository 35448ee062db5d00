/*
 * Answers the hosts' service calls within the process. CallService has Answer work out the
 * response and change the state at once, then queues the callback for a later poll. Whatever is
 * meant for a boat goes through Push, which asks hostOf for the host and hands it over there.
 * NotifyClientPlayer turns a notice for a player into the Moved event, from which the subscriber
 * learns where to connect next.
 */
using Engine;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using MessagePack;

namespace Client.Showcase;

/// <summary>The services around the hosts: who is in and where, and a queue in front of the door. Everything in memory, and answered in a later poll.</summary>
sealed class FerryServices(Func<string, GameServer?> hostOf) : IMicroServiceServerCaller {
    readonly Dictionary<string, LoginInfo> sessions = []; // by players: the account or boat that each has
    /// <summary>
    /// Shared by all who query, and lowered by each query. From 2, the first one answers Sequence
    /// 0, Total 1, Waiting 5, and the second Sequence -1, Total 0, Waiting 0.
    /// </summary>
    int waiting = 2;

    /// <summary>A boat has arrived on another host, where its player finds it with this.</summary>
    public event Action<LoginInfo>? Moved;

    public void CallService<M, R>(string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) {
        // Answer runs inside the call, so a request it doesn't know throws at the caller and no
        // callback is queued. The cast to R is made only in the poll, so a response of the wrong
        // type fails there.
        object answer = Answer(methodName, request!);
        IOManager.Instance.ExecuteAsync(() => callback.Tell(RpcStatus.SUCCESS, (R)answer));
    }

    object Answer(string method, object request) {
        // The type of the request decides; the method name matters only where one type serves two
        // calls.
        switch (request) {
            case LoginRequest login:
                // The name inside the token becomes the key and is also what the response returns.
                // A logout has to bring the same name to remove the entry; another name changes
                // nothing.
                string player = MessagePackSerializer.Deserialize<MixedLoginToken>(login.Token).Username!;
                sessions[player] = MessagePackSerializer.Deserialize<LoginInfo>(login.Info);
                return new LoginResponse { Type = "Login", Username = player };
            case LogoutRequest logout:
                sessions.Remove(logout.Username!);
                return new LogoutResponse();
            // Joining and querying send the same type, so the case with the condition must stand
            // before the one without.
            case LoginQueueRequest when method == "loginQueue": return new LoginQueueResponse();
            case LoginQueueRequest:
                waiting--;
                return new QueryQueueResponse { Sequence = waiting - 1, Total = waiting, Waiting = 5 * waiting };
            case LogoutQueueRequest: return new LogoutQueueResponse();
            case RegisterPlayerRequest boat:
                // Replaces the entry under that name instead of adding a second, so a player who
                // had an account there now has the boat.
                sessions[boat.Username!] = MessagePackSerializer.Deserialize<LoginInfo>(boat.PlayerInfo);
                return new RegisterPlayerResponse();
            // This and the next two only acknowledge, and leave sessions as it is.
            case UnregisterPlayerRequest: return new UnregisterPlayerResponse();
            case NotifyMigrateRequest: return new NotifyMigrateResponse();
            case UpdateLoginInfoRequest: return new UpdateLoginInfoResponse();
            case EntityMessageRequest message:
                // The delivery is queued before CallService queues the response. The response
                // therefore doesn't tell whether a host had the boat.
                Push([message.AvatarId!], AvatarServiceConstants.ENTITY_MESSAGE_HANDLER_NAME,
                    new RpcArguments().And(message.Method).And(message.Parameters.ToArray()));
                return new EntityMessageResponse();
            default: throw new NotSupportedException($"there is no {method}");
        }
    }

    /// <summary>Brings it to the hosts that have these boats.</summary>
    void Push<TArguments>(string[] boats, string method, TArguments arguments) where TArguments : struct, IRpcArguments {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        writer.WriteArrayHeader(1);
        arguments.Write(ref writer);
        // The bytes are copied out of the writer's span, which the queued actions couldn't
        // capture, and all boats share the one array.
        byte[] parameters = GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
        var context = new OnPushContext("", AvatarServiceConstants.INNER_AVATAR_SERVICE_NAME, PushType.PUSH_ORG_TYPE_ENTITY);
        // Each boat gets its own action, and hostOf is asked when that runs, so the host that has
        // the boat by then receives it. A boat for which there is no host is passed over.
        foreach (string boat in boats) IOManager.Instance.ExecuteAsync(() => hostOf(boat)?.OnMicroServicePush([boat], context, method, parameters));
    }

    public ulong CallServiceExt<M>(string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) {
        // Only heartbeats with a map have an effect. Each boat in it receives the whole request,
        // not just its own beat: with boats A and B there are two pushes, each with both entries.
        // An empty map pushes nothing. The result is 0 and the callback isn't called, whatever the
        // request.
        if (request is AvatarChannelHeartbeatRequest { HeartbeatMap: { } beats } all)
            Push([.. beats.Keys], AvatarServiceConstants.CHANNEL_HEARTBEAT_HANDLER_NAME, new RpcArguments().And(all));
        return 0;
    }

    /// <summary>
    /// The answer is the same for each id, yet it is queued, so the callback doesn't run inside the
    /// caller's own call.
    /// </summary>
    public void RequireAuthAsync(string id, Action<RpcStatus, ServerMicroInvoker.GetAuthResponse?>? callback) =>
        IOManager.Instance.ExecuteAsync(() => callback.Tell(RpcStatus.SUCCESS, new() { Auth = [1] }));

    /// <summary>
    /// The second argument must be a LoginInfo, and one of another type fails in the poll, not
    /// here. Ids and names aren't looked at: each notice goes to all who subscribed to Moved.
    /// </summary>
    public void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        IOManager.Instance.ExecuteAsync(() => Moved.Tell((LoginInfo)args[1]!));

    // Nobody here asks for these.
    public ulong CallServiceRaw(string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) =>
        throw new NotSupportedException();
    public void NotifyClientWorld(string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void NotifyClientCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void NotifyClientTopic(string[] topics, string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void NotifyServerPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void NotifyServerWorld(string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void NotifyServerCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void NotifyServerTopic(string[] topics, string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void NotifyServerSingleton(string[] typeNames, string serviceName, string methodName, params object?[] args) => throw new NotSupportedException();
    public void ReliablePush(string uuid, string entityId, string serviceName, string methodName, long expireAt, params object?[] args) =>
        throw new NotSupportedException();
}
