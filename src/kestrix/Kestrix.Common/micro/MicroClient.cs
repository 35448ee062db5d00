using Kestrix.Base;
using Kestrix.Logging;
using Kestrix.Net;
using Kestrix.Rpc;

namespace Kestrix.Common.Micro;

/// <summary>Hears what becomes of the connection to the micro-service gate.</summary>
public interface IMicroClientListener {
    void OnMicroConnected();
    void OnMicroDisconnected();
    void OnMicroConnectFailed();
}

/// <summary>The connection to the micro-service gate. A new connect, or an end without callback, abandons the one before: it is not heard any more.</summary>
public sealed class MicroClient(MicroInvoker invoker, IMicroClientListener listener, bool isClusterClient) {
    INetClient? _client;
    MicroGateHandler? handler;

    public IMicroClientListener Listener { get; set; } = listener;

    public MicroInvoker Invoker { get; } = invoker;

    /// <summary>A game server, not a player: it needs neither handshake nor heartbeat.</summary>
    public bool IsClusterClient { get; } = isClusterClient;

    internal bool NeedsKey => !IsClusterClient && KestrixFramework.EnableGateEncrypt;

    /// <summary>Speaks on the latest connection; none if there never was one.</summary>
    public IClientGateMicroServiceStub? Stub { get; private set; }

    internal bool IsCurrent(MicroGateHandler handler) => this.handler == handler;

    public void Connect(string host, int port) {
        Disconnect(true);
        var handler = this.handler = new MicroGateHandler(this);
        _client = Connecting.Begin(new ProtobufChannel(handler, NeedsKey), host, port, e => {
            if (!IsCurrent(handler)) return;
            Log.Info($"connect to {host}:{port} failed, message: {e.Message}");
            Listener.OnMicroConnectFailed();
        });
    }

    internal void OnConnected(MicroGateHandler gate) {
        Stub = gate.Stub;
        Listener.OnMicroConnected();
    }

    public void Disconnect(bool noCallback) {
        if (noCallback) {
            handler?.Abandon();
            handler = null;
        }
        if (_client != null) _ = CloseAsync(_client, noCallback);
        _client = null;
    }

    static async Task CloseAsync(INetClient client, bool noCallback) {
        try {
            await client.DisconnectAsync(noCallback).ConfigureAwait(false);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }
}
