/*
 * Finds the host's addresses, opens a KCP socket to one of them and ties it to a handler from the
 * factory, which must be set before connecting. Received bytes then reach that handler from the
 * receiving loop. Connecting and disconnecting share the socket and a flag, so a disconnect can
 * also end an attempt that is still under way.
 */
using System.Net;
using System.Net.Sockets;
using Engine.Net;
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

    /// <summary>An address that the endpoint guard refuses throws here; every other failure comes through the task.</summary>
    public Task ConnectAsync(string ip, int port) {
        bool isAdmitted = Endpoints.IsAdmitted(ip, port);
        // Reset before the first await, so a disconnect that follows this call is not overwritten.
        disconnected = false;
        return ConnectAsync(ip, port, isAdmitted);
    }

    async Task ConnectAsync(string ip, int port, bool isAdmitted) {
        IExecutor sendLoop = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkSend);
        IExecutor recvLoop = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkRecv);
        IPAddress[] known = await Endpoints.Find(ip, port, isAdmitted, CancellationToken.None).ConfigureAwait(false);
        _kcpSocket = await Reach.First(known, (address, _) => KcpUtil.Connect(new(address, port), sendLoop, recvLoop, _config), CancellationToken.None)
            .ConfigureAwait(false);
        try {
            // A disconnect during lookup or handshake may have found no socket and left only this
            // flag; the catch below closes the new one.
            if (disconnected) throw new SocketException((int)SocketError.OperationAborted);
            IConnectionHandler handler = _connectionFactory!();
            _conn = new KcpConnection(_kcpSocket);
            handler.SetConnection(_conn);
            try {
                handler.OnConnected();
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
            // Reading starts after OnConnected, even if that threw, so no message overtakes it.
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
        // Once closing, the socket drops further sends, so frames already handed over must be
        // encoded first.
        await IOManager.Instance.WhenEncodedAsync().ConfigureAwait(false);
        socket.Close();
    }
}
