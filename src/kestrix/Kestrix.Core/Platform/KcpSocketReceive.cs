using System.Net.Sockets;
using System.Runtime.CompilerServices;
using Kestrix.Core.IO;
using Kestrix.Logging;

namespace Kestrix.Core.Platform;

public sealed partial class KcpSocket {
    const int MaxUnreadMessages = 100;
    const int MaxWaitingOperations = 2000;
    const int DatagramsPerTurn = 32;
    const int ReadsPerTurn = 32;
    const int DumpedBytes = 100;

    static readonly Action<ArraySegment<byte>> releaseBuffer = data => _bufferPool.Return(data.Array!);

    /// <summary>Pieces of the received stream that nobody has read yet, each in its own pooled array.</summary>
    readonly LoopQueue<ArraySegment<byte>> _recvDataChannel;
    int unreadMessages;

    /// <summary>What the last read left over.</summary>
    ArraySegment<byte> rest;
    int reads;
    bool receiveFailed;

    internal Socket UdpSocket => _udpSocket;

    /// <summary>False while the protocol is behind: the system then keeps the datagrams, or drops them, and KCP repeats.</summary>
    internal bool IsReceiving => !receiveFailed && _operationChannel.Count < MaxWaitingOperations;

    /// <summary>Hands on what has arrived. Only on the poller's thread.</summary>
    internal void ReceiveDatagrams(byte[] datagram) {
        try {
            for (int i = 0; i < DatagramsPerTurn; i++) {
                int length = _udpSocket.Receive(datagram, 0, datagram.Length, SocketFlags.None, out SocketError error);
                if (error == SocketError.WouldBlock) return;
                if (error != SocketError.Success) throw new SocketException((int)error);

                var data = new ArraySegment<byte>(_bufferPool.Rent(length), 0, length);
                datagram.AsSpan(0, length).CopyTo(data);
                if (!_operationChannel.TryWrite(new KcpOperation(OperationType.Input, data, releaseBuffer))) releaseBuffer(data);
            }
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            Log.Warn($"udp receive error: {e.Message}, uniqueID: {_uniqueID}, local: {LocalEndPoint}, remote: {RemoteEndPoint}");
            receiveFailed = true;
            _operationChannel.TryWrite(new KcpOperation(OperationType.ForceClose));
        }
    }

    void ExecuteInput(ReadOnlySpan<byte> datagram) {
        _lastRecvTime = Environment.TickCount;
        if (datagram.IsEmpty) return;
        if (KcpUtil.IsControlConv(datagram[0])) {
            HandleRejectedPacket(datagram);
        } else if (_kcpInstance!.Input(datagram, (uint)Environment.TickCount)) {
            CheckForReceivedData();
        } else {
            Log.Warn($"input failed, ret: -1, len: {datagram.Length}, uniqueID: {_uniqueID}, conv: {_convID}, "
                + $"local: {LocalEndPoint}, remote: {RemoteEndPoint}, {Dump(datagram)}");
            Close();
        }
    }

    /// <summary>Takes the peer's datagrams that are not KCP's.</summary>
    void HandleRejectedPacket(ReadOnlySpan<byte> data) {
        switch (data) {
            case [KcpUtil.ResetId, _]:
                Log.Info($"received KCP_RESET from server, closing connection, uniqueID: {_uniqueID}, remote: {RemoteEndPoint}");
                _operationChannel.TryWrite(new KcpOperation(OperationType.ForceClose));         // nobody will take what is still to be sent
                break;
            case [KcpUtil.SyncFId, ..] when data.Length == KcpUtil.SyncFSize:
                // A repeated end of the handshake, or a heartbeat.
                break;
            default:
                Log.Warn($"unknown rejected packet: len={data.Length}, firstByte={data[0]}, uniqueID: {_uniqueID}, "
                    + $"local: {LocalEndPoint}, remote: {RemoteEndPoint}, {Dump(data)}");
                break;
        }
    }

    static string Dump(ReadOnlySpan<byte> data) {
        data = data[..Math.Min(data.Length, DumpedBytes)];
        return $"first {data.Length} bytes: {BitConverter.ToString(data.ToArray()).Replace('-', ' ')}";
    }

    /// <summary>Moves what can be read to the reader, as much as it may have unread; the rest waits in KCP and shuts its window.</summary>
    void CheckForReceivedData() {
        while (Volatile.Read(ref unreadMessages) < MaxUnreadMessages && _kcpInstance!.TryReceive(out ArraySegment<byte> data)) {
            Interlocked.Increment(ref unreadMessages);
            if (!_recvDataChannel.TryWrite(data)) releaseBuffer(data);
        }
    }

    /// <summary>
    /// Copies the next received bytes to the start of the buffer and returns their number; 0 once the connection is closed. One reader at a time.
    /// </summary>
    [AsyncMethodBuilder(typeof(PoolingAsyncValueTaskMethodBuilder<>))]
    public async ValueTask<int> Receive(ArraySegment<byte> buffer) {
        if (++reads % ReadsPerTurn == 0) await _recvDataChannel.Signal.NextTurn();
        while (rest.Count == 0) {
            bool completed = _recvDataChannel.IsCompleted;
            if (_recvDataChannel.TryRead(out rest)) {
                // Asks for more in time, but not for each message.
                if (Interlocked.Decrement(ref unreadMessages) == MaxUnreadMessages / 2) QueueUpdate();
            } else if (completed) {
                return 0;
            } else {
                await _recvDataChannel.Signal;
            }
        }
        int count = Math.Min(buffer.Count, rest.Count);
        rest.AsSpan(0, count).CopyTo(buffer);
        ArraySegment<byte> left = rest.Slice(count);
        if (left.Count == 0) _bufferPool.Return(rest.Array!);
        rest = left;
        return count;
    }
}
