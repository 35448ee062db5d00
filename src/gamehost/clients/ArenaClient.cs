using Kestrix.Common;
using Kestrix.Logging;

namespace Kestrix.GameHost;

/// <summary>What an entity tells its own client alone. Without a client it is lost, with a line in the log.</summary>
public partial class ArenaEntity {
    [PlainArguments]
    public void CallClient<TArguments>(string methodName, TArguments arguments) where TArguments : struct, IRpcArguments {
        if (GetClient() is { } client) client.Call(methodName, arguments);
        else Log.Warn($"{this} CallClient, but no client proxy found, method: {methodName}");
    }

    /// <summary>Sends a typed game message.</summary>
    public void CallClientRaw(uint msgId, ReadOnlySpan<byte> msg) {
        if (GetClient() is { } client) client.CallRpcMessage(msgId, msg);
        else Log.Warn($"{this} CallClientRaw, but not client proxy found, msgId: {msgId}");
    }

    /// <summary>A call over the entity's channel. A delegate as last argument receives the reply.</summary>
    public void InvokeClient(string methodName, params object?[] args) {
        if (GetClient() is { } client) client.Invoke(methodName, args);
        else Log.Warn($"{this} InvokeClient, but no client proxy found, method: {methodName}");
    }
}
