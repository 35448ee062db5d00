using System.Net;
using System.Net.Sockets;
using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Core.Platform;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Tests.Runtime;

public sealed class TcpTests : IDisposable {
    readonly RunningRuntime runtime = new();
    readonly TcpListener gate = new(IPAddress.Loopback, 0);
    readonly StreamHandler handler = new();
    readonly INetClient client = new DefaultNetworkProvider(true).CreateNetClient();
    Socket? peer;

    public TcpTests() {
        gate.Start();
        client.ConnectionFactory(() => handler);
    }

    public void Dispose() {
        runtime.Dispose();
        peer?.Dispose();
        gate.Dispose();
        KestrixMockConfig.SEnableMockState = false;
        KestrixMockConfig._ipPorts2DisOrder.Clear();
        KestrixMockConfig._ipPorts2DelayTime.Clear();
    }

    int Port => ((IPEndPoint)gate.LocalEndpoint).Port;

    Socket Connect() {
        Task connected = client.ConnectAsync("127.0.0.1", Port);
        peer = gate.AcceptSocket();
        connected.Ends();
        return peer;
    }

    static byte[] Read(Socket peer, int count) {
        var bytes = new byte[count];
        peer.ReceiveTimeout = (int)Waiting.Longest.TotalMilliseconds;
        for (int read = 0; read < count;) {
            int n = peer.Receive(bytes, read, count - read, SocketFlags.None);
            if (n == 0) return bytes[..read];
            read += n;
        }
        return bytes;
    }

    static byte[] Noise(int length, int seed = 1) {
        var bytes = new byte[length];
        new Random(seed).NextBytes(bytes);
        return bytes;
    }

    [Fact]
    public void Bytes_keep_their_order_whatever_the_sizes() {
        Socket peer = Connect();
        var sent = new MemoryStream();
        var random = new Random(3);
        for (int i = 0; i < 500; i++) {
            byte[] bytes = Noise(random.Next(10) switch { 0 => 70_000, 1 => random.Next(1, 65_537), _ => random.Next(1, 200) }, i);
            sent.Write(bytes);
            handler.Send(bytes);
        }
        Assert.Equal(sent.ToArray(), Read(peer, (int)sent.Length));

        byte[] answer = Noise(200_000);
        handler.Received = (_, _) => throw new InvalidOperationException("handler");
        peer.Send(answer);
        runtime.PollUntil(() => handler.Length == answer.Length);
        Assert.Equal(answer, handler.Bytes);
        Assert.True(runtime.Log.Has("Handle message failed! 127.0.0.1:"));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_disconnect_sends_the_rest_and_is_reported_once(bool noCallBack) {
        Socket peer = Connect();
        Task closed;
        byte[] last = Noise(1_000_000);
        Task talk = Task.Run(() => {                    // the peer goes on all the while
            try {
                while (true) peer.Send(new byte[10_000]);
            } catch (Exception e) when (e is SocketException or ObjectDisposedException) { }
        });
        using (runtime.HoldWorker()) {
            runtime.Manager.GetExecutor(ExecutorWorkerFlavor.Worker).ExecuteAsync(() => handler.Send(last)); // as calls are encoded
            closed = client.DisconnectAsync(noCallBack);
        }
        Waiting.Until(() => handler.Disconnected == 1, "it has left");
        Assert.Equal(last, Read(peer, last.Length + 1));
        peer.Dispose();
        talk.Ends();
        closed.Ends();
        Assert.Equal((1, noCallBack), (handler.Disconnected, handler.WasReset));
        runtime.PollUntil(() => runtime.Manager.OpenConnections.Count == 0);

        byte[] late = IOManager.ArrayPool.Rent(9_000_000);
        handler.Connection!.SendAsync(late, 0, 5, true);
        Assert.Same(late, IOManager.ArrayPool.Rent(9_000_000));
    }

    [Fact]
    public void A_lost_peer_is_reported_and_sends_to_it_pile_up_nowhere() {
        Socket peer = Connect();
        peer.LingerState = new LingerOption(true, 0);
        peer.Close();
        runtime.PollUntil(() => handler.Disconnected == 1 && runtime.Manager.OpenConnections.Count == 0);
        byte[] late = IOManager.ArrayPool.Rent(9_000_000);
        handler.Connection!.SendAsync(late, 0, 5, true);
        Assert.Same(late, IOManager.ArrayPool.Rent(9_000_000));
    }

    [Fact]
    public void A_peer_that_goes_on_sending_is_not_heard_after_an_abort() {
        Socket peer = Connect();
        int blocks = 0;
        handler.Received = (_, _) => {
            if (++blocks == 1) handler.Connection!.Abort();
        };
        peer.Send(new byte[100_000]);
        runtime.PollUntil(() => handler.Disconnected == 1);
        Assert.Equal(1, blocks);
    }

    [Fact]
    public void Stopping_the_runtime_sends_what_was_queued_and_closes() {
        Socket peer = Connect();
        byte[] last = Noise(100_000);
        handler.Send(last);
        runtime.Manager.Stop();
        Assert.Equal(last, Read(peer, last.Length + 1));
        Assert.Equal((1, 0), (handler.Disconnected, runtime.Manager.OpenConnections.Count));
    }

    [Fact]
    public void Failures_to_connect_have_agreed_codes() {
        NetworkHooks.AdmitEndpoint = (ip, port) => ip is not ("127.0.0.1" or "::1" or "localhost") || port != Port;
        // Thrown by the call itself, not through its task.
        Action connect = () => client.ConnectAsync("127.0.0.1", Port);
        var refused = Assert.Throws<SocketException>(connect);
        Assert.Equal(SocketError.AccessDenied, refused.SocketErrorCode);
        // A name is as good as the addresses to which it leads.
        var named = Assert.IsType<SocketException>(Assert.Throws<AggregateException>(() => { client.ConnectAsync("localhost", Port).Ends(); }).InnerException);
        Assert.Equal(SocketError.AccessDenied, named.SocketErrorCode);
        Assert.False(gate.Pending());

        int port = Port;
        gate.Stop();
        NetworkHooks.AdmitEndpoint = (_, _) => true;
        Task failed = client.ConnectAsync("127.0.0.1", port);
        var error = Assert.IsType<SocketException>(Assert.Throws<AggregateException>(() => { failed.Ends(); }).InnerException);
        Assert.Equal(SocketError.ConnectionRefused, error.SocketErrorCode);
    }

    [Fact]
    public void Ipv6_endpoints_work_too() {
        if (!Socket.OSSupportsIPv6) return;
        using var gate = new TcpListener(IPAddress.IPv6Loopback, 0);
        try {
            gate.Start();
        } catch (SocketException) {
            return; // no IPv6 loopback on this machine
        }
        client.ConnectAsync("::1", ((IPEndPoint)gate.LocalEndpoint).Port).Ends();
    }

    [Fact]
    public void Injected_faults_swap_and_delay_sends() {
        KestrixMockConfig.SEnableMockState = true;
        KestrixMockConfig._ipPorts2DisOrder[$"127.0.0.1:{Port}"] = 1;
        KestrixMockConfig._ipPorts2DelayTime[$"127.0.0.1:{Port}"] = 50;
        Socket peer = Connect();
        long start = Environment.TickCount64;
        foreach (byte letter in "ABCD"u8) handler.Send([letter]);
        runtime.PollUntil(() => peer.Available == 4);
        Assert.Equal("BADC"u8, Read(peer, 4));
        Assert.True(Environment.TickCount64 - start >= 45);
    }
}
