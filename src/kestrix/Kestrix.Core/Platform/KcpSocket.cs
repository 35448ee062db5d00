using System.Buffers;
using System.Net;
using System.Net.Sockets;
using Kestrix.Core.IO;
using Kestrix.Logging;
using Kestrix.Platform;

namespace Kestrix.Core.Platform;

/// <summary>
/// Drives one KCP conversation over one connected UDP socket. A loop on the sending thread owns the protocol; everything that
/// other threads want of it, received datagrams too, comes through one queue. The receiving side is in the other file.
/// </summary>
public sealed partial class KcpSocket : IOpenConnection, IDisposable {
    const int SilenceLimitMs = 60_000;
    const int HeartbeatAfterMs = 12_000;
    const int MaxOperationsPerTurn = 128;
    const int TicksPerIdleUpdate = 10;
    internal static int DrainLimitMs = 5_000;           // tests change it

    static readonly ArrayPool<byte> _bufferPool = Kcp.Buffers;

    readonly Socket _udpSocket;
    readonly KcpConfig _kcpConfig;
    readonly ulong _uniqueID;
    readonly uint _convID;
    readonly int _flushThreshold;
    readonly LoopQueue<KcpOperation> _operationChannel;
    readonly Task sendTask;

    Kcp? _kcpInstance;
    int _accumulated;
    internal int _lastRecvTime = Environment.TickCount;
    internal int _lastSendTime = Environment.TickCount;
    int _isClosed, _isClosing, _disposed, updateQueued;

    /// <summary>Something sent is not acknowledged yet, or something received.</summary>
    volatile bool isWaiting;
    int idleTicks;

    /// <summary>Set while a graceful close waits for the peer to have everything.</summary>
    int? drainStart;

    /// <param name="udpSocket">Connected to the peer; belongs to this object from now on.</param>
    /// <param name="sendLoop">Runs the protocol.</param>
    /// <param name="recvLoop">Resumes whoever waits in <see cref="Receive"/>.</param>
    public KcpSocket(Socket udpSocket, IExecutor sendLoop, IExecutor recvLoop, ulong uniqueID, uint convID, KcpConfig? kcpConfig = null) {
        (_udpSocket, _uniqueID, _convID, _kcpConfig) = (udpSocket, uniqueID, convID, kcpConfig ?? new KcpConfig());
        LocalEndPoint = udpSocket.LocalEndPoint;
        RemoteEndPoint = udpSocket.RemoteEndPoint;
        _flushThreshold = _kcpConfig.MTU - 50;
        udpSocket.Blocking = false;

        _operationChannel = new LoopQueue<KcpOperation>(sendLoop, operation => operation.Release());
        _recvDataChannel = new LoopQueue<ArraySegment<byte>>(recvLoop, releaseBuffer);
        var started = new TaskCompletionSource<Task>(TaskCreationOptions.RunContinuationsAsynchronously);
        sendTask = started.Task.Unwrap();
        IOManager.Instance.OpenConnections.Add(this);
        KcpPoller.Add(this);
        sendLoop.ExecuteAsync(() => started.SetResult(ProcessAsync()));
    }

    public EndPoint? LocalEndPoint { get; }
    public EndPoint? RemoteEndPoint { get; }

    public bool IsClosed => Volatile.Read(ref _isClosed) != 0;
    public bool IsClosing => Volatile.Read(ref _isClosing) != 0;

    /// <summary>Called when the protocol fails while nobody is closing.</summary>
    public event Action? OnError;

    /// <summary>Queues bytes from any thread. <paramref name="releaseData"/> gets them back once, whether they were sent or not.</summary>
    public void Send(ArraySegment<byte> data, Action<ArraySegment<byte>>? releaseData) {
        if (IsClosed || IsClosing || !_operationChannel.TryWrite(new KcpOperation(OperationType.Send, data, releaseData))) releaseData.Tell(data);
    }

    /// <summary>Sends what is queued, waits a while for the peer to have it, then closes.</summary>
    public void Close() {
        if (Interlocked.Exchange(ref _isClosing, 1) != 0) return;
        Log.Info($"beginning graceful close, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
        _operationChannel.TryWrite(new KcpOperation(OperationType.GracefulClose));
    }

    public void Dispose() {
        if (Interlocked.Exchange(ref _disposed, 1) == 0) Close();
    }

    Task IOpenConnection.CloseAsync() {
        Close();
        return sendTask;
    }

    void IOpenConnection.ForceClose() => _operationChannel.TryWrite(new KcpOperation(OperationType.ForceClose));

    /// <summary>Every 10 ms. With nothing on its way, only the heartbeat needs the time, and that not so exactly.</summary>
    internal void Tick() {
        if (isWaiting || ++idleTicks == TicksPerIdleUpdate) QueueUpdate();
    }

    void QueueUpdate() {
        idleTicks = 0;
        // One waiting update is enough, however late the loop is.
        if (!IsClosed && Interlocked.Exchange(ref updateQueued, 1) == 0) _operationChannel.TryWrite(new KcpOperation(OperationType.TimerUpdate));
    }

    async Task ProcessAsync() {
        Log.Info($"starting kcp processing, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
        try {
            _kcpInstance = new Kcp(
                _convID, _kcpConfig.MTU, _kcpConfig.SendWindowSize, _kcpConfig.ReceiveWindowSize, _kcpConfig.Interval, _kcpConfig.Resend, KcpOutput);
            await HandleOperationsAsync();
            Log.Info($"operation queue completed, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
        } catch (Exception e) {
            Log.Warn($"kcp processing error: {e.Message}, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
            if (!IsClosed && !IsClosing) SafeInvokeOnError();
        }
        await EndAsync();
    }

    void SafeInvokeOnError() {
        try {
            OnError?.Invoke();
        } catch (Exception e) {
            Log.Exception(e, $"Error in OnError event handler, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
        }
    }

    /// <summary>Handles what is queued, in batches, and sends what came of it after each.</summary>
    async Task HandleOperationsAsync() {
        while (true) {
            int handled = 0;
            while (handled < MaxOperationsPerTurn && _operationChannel.TryRead(out KcpOperation operation)) {
                Handle(operation);
                handled++;
            }
            if (IsClosed) return;
            FlushKcp();
            if (drainStart is { } start && IsDrained(start)) {
                ForceClose();
                return;
            }
            if (handled == MaxOperationsPerTurn) await _operationChannel.Signal.NextTurn();
            else await _operationChannel.Signal;
        }
    }

    void Handle(in KcpOperation operation) {
        try {
            switch (operation.Type) {
                case OperationType.Send:
                    WriteToKcp(operation.Data);
                    break;
                case OperationType.Input:
                    ExecuteInput(operation.Data);
                    break;
                case OperationType.TimerUpdate:
                    Volatile.Write(ref updateQueued, 0);
                    DoUpdate();
                    break;
                case OperationType.GracefulClose:
                    Log.Info($"processing graceful close operation, waiting for send buffer to drain, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
                    drainStart = Environment.TickCount;
                    break;
                case OperationType.ForceClose:
                    Log.Info($"processing force close operation, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
                    ForceClose();
                    break;
            }
        } finally {
            operation.Release();
        }
    }

    /// <summary>KCP carries a byte stream, so a send may end anywhere in a datagram. Full datagrams leave at once, the rest with the batch.</summary>
    void WriteToKcp(ReadOnlySpan<byte> data) {
        int full = (_accumulated + data.Length) / _flushThreshold * _flushThreshold - _accumulated;
        if (full > 0) {
            _kcpInstance!.Send(data[..full]);
            FlushKcp();
            data = data[full..];
        }
        _kcpInstance!.Send(data);
        _accumulated += data.Length;
    }

    void FlushKcp() {
        _kcpInstance!.Flush((uint)Environment.TickCount);
        isWaiting = _kcpInstance.WaitingToSend > 0 || _kcpInstance.HasToAcknowledge;
        _accumulated = 0;
    }

    void DoUpdate() {
        // While closing, the drain has its own limit.
        if (IsClosed || (drainStart == null && !PerformHeartbeatCheck())) return;
        _kcpInstance!.Update((uint)Environment.TickCount);
        CheckForReceivedData();
    }

    /// <summary>Tells a silent peer that we are there; false when the peer has been silent for too long.</summary>
    bool PerformHeartbeatCheck() {
        int now = Environment.TickCount;
        int silence = now - _lastRecvTime;
        if (silence > SilenceLimitMs) {
            Log.Warn($"KCP connection timeout, last recv: {silence}ms ago, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
            Close();
            return false;
        }
        if (now - _lastSendTime > HeartbeatAfterMs) SendDatagram(KcpUtil.KCP_HEARTBEAT_DATA, true);
        return true;
    }

    void KcpOutput(ReadOnlySpan<byte> datagram) {
        if (!IsClosed) SendDatagram(datagram);
    }

    void SendDatagram(ReadOnlySpan<byte> datagram, bool isHeartbeat = false) {
        _lastSendTime = Environment.TickCount;
        _udpSocket.Send(datagram, SocketFlags.None, out SocketError error);
        // A full system buffer costs the datagram, which KCP repeats.
        if (error is SocketError.Success or SocketError.WouldBlock or SocketError.NoBufferSpaceAvailable) return;
        string local = isHeartbeat ? $", local: {LocalEndPoint}" : "";
        Log.Warn($"heartbeat send socket error: {(int)error}, uniqueID: {_uniqueID}{local}, remote: {RemoteEndPoint}");
        // Nobody is there any more. The system says so once, to whoever asks first: the receiving side would end it too.
        if (error == SocketError.ConnectionRefused) _operationChannel.TryWrite(new KcpOperation(OperationType.ForceClose));
    }

    bool IsDrained(int start) {
        int elapsed = Environment.TickCount - start;
        if (elapsed > DrainLimitMs) {
            Log.Info($"graceful close timeout after {elapsed}ms, force closing, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
            return true;
        }
        if (_kcpInstance!.WaitingToSend > 0) return false;
        Log.Info($"send buffer is empty (waitsnd=0), completing graceful close, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
        return true;
    }

    /// <summary>Nothing goes out or comes in any more; the reader still gets what has arrived, then the end.</summary>
    void ForceClose() {
        if (Interlocked.Exchange(ref _isClosed, 1) != 0) return;
        Log.Info($"force closing kcp socket, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
        _recvDataChannel.Complete();
    }

    async Task EndAsync() {
        ForceClose();
        Log.Info($"complete operation channel, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
        _operationChannel.End();

        await KcpPoller.Remove(this);
        Log.Info($"closing UDP socket, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
        _udpSocket.Dispose();
        _kcpInstance?.Dispose();
        IOManager.Instance.OpenConnections.Remove(this);
        Log.Info($"kcp processing ended, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
    }
}
