/*
 * Tests channels between a client and a server and between two servers, together with the queue
 * that puts their messages in order. Wire hands a message straight to the other end, so a request
 * and its answer are over when SendRequest returns, and polling is needed just for timers. The
 * test class is itself the heartbeat sender of its ChannelManager, and collects in beats who would
 * have told whom. Time limits are tested by moving stored timestamps into the past before
 * KeepAlive runs, not by waiting.
 */
using System.Diagnostics;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Protocol;
using Kestrix.Tests.Runtime;
using ReliableQueue = Kestrix.Common.Network.ReliableQueue;
using Segment = Kestrix.Common.Network.Segment;

namespace Kestrix.Tests.Client;

/// <summary>Two ends of a channel, joined without a gate between them.</summary>
public sealed class ChannelTests : IDisposable, IHeartbeatSender {
    readonly RunningRuntime runtime = new();
    readonly ChannelManager manager;
    readonly SampleEntity client = new("client"), server = new("server");
    readonly List<string> beats = [];

    public ChannelTests() {
        Records.Ready();
        manager = new ChannelManager(this);
    }

    public void Dispose() {
        manager.Shutdown();
        // Read before the runtime is taken down, so that it shows what Shutdown itself leaves
        // behind.
        Assert.Equal(0, Core.TimerManager.Instance.TotalTimerCount);
        runtime.Dispose();
    }

    /// <summary>
    /// Flattens the map of peers, each with the owners that beat for it, into lines such as "server
    /// to d".
    /// </summary>
    void IHeartbeatSender.SendAvatarHeartbeat(AvatarChannelHeartbeatRequest request) =>
        beats.AddRange(request.HeartbeatMap!.SelectMany(peer => peer.Value.Keys.Select(owner => $"{owner} to avatar {peer.Key}")));
    void IHeartbeatSender.SendServerEntityHeartbeat(ServerChannelHeartbeatRequest request) =>
        beats.AddRange(request.HeartbeatMap!.SelectMany(peer => peer.Value.Keys.Select(owner => $"{owner} to {peer.Key.Id}")));

    /// <summary>Brings what one end sends to the other, as the bytes that would travel.</summary>
    sealed class Wire(Func<BaseChannel> to) : IChannelMessageSender {
        public Func<ChannelMessage, bool> Passes { get; set; } = _ => true;
        public List<ChannelMessageType> Sent { get; } = [];

        public void SendChannelMessage(ChannelMessage message) {
            // Noted before Passes is asked, so a message that is held back still counts as sent.
            Sent.Add(message.Type);
            // Writing and parsing again gives the receiver an object of its own and shows up
            // fields that don't survive the trip. The other end is looked up at each delivery,
            // which lets two wires refer to channels that are made one after the other.
            if (Passes(message)) to().OnMessage(ChannelMessage.Parser.ParseFrom(message.ToByteArray()));
        }
    }

    /// <summary>
    /// Makes one end of a server channel: the address names the peer, the mailbox the owner. An
    /// owner other than "server" is played by the client entity.
    /// </summary>
    ChannelSS Server(string owner, string peer, IChannelMessageSender? wire, ReliableQueue? queue = null) {
        ChannelSS channel = manager.CreateChannelSS("v1", new ChannelAddr("SampleEntity", new Mailbox(peer, "s", 1, false)),
            owner == "server" ? server : client,
            new Mailbox(owner, "s", 1, false), wire, queue);
        return channel;
    }

    [Theory]
    [InlineData(BaseChannel.MODE_RELIABLE)]
    [InlineData(BaseChannel.MODE_UNRELIABLE)]
    public void Client_and_server_ask_each_other(int mode) {
        ChannelCS client = manager.CreateChannelCS(5, mode);
        var server = new ChannelSC(manager, 5, mode, this.server);
        var up = new Wire(() => server);
        client.AttachConnection(up);
        server.AttachConnection([1, 2], new Wire(() => client));
        // A new array with the same numbers finds the channel, so the lookup goes by content and
        // not by reference.
        Assert.Same(server, manager.GetChannelSC([1, 2]));

        var answers = new List<string>();
        client.SendRequest("Ask", 4, (int value, string text) => answers.Add($"{value} {text}"));
        client.SendRequest("Ask", 7);
        client.SendRequest("Ask", 8, (string _) => answers.Add("never")); // can't read what comes
        Assert.Equal(["5 so"], answers);
        // Three requests were sent, but the one without a callback takes no id, which leaves
        // RequestId at 2. The callback for 8 fails to read its answer, and that is the one failure
        // counted below.
        Assert.Equal(2UL, client.RequestId);
        Assert.Equal(["asked 4", "asked 7, wants no answer", "asked 8"], this.server.Heard);
        Assert.True(runtime.Log.Has("Replying to a request without a valid RequestId"));
        Assert.True(runtime.Log.Has("Replying to a request (id:1) is already replied"));
        Assert.Single(runtime.Failures);

        // No entity is attached to the client end yet, so the request is logged and dropped. After
        // SetEntity the same path answers 2 with 3.
        server.SendRequest("Ask", 1);
        Assert.True(runtime.Log.Has("ChannelCS.OnRequest: entity is not setup"));
        client.SetEntity(this.client);
        server.SendRequest("Ask", 2, (int value, string _) => answers.Add($"{value}"));
        Assert.Equal("3", answers[1]);

        ChannelClosedReason? closed = null;
        server.OnClosedEvent += reason => closed = reason;
        client.SendCloseFrame();
        Assert.Equal(ChannelClosedReason.PEER_CLOSED, closed);
        Assert.Throws<InvalidOperationException>(() => server.SendRequest("Ask", 1));
        // Unlike SendRequest, these two must not throw on a closed channel. Afterwards the
        // connection ids lead to no channel any more.
        server.SendHeartBeat();
        server.DetachConnection();
        Assert.Null(manager.GetChannelSC([1, 2]));
    }

    [Fact]
    public void Servers_hold_requests_back_until_they_are_connected() {
        ChannelSS other = Server("client", "server", null);
        ChannelSS channel = Server("server", "client", new Wire(() => other));
        var happened = new List<string>();
        channel.OnConnectedEvent += (_, address) => happened.Add($"connected, {client.Heard.Count} calls came before");
        channel.SendRequest("Ask", 1);
        channel.SendRequest("Ask", new object()); // no wire form; costs the others nothing
        channel.SendRequest("Ask", 2);
        // A failed attempt neither sends nor discards what waits: client has heard nothing yet,
        // and both readable requests still go out on OnConnected.
        channel.OnConnectFailed(ChannelAttachResponseStatus.ENTITY_NOT_FOUND);
        Assert.Empty(client.Heard);
        channel.OnConnected(channel.ChannelAddr);
        // The second call must change nothing. The event is raised once, and the held requests go
        // out ahead of it, so the handler already sees 2 calls.
        channel.OnConnected(channel.ChannelAddr);
        Assert.Equal(["connected, 2 calls came before"], happened);
        Assert.Single(runtime.Failures);
        channel.Close();
        Assert.Throws<InvalidOperationException>(() => channel.SendRequest("Ask", 3));

        ChannelAttachResponseStatus? failed = null;
        other.OnConnectFailedEvent += (_, status) => failed = status;
        other.StartConnect(TimeSpan.FromMilliseconds(1));
        runtime.PollUntil(() => failed == ChannelAttachResponseStatus.TIMEOUT);
    }

    [Fact]
    public void Silent_gapped_and_idle_channels_close_and_the_others_beat() {
        var closed = new List<string>();
        ChannelSS Open(string name, string peer) {
            ChannelSS channel = Server("server", peer, null);
            channel.OnChannelSSClosedEvent += (_, reason) => closed.Add($"{name} {reason}");
            channel.OnConnected(channel.ChannelAddr);
            return channel;
        }
        // Stopwatch counts in ticks of its own frequency, so the seconds are scaled before they
        // are taken off.
        long Ago(double seconds) => Stopwatch.GetTimestamp() - (long)(seconds * Stopwatch.Frequency);
        Open("silent", "a")._lastRecvMessageTime = Ago(21);
        ChannelSS gapped = Open("gapped", "b"), idle = Open("idle", "c"), fine = Open("fine", "d");
        // The queue waits for 0 but gets 3, and the gap is already 3 seconds old.
        gapped.ReliableQueue!.ParseRecvData(new Segment { Sn = 3, RecvTime = Ago(3) });
        idle.SetChannelMaxIdleSeconds(5);
        idle._lastSendOrRecvDataTime = Ago(6);
        fine.SetChannelMaxIdleSeconds(5);
        manager.KeepAlive();
        // The second pass shows that closed channels are not reported again, and that the one left
        // beats once in each pass, hence two equal lines.
        manager.KeepAlive();
        Assert.Equal(["silent HEAT_BEAT_TIMEOUT", "gapped OUT_OF_ORDER", "idle IDLE"], closed);
        Assert.Equal(["server to d", "server to d"], beats);
    }

    [Fact]
    public void While_the_program_stood_still_no_channel_fell_silent() {
        ChannelSS channel = Server("server", "client", null);
        channel.OnConnected(channel.ChannelAddr);
        long before = Stopwatch.GetTimestamp() - 21 * Stopwatch.Frequency;
        channel.ReliableQueue!.ParseRecvData(new Segment { Sn = 3, RecvTime = before });
        // The last pass is as old as the last message, so the silence is the program's own and not
        // the peer's. The second KeepAlive matters: the channel must not be closed one pass later
        // for the same old times.
        channel._lastRecvMessageTime = manager.lastPass = before;
        manager.KeepAlive();
        manager.KeepAlive();
        Assert.False(channel.IsClosed);
    }

    [Fact]
    public void A_channel_closes_once_whoever_closes_it_meanwhile() {
        var wire = new Wire(() => Server("client", "server", null)) { Passes = _ => false };
        ChannelSS channel = Server("server", "client", wire);
        int closed = 0;
        // Both events call Close again while the channel is closing, and a RESET follows from
        // outside. One OnClosedEvent and one sent message must be all that comes of it.
        channel.OnChannelSSClosedEvent += (_, _) => channel.Close();
        channel.OnClosedEvent += _ => {
            closed++;
            channel.Close();
        };
        channel.Close();
        channel.OnClosed(ChannelClosedReason.RESET);
        Assert.Equal((1, 1), (closed, wire.Sent.Count));
    }

    [Fact]
    public void A_sign_of_life_that_fails_keeps_no_dead_channel_open() {
        // The wire throws as soon as own sends its sign of life. That failure is recorded, but the
        // pass must still reach dead and close it.
        var broken = new Wire(() => throw new InvalidOperationException("no line"));
        ChannelSS own = Server("server", "server", broken), dead = Server("server", "client", null);
        own.OnConnected(own.ChannelAddr);
        dead._lastRecvMessageTime = Stopwatch.GetTimestamp() - 21 * Stopwatch.Frequency;
        manager.KeepAlive();
        Assert.True(dead.IsClosed);
        Assert.False(own.IsClosed);
        Assert.Equal("no line", Assert.Single(runtime.Failures).Message);
    }

    [Fact]
    public void Signs_of_life_travel_together() {
        var beats = new ServerChannelHeartbeatRequest {
            HeartbeatMap = new() { [new Mailbox("a", "s1", 3, false)] = new() { ["b"] = new HeartbeatData { Version = "v" } } },
        };
        ChannelHeartBeatMessage message = Utils.CreateChannelHeartBeatMessage(beats);
        // The mailboxes travel as serialized bytes inside the message and need a parse of their
        // own. The lookup below uses a new Mailbox, so it also relies on equality by value.
        var mailbox = EntityMailbox.Parser.ParseFrom(message.EntityMailboxes[0].Span);
        Assert.Equal(("a", "s1", 3), (mailbox.EntityId.ToStringUtf8(), mailbox.ServerName, mailbox.ClusterId));
        Assert.Equal("v", Utils.ParseChannelHeartBeatMessage(message)!.HeartbeatMap![new Mailbox("a", "s1", 3, false)]["b"].Version);
        message.Parameters = ByteString.CopyFrom([1]);
        Assert.Null(Utils.ParseChannelHeartBeatMessage(message));
    }

    [Fact]
    public void Another_version_is_not_understood() {
        ChannelSS channel = Server("server", "client", null);
        // A message without the channel's version is ignored, even one that closes; the same
        // message marked "v1" takes effect.
        channel.OnMessage(new ChannelMessage { Type = ChannelMessageType.Close });
        Assert.False(channel.IsClosed);
        channel.OnMessage(new ChannelMessage { Type = ChannelMessageType.Close, Version = "v1" });
        Assert.True(channel.IsClosed);
    }

    [Theory]
    [InlineData(0, new[] { 0, 2, 1 }, new[] { 0, 1, 2 }, 1)]
    [InlineData(0, new[] { 3, 1, 2, 2, 0, 0, 4 }, new[] { 0, 1, 2, 3, 4 }, 5)]
    [InlineData(65534, new[] { 0, 65535, 1, 65534, 65533 }, new[] { 65534, 65535, 0, 1 }, 4)] // through the wrap
    [InlineData(7, new[] { 9, 8 }, new int[0], 1)]
    public void The_queue_restores_the_order(int next, int[] arriving, int[] delivered, int warnings) {
        // Takes next as the number awaited first. With 65534, the arrivals 0, 65535 and 1 are
        // held; 65534 then releases all four as 65534, 65535, 0, 1, and 65533 is too old to
        // deliver. In the last row 7 never comes, so 8 and 9 stay held.
        var queue = new ReliableQueue { RecvNext = (ushort)next };
        var got = new List<int>();
        queue.SetOnRecvFn((message, _) => {
            got.Add(BitConverter.ToInt32(message!));
            // Throws on the first delivery, after noting it. The message is not delivered again,
            // and those behind it still follow.
            if (got.Count == 1) throw new InvalidOperationException("counts as delivered");
        });
        foreach (int number in arriving) queue.ParseRecvData(new Segment { Sn = (ushort)number, Message = BitConverter.GetBytes(number) });
        Assert.Equal(delivered, got);
        Assert.Equal(warnings + (delivered.Length > 0 ? 1 : 0), runtime.Log.Count(Logging.LogLevel.Warning));
    }

    [Fact]
    public void A_stored_queue_goes_on_and_waits_anew() {
        var queue = new ReliableQueue { RecvNext = 4, SendNext = 65535 };
        // Arrives ahead of 4 with a receive time far in the past, so the gap has timed out. After
        // storing and reading back, the segment is still held but its waiting time starts afresh.
        queue.ParseRecvData(new Segment { Sn = 5, RecvTime = 1, Message = [] });
        Assert.True(queue.IsRecvTimeout());
        ReliableQueue restored = Records.Read<ReliableQueue>(Records.Write(queue));
        Assert.False(restored.IsRecvTimeout());
        int got = 0;
        restored.SetOnRecvFn((_, _) => got++);
        restored.SetSendFn((segment, _) => restored.Input(segment, null));
        // Goes out as 65535, so SendNext wraps to 0. That number lies behind the awaited 4 and is
        // not delivered; the two counted messages are 4 and the stored 5.
        restored.Send([], null);
        restored.ParseRecvData(new Segment { Sn = 4 });
        Assert.Equal((2, (ushort)0), (got, restored.SendNext));
    }
}
