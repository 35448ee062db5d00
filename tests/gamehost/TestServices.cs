/*
 * Plays the micro services for entities under test. A message for a player's figure is carried to
 * whatever entity find returns for its id, and other typed requests go to Handle, which a subclass
 * can override to answer them. Results go through IOManager.ExecuteAsync instead of straight to
 * the callback, so a test has to let that queue run before it looks. Status decides how calls end,
 * while Unanswered makes one method time out whatever Status says. Members that throw
 * NotSupportedException make a test fail when code strays into them.
 */
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Core;
using Kestrix.GameHost;

namespace GameHost.Tests;

/// <summary>Services that know nothing but where players' figures are.</summary>
class TestServices(Func<string, BaseEntity?> find) : IMicroServiceServerCaller {
    /// <summary>How the next calls end, before they reach anybody.</summary>
    public RpcStatus Status { get; set; }

    /// <summary>The one method that nobody answers.</summary>
    public string? Unanswered { get; set; }

    /// <summary>What else was asked for.</summary>
    public List<object> Requests { get; } = [];

    public void CallService<M, R>(
        string serviceName, string methodName, M request, Action<RpcStatus, R?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) {
        // Comes before the look at the request's type, so an entity message can go unanswered too;
        // it is then neither delivered nor noted in Requests.
        if (methodName == Unanswered) {
            IOManager.Instance.ExecuteAsync(() => callback?.Invoke(RpcStatus.TIMEOUT, default));
            return;
        }
        if (request is not EntityMessageRequest message) {
            // Status is taken at the call and kept for the reply, so a subclass may reply much
            // later and the outcome does not shift. Unless it is SUCCESS, the reply object is
            // dropped without a cast to R.
            RpcStatus end = Status;
            Handle(methodName, request!, reply => IOManager.Instance.ExecuteAsync(() => callback?.Invoke(end, end == RpcStatus.SUCCESS ? (R)reply : default)));
            return;
        }
        Assert.Equal(("AvatarService", "SendEntityMessage"), (serviceName, methodName));
        // The avatar's id has to be the routing hint as well; a mismatch throws into the sender
        // and no callback follows.
        Assert.Equal(message.AvatarId, routeOptions!.Hint);
        // Parameters, status and entity are settled before the delivery is queued, so a new Status
        // or another entity under the same id makes no difference to this message.
        byte[] parameters = [.. message.Parameters];
        (RpcStatus status, BaseEntity? entity) = (Status, find(message.AvatarId!));
        IOManager.Instance.ExecuteAsync(() => {
            if (status == RpcStatus.SUCCESS) entity?.CallEntityRpcMethod(RpcKind.SERVER_ONLY, message.Method!, parameters, null);
            // An unknown id still counts as SUCCESS for the service, but Ret then begins with
            // false; ChannelTests expects the sender to make ENTITY_NOT_FOUND of it.
            callback?.Invoke(status, status == RpcStatus.SUCCESS ? (R)(object)new EntityMessageResponse { Ret = [entity != null, ""] } : default);
        });
    }

    /// <summary>
    /// Only notes the request: without an override that calls reply, the caller's callback stays
    /// silent.
    /// </summary>
    protected virtual void Handle(string method, object request, Action<object> reply) => Requests.Add(request);

    public virtual void RequireAuthAsync(string id, Action<RpcStatus, ServerMicroInvoker.GetAuthResponse?>? callback) => throw new NotSupportedException();
    public ulong CallServiceRaw(
        string serviceName, string methodName, byte[] request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) => throw new NotSupportedException();
    public ulong CallServiceExt<M>(
        string serviceName, string methodName, M request, Action<RpcStatus, byte[]?>? callback,
        RequestOptions? options = null, RouteOptions? routeOptions = null, RequestContext? ctx = null) {
        // The answer names what was called and is sent along with a failed Status too. Here Status
        // is read when the queued action runs, not at the call. The returned 7 turns up again as
        // the context's id, as in "7 TIMEOUT Shop.buy".
        var answer = new MicroResponse { Ret = [true, $"{serviceName}.{methodName}"] };
        IOManager.Instance.ExecuteAsync(() => callback?.Invoke(Status, MessagePack.MessagePackSerializer.Serialize(answer)));
        return 7;
    }
    public virtual void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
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
