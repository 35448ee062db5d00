using System.Globalization;
using Kestrix.Core;
using Kestrix.Logging;
using MessagePack;

namespace Kestrix.Common.Micro.Internal;

/// <summary>Pushes to players, clusters, topics and the world. Only the reliable ones are repeated until somebody has them.</summary>
public sealed partial class MicroServiceManager {
    const string PushService = "PushService";
    const int MaxRetries = 10;
    const int FirstDelayMs = 100, LongestDelayMs = 3200;

    public void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        Notify(true, PushType.PUSH_ORG_TYPE_ENTITY, entityIds, "NotifyClientPlayer, but entityIds is empty", serviceName, methodName, args);

    public void NotifyClientWorld(string serviceName, string methodName, params object?[] args) =>
        PushGate(true, PushType.PUSH_ORG_TYPE_WORLD, [], serviceName, methodName, args);

    public void NotifyClientCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) =>
        Notify(true, PushType.PUSH_ORG_TYPE_CLUSTER, Texts(clusterIds), "NotifyClientCluster, but clusterIds is empty", serviceName, methodName, args);

    public void NotifyClientTopic(string[] topics, string serviceName, string methodName, params object?[] args) =>
        Notify(true, PushType.PUSH_ORG_TYPE_TOPIC, topics, "NotifyClientTopic, but topics is empty", serviceName, methodName, args);

    public void NotifyServerPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args) =>
        Notify(false, PushType.PUSH_ORG_TYPE_ENTITY, entityIds, "NotifyServerPlayer, but entityIds is empty", serviceName, methodName, args);

    public void NotifyServerWorld(string serviceName, string methodName, params object?[] args) =>
        PushGate(false, PushType.PUSH_ORG_TYPE_WORLD, [], serviceName, methodName, args);

    public void NotifyServerCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args) =>
        Notify(false, PushType.PUSH_ORG_TYPE_CLUSTER, Texts(clusterIds), "NotifyServerCluster, but clusterIds is empty", serviceName, methodName, args);

    public void NotifyServerTopic(string[] topics, string serviceName, string methodName, params object?[] args) =>
        Notify(false, PushType.PUSH_ORG_TYPE_TOPIC, topics, "NotifyServerTopic, but topics is empty", serviceName, methodName, args);

    public void NotifyServerSingleton(string[] typeNames, string serviceName, string methodName, params object?[] args) =>
        PushGate(false, PushType.PUSH_ORG_TYPE_SINGLETON, typeNames, serviceName, methodName, args);

    static string[] Texts(int[] ids) => [.. ids.Select(id => id.ToString(CultureInfo.InvariantCulture))];

    void Notify(bool isToClient, string orgType, string[] targets, string warningIfNone, string serviceName, string methodName, object?[] args) {
        if (targets.Length == 0) Log.Warn(warningIfNone);
        else PushGate(isToClient, orgType, targets, serviceName, methodName, args);
    }

    void PushGate(bool isToClient, string orgType, string[] targets, string serviceName, string methodName, object?[] args) {
        var push = new UnreliablePushRequest {
            IsToClient = isToClient, OrgType = orgType, OrgIds = targets, Service = serviceName, Method = methodName, Params = PackArray(args)
        };
        RouteOptions? route = targets.Length > 0 ? new RouteOptions { Hint = targets[0] } : null;
        CallService<UnreliablePushRequest, UnreliablePushResponse>(PushService, "unreliablePush", push, null, null, route, null);
    }

    static byte[] PackArray(object?[] args) {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        writer.WriteArrayHeader(args.Length);
        Utils.PackVarRpcParameters(ref writer, args);
        return GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer).ToArray();
    }

    /// <summary>To one entity, again and again until the push service has it.</summary>
    public void ReliablePush(string uuid, string entityId, string serviceName, string methodName, long expireAt, params object?[] args) {
        var push = new CommitAndPushReq {
            Owner = entityId, Method = methodName, Params = PackArray(args), Service = serviceName, MsgId = uuid, TTL = expireAt
        };
        StartRetryPush(push, new RouteOptions { Hint = entityId }, 0, FirstDelayMs);
    }

    void StartRetryPush(CommitAndPushReq push, RouteOptions route, int retries, int delayMs) =>
        CallService<CommitAndPushReq, MicroResponse>(PushService, "commitAndPush", push, (status, reply) => {
        if (ServiceUtil.IsResponseOk(status, reply, out string message)) {
            Log.Info($"reliable push success, entity: {push.Owner}, method: {push.Method}, uuid: {push.MsgId}");
        } else if (retries >= MaxRetries) {
            Log.Error($"reliable push finally failed, entity: {push.Owner}, method: {push.Method}, uuid: {push.MsgId}, reason: {message}");
        } else {
            int next = Math.Min(2 * delayMs, LongestDelayMs);
            Log.Warn($"reliable push retrying, count: {retries + 1}, entity: {push.Owner}, method: {push.Method}, uuid: {push.MsgId}, reason: {message}");
            TimerManager.Instance.AddTimer(TimeSpan.FromMilliseconds(next), _ => StartRetryPush(push, route, retries + 1, next));
        }
    }, null, route, null);
}
