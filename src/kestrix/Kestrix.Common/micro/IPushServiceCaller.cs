namespace Kestrix.Common.Micro;

/// <summary>Sends calls to clients or servers that the caller need not know: by entity, cluster, topic or kind, or to the whole world.</summary>
public interface IPushServiceCaller {
    void NotifyClientPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args);
    void NotifyClientWorld(string serviceName, string methodName, params object?[] args);
    void NotifyClientCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args);
    void NotifyClientTopic(string[] topics, string serviceName, string methodName, params object?[] args);
    void NotifyServerPlayer(string[] entityIds, string serviceName, string methodName, params object?[] args);
    void NotifyServerWorld(string serviceName, string methodName, params object?[] args);
    void NotifyServerCluster(int[] clusterIds, string serviceName, string methodName, params object?[] args);
    void NotifyServerTopic(string[] topics, string serviceName, string methodName, params object?[] args);
    void NotifyServerSingleton(string[] typeNames, string serviceName, string methodName, params object?[] args);

    /// <summary>Repeated until the entity's server has it, or the time has come that the expiry names.</summary>
    void ReliablePush(string uuid, string entityId, string serviceName, string methodName, long expireAt, params object?[] args);
}
