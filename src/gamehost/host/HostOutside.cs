/*
 * Gives entities one object for services, documents, transport and cluster. Apart from
 * SendToAvatar, the methods hand their arguments unchanged to MicroImpl, StoreImpl, TransportImpl
 * or ClusterImpl, so results, timing and errors are those of the implementation in use;
 * BypassStore and DummyMicroServiceCaller implement two of the same interfaces. CallByPlayer also
 * needs MicroImpl to be an IPlayerServiceCaller, or its cast throws. SendToAvatar packs its
 * arguments itself and then takes the ordinary way through CallService.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Core;
using MessagePack;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>The host's services, store, transport and cluster, as its entities use them.</summary>
public sealed partial class GameServer : IMicroServiceServerCaller, IStore, ITransport {
    public void RequireAuthAsync(string id, Action<RpcStatus, ServerMicroInvoker.GetAuthResponse?>? callback) => MicroImpl.RequireAuthAsync(id, callback);

    /// <summary>
    /// For requests that are already encoded: bytes go in and bytes come back. The number returned
    /// is the implementation's; DummyMicroServiceCaller gives 0 here.
    /// </summary>
    public ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) =>
        MicroImpl.CallServiceRaw(serviceName, methodName, request, callback, options, routeOptions, ctx);

    /// <summary>
    /// Typed in both directions and without a return value, so the callback is the only way to
    /// learn the outcome. With a literal null as callback R can't be inferred, and the caller has
    /// to name both types, as KickOff does.
    /// </summary>
    public void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) =>
        MicroImpl.CallService(serviceName, methodName, request, callback, options, routeOptions, ctx);

    /// <summary>
    /// The request is typed but the answer stays raw bytes, to be decoded by the caller. In-process
    /// heartbeats have to come this way, because DummyMicroServiceCaller takes them in this method
    /// only.
    /// </summary>
    public ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) =>
        MicroImpl.CallServiceExt(serviceName, methodName, request, callback, options, routeOptions, ctx);

    /// <summary>Only with services that know where players are.</summary>
    public ulong CallByPlayer<TRequest>(
        string avatarId, string serviceName, string methodName, TRequest request, string? callbackName,
        RequestOptions? options = null, RouteOptions? routeOptions = null) =>
        ((IPlayerServiceCaller)MicroImpl).CallByPlayer(avatarId, serviceName, methodName, request, callbackName, options, routeOptions);

    /// <summary>
    /// The params array is passed on as it is and not wrapped again: a call ending in 1, "a"
    /// reaches MicroImpl as two arguments, not as one array. The other notify methods rely on the
    /// same rule.
    /// </summary>
    public void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        MicroImpl.NotifyClientPlayer(entityIds, serviceName, methodName, args);
    public void NotifyClientWorld(string serviceName, string methodName, params object?[] args) => MicroImpl.NotifyClientWorld(serviceName, methodName, args);
    public void NotifyClientCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) =>
        MicroImpl.NotifyClientCluster(clusterIds, serviceName, methodName, args);
    public void NotifyClientTopic(string[] topics, string serviceName, string methodName, params object?[] args) =>
        MicroImpl.NotifyClientTopic(topics, serviceName, methodName, args);
    public void NotifyServerPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        MicroImpl.NotifyServerPlayer(entityIds, serviceName, methodName, args);
    public void NotifyServerWorld(string serviceName, string methodName, params object?[] args) => MicroImpl.NotifyServerWorld(serviceName, methodName, args);
    public void NotifyServerCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) =>
        MicroImpl.NotifyServerCluster(clusterIds, serviceName, methodName, args);
    public void NotifyServerTopic(string[] topics, string serviceName, string methodName, params object?[] args) =>
        MicroImpl.NotifyServerTopic(topics, serviceName, methodName, args);
    public void NotifyServerSingleton(string[] typeNames, string serviceName, string methodName, params object?[] args) =>
        MicroImpl.NotifyServerSingleton(typeNames, serviceName, methodName, args);
    /// <summary>
    /// Neither uuid nor expireAt is checked or converted here, so the caller must supply both in
    /// the form that MicroImpl expects.
    /// </summary>
    public void ReliablePush(string uuid, string entityId, string serviceName, string methodName, long expireAt, params object?[] args) =>
        MicroImpl.ReliablePush(uuid, entityId, serviceName, methodName, expireAt, args);

    /// <summary>
    /// The callback gets a success flag, a string and the result, which may be null: BypassStore
    /// tells false, the key and null.
    /// </summary>
    public void DbFindDoc(
        string db, string collection, BsonDocument query, FindOptions? options,
        Action<bool, string?, List<BsonDocument>?>? callback, string? entityId = null) =>
        StoreImpl.DbFindDoc(db, collection, query, options, callback, entityId);

    /// <summary>
    /// The callback is not certain to run; BypassStore only logs an update. Don't let anything
    /// essential hang on it without a time-out.
    /// </summary>
    public void DbUpdateDoc(
        string db, string collection, BsonDocument query, BsonDocument update, UpdateOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId = null) =>
        StoreImpl.DbUpdateDoc(db, collection, query, update, options, callback, entityId);

    public void DbDeleteDoc(
        string db, string collection, BsonDocument filter, DeleteOptions? options, Action<bool, string?, long>? callback, string? entityId = null) =>
        StoreImpl.DbDeleteDoc(db, collection, filter, options, callback, entityId);

    public void DbInsertOneDoc(
        string db, string collection, BsonDocument document, InsertOneOptions? options,
        Action<bool, string?, string?>? callback, string? entityId = null) =>
        StoreImpl.DbInsertOneDoc(db, collection, document, options, callback, entityId);

    public void DbInsertManyDoc(string? entityId = null) => StoreImpl.DbInsertManyDoc(entityId);

    /// <summary>
    /// The callback may run before this method returns, as it does for an upsert in BypassStore, so
    /// state that the callback uses must be ready before the call.
    /// </summary>
    public void DbFindAndModifyDoc(
        string db, string collection, BsonDocument query, BsonDocument update, FindAndModifyOptions? options,
        Action<bool, string?, BsonDocument?>? callback, string? entityId = null) =>
        StoreImpl.DbFindAndModifyDoc(db, collection, query, update, options, callback, entityId);

    public void DbCountDoc(
        string db, string collection, BsonDocument query, CountOptions? options, Action<bool, string?, long>? callback, string? entityId = null) =>
        StoreImpl.DbCountDoc(db, collection, query, options, callback, entityId);

    /// <summary>
    /// Without a timeout null is passed on, which leaves the choice to the transport.
    /// </summary>
    public void RegisterGlobalEntity(string name, ServerEntity entity, Action<bool, string>? callback, TimeSpan? timeout = null, bool crossCluster = false) =>
        TransportImpl.RegisterGlobalEntity(name, entity, callback, timeout, crossCluster);

    /// <summary>
    /// Null is a possible result, so callers must check it before sending.
    /// </summary>
    public Mailbox? GetGlobalMailbox(string name) => TransportImpl.GetGlobalMailbox(name);

    public void UpdateClientRoute(string gateId, byte[] sessionId, string gameServerName) => ClusterImpl.UpdateClientRoute(gateId, sessionId, gameServerName);

    /// <summary>
    /// The session id is a span and can't be stored as such; an implementation that keeps it has to
    /// copy the bytes during the call.
    /// </summary>
    public IClientProxy CreateClientProxy(string ip, int port, string gateId, ReadOnlySpan<byte> sessionId) =>
        ClusterImpl.CreateClientProxy(ip, port, gateId, sessionId);

    public void RemoveClientProxy(IClientProxy client) => ClusterImpl.RemoveClientProxy(client);

    public void NotifyClusterManagerOnStart() => ClusterImpl.NotifyClusterManagerOnStart();

    public void NotifyClusterManagerCanBeClosed() => ClusterImpl.NotifyClusterManagerCanBeClosed();

    /// <summary>The avatar service knows where the figure is. The arguments travel one after the other.</summary>
    internal void SendToAvatar<TArguments>(
        string avatarId, string methodName, TArguments arguments, Action<RpcStatus, EntityMessageResponse?>? callback)
        where TArguments : struct, IRpcArguments {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        // A view into the writer's memory, not a copy. It has to be copied out before CallService,
        // whose own serialising could write there again.
        ReadOnlySpan<byte> written = GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer);
        int length = written.Length;
        // A rented array can be longer than asked: 100 bytes may come in an array of 128. The
        // length is therefore kept and bounds the segment below, or leftovers of an earlier use
        // would be sent too.
        byte[] parameters = IOManager.ArrayPool.Rent(length);
        written.CopyTo(parameters);
        // With finally the array goes back to the pool even when the call throws. In return, no
        // implementation of CallService may touch Parameters after it has returned;
        // DummyMicroServiceCaller copies them for that reason.
        try {
            var request = new EntityMessageRequest { AvatarId = avatarId, Method = methodName, Parameters = new ArraySegment<byte>(parameters, 0, length) };
            // The avatar's id is also the hint, so calls for one avatar carry the same routing
            // key. The callback may be null, as it is for channel resets and refusals.
            CallService(ServiceNames.AVATAR_SERVICE, "SendEntityMessage", request, callback, null, new RouteOptions { Hint = avatarId });
        } finally {
            IOManager.ArrayPool.Return(parameters); // the request has been written by now
        }
    }
}
