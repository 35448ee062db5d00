using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Network;
using Kestrix.Logging;

namespace Kestrix.Client;

/// <summary>The player's entity on the server, as one gate connection reaches it.</summary>
public sealed class ServerProxy(GateClientHandler stub) : IServerProxy {
    readonly GateClientHandler _stub = stub;

    public IClientAvatarEntity? Owner { get; set; }

    /// <summary>The channel that the gate made together with the player.</summary>
    public ChannelCS? Channel { get; set; }

    public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        FrameworkProfiler.Tell(name, static (profiler, name) => profiler.BeforeCallRpc(name));
        _stub.CallRpc(null, name, arguments);
        FrameworkProfiler.Tell(name, static (profiler, name) => profiler.AfterCallRpc(name));
    }

    public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) => _stub.CallRpcMessage(msgId, msg);

    public void Invoke(string name, params object?[] args) {
        if (Channel != null) Channel.SendRequest(name, args);
        else Log.Error($"invoke channel, method: {name}, but channel is not setup");
    }
}
