using System.Net.Sockets;
using Kestrix.Base;
using Kestrix.Core.IO;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>One TCP connection: a loop that reads, and a loop that writes what any thread queued.</summary>
public sealed class TcpConnection : IConnection, IOpenConnection {
    const int ReadBufferSize = 1024;
    const int WriteBufferSize = 65536;
    const int ReadsPerTurn = 32;

    readonly Socket socket;
    readonly string _ip;
    readonly int _port;
    readonly byte[] _readBuf = new byte[ReadBufferSize];
    readonly IExecutor recvLoop;
    readonly LoopQueue<SendItem> _sendQueue;
    readonly LoopSocketArgs read;
    readonly LoopSocketArgs write;
    readonly MockSends? mock;
    IConnectionHandler? _handler;
    volatile bool aborted, isLeaving;
    int reported;
    Task? _readingTask;
    Task? _writingTask;

    /// <summary>Gathers small sends; rented while there are several at once.</summary>
    byte[]? _writeBuf;
    int _writePos;

    internal TcpConnection(string ip, int port, Socket socket) {
        (_ip, _port, this.socket) = (ip, port, socket);
        IExecutor sendLoop = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkSend);
        recvLoop = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkRecv);
        _sendQueue = new LoopQueue<SendItem>(sendLoop, Release);
        write = new LoopSocketArgs(sendLoop);
        read = new LoopSocketArgs(recvLoop);
        read.SetBuffer(_readBuf, 0, ReadBufferSize);
        if (KestrixMockConfig.SEnableMockState) mock = new MockSends(ip, port, Queue, Abort);
    }

    public void SetHandler(IConnectionHandler handler) => _handler = handler;

    public IConnectionHandler? GetHandler() => _handler;

    /// <summary>Starts both loops.</summary>
    public void Process() {
        _readingTask = StartOn(ExecutorWorkerFlavor.NetworkRecv, ReadAsync);
        _writingTask = StartOn(ExecutorWorkerFlavor.NetworkSend, WriteAsync);
        IOManager.Instance.OpenConnections.Add(this);
        Task.WhenAll(_readingTask, _writingTask).ContinueWith(_ => {
            IOManager.Instance.OpenConnections.Remove(this);
            mock?.End();
            Close(socket);
            read.Dispose();
            write.Dispose();
        }, TaskScheduler.Default);
    }

    static Task StartOn(ExecutorWorkerFlavor flavor, Func<Task> loop) =>
        Task.Factory.StartNew(loop, CancellationToken.None, TaskCreationOptions.None, IOManager.Instance.GetTaskScheduler(flavor)).Unwrap();

    async Task ReadAsync() {
        try {
            // A peer that goes on sending after a shutdown would still be heard.
            for (int reads = 1; !aborted; reads++) {
                if (socket.ReceiveAsync(read)) await read.Done;
                if (read.SocketError != SocketError.Success) throw new SocketException((int)read.SocketError);
                if (read.BytesTransferred == 0) {
                    Log.Info("read eof, break");
                    break;
                }
                try {
                    if (!isLeaving) _handler!.OnMessage(_readBuf, read.BytesTransferred);
                } catch (Exception e) {
                    Log.Exception(e, $"Handle message failed! {_ip}:{_port}");
                }
                if (reads % ReadsPerTurn == 0) await read.Done.NextTurn();
            }
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            Log.Info($"{_ip}:{_port} connection closed, stop reading: {e.Message}");
        } catch (Exception e) {
            Log.Error($"{_ip}:{_port} reading error: {e}");
        }
        // Nobody answers any more: what is queued goes out if it can, then the writing ends too.
        CloseSendQueue();
        Report();
    }

    void Report() {
        if (Interlocked.Exchange(ref reported, 1) != 0) return;
        try {
            _handler!.OnDisconnected();
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) {
        ArgumentOutOfRangeException.ThrowIfNegative(startIndex);
        ArgumentOutOfRangeException.ThrowIfNegative(byteCount);
        ArgumentOutOfRangeException.ThrowIfGreaterThan(byteCount, data.Length - startIndex);
        var item = new SendItem(data, startIndex, byteCount, pooled);
        if (mock != null) mock.Send(item);
        else Queue(item);
    }

    /// <summary>False when the connection takes nothing more; a pooled array has then gone back.</summary>
    bool Queue(SendItem item) {
        if (_sendQueue.TryWrite(item)) return true;
        Release(item);
        return false;
    }

    static void Release(SendItem item) {
        if (item.Pooled) IOManager.ArrayPool.Return(item.Data);
    }

    /// <summary>Takes no more sends; the writing loop ends when it has written what is queued.</summary>
    public void CloseSendQueue() => _sendQueue.Complete();

    /// <summary>Gathers small sends while more are waiting, so that a burst costs one write.</summary>
    async Task WriteAsync() {
        try {
            while (true) {
                while (_sendQueue.TryRead(out SendItem item)) {
                    bool alone = _writePos == 0 && _sendQueue.IsEmpty;
                    try {
                        if (_writePos + item.ByteCount > WriteBufferSize) await FlushAsync();
                        if (alone || item.ByteCount > WriteBufferSize) {
                            await WriteAsync(item.Data, item.StartIndex, item.ByteCount);
                        } else {
                            _writeBuf ??= IOManager.ArrayPool.Rent(WriteBufferSize);
                            item.Data.AsSpan(item.StartIndex, item.ByteCount).CopyTo(_writeBuf.AsSpan(_writePos));
                            _writePos += item.ByteCount;
                        }
                    } finally {
                        Release(item); // written or dropped
                    }
                }
                await FlushAsync();
                if (_sendQueue.IsCompleted && _sendQueue.IsEmpty) break;
                await _sendQueue.Signal;
            }
        } catch (Exception e) {
            Log.Info($"{_ip}:{_port} write failed: {e.Message}");
            // Ends the reading too, so that the disconnect is reported.
            ShutDown(socket);
        }
        _sendQueue.End();
        ReturnWriteBuffer();
        Log.Info("stop writing");
    }

    async ValueTask FlushAsync() {
        if (_writePos == 0) return;
        await WriteAsync(_writeBuf!, 0, _writePos);
        _writePos = 0;
        if (_sendQueue.IsEmpty) ReturnWriteBuffer();
    }

    void ReturnWriteBuffer() {
        if (_writeBuf == null) return;
        IOManager.ArrayPool.Return(_writeBuf);
        _writeBuf = null;
    }

    async ValueTask WriteAsync(byte[] data, int start, int count) {
        while (count > 0) {
            write.SetBuffer(data, start, count);
            if (socket.SendAsync(write)) await write.Done;
            if (write.SocketError != SocketError.Success) throw new SocketException((int)write.SocketError);
            start += write.BytesTransferred;
            count -= write.BytesTransferred;
        }
    }

    /// <summary>Shuts both directions down at once; the loops then end and the disconnect is reported.</summary>
    public void Abort() {
        aborted = true;
        ShutDown(socket);
        CloseSendQueue();
    }

    internal static void ShutDown(Socket socket, SocketShutdown what = SocketShutdown.Both) {
        lock (socket) {
            try {
                socket.Shutdown(what);
            } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
                // Not connected any more: that is what was wanted.
            }
        }
    }

    /// <summary>
    /// Never during a shutdown, which already wakes the loops before it returns: the socket would then be reset, and the peer lose what it hasn't read.
    /// </summary>
    internal static void Close(Socket socket) {
        lock (socket) socket.Dispose();
    }

    /// <summary>
    /// Lets what is queued go out, then reads on into nothing until the peer has closed, too: a socket that is closed with something unread in it takes back
    /// what the peer hasn't got yet. Each of the two within the limit.
    /// </summary>
    internal async Task LeaveAsync(int timeoutMs) {
        CloseSendQueue();
        Task writing = _writingTask ?? Task.CompletedTask;
        if (await Task.WhenAny(writing, Task.Delay(timeoutMs)).ConfigureAwait(false) == writing) {
            isLeaving = true;
            ShutDown(socket, SocketShutdown.Send);
            recvLoop.ExecuteAsync(Report);
            await WaitForExitAsync(timeoutMs).ConfigureAwait(false);
        }
        Abort();
    }

    /// <summary>Done when both loops have ended, or the time has passed.</summary>
    public async Task WaitForExitAsync(int timeoutMs) {
        Log.Info($"wait for tcp loops to exit begin, {_ip}:{_port}");
        Task all = Task.WhenAll(_readingTask ?? Task.CompletedTask, _writingTask ?? Task.CompletedTask);
        if (await Task.WhenAny(all, Task.Delay(timeoutMs)).ConfigureAwait(false) != all) {
            Log.Warn($"tcp reading/writing task did not exit within {timeoutMs}ms, {_ip}:{_port}");
        }
        Log.Info($"wait for tcp loops to exit end, {_ip}:{_port}");
    }

    async Task IOpenConnection.CloseAsync() {
        await LeaveAsync(Timeout.Infinite).ConfigureAwait(false);
        await Task.WhenAll(_readingTask!, _writingTask!).ConfigureAwait(false);
    }

    void IOpenConnection.ForceClose() => Close(socket);

    internal readonly record struct SendItem(byte[] Data, int StartIndex, int ByteCount, bool Pooled);
}
