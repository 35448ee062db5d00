using Kestrix.GameHost.Fake;

namespace Kestrix.GameHost;

/// <summary>Makes a client and a server that speak to each other inside the process. <see cref="LocalWorld"/> also starts and runs them.</summary>
public static class HostAPI {
    /// <summary>Neither is started yet. Changes of entities are always pushed here.</summary>
    public static (FakeClient Client, FakeServer Server) CreateFakeServer(GameServerOptions? options) {
        options ??= new GameServerOptions();
        options.AOINotifyPolicy = AOINotifyPolicy.PUSH;
        var gate = new MiniGate();
        var server = new FakeServer(gate, options); // first: it may find its file broken
        var client = new FakeClient(gate, !options.DisableFakeServerNoise);
        (gate.FakeClient, gate.FakeServer) = (client, server);
        return (client, server);
    }
}
