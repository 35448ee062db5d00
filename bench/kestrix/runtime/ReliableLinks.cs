/*
 * Puts two reliable transports over UDP behind one interface, so that the same measurement can
 * drive either. Both links create their two ends in this process and place a LossyRelay between
 * them, which drops datagrams and counts the bytes. Data flows one way, from the client's Send to
 * the handler in Received on the server's side, while the transports' own traffic runs in both
 * directions. A caller sets Received before its first Send, since until then arriving data goes to
 * a handler that ignores it.
 */
using System.Net;
using System.Net.Sockets;
using Kestrix.Core;
using Kestrix.Core.IO;
using Kestrix.Core.Platform;
using Kestrix.Logging;
using LiteNetLib;

namespace Bench.Kestrix.Runtime;

/// <summary>Carries a byte stream from one end to the other, over UDP that loses datagrams.</summary>
interface IReliableLink : IDisposable {
    /// <summary>Runs for each received piece, on the receiving thread.</summary>
    Action<ReadOnlySpan<byte>> Received { set; }

    /// <summary>Sent by both ends so far.</summary>
    long WireBytes { get; }

    /// <summary>
    /// Pieces handed to Received need not match the messages sent, so a receiver has to find the
    /// boundaries itself.
    /// </summary>
    void Send(ReadOnlySpan<byte> message);
}

/// <summary>Ours, from the socket's send to the socket's reader.</summary>
sealed class KcpLink : IReliableLink {
    /// <summary>
    /// Given to the socket with the data, so that the rented array returns to the pool when the
    /// socket calls it and not when Send returns.
    /// </summary>
    static readonly Action<ArraySegment<byte>> release = data => IOManager.ArrayPool.Return(data.Array!);

    readonly LossyRelay relay;
    readonly KcpSocket client, server;

    public KcpLink(int lossPercent) {
        // The manager is shared by the process: the first link starts it, later ones find it
        // running, and Dispose leaves it so.
        if (!IOManager.Instance.IsRunning()) {
            IOManager.Instance.Initialize(new StartOptions { LogOptions = { LogType = LogType.None, LogLevel = LogLevel.Error } });
            IOManager.Instance.Start();
        }
        // Threads of their own, as the other end of a real connection has.
        IExecutor send = new SingleThreadEventLoop("FarSend"), receive = new SingleThreadEventLoop("FarRecv");
        Socket server = Open(), client = Open();
        // The order matters: the relay needs the server's port, and both ends need the relay's
        // ports before they can connect to it. From then on either end sees the relay as its peer.
        relay = new LossyRelay(lossPercent, server.LocalEndPoint!);
        client.Connect(relay.Near);
        server.Connect(relay.Far);
        this.server = new KcpSocket(server, send, receive, 1, 0x80);
        var executors = IOManager.Instance;
        this.client = new KcpSocket(client, executors.GetExecutor(ExecutorWorkerFlavor.NetworkSend),
            executors.GetExecutor(ExecutorWorkerFlavor.NetworkRecv), 1, 0x80);
        receive.ExecuteAsync(() => _ = ReadAsync());
    }

    static Socket Open() {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp) { ReceiveBufferSize = 204_800, SendBufferSize = 204_800 };
        socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        return socket;
    }

    public Action<ReadOnlySpan<byte>> Received { private get; set; } = _ => { };

    public long WireBytes => relay.Bytes;

    async Task ReadAsync() {
        // The buffer is used again for the next read, so a handler must be done with its span when
        // it returns. A count of zero or less ends the loop.
        var buffer = new byte[1024];
        while (await server.Receive(buffer).ConfigureAwait(false) is > 0 and int count) Received(buffer.AsSpan(0, count));
    }

    public void Send(ReadOnlySpan<byte> message) {
        // The pool may give a longer array than asked for, so the segment carries the real length.
        byte[] data = IOManager.ArrayPool.Rent(message.Length);
        message.CopyTo(data);
        client.Send(new ArraySegment<byte>(data, 0, message.Length), release);
    }

    public void Dispose() {
        client.Dispose();
        server.Dispose();
        // The relay stays open a little longer than the ends, so whatever they still send while
        // closing finds its sockets there.
        Thread.Sleep(200);
        relay.Dispose();
    }
}

/// <summary>The usual alternative, with its events on the receiving thread so that no poll adds to the latency.</summary>
sealed class LiteNetLink : IReliableLink {
    readonly LossyRelay relay;
    readonly NetManager client, server;
    readonly NetPeer peer;

    public LiteNetLink(int lossPercent, int updateTime) {
        var listener = new EventBasedNetListener();
        listener.ConnectionRequestEvent += request => request.Accept();
        // Looks up Received at each event, so a handler set after the constructor still takes
        // effect.
        listener.NetworkReceiveEvent += (_, reader, _, _) => Received(reader.GetRemainingBytesSpan());
        // UnsyncedEvents raises events on the library's own threads without PollEvents.
        // AutoRecycle takes the reader back after the event, so the span must not be kept.
        server = new NetManager(listener) { UnsyncedEvents = true, AutoRecycle = true, UpdateTime = updateTime };
        server.Start(IPAddress.Loopback, IPAddress.IPv6Loopback, 0);
        relay = new LossyRelay(lossPercent, new IPEndPoint(IPAddress.Loopback, server.LocalPort));

        client = new NetManager(new EventBasedNetListener()) { UnsyncedEvents = true, AutoRecycle = true, UpdateTime = updateTime };
        client.Start();
        peer = client.Connect(relay.Near, "");
        // Connect returns before the handshake is done, and the handshake passes through the lossy
        // relay as well. The wait lasts at least five seconds, 500 times 10 ms, before giving up.
        for (int i = 0; i < 500 && peer.ConnectionState != ConnectionState.Connected; i++) Thread.Sleep(10);
        if (peer.ConnectionState != ConnectionState.Connected) throw new InvalidOperationException("LiteNetLib did not connect");
    }

    public Action<ReadOnlySpan<byte>> Received { private get; set; } = _ => { };

    public long WireBytes => relay.Bytes;

    /// <summary>
    /// Order is required besides reliability, because receivers treat the messages as one stream.
    /// </summary>
    public void Send(ReadOnlySpan<byte> message) => peer.Send(message, 0, DeliveryMethod.ReliableOrdered);

    public void Dispose() {
        client.Stop();
        server.Stop();
        relay.Dispose();
    }
}
