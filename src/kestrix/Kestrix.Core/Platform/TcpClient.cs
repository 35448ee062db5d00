using System.Net;
using System.Net.Sockets;
using Engine.Net;
using Kestrix.Base;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>Opens one TCP connection.</summary>
public sealed class TcpClient : INetClient {
    const int ConnectTimeoutMs = 5000;
    const int ExitTimeoutMs = 2000;

    readonly bool _enableKeepAlive;
    readonly CancellationTokenSource _ended = new();
    volatile Socket? _tcpClient;                        // once it is connected
    Func<IConnectionHandler>? _connectionFactory;
    TcpConnection? _conn;

    internal TcpClient(bool enableKeepAlive) => _enableKeepAlive = enableKeepAlive;

    public void ConnectionFactory(Func<IConnectionHandler> factory) => _connectionFactory = factory;

    /// <summary>An address that the endpoint guard refuses throws here; every other failure comes through the task.</summary>
    public Task ConnectAsync(string ip, int port) => ConnectAsync(ip, port, Endpoints.IsAdmitted(ip, port));

    async Task ConnectAsync(string ip, int port, bool isAdmitted) {
        try {
            if (KestrixMockConfig.SEnableMockState && KestrixMockConfig.NeedDisconnect(ip, port)) {
                throw new SocketException((int)SocketError.ConnectionRefused);
            }
            var socket = _tcpClient = await ConnectSocketAsync(ip, port, isAdmitted).ConfigureAwait(false);
            if (_ended.IsCancellationRequested) throw new SocketException((int)SocketError.OperationAborted);
            if (_enableKeepAlive) SocketExt.SetKeepAlive(socket, 5, 5, 2);

            IConnectionHandler handler = _connectionFactory!();
            _conn = new TcpConnection(ip, port, socket);
            handler.SetConnection(_conn);
            try {
                handler.OnConnected();
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
            _conn.Process();
        } catch {
            _tcpClient?.Dispose();
            throw;
        }
    }

    async Task<Socket> ConnectSocketAsync(string host, int port, bool isAdmitted) {
        using var timeout = CancellationTokenSource.CreateLinkedTokenSource(_ended.Token);
        timeout.CancelAfter(ConnectTimeoutMs);
        Log.Info($"tcp client start connect to {host}:{port}");
        try {
            IPAddress[] known = await Endpoints.Find(host, port, isAdmitted, timeout.Token).ConfigureAwait(false);
            return await Reach.Connect(known, port, timeout.Token).ConfigureAwait(false);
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
        await _ended.CancelAsync().ConfigureAwait(false);
        if (_tcpClient is { } socket) TcpConnection.Close(socket);
    }

    public void ShutdownReceiveSide() {
        if (_conn != null) _conn.Abort();
        else if (_tcpClient is { } socket) TcpConnection.ShutDown(socket);
    }
}
