using Kestrix.Base;
using Kestrix.Core.IO;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>One KCP connection, as its handler sees it.</summary>
public sealed class KcpConnection(KcpSocket kcpSocket) : IConnection {
    static readonly Action<ArraySegment<byte>> ReturnSendDataToPool = data => IOManager.ArrayPool.Return(data.Array!);

    readonly KcpSocket _kcpSocket = kcpSocket;
    readonly byte[] _readBuf = new byte[1024];
    IConnectionHandler? _handler;
    volatile bool aborted;

    public void SetHandler(IConnectionHandler handler) => _handler = handler;

    public IConnectionHandler? GetHandler() => _handler;

    public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) =>
        _kcpSocket.Send(new ArraySegment<byte>(data, startIndex, byteCount), pooled ? ReturnSendDataToPool : null);

    public void Abort() {
        aborted = true;
        _kcpSocket.Close();
    }

    /// <summary>Starts reading.</summary>
    public void Process(IExecutor recvLoop) => recvLoop.ExecuteAsync(() => _ = ReadAsync());

    async Task ReadAsync() {
        try {
            // Without a context: the socket resumes its reader on the receiving loop.
            while (!aborted && await _kcpSocket.Receive(_readBuf).ConfigureAwait(false) is > 0 and int count) _handler!.OnMessage(_readBuf, count);
            if (!aborted) Log.Warn("read 0 bytes");
        } catch (Exception e) {
            Log.Exception(e, $"{e}, reading error: ");
            // Else it would live on, and tell the gate so.
            _kcpSocket.Close();
        }
        try {
            _handler!.OnDisconnected();
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }
}
