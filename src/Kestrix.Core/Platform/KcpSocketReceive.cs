using System.Net.Sockets;
using System.Runtime.CompilerServices;
using Kestrix.Core.IO;
using Kestrix.Logging;

namespace Kestrix.Core.Platform;

public sealed partial class KcpSocket {
    const int ReceiveBufferSize = 8192;
    const int LargestDatagram = 1500;
    const int MaxUnreadMessages = 100;
    const int ReadsPerTurn = 32;
    const int DumpedBytes = 100;

    static readonly Action<ArraySegment<byte>> s_releaseBuffer = data => _bufferPool.Return(data.Array!);

    /// <summary>Pieces of the received stream that nobody has read yet, each in its own pooled array.</summary>
    readonly LoopQueue<ArraySegment<byte>> _recvDataChannel;
    readonly LoopSocketArgs _udpReceive;
    readonly LoopSignal _roomToReceive;
    int _unreadMessages;

    /// <summary>What the last read left over.</summary>
    ArraySegment<byte> _rest;
    int _reads;

    /// <summary>Reads datagrams back to back into pooled buffers and hands each on as a slice.</summary>
    async Task ReceiveDatagramsAsync() {
        Log.Info($"starting udp receiving, remote: {RemoteEndPoint}");
        byte[] buffer = _bufferPool.Rent(ReceiveBufferSize);
        int offset = 0;
        try {
            for (int datagrams = 1; !IsClosed; datagrams++) {
                // While the reader is behind, the system's buffer fills up and the peer sees the window shut.
                while (Volatile.Read(ref _unreadMessages) >= MaxUnreadMessages && !IsClosed) await _roomToReceive;
                if (IsClosed) break;

                _udpReceive.SetBuffer(buffer, offset, ReceiveBufferSize - offset);
                if (_udpSocket.ReceiveAsync(_udpReceive)) await _udpReceive.Done;
                if (_udpReceive.SocketError != SocketError.Success) throw new SocketException((int)_udpReceive.SocketError);

                int count = _udpReceive.BytesTransferred;
                bool last = ReceiveBufferSize - offset - count < LargestDatagram;
                if (!_operationChannel.TryWrite(KcpOperation.CreateInput(new ArraySegment<byte>(buffer, offset, count), last ? s_releaseBuffer : null))) {
                    Log.Info($"operation channel write failed, stopping UDP receiving, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
                    break;
                }
                offset += count;
                if (last) {
                    buffer = _bufferPool.Rent(ReceiveBufferSize);
                    offset = 0;
                }
                if (datagrams % ReadsPerTurn == 0) await _roomToReceive.NextTurn();
            }
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            Log.Warn($"udp receive error: {e.Message}, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
        }
        Log.Info($"udp receiving stopping, closing operation channel, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
        // Queued datagrams may still lie in the buffer: it goes back behind them.
        if (offset == 0 || !_operationChannel.TryWrite(KcpOperation.CreateCleanupBuffers(new ArraySegment<byte>(buffer, 0, offset), s_releaseBuffer))) {
            _bufferPool.Return(buffer);
        }
        Log.Info($"1. try force close, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
        _operationChannel.TryWrite(KcpOperation.CreateForceClose());
    }

    void ExecuteInput(ReadOnlySpan<byte> datagram) {
        _lastRecvTime = Environment.TickCount;
        if (datagram.IsEmpty) return;
        if (KcpUtil.IsControlConv(datagram[0])) {
            HandleRejectedPacket(datagram);
        } else if (_kcpInstance!.Input(datagram, (uint)Environment.TickCount)) {
            CheckForReceivedData();
        } else {
            Log.Warn($"input failed, ret: -1, len: {datagram.Length}, uniqueID: {_uniqueID}, conv: {_convID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}, {Dump(datagram)}");
            Close();
        }
    }

    /// <summary>Takes the peer's datagrams that are not KCP's.</summary>
    void HandleRejectedPacket(ReadOnlySpan<byte> data) {
        switch (data) {
            case [KcpUtil.ResetId, _]:
                Log.Info($"received KCP_RESET from server, closing connection, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
                Close();
                break;
            case [KcpUtil.SyncFId, ..] when data.Length == KcpUtil.SyncFSize:
                // A repeated end of the handshake, or a heartbeat.
                break;
            default:
                Log.Warn($"unknown rejected packet: len={data.Length}, firstByte={data[0]}, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}, {Dump(data)}");
                break;
        }
    }

    static string Dump(ReadOnlySpan<byte> data) {
        data = data[..Math.Min(data.Length, DumpedBytes)];
        return $"first {data.Length} bytes: {BitConverter.ToString(data.ToArray()).Replace('-', ' ')}";
    }

    /// <summary>Moves what can be read to the reader, as much as it may have unread; the rest waits in KCP and shuts its window.</summary>
    void CheckForReceivedData() {
        while (Volatile.Read(ref _unreadMessages) < MaxUnreadMessages && _kcpInstance!.TryReceive(out ArraySegment<byte> data)) {
            Interlocked.Increment(ref _unreadMessages);
            if (!_recvDataChannel.TryWrite(data)) s_releaseBuffer(data);
        }
    }

    /// <summary>Copies the next received bytes to the start of the buffer and returns their number; 0 once the connection is closed. One reader at a time.</summary>
    [AsyncMethodBuilder(typeof(PoolingAsyncValueTaskMethodBuilder<>))]
    public async ValueTask<int> Receive(ArraySegment<byte> buffer) {
        if (++_reads % ReadsPerTurn == 0) await _recvDataChannel.Signal.NextTurn();
        while (_rest.Count == 0) {
            bool completed = _recvDataChannel.IsCompleted;
            if (_recvDataChannel.TryRead(out _rest)) {
                // Refill in time, but not for each message.
                if (Interlocked.Decrement(ref _unreadMessages) == MaxUnreadMessages / 2) {
                    _roomToReceive.Set();
                    QueueUpdate();
                }
            } else if (completed) {
                return 0;
            } else {
                await _recvDataChannel.Signal;
            }
        }
        int count = Math.Min(buffer.Count, _rest.Count);
        _rest.AsSpan(0, count).CopyTo(buffer);
        ArraySegment<byte> left = _rest.Slice(count);
        if (left.Count == 0) _bufferPool.Return(_rest.Array!);
        _rest = left;
        return count;
    }
}
