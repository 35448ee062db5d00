/*
 * Puts the client in front of gates and peers that break the rules, and checks what it sends, logs
 * and reports. Some tests run a scripted gate server on a local port and let a real client connect
 * to it. Others hand frames to a channel over a fake connection, or segments straight to the
 * receive queue. The expected outcome is mostly an aborted link or a refusal, while two tests mark
 * what must still be accepted: an early heartbeat and values nested 400 deep.
 */
using Gate;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;
using Kestrix.Property.Client;
using Kestrix.Property.Common;
using Kestrix.Protocol;
using Kestrix.Rpc;
using Kestrix.Tests.Runtime;
using ReliableQueue = Kestrix.Common.Network.ReliableQueue;
using Segment = Kestrix.Common.Network.Segment;

namespace Kestrix.Tests.Client;

/// <summary>Boxes in boxes, as deep as a server likes.</summary>
public class NestedEntity(string? entityId) : ClientEntity(entityId) {
    /// <summary>
    /// The type contains itself, so a peer can nest boxes to whatever depth it chooses.
    /// </summary>
    [Property(PropertyFlag.OWN_CLIENT)] public NestedBox? Box;
    [Property(PropertyFlag.OWN_CLIENT)] public string? Name;

    /// <summary>
    /// Takes any value at all, which lets the nesting tests reach the general reader through a
    /// remote call.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void Take(object? anything) { }
}

public class NestedBox : PropertyObject {
    [Property(PropertyFlag.OWN_CLIENT)] public NestedBox? Box;
}

/// <summary>What a peer can send to harm the client. It ends the link, and nothing else.</summary>
public sealed class HostileGateTests : IDisposable {
    readonly RunningClient run = new();

    public void Dispose() => run.Dispose();

    static string Repeat(string hex, int times) => string.Concat(Enumerable.Repeat(hex, times));

    /// <summary>
    /// The gate gives these answers instead of a proper handshake. The last row holds two script
    /// lines, so it carries its own line break and indent.
    /// </summary>
    [Theory]
    [InlineData("send connectResponse type=Connected")]
    [InlineData("send confirmEncryptKeyAck")]
    [InlineData("send createChannelEntity type=\"ClientAccount\" entityId=\"x\" channelId=1 channelMode=2")]
    [InlineData("send responseEncryptToken token=1\n  send confirmEncryptKeyAck")]
    public void A_gate_that_does_not_prove_itself_gets_nothing(string answer) {
        run.Start();
        VexmoorClient client = run.Client();
        bool? verified = null;
        // Verification has to succeed first; the wait below keeps the connection attempt from
        // starting too early.
        client.VerifyWithoutSDK("ada", (success, _) => verified = success);
        run.Until(() => verified == true);

        var saw = new SharedText();
        // The answer becomes the script's reaction to the token request. To a key confirmation the
        // gate only waits, so the client gets no proof.
        string script = $"on requestEncryptToken\n  {answer}\non confirmEncryptKey\n  wait 0s";
        using var stranger = new GateServer(0, new BadNetwork(), new Traffic(saw)) { Script = Script.Parse(script) };
        client.ConnectToServer(1, "practice", [$"127.0.0.1:{stranger.Port}"], 60_000);
        run.Until("gate failed GateConnectFailed");
        NetworkStatus? services = null;
        // The same gate is tried again as a service gate, which reports through a status callback
        // and not through the heard lines.
        run.Client([$"127.0.0.1:{stranger.Port}"]).InitNetwork(1, status => services = status);
        run.Until(() => services != null);
        Assert.Equal(NetworkStatus.ConnectFailed, services);
        run.For(50);
        // Cuts the call name out of the traffic: the first word after "-> gate" on lines that go
        // from client to gate.
        string[] calls = [.. saw.ToString().Split('\n').Where(line => line.Contains("-> gate")).Select(line => line.Split("-> gate")[1].Trim().Split(' ')[0])];
        // Except leaves the names outside the handshake, so the list must be empty: nothing such
        // as a login went out to a gate without a key.
        Assert.Empty(calls.Except(["requestEncryptToken", "confirmEncryptKey"]));
        Assert.DoesNotContain("account created", run.Heard);
        Assert.NotEqual(0, run.Log.Count(LogLevel.Error));
    }

    /// <summary>A gate that is full turns players away before there is a key; the game hears why.</summary>
    [Fact]
    public void Whoever_is_turned_away_at_the_door_hears_why() {
        run.Start();
        VexmoorClient client = run.Client();
        bool? verified = null;
        client.VerifyWithoutSDK("ada", (success, _) => verified = success);
        run.Until(() => verified == true);
        // The refusal comes in place of the token reply. Its reason and its one byte of data must
        // show up again as "kicked", the reason and 07.
        Script refusal = Script.Parse("on requestEncryptToken\n  send disconnectClient reason=9 customData=0x07");
        using var full = new GateServer(0, new BadNetwork(), new Traffic(new SharedText())) { Script = refusal };
        client.ConnectToServer(1, "practice", [$"127.0.0.1:{full.Port}"], 60_000);
        run.Until("gate failed GateConnectFailed");
        Assert.Contains($"kicked {(DisconnectClientReason)9} 07", run.Heard);
    }

    [Fact]
    public void A_service_gate_may_beat_before_there_is_a_key() {
        run.Start();
        // Three messages precede the token reply. They must not end the handshake, which the last
        // line lets go on to Success.
        Script early = Script.Parse("""
            on requestEncryptToken
              send disconnectClient
              send recvHeartbeat
              send bindSoul
              send responseEncryptToken
            """);
        using var eager = new GateServer(0, new BadNetwork(), new Traffic(new SharedText())) { Script = early };
        NetworkStatus? services = null;
        run.Client([$"127.0.0.1:{eager.Port}"]).InitNetwork(1, status => services = status);
        run.Until(() => services != null);
        Assert.Equal(NetworkStatus.Success, services);
    }

    [Fact]
    public void Nothing_goes_out_before_there_is_a_key() {
        var connection = new FakeConnection();
        run.Start();
        // With needsKey set, a call made before the key exchange is refused as a whole: the
        // connection is aborted and the token in the request never reaches Sent.
        var channel = new ProtobufChannel(null, needsKey: true);
        channel.SetConnection(connection);
        channel.CallRpcMethod(3, new ConnectServerReq { Type = ConnectServerReq.ReqType.NewConnection, Token = ByteString.CopyFromUtf8("secret") });
        run.For(20);
        Assert.True(connection.Aborted);
        Assert.Empty(connection.Sent);
        Assert.True(run.Log.Has("call 3 was to go out before both sides share a session key; the connection is closed"));
    }

    /// <summary>
    /// A row is the start of a message, the bytes of one level and the innermost value. 91 is an
    /// array of one, 81A161 a map whose key is "a", and 81A3426F78 a map whose key is "Box". The
    /// start ends in open hex, so the repeated levels join its last field. In the property rows
    /// that field holds the name first, A44E616D65 for "Name", and the value right after it.
    /// </summary>
    [Theory]
    [InlineData("entityMessage entityId=\"box\" methodName=\"Take\" parameters=0x", "91", "C0")]
    [InlineData("entityMessage entityId=\"box\" methodName=\"Take\" parameters=0x", "81A161", "C0")]
    [InlineData("propertySync2Client ownerid=\"box\" propertyid=0 optype=1 name=0xA44E616D65", "91", "C0")]
    [InlineData("propertySync2Client ownerid=\"box\" propertyid=0 optype=1 name=0xA3426F78", "81A3426F78", "80")]
    [InlineData("createClientEntity type=\"NestedEntity\" entityId=\"deep\" info=0x00", "81A3426F78", "80")]
    public void Values_without_a_bottom_end_the_link_only(string message, string level, string bottom) {
        run.Start();
        run.EnterAsAvatar("ada");
        // The first four rows address the entity "box", so it has to exist before they are sent.
        run.Gate.Do("send createClientEntity type=\"NestedEntity\" entityId=\"box\" info=0x0080");
        // The limit lies between 400 and 600 levels. With 81A3426F78 this makes 400 times 5 bytes
        // plus 1, so 2001 bytes must pass without a disconnect.
        run.Gate.Do($"send {message}{Repeat(level, 400)}{bottom}");
        run.For(50);
        Assert.DoesNotContain("gate disconnected", run.Heard);
        run.Gate.Do($"send {message}{Repeat(level, 600)}{bottom}");
        run.Until("gate disconnected");
        Assert.True(run.Log.Has("a message was refused"));
    }

    [Fact]
    public void A_peer_that_only_sends_rubbish_is_left() {
        run.Start();
        (string Name, byte[] Frame)[] rubbish = [("empty frames", [0, 0, 0, 0]), ("unknown calls", [2, 0, 0, 0, 0xE7, 3])];
        // A new connection and channel for the second kind of frame keep the first abort from
        // hiding a channel that tolerates it.
        foreach ((string name, byte[] frame) in rubbish) {
            var connection = new FakeConnection();
            var channel = new ProtobufChannel(new IGateClientService<IClientGateServiceStub>());
            channel.SetConnection(connection);
            // Taken before the frames go in, so that the range below counts the lines of this
            // round alone.
            int lines = run.Log.Lines.Count;
            for (int i = 0; i < 5000; i++) channel.OnMessage(frame, frame.Length);
            Assert.True(connection.Aborted, name);
            // At least one line must tell of the trouble, but 5000 frames may not fill the log
            // with 5000 lines.
            Assert.InRange(run.Log.Lines.Count - lines, 1, 500);
            // Frames must not pile up as queued work either; the bound is far below the number
            // sent.
            Assert.InRange(IOManager.Instance.PendingCallCount, 0, 1100);
        }
        // The queue is shared through IOManager.Instance, so it is emptied before the test ends.
        run.Until(() => IOManager.Instance.PendingCallCount == 0);
    }

    [Fact]
    public void Segments_that_wait_for_ever_are_not_kept_for_ever() {
        run.Start();
        var queue = new ReliableQueue();
        // Numbers start at 1 and segment 0 is never handed in, so the later ones can only wait.
        // The queue must throw at some point before number 4999 is through.
        Assert.Throws<HostileMessageException>(() => {
            for (ushort number = 1; number < 5000; number++) queue.ParseRecvData(new Segment { Sn = number });
        });
        // A fresh queue starts with nothing waiting. At most 99 segments of 1 MiB follow, far
        // fewer than above, so here it is the size that must make it throw.
        queue = new ReliableQueue();
        Assert.Throws<HostileMessageException>(() => {
            for (ushort number = 1; number < 100; number++) queue.ParseRecvData(new Segment { Sn = number, Message = new byte[1 << 20] });
        });
    }

    [Fact]
    public void A_packed_stream_that_wants_a_dictionary_ends_the_link() {
        run.Start();
        var connection = new FakeConnection();
        var channel = new ProtobufChannel(null);
        channel.SetConnection(connection);
        channel.EnableConvertor(null, true);
        // 0x78 0x20 is a zlib header with the preset dictionary bit set, and the next four bytes
        // are the dictionary's id. No dictionary was agreed on, so the data cannot be unpacked.
        Assert.False(channel.OnMessage([0x78, 0x20, 1, 2, 3, 4], 6));
        Assert.True(connection.Aborted);
    }
}
