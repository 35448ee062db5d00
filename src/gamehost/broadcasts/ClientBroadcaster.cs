using Kestrix.Common;

namespace Kestrix.GameHost;

/// <summary>
/// One call, or one raw message, to all clients of the cluster or to those that a filter chooses. Each gate finds its own.
/// All calls also take up to seven plain arguments.
/// </summary>
public sealed class ClientBroadcaster(GameServer gameServer) {
    readonly GameServer _gameServer = gameServer;

    IEnumerable<IGateHandler> Gates => from gate in _gameServer.ClusterImpl.GetAllGateProxies() where gate.Connected select gate.Handler;

    [PlainArguments]
    public void BroadcastToAllClients<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments {
        foreach (IGateHandler gate in Gates) gate.BroadcastToAllClients(methodName, arguments);
    }

    public void BroadcastToAllClientsRaw(uint msgId, ReadOnlyMemory<byte> msg) {
        foreach (IGateHandler gate in Gates) gate.BroadcastToAllClientsRaw(msgId, msg);
    }

    [PlainArguments]
    public void BroadcastByFilter<TArguments>(BroadcastFilter filter, string methodName, TArguments arguments) where TArguments : struct, IRpcArguments {
        foreach (IGateHandler gate in Gates) gate.BroadcastByFilter(filter, methodName, arguments);
    }

    public void BroadcastByFilterRaw(BroadcastFilter filter, uint msgId, ReadOnlyMemory<byte> msg) {
        foreach (IGateHandler gate in Gates) gate.BroadcastByFilterRaw(filter, msgId, msg);
    }
}
