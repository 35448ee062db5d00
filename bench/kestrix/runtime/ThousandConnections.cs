/*
 * Measures what a thousand open connections cost in memory, in allocations and in processor time
 * while ten entity calls a second go out on each. Tcp and Kcp supply a function that opens one
 * connection and returns its sending channel; Measure restarts the IO manager, opens the
 * connections and runs the load through SendFor. For TCP the far end is a bare socket that nobody
 * reads, and for KCP it is a full connection in the same process, so the memory figure is divided
 * by one end or by two.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using Kestrix.Core;
using Kestrix.Core.IO;
using Kestrix.Core.Platform;
using Kestrix.Logging;
using Kestrix.Net;
using Kestrix.Protocol;
using Kestrix.Rpc;

namespace Bench.Kestrix.Runtime;

public static class ThousandConnections {
    const int Count = 1000;

    static readonly global::Kestrix.Core.ObjectPool<ByteString> strings = ObjectPoolManager.Instance.GetObjectPool<ByteString>();

    [Bench("kestrix/connections/tcp", "1000 connections, each with ten entity calls a second")]
    public static void Tcp(BenchReport report) {
        using var gate = new TcpListener(IPAddress.Loopback, 0);
        gate.Start(Count);
        var far = new Socket[Count];
        Measure(report, i => {
            INetClient client = new DefaultNetworkProvider(false).CreateNetClient();
            var channel = new ProtobufChannel(null);
            client.ConnectionFactory(() => channel);
            // The connect is started but not awaited, so that this thread can accept the other
            // side first. Opening one at a time makes far[i] the partner of channel i.
            Task connecting = client.ConnectAsync("127.0.0.1", ((IPEndPoint)gate.LocalEndpoint).Port);
            far[i] = gate.AcceptSocket();
            connecting.Wait();
            return channel;
        }, 1, "with the far end's bare socket");
        // The array has kept the far ends open during the measurement; they are closed after it.
        foreach (Socket socket in far) socket.Dispose();
    }

    [Bench("kestrix/connections/kcp", "1000 KCP connections, each with ten entity calls a second")]
    public static void Kcp(BenchReport report) => Measure(report, i => {
        // Both sockets are bound to a port before either connects, because each needs the other's
        // address.
        Socket near = Open(), far = Open();
        near.Connect(far.LocalEndPoint!);
        far.Connect(near.LocalEndPoint!);
        var channel = new ProtobufChannel(null);
        Start(near, channel);
        Start(far, new Quiet());
        return channel;
    }, 2, "an end");

    static Socket Open() {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        return socket;
    }

    static void Start(Socket socket, IConnectionHandler handler) {
        IExecutor receive = IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkRecv);
        var connection = new KcpConnection(new KcpSocket(socket, IOManager.Instance.GetExecutor(ExecutorWorkerFlavor.NetworkSend), receive, 1, 0x80));
        // The handler is attached before Process starts, so it is in place when the first data
        // comes.
        handler.SetConnection(connection);
        connection.Process(receive);
    }

    static void Measure(BenchReport report, Func<int, ProtobufChannel> connect, int ends, string what) {
        if (IOManager.Instance.IsRunning()) IOManager.Instance.Stop();
        IOManager.Instance.Initialize(new StartOptions { LogOptions = { LogType = LogType.None, LogLevel = LogLevel.Error } });
        IOManager.Instance.Start();
        // One connection ahead of the count, so that what is set up just once is already in the
        // baseline.
        connect(0);

        long before = GC.GetTotalMemory(true);
        var channels = new ProtobufChannel[Count];
        for (int i = 0; i < Count; i++) channels[i] = connect(i);
        // Two seconds of traffic come before the memory is read, so buffers that appear with the
        // first messages are counted too.
        SendFor(channels, 2);
        // With two ends, 20,480,000 bytes more make 10,240 for each end of 1000 connections,
        // printed as 10.0 KB.
        report.Line($"{(GC.GetTotalMemory(true) - before) / Count / ends / 1024.0:0.0} KB a connection, {what}");

        // Ten more seconds let the pools fill, so the next figure shows steady running and not
        // their growth.
        SendFor(channels, 10);
        using var process = Process.GetCurrentProcess();
        TimeSpan busy = process.TotalProcessorTime;
        long allocated = GC.GetTotalAllocatedBytes(true);
        // Five seconds at full rate are 50,000 messages.
        int sent = SendFor(channels, 5);
        allocated = GC.GetTotalAllocatedBytes(true) - allocated;
        // Process keeps the values it has read; without Refresh the processor time would equal the
        // earlier one.
        process.Refresh();
        // Processor time covers the whole process, including this sending loop and, for KCP, the
        // far ends. Ten seconds of it within five would print as 2.00.
        report.Line($"{(double)allocated / sent:0.00} bytes allocated a message, {(process.TotalProcessorTime - busy).TotalSeconds / 5:0.00} processors busy");
        IOManager.Instance.Stop();
    }

    /// <summary>As the client does it: everything from pools, everything back to them.</summary>
    static int SendFor(ProtobufChannel[] channels, int seconds) {
        int sent = 0;
        for (long start = Stopwatch.GetTimestamp(); sent < seconds * 10 * channels.Length;) {
            // Holds the total to the rate: after half a second 5000 messages are due, and the loop
            // sleeps once it is ahead of that.
            if (sent > Stopwatch.GetElapsedTime(start).TotalSeconds * 10 * channels.Length) {
                Thread.Sleep(1);
                continue;
            }
            // One array backs both strings, 24 bytes of id and then 60 of parameters. It goes
            // along with the call and is not returned here, since the message still refers to it.
            byte[] bytes = IOManager.ArrayPool.Rent(100);
            EntityMessage message = EntityMessage.PoolNew();
            message.EntityId = ByteString.AttachPooledBytes(strings.Get(), new ArraySegment<byte>(bytes, 0, 24));
            message.Parameters = ByteString.AttachPooledBytes(strings.Get(), new ArraySegment<byte>(bytes, 24, 60));
            // Takes the channels in turn, so each gets a message about every 100 ms.
            channels[sent++ % channels.Length].CallRpcMethod(4, message, bytes);
        }
        return sent;
    }

    sealed class Quiet : IConnectionHandler {
        public void SetConnection(IConnection connection) => connection.SetHandler(this);

        public void OnConnected() { }

        public void OnDisconnected() { }

        public bool OnMessage(byte[] data, int length) => true;

        public void ResetChannelHandler() { }
    }
}
