namespace Kestrix.GameHost;

/// <summary>The gates that clients come through, and the hubs that lead to other clusters.</summary>
public interface ICluster {
    IGateProxy? GetRandomGateProxy();
    IGateProxy? GetGateProxy(string gateId);
    List<IGateProxy> GetRandomGateProxies(int n);
    IReadOnlyCollection<IGateProxy> GetAllGateProxies();

    /// <summary>Tells the gate which server the client's session belongs to now.</summary>
    void UpdateClientRoute(string gateId, byte[] binarySessionId, string gameServerName);
    IClientProxy CreateClientProxy(string ip, int port, string gateId, ReadOnlySpan<byte> sessionId);
    void RemoveClientProxy(IClientProxy client);
    IHubProxy? GetHubProxy(string hubId);
    IHubProxy? GetRandomHubProxy();
    void NotifyClusterManagerOnStart();
    void NotifyClusterManagerCanBeClosed();
}
