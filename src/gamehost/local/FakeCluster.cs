/*
 * Answers each request for a gate with the one FakeGateProxy made at construction, so what is sent
 * through it ends at the given MiniGate. Route updates and removed clients have no effect, and
 * hubs or a cluster manager raise an error.
 */
using Kestrix.Protocol;

namespace Kestrix.GameHost.Fake;

/// <summary>A cluster of one server and one gate, without a way out.</summary>
sealed class FakeCluster(MiniGate miniGate) : ICluster {
    readonly List<IGateProxy> _gateProxies = [new FakeGateProxy(miniGate)];

    public IGateProxy GetRandomGateProxy() => _gateProxies[0];
    public IGateProxy GetGateProxy(string gateId) => _gateProxies[0];
    /// <summary>
    /// The count is ignored: asked for 3, it gives the cluster's own list of one.
    /// </summary>
    public List<IGateProxy> GetRandomGateProxies(int n) => _gateProxies;
    public void UpdateClientRoute(string gateId, byte[] binarySessionId, string gameServerName) { }
    public void RemoveClientProxy(IClientProxy client) { }

    public IReadOnlyCollection<IGateProxy> GetAllGateProxies() => throw InProcess.Lacks();
    public IClientProxy CreateClientProxy(string ip, int port, string gateId, ReadOnlySpan<byte> sessionId) => throw InProcess.Lacks();
    public IHubProxy GetHubProxy(string hubId) => throw InProcess.Lacks();
    public IHubProxy GetRandomHubProxy() => throw InProcess.Lacks();
    public void NotifyClusterManagerOnStart() => throw InProcess.Lacks();
    public void NotifyClusterManagerCanBeClosed() => throw InProcess.Lacks();
}
