using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.Protocol;

namespace Kestrix.GameHost;

/// <summary>
/// One connected client, for the game's own code. A figure gets a new one with each client, so don't keep it. Its broadcasts reach many
/// clients with one message for each gate. All calls also take up to seven plain arguments.
/// </summary>
public sealed class ClientStub(IClientProxy clientProxy) {
    [ThreadStatic] static Dictionary<IGateHandler, SessionList>? _handlerDict;

    readonly IClientProxy _clientProxy = clientProxy;

    [PlainArguments]
    public void CallClient<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments =>
        _clientProxy.Call(methodName, arguments);

    /// <summary>Sends a typed game message.</summary>
    public void CallClientRaw(uint msgId, ReadOnlySpan<byte> msg) => _clientProxy.CallRpcMessage(msgId, msg);

    /// <summary>Values that broadcasts choose their clients by.</summary>
    public void SetFilterKvs(Dictionary<string, object?> values) => _clientProxy.SetFilterKvs(values);

    public void UnsetFilterKeys(IReadOnlyCollection<string> keys) => _clientProxy.UnsetFilterKeys(keys);

    [PlainArguments]
    public static void BroadcastToClients<TArguments>(IEnumerable<ClientStub> clients, string methodName, TArguments arguments)
        where TArguments : struct, IRpcArguments =>
        Broadcast(clients, (methodName, arguments), static (gate, sessionIds, call) => gate.BroadcastToClient(sessionIds, call.methodName, call.arguments));

    public static void BroadcastToClientsRaw(IEnumerable<ClientStub> clients, uint msgId, ReadOnlyMemory<byte> msg) =>
        Broadcast(clients, (msgId, msg), static (gate, sessionIds, message) => gate.BroadcastToClientRaw(sessionIds, message.msgId, message.msg));

    static void Broadcast<T>(IEnumerable<ClientStub> clients, T what, Action<IGateHandler, SessionList, T> send) {
        Dictionary<IGateHandler, SessionList> gates = _handlerDict ??= [];
        try {
            GroupClientsByHandler(clients, gates);
            foreach ((IGateHandler gate, SessionList sessionIds) in gates) send(gate, sessionIds, what);
        } finally {
            foreach (SessionList sessionIds in gates.Values) ObjectPoolManager.Instance.GetObjectPool<SessionList>().Return(sessionIds);
            gates.Clear();
        }
    }

    /// <summary>A client that no gate serves is left out.</summary>
    static void GroupClientsByHandler(IEnumerable<ClientStub> clients, Dictionary<IGateHandler, SessionList> gates) {
        foreach (ClientStub client in clients) {
            if (client._clientProxy is not { GateHandler: { } gate, BinarySessionId: { } sessionId }) continue;
            if (!gates.TryGetValue(gate, out SessionList? sessionIds))
                gates.Add(gate, sessionIds = ObjectPoolManager.Instance.GetObjectPool<SessionList>().Get());
            sessionIds.Add(sessionId);
        }
    }

    sealed class SessionList : List<ByteString>, IResettable {
        public bool TryReset() {
            Clear();
            return true;
        }
    }
}
