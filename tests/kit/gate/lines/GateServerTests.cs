/*
 * Puts a practice gate and the framework's client together over loopback and checks what each side
 * saw. Open starts a gate, and Connect dials the port it reports and keeps the framework running
 * until there is a verdict or the line is gone. Both sides write their traffic to a text, and many
 * tests wait for a line in it or search it afterwards. Where the client is too polite, a test
 * opens its own sockets and writes raw datagrams or frames, then checks that a proper client still
 * gets in or that the gate hangs up.
 */
using System.Net.Sockets;
using Gate;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Core.Platform;
using Kestrix.Protocol;
using Kestrix.Tests.Protocol;

namespace Kestrix.Tests.Gate;

/// <summary>The framework's client and the practice gate in one process, talking for real.</summary>
public class GateServerTests {
    /// <summary>
    /// xUnit makes a new instance for each test case, so both texts start empty and a line found in
    /// them belongs to this case.
    /// </summary>
    readonly SharedText clientSaw = new(), gateSaw = new();

    /// <summary>
    /// The public key is static, so it is set before any client connects to the gate. Port 0 lets
    /// the system choose a free one; ask gate.Port for it.
    /// </summary>
    GateServer Open(string script = "", BadNetwork? network = null) {
        Common.Utils.GatePublicKey = GateKey.PublicPem;
        return new GateServer(0, network ?? new BadNetwork(), new Traffic(gateSaw)) { Script = Script.Parse(script) };
    }

    PracticeClient Connect(Framework framework, GateServer gate, bool plain = false) {
        var client = new PracticeClient(new Traffic(clientSaw));
        client.Connect("127.0.0.1", gate.Port, plain);
        // Being gone ends the wait too, so a client that was cut off comes back without a verdict
        // instead of hanging the test. Callers have to check Verdict themselves.
        framework.Until(() => client.Verdict != null || client.IsGone);
        return client;
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_client_gets_in_and_trades_messages(bool plain) {
        using var framework = new Framework();
        using GateServer gate = Open();
        PracticeClient client = Connect(framework, gate, plain);
        Assert.Equal(ConnectServerResp.RespType.Connected, client.Verdict);
        Trade trade = client.StartTrade(500);
        framework.Until(() => trade.IsDone);
        Assert.Equal(0, trade.Wrong);
        client.EndTrade();
        // 600,000 hex digits are 300,000 zero bytes once unpacked, so this tries a message that is
        // far larger in memory than in transit.
        client.Send($"entityMessage methodName=\"Draw\" parameters=0x{new string('0', 600_000)}");          // a few bytes on the line
        // The gate's echo is looked for in the client's text. Losing the line ends the wait as
        // well, which is why IsGone is checked after it.
        framework.Until(() => client.IsGone || clientSaw.ToString().Contains("gate -> client  entityMessage  methodName=\"Draw\"", StringComparison.Ordinal));
        Assert.False(client.IsGone);
    }

    [Fact]
    public void A_lossy_line_costs_time_but_no_byte() {
        using var framework = new Framework(new KcpNetworkProvider());
        using GateServer gate = Open(network: new BadNetwork { Loss = 0.2, Reorder = 0.1, Delay = TimeSpan.FromMilliseconds(150) });
        PracticeClient client = Connect(framework, gate);
        Assert.Equal(ConnectServerResp.RespType.Connected, client.Verdict);
        Trade trade = client.StartTrade(100);
        framework.Until(() => trade.IsDone);
        // Wrong alone would also be zero if nothing had come back, so the number returned is
        // compared too.
        Assert.Equal((100, 0), (trade.Returned, trade.Wrong));
    }

    [Fact]
    public void Strangers_with_garbage_keep_nobody_out() {
        using var framework = new Framework(new KcpNetworkProvider());
        using GateServer gate = Open();
        // The fixed seed gives the same garbage in each run, so a failure can be repeated.
        var random = new Random(7);
        using var udp = new UdpClient("127.0.0.1", gate.Port);
        for (int i = 0; i < 2000; i++) {
            // Lengths run from 0 to 59. Empty datagrams are sent as well, and have no first byte
            // to set below.
            var datagram = new byte[random.Next(60)];
            random.NextBytes(datagram);
            if (datagram.Length > 0 && i % 4 != 0) datagram[0] = (byte)random.Next(8); // the handshake's own, and their neighbours
            udp.Send(datagram);
        }
        for (int i = 0; i < 20; i++) {
            using var tcp = new System.Net.Sockets.TcpClient("127.0.0.1", gate.Port);
            var block = new byte[random.Next(1, 3000)];
            random.NextBytes(block);
            // The length stands in the first four bytes, lowest first. With the upper three at
            // zero it is at most 255, so half of the blocks get past the length and are read as a
            // frame.
            if (i % 2 == 0) (block[1], block[2], block[3]) = (0, 0, 0); // a length that passes
            tcp.GetStream().Write(block);
        }
        for (int i = 0; i < 1500; i++) {                // who ask from many ports, and take nothing
            using var asking = new UdpClient("127.0.0.1", gate.Port);
            asking.Send(KcpUtil.SYNC1_MESSAGE);
        }
        Assert.Equal(ConnectServerResp.RespType.Connected, Connect(framework, gate).Verdict);
        // Getting in isn't enough: the garbage must not have led to an error that the gate reports
        // as a stumble either.
        Assert.DoesNotContain("stumbled", gateSaw.ToString());
    }

    [Fact]
    public void Strangers_who_take_all_places_keep_nobody_out() {
        using var framework = new Framework();
        using GateServer gate = Open();
        // The connections are kept in an array so that they stay open, and silent, while the real
        // client comes in.
        System.Net.Sockets.TcpClient[] silent = [.. Enumerable.Range(0, 600).Select(_ => new System.Net.Sockets.TcpClient("127.0.0.1", gate.Port))];
        Assert.Equal(ConnectServerResp.RespType.Connected, Connect(framework, gate).Verdict);
        // 600 silent ones and one client would make 601 sessions. At most 500 shows that the gate
        // let some go, at least 100 that it didn't simply drop everybody.
        Assert.InRange(gate.Sessions.Count, 100, 500);
        // None of them may begin something long.
        System.Net.Sockets.TcpClient greedy = silent[^1];
        // Announces a frame of 1,048,576 bytes and sends none of it. The gate has to hang up on
        // the length alone.
        greedy.GetStream().Write(BitConverter.GetBytes(1 << 20));
        // Without a limit the read below would block for good if the gate kept the line open.
        greedy.ReceiveTimeout = (int)Waiting.Longest.TotalMilliseconds;
        Assert.True(IsGone(greedy));
        foreach (System.Net.Sockets.TcpClient one in silent) one.Dispose();

        // An orderly end reads as -1 and a reset comes as an exception; both count as gone. A
        // timeout has another error code and gives false, and so does a byte that arrives.
        static bool IsGone(System.Net.Sockets.TcpClient client) {
            try { return client.GetStream().ReadByte() < 0; }
            catch (IOException e) { return e.InnerException is SocketException { SocketErrorCode: SocketError.ConnectionReset }; }
        }
    }

    [Fact]
    public void Who_comes_again_from_the_same_port_gets_a_new_session() {
        using GateServer gate = Open();
        var seen = new List<uint>();
        // One socket serves all three rounds, so the gate sees the same address and port each
        // time.
        using var udp = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        udp.Connect("127.0.0.1", gate.Port);
        var offer = new byte[128];
        for (int i = 0; i < 3; i++) {
            seen.Add(KcpUtil.SendSync1AndRecvSync2(udp, KcpUtil.SYNC1_MESSAGE, offer).Result.Conv);
            byte[] taken = KcpUtil.CreateSync3Message(offer, RdcMode.Auto);
            // The last step is sent twice, as a client does whose answer got lost. The repetition
            // has to succeed too, without making another session.
            for (int again = 0; again < 2; again++) Assert.Equal(KcpUtil.ErrorCode.Success, KcpUtil.SendSync3AndRecvSyncF(udp, taken).Result);
        }
        Assert.Equal(3, seen.Distinct().Count());
        Assert.Contains("client 3 connected over KCP", gateSaw.ToString());
        // Three handshakes gave three different conversation numbers, but each new session takes
        // the place of the one before, so one is left.
        Assert.Single(gate.Sessions);
    }

    [Fact]
    public void A_client_that_is_gone_without_a_word_is_noticed() {
        using var framework = new Framework(new KcpNetworkProvider());
        using GateServer gate = Open();
        PracticeClient client = Connect(framework, gate);
        // The framework must go on running while the client closes, so the disconnecting is asked
        // for within the condition.
        framework.Until(() => client.DisconnectAsync().IsCompleted && client.IsGone);
        framework.Until(() => gate.Sessions.Count == 0);
    }

    [Fact]
    public void A_script_answers_in_place_of_the_gate() {
        using var framework = new Framework();
        using GateServer gate = Open("""
            on connectServer                    # nobody gets in "#1"
                send connectResponse type=MaxConnections sessionId="#1"
            on entityMessage methodName="Login"
                wait 10ms
                send entityMessage methodName="OnLogin" parameters=pack(true, {"level": 3})
            on MicroServiceRequest
                send MicroServiceResponse rid=$rid params=pack(1)
            after 1ms
                send createChannelEntity type="ClientAccount" channelId=7
            """);
        PracticeClient client = Connect(framework, gate);
        // The refusal is the script's answer and doesn't close the line: the calls sent next are
        // still answered.
        Assert.Equal(ConnectServerResp.RespType.MaxConnections, client.Verdict);
        client.Send("entityMessage methodName=\"Login\" parameters=pack()");
        client.Send("MicroServiceRequest rid=9 service=\"S\" method=\"m\"");
        // The quoted "#1" must survive although # begins a comment elsewhere, and $rid must have
        // become the 9 of the request.
        string[] expected = [
            "connectResponse  type=MaxConnections sessionId=\"#1\"",
            "entityMessage  methodName=\"OnLogin\" parameters=pack(true, {\"level\": 3})",
            "MicroServiceResponse  rid=9 params=pack(1)",
            "createChannelEntity  type=\"ClientAccount\" channelId=7",
        ];
        // Looks for each line by itself, in no order, since the one sent after 1ms may come before
        // or after the answers.
        framework.Until(() => expected.All(line => clientSaw.ToString().Contains("gate -> client  " + line, StringComparison.Ordinal)));
    }

    [Theory]
    [InlineData("die", false)]
    [InlineData("close", false)]
    [InlineData("bad length", false)]
    [InlineData("die", true)]
    [InlineData("close", true)]
    public void The_client_notices_its_end(string command, bool kcp) {
        using var framework = new Framework(kcp ? new KcpNetworkProvider() : null);
        using GateServer gate = Open();
        PracticeClient client = Connect(framework, gate);
        gate.Do(command);
        // Over KCP no system closes the connection for a dead gate. The heartbeat has to leave
        // after the gate has ended, or the living gate could still take it.
        if (kcp && command == "die") {
            framework.Until(() => gate.Ended.Task.IsCompleted);
            client.Send("heartbeat"); // without a word from either side it would take a while
        }
        framework.Until(() => client.IsGone);
    }

    [Fact]
    public void Broken_frames_cost_no_good_one() {
        using var framework = new Framework();
        using GateServer gate = Open(network: new BadNetwork { Bad = 0.3 });
        PracticeClient client = Connect(framework, gate);
        Trade trade = client.StartTrade(200);
        framework.Until(() => trade.IsDone);
        Assert.Equal(0, trade.Wrong);
        // With 0.3 bad and 200 messages it is next to impossible that none was hit. This line
        // proves that the trade above really had bad frames among its own.
        Assert.Contains("a bad frame for client 1", gateSaw.ToString());
    }

    [Fact]
    public void Values_in_values_have_an_end() {
        // Both texts nest 200,000 deep, once with lists and once with typed values. Unlimited
        // recursion would overflow the stack, which .NET can't catch and which would end the whole
        // test run, so the parser must stop with its own exception.
        foreach (string endless in (string[])[$"pack({new string('[', 200_000)}", string.Concat(Enumerable.Repeat("typed(1,", 200_000))])
            Assert.Throws<NotationException>(() => Script.Parse($"after 0s\n  push x {endless}"));
    }

    [Fact]
    public void Whoever_asks_and_never_reads_is_given_up() {
        using GateServer gate = Open();
        using var greedy = new System.Net.Sockets.TcpClient("127.0.0.1", gate.Port);
        // The length counts the two bytes of the call number and the message, but not itself. An
        // empty message for call 3 is 02 00 00 00 03 00.
        static byte[] Frame(int call, IMessage message) =>
            [.. BitConverter.GetBytes(2 + message.CalculateSize()), .. BitConverter.GetBytes((ushort)call), .. message.ToByteArray()];
        greedy.GetStream().Write(Frame(3, new ConnectServerReq()));
        byte[] frame = Frame(IClientGateMicroServiceStub.MICRO_REQUEST,
            new MsRequest { Rid = 1, Service = "EchoService", Method = "x", Params = ByteString.CopyFrom(new byte[4 << 20]) });
        // Up to 100 requests of 4 MiB each, whose answers nobody reads. The write fails once the
        // gate has hung up, and that exception is what ends the loop.
        Assert.ThrowsAny<IOException>(() => {
            for (int i = 0; i < 100; i++) greedy.GetStream().Write(frame);
        });
        // It hangs up first, and then says so.
        Waiting.Until(() => gateSaw.ToString().Contains("client 1 (services) is gone"), "the gate has given it up");
    }

    [Theory]
    [InlineData("on connectServer\n  send connectRespons type=Busy", "line 2: There is no call 'connectRespons'")]
    [InlineData("on connectServer\n  send connectResponse type=Nope", "line 2: 'Nope' is no value for type. It can be Busy, Connected")]
    [InlineData("on connectServer\n  send connectResponse typ=Busy", "line 2: ConnectServerResp has no field 'typ'. It has type, sessionId.")]
    [InlineData("on connectServer\n  send entityMessage parameters=pack(1", "line 2: ')' is missing at the end.")]
    [InlineData("after 5m\n", "line 1: '5m' is no time.")]
    [InlineData("every 5s\n  send MicroServiceResponse rid=$rid", "line 2: $rid stands for a field of the call being answered; here is none.")]
    [InlineData("\n  echo", "line 2: Commands stand below")]
    [InlineData("every 0s\n", "line 1: 'every 0s' would leave no time")]
    public void Mistakes_in_a_script_are_named(string script, string message) =>
        Assert.StartsWith(message, Assert.Throws<NotationException>(() => Script.Parse(script)).Message);
}
