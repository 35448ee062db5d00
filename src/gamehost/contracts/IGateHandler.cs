using Kestrix.Common;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>
/// Sends one call, or one raw message, to many clients of a gate. All calls also take up to seven plain arguments.
/// </summary>
public interface IGateHandler {
    void BroadcastToClientRaw(IReadOnlyCollection<ByteString> sessionIds, uint msgId, ReadOnlyMemory<byte> msg);
    [PlainArguments]
    void BroadcastToClient<TArguments>(IReadOnlyCollection<ByteString> sessionIds, string name, TArguments arguments) where TArguments : struct, IRpcArguments;
    void BroadcastToAllClientsRaw(uint msgId, ReadOnlyMemory<byte> msg);
    [PlainArguments]
    void BroadcastToAllClients<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments;

    /// <summary>To the clients whose filter values match.</summary>
    void BroadcastByFilterRaw(BroadcastFilter filter, uint msgId, ReadOnlyMemory<byte> msg);
    [PlainArguments]
    void BroadcastByFilter<TArguments>(BroadcastFilter filter, string name, TArguments arguments) where TArguments : struct, IRpcArguments;
}
