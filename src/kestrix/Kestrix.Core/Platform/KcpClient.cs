using System.Net;
using System.Net.Sockets;
using Kestrix.Base;
using Kestrix.Core.IO;
using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>Opens one KCP connection.</summary>
public sealed class KcpClient(KcpConfig? config = null) : INetClient {
    readonly KcpConfig _config = config ?? new KcpConfig();
    KcpSocket? _kcpSocket;
    Func<IConnectionHandler>? _connectionFactory;
    KcpConnection? _conn;
    volatile bool disconnected;

    public void ConnectionFactory(Func<IConnectionHandler> factory) => _connectionFactory = factory;

    /// <summary>Refused by the endpoint guard, the call itself throws; every other failure comes through the task.</summary>
    public Task ConnectAsync(string ip, int port) {
        if (!NetworkHooks.AdmitEndpoint(ip, port)) throw new SocketException((int)SocketError.AccessDenied);
        disconnected = false;
        return ConnectAdmittedAsync(ip, port);
    }

    async Task ConnectAdmittedAsync(string ip, int port) {
        var endpoint = new IPEndPoint(IPAddress.Parse(ip), port);
        IExecutor sendLoop = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkSend);
        IExecutor recvLoop = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkRecv);
        _kcpSocket = await KcpUtil.Connect(endpoint, sendLoop, recvLoop, _config).ConfigureAwait(false);
        try {
            if (disconnected) throw new SocketException((int)SocketError.OperationAborted);
            IConnectionHandler handler = _connectionFactory!();
            _conn = new KcpConnection(_kcpSocket);
            handler.SetConnection(_conn);
            try {
                handler.OnConnected();
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
            _conn.Process(recvLoop);
        } catch {
            _kcpSocket.Close();
            throw;
        }
    }

    /// <summary>Waits for nobody; the socket closes when the gate has what was sent.</summary>
    public async Task DisconnectAsync(bool noCallBack) {
        if (noCallBack) _conn?.GetHandler()?.ResetChannelHandler();
        disconnected = true;
        if (_kcpSocket is not { } socket) return;
        await IOManager.Instance.WhenEncodedAsync().ConfigureAwait(false);
        socket.Close();
    }
}
