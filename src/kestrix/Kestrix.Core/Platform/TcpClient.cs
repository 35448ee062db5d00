using System.Net.Sockets;
using Kestrix.Base;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>Opens one TCP connection.</summary>
public sealed class TcpClient : INetClient {
    const int ConnectTimeoutMs = 5000;
    const int ExitTimeoutMs = 2000;

    // Serves IPv4 and IPv6 alike.
    readonly Socket _tcpClient = new(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
    Func<IConnectionHandler>? _connectionFactory;
    TcpConnection? _conn;

    internal TcpClient(bool enableKeepAlive) {
        if (enableKeepAlive) SocketExt.SetKeepAlive(_tcpClient, 5, 5, 2);
    }

    public void ConnectionFactory(Func<IConnectionHandler> factory) => _connectionFactory = factory;

    /// <summary>Refused by the endpoint guard, the call itself throws; every other failure comes through the task.</summary>
    public Task ConnectAsync(string ip, int port) {
        if (!NetworkHooks.AdmitEndpoint(ip, port)) throw new SocketException((int)SocketError.AccessDenied);
        return ConnectAdmittedAsync(ip, port);
    }

    async Task ConnectAdmittedAsync(string ip, int port) {
        try {
            if (KestrixMockConfig.SEnableMockState && KestrixMockConfig.NeedDisconnect(ip, port)) {
                throw new SocketException((int)SocketError.ConnectionRefused);
            }
            await ConnectSocketAsync(ip, port).ConfigureAwait(false);

            IConnectionHandler handler = _connectionFactory!();
            _conn = new TcpConnection(ip, port, _tcpClient);
            handler.SetConnection(_conn);
            try {
                handler.OnConnected();
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
            _conn.Process();
        } catch {
            _tcpClient.Dispose();
            throw;
        }
    }

    async Task ConnectSocketAsync(string ip, int port) {
        using var timeout = new CancellationTokenSource(ConnectTimeoutMs);
        Log.Info($"tcp client start connect to {ip}:{port}");
        try {
            await _tcpClient.ConnectAsync(ip, port, timeout.Token).ConfigureAwait(false);
        } catch (OperationCanceledException) {
            throw new SocketException((int)SocketError.OperationAborted);
        } catch (SocketException e) when (e.SocketErrorCode == SocketError.TimedOut) {
            throw new SocketException((int)SocketError.OperationAborted);
        }
    }

    public async Task DisconnectAsync(bool noCallBack) {
        if (noCallBack) _conn?.GetHandler()?.ResetChannelHandler();
        if (_conn != null) {
            await IOManager.Instance.WhenEncodedAsync().ConfigureAwait(false);
            await _conn.LeaveAsync(ExitTimeoutMs).ConfigureAwait(false);
            await _conn.WaitForExitAsync(ExitTimeoutMs).ConfigureAwait(false);
        }
        TcpConnection.Close(_tcpClient);
    }

    public void ShutdownReceiveSide() {
        if (_conn != null) _conn.Abort();
        else TcpConnection.ShutDown(_tcpClient);
    }
}
