using System.Net.Sockets;
using Kestrix.Core;
using Kestrix.Core.Platform;
using Kestrix.Net;

namespace Kestrix.Tests.Runtime;

public sealed class KcpTransportTests : IDisposable {
    static readonly byte[] syncF = [4, .. new byte[17]];

    readonly RunningRuntime runtime = new();
    readonly KcpPeer gate = new();
    readonly StreamHandler handler = new();
    readonly INetClient client = Client();

    public void Dispose() {
        runtime.Dispose();
        gate.Dispose();
        KcpSocket.DrainLimitMs = 5_000;
    }

    static INetClient Client() => new KcpNetworkProvider(new KcpConfig { RedundancyMode = RdcMode.ForceOn }).CreateNetClient();

    static byte[] Noise(int length) {
        var bytes = new byte[length];
        new Random(length).NextBytes(bytes);
        return bytes;
    }

    [Fact]
    public void Streams_run_both_ways_and_a_close_delivers_the_rest() {
        KcpSocket.DrainLimitMs = int.MaxValue;          // it ends when all is acknowledged, not when the time is up
        gate.Accept(client, handler);
        byte[] up = Noise(400_000), down = Noise(300_000);
        for (int at = 0, size; at < up.Length; at += size) {
            size = Math.Min(at % 7 == 0 ? 20_000 : 300, up.Length - at);
            handler.Send(up.AsSpan(at, size));
        }
        gate.Handler.Send(down);
        runtime.PollUntil(() => handler.Length == down.Length);
        byte[] last = Noise(1000);
        Task closed;
        using (runtime.HoldWorker()) {
            runtime.Manager.GetExecutor(ExecutorWorkerFlavor.Worker).ExecuteAsync(() => handler.Send(last)); // as calls are encoded
            closed = client.DisconnectAsync(false);
        }
        closed.Ends();
        runtime.PollUntil(() => handler.Disconnected == 1);
        Assert.Equal(down, handler.Bytes);
        runtime.PollUntil(() => gate.Handler.Length == up.Length + last.Length);
        Assert.Equal([.. up, .. last], gate.Handler.Bytes);
        client.DisconnectAsync(true).Ends();
    }

    [Fact]
    public void A_reset_reports_the_disconnect_after_the_last_words() {
        gate.Accept(client, handler);
        gate.Handler.Send("you are out"u8);
        runtime.PollUntil(() => gate.Socket!.IsClosed || handler.Length > 0);
        gate.SendRaw(5, 0);
        gate.SendRaw(syncF);
        gate.SendRaw(6, 0, 0);
        runtime.PollUntil(() => runtime.Log.Lines.Count(line => line.Text.StartsWith("unknown rejected packet")) == 2);
        Assert.True(runtime.Log.Has("unknown rejected packet: len=3, firstByte=6"));
        Assert.Equal(0, handler.Disconnected);
        gate.SendRaw(6, 0);
        runtime.PollUntil(() => handler.Disconnected == 1);
        Assert.Equal("you are out"u8, handler.Bytes);
    }

    [Fact]
    public void Silence_is_answered_by_a_heartbeat_and_ends_after_a_minute() {
        gate.Accept(client, handler);
        KcpSocket socket = runtime.Manager.OpenConnections.Keys.OfType<KcpSocket>().Single(open => open != gate.Socket);
        handler.Send("hello"u8);
        runtime.PollUntil(() => gate.Handler.Length == 5);
        Thread.Sleep(100);

        int now = Environment.TickCount;
        gate.Socket!._lastRecvTime = now - 50_000;
        socket._lastSendTime = now - 12_100;
        runtime.PollUntil(() => Environment.TickCount - gate.Socket._lastRecvTime < 10_000);
        Assert.Equal(0, handler.Disconnected);

        socket._lastRecvTime = now - 60_100;
        runtime.PollUntil(() => handler.Disconnected == 1);
        Assert.Single(runtime.Log.Lines, line => line.Text.StartsWith("KCP connection timeout"));
    }

    [Fact]
    public void A_handler_that_fails_ends_the_connection_for_good() {
        handler.Connected = () => throw new InvalidOperationException("connected");
        handler.Received = (_, _) => throw new InvalidOperationException("received");
        gate.Accept(client, handler);
        Assert.Equal("connected", Assert.Single(runtime.Failures).Message);
        gate.Handler.Send("x"u8);
        runtime.PollUntil(() => handler.Disconnected == 1 && runtime.Manager.OpenConnections.Count == 1);
    }

    [Fact]
    public void A_gate_that_died_is_noticed_by_the_next_send() {
        gate.Accept(client, handler);
        gate.Dispose();
        handler.Send("anybody?"u8);
        runtime.PollUntil(() => handler.Disconnected == 1);
    }

    [Fact]
    public void Stopping_the_runtime_leaves_no_socket_behind() {
        gate.Accept(client, handler);
        handler.Send(Noise(50_000));
        runtime.Manager.Stop();
        Assert.Equal((1, 0), (handler.Disconnected, runtime.Manager.OpenConnections.Count));
    }

    [Fact]
    public void A_handshake_that_outlives_the_runtime_leaves_no_socket_behind() {
        client.ConnectionFactory(() => handler);
        Task connecting = client.ConnectAsync("127.0.0.1", gate.Port);
        gate.Answer(KcpPeer.Sync2()).Ends();
        runtime.Manager.Stop();
        gate.Answer(syncF).Ends();
        Assert.Throws<AggregateException>(() => { connecting.Ends(); });
        Assert.Equal(0, runtime.Manager.OpenConnections.Count);
    }

    [Fact]
    public void A_disconnect_before_the_connect_does_nothing() {
        client.DisconnectAsync(true).Ends();
        gate.Accept(client, handler);
    }

    public static TheoryData<string, byte[]?[], string> Handshakes => new() {
        { "lost and repeated", [null, KcpPeer.Sync2(48, 0x03), null, KcpPeer.Sync2(48, 0x03), syncF], "1 1 3:30 3:30 3:30" },
        { "longest address", [KcpPeer.Sync2(48, 0x80), syncF], "1 3:48" },
        { "answer of another length", [KcpPeer.Sync2(20), KcpPeer.Sync2(36, 0x40), [4], [4, 0, 7]], "1 1 3:36 3:36" },
        { "last conversation id", [KcpPeer.Sync2(conv: 0xFFFFFFFF), syncF], "1 3:30" },
        { "refused", [KcpPeer.Sync2(30, 0x08)], "1 refused" },
        { "confirmed with an error", [KcpPeer.Sync2(), [4, 1, .. new byte[16]]], "1 3:30 refused" },
        { "silent", [null, null, null, null, null], "1 1 1 1 1 refused" },
        { "shorter than its address says", [.. Enumerable.Repeat(KcpPeer.Sync2(30, 0x80), 5)], "1 1 1 1 1 refused" },
        { "address of an unknown kind", [KcpPeer.Sync2(30, 0xC0)], "1 Invalid address type from SYNC2: 3" },
    };

    [Theory]
    [MemberData(nameof(Handshakes))]
    public void The_handshake_takes_only_proper_answers(string what, byte[]?[] answers, string expected) {
        (string course, List<byte[]> requests) = Shake(answers);
        Assert.True(expected == course, $"{what}: {course}");

        foreach (byte[] sync3 in requests.Where(request => request[0] == 3)) {
            byte[] sync2 = answers.First(answer => answer is [2, ..] && answer.Length >= 30)!;
            Assert.Equal(sync2[1] & 0xC0 | 2, sync3[1]);
            Assert.Equal(BitConverter.ToUInt32(sync2, 18) + 1, BitConverter.ToUInt32(sync3, 18));
            Assert.Equal(sync2[2..18], sync3[2..18]);
            Assert.Equal(sync2[22..sync3.Length], sync3[22..]);
        }
    }

    (string, List<byte[]>) Shake(byte[]?[] answers) {
        using var gate = new KcpPeer();
        INetClient client = Client();
        client.ConnectionFactory(() => handler);
        Task connecting = client.ConnectAsync("127.0.0.1", gate.Port);
        Task answering = gate.Answer(answers);
        string result = "";
        try {
            connecting.Ends();
        } catch (AggregateException e) {
            result = e.InnerException is SocketException { SocketErrorCode: SocketError.ConnectionRefused } ? " refused" : " " + e.InnerException!.Message;
        }
        try {
            answering.Ends();
        } catch (AggregateException) {
            result += ", and the gate waits for more";
        }
        return (string.Join(' ', gate.Requests.Select(request => request[0] == 1 ? "1" : $"{request[0]}:{request.Length}")) + result, gate.Requests);
    }

    [Fact]
    public void Only_admitted_addresses_are_tried() {
        NetworkHooks.AdmitEndpoint = (_, _) => false;
        Action connect = () => client.ConnectAsync("127.0.0.1", gate.Port);
        Assert.Equal(SocketError.AccessDenied, Assert.Throws<SocketException>(connect).SocketErrorCode);
        // A name is as good as the addresses to which it leads.
        NetworkHooks.AdmitEndpoint = (ip, _) => ip == "127.0.0.1";
        gate.Accept(client, handler, "localhost");
    }

    [Fact]
    public void Status_bytes_and_datagram_kinds() {
        Assert.Equal(0xBB, KcpUtil.EncodeStatusByte(3, 7, 2));
        Assert.Equal((3, 7, 2), KcpUtil.ParseStatusByte(0xBB));
        Assert.Equal((true, false, true), (KcpUtil.IsControlConv(0x7F), KcpUtil.IsControlConv(0x80), KcpUtil.IsControlConv(0x17F)));
        Assert.Equal(syncF, KcpUtil.KCP_HEARTBEAT_DATA);
    }
}
