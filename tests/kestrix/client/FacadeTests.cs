using Gate;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;
using Kestrix.Tests.Runtime;
using MessagePack;

namespace Kestrix.Tests.Client;

/// <summary>A game's client and a practice gate with its game, in one process and for real.</summary>
public sealed class FacadeTests : IDisposable {
    readonly RunningClient run = new();

    public void Dispose() => run.Dispose();

    [Theory]
    [InlineData(NetworkProviderType.Default)]
    [InlineData(NetworkProviderType.KcpDefault)]
    public void A_player_gets_from_the_login_into_the_world_and_back(NetworkProviderType transport) {
        run.Start(transport);
        VexmoorClient client = run.EnterAsAvatar("ada");
        Assert.True(client.AllowReconnect);

        client.SendMsg(258, "abc"u8.ToArray());
        run.Until("message 258 616263");
        byte[]? echo = null;
        Assert.NotEqual(0UL, client.CallService("EchoService", "say", [0x91, 5], (_, reply) => echo = reply));
        run.Until(() => echo != null);
        Assert.Equal(new byte[] { 0x91, 5 }, echo);

        Assert.True(client.SwitchToAccount());
        Assert.False(client.SwitchToAccount());
        run.Until("switched to account");
        run.Until("account created", 2);
        Assert.True(client.ExitAccount());
        Assert.False(client.ExitAccount());
        Assert.Throws<InvalidOperationException>(() => client.SendMsg(1, default));
        Assert.Empty(run.Failures);
    }

    [Theory]
    [InlineData(NetworkProviderType.Default)]
    [InlineData(NetworkProviderType.KcpDefault)]
    public void After_a_crash_the_avatar_goes_on(NetworkProviderType transport) {
        run.Start(transport);
        VexmoorClient client = run.EnterAsAvatar("ada");
        run.RestartGate();
        client.SendMsg(4, default);                     // over UDP nobody hears of an end who says nothing
        run.Until("gate disconnected");
        client.ReconnectToServer(60_000);
        client.ReconnectToServer(60_000); // one at a time
        Assert.Throws<InvalidOperationException>(() => client.ConnectToServer(1, "", [], 1));
        run.Until("services connected", 2);
        Assert.Equal(2, run.Heard.Count(line => line == "avatar created"));
        Assert.True(run.Log.Has("another connect task is in progress"));
        client.SendMsg(5, default);
        run.Until("message 5 ");
        ChannelManager channels = ((GameClient)client.Avatar!.GameClient).ClientContext.ChannelManager;
        Assert.Equal([false, false, true], Enumerable.Range(1, 3).Select(handle => channels.GetChannelCS((uint)handle) != null)); // account, avatar, avatar
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_comes_back_finds_one_of_each(bool reconnects) {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        IGameClient game = client.Avatar!.GameClient;
        foreach (string id in new[] { "ghost", "friend" }) run.Gate.Do($"send createClientEntity type=\"SampleEntity\" entityId=\"{id}\" info=0x0080");
        run.Until(() => game.GetEntity("friend") != null);
        BaseEntity ghost = game.GetEntity("ghost")!, friend = game.GetEntity("friend")!;

        if (reconnects) {
            client.ReconnectToServer(60_000);
        } else {
            client.ConnectToServer(1, "practice", run.Address, 60_000);
            run.Until("account created", 2);
            client.SendMsg(PracticeGame.EnterWorld, default);
        }
        run.Until("services connected", 2);
        run.Gate.Do("send createClientEntity type=\"SampleEntity\" entityId=\"friend\" info=0x0080");
        run.Until(() => game.GetEntity("friend") is { } now && now != friend);
        Assert.True(friend.IsDestroyed() && ghost.IsDestroyed());
        Assert.Null(game.GetEntity("ghost"));
        client.SendMsg(5, default);
        run.Until("message 5 ");
        Assert.Equal(2, run.Count("avatar created"));
        Assert.Equal(1, run.Count("avatar destroyed"));

        friend = game.GetEntity("friend")!;
        client.Dispose();
        Assert.True(friend.IsDestroyed());
    }

    [Fact]
    public void A_gate_that_stays_away_fails_a_reconnect_once() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        run.KillGate();
        run.Until("gate disconnected");
        client.ReconnectToServer(1000);
        run.Until("gate failed MicroServiceConnectFailed");
        run.For(1200);
        Assert.Single(run.Heard, line => line.StartsWith("gate failed", StringComparison.Ordinal));
    }

    [Fact]
    public void A_switch_of_the_transport_takes_everybody_along_or_nobody() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        Assert.True(Switch(NetworkProviderType.KcpDefault));
        client.ReconnectToServer(60_000);
        run.Until("avatar created", 2);
        Assert.False(Switch((NetworkProviderType)7));
        Assert.IsType<Core.Platform.KcpNetworkProvider>(Net.Network.Instance);

        run.KillGate();
        Assert.False(Switch(NetworkProviderType.Default));
        Assert.IsType<Core.Platform.KcpNetworkProvider>(Net.Network.Instance);
        Assert.True(Switch(NetworkProviderType.KcpDefault)); // still the current one

        bool Switch(NetworkProviderType type) {
            Task<bool> switched = VexmoorClient.SwitchNetworkProvider(type, null);
            Task<bool> second = switched.IsCompleted ? Task.FromResult(false) : VexmoorClient.SwitchNetworkProvider(type, null);
            Assert.False(second.Result); // one at a time
            run.Until(() => switched.IsCompleted);
            return switched.Result;
        }
    }

    /// <summary>Being told of the refusal inside the call must not let them ask without an end.</summary>
    [Fact]
    public void Whoever_asks_again_and_again_for_TCP_gets_it_after_the_switch_that_is_under_way() {
        run.Start();
        run.EnterAsAccount("ada");
        Task<bool> toKcp = VexmoorClient.SwitchNetworkProvider(NetworkProviderType.KcpDefault, null);
        bool isBack = false;
        int refusals = 0;
        void Answer(bool success) {
            isBack = success;
            if (success) return;
            refusals++;
            VexmoorClient.SwitchToTcpNetworkProvider(Answer);
        }
        VexmoorClient.SwitchToTcpNetworkProvider(Answer);
        Assert.Equal(1, refusals);
        run.Until(() => isBack);
        Assert.True(toKcp.Result);
        Assert.IsType<Core.Platform.DefaultNetworkProvider>(Net.Network.Instance);
    }

    /// <summary>Who waits for all that was begun in a place, as hosts and test runners do, would wait for ever.</summary>
    [Fact]
    public void A_client_that_ends_in_the_middle_of_a_reconnect_leaves_nothing_under_way() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        SynchronizationContext? before = SynchronizationContext.Current;
        var begun = new BegunWork();
        SynchronizationContext.SetSynchronizationContext(begun);
        try {
            client.ReconnectToServer(60_000);
            client.Dispose();
            VexmoorClient.Uninitialize();
        } finally {
            SynchronizationContext.SetSynchronizationContext(before);
        }
        Assert.Equal(0, begun.Count);
    }

    sealed class BegunWork : SynchronizationContext {
        public int Count;
        public override void OperationStarted() => Interlocked.Increment(ref Count);
        public override void OperationCompleted() => Interlocked.Decrement(ref Count);
    }

    [Fact]
    public void Who_is_kicked_out_stays_out() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        run.Gate.Do("send disconnectClient reason=13");
        run.Until("kicked MIGRATE_OK ");
        Assert.True(client.AllowReconnect);
        run.Gate.Do("send disconnectClient reason=21 customData=0x0A");
        run.Until("kicked BE_KICKED 0A");
        Assert.False(client.AllowReconnect);
        client.ReconnectToServer(1000);
        Assert.True(run.Log.Has("connecting is not allowed in current state"));
        run.Gate.Do("close");
        run.Until("gate disconnected");
    }

    [Theory]
    [InlineData("on connectServer\n  send connectResponse type=Busy", "gate failed GateConnectFailed")]
    [InlineData("on connectServer\n  send connectResponse type=ClusterShutdown", "gate failed ClusterShutdown")]
    [InlineData("on connectServer\n  close", "gate failed GateConnectFailed")]
    [InlineData("on connectServer\n  wait 0s", "gate failed Timeout")]
    public void A_connect_that_fails_is_told_once(string script, string heard) {
        run.Start(script: script);
        VexmoorClient client = run.Client();
        bool? verified = null;
        client.VerifyWithoutSDK("ada", (success, _) => verified = success);
        run.Until(() => verified == true);
        client.ConnectToServer(1, "practice", run.Address, heard.EndsWith("Timeout", StringComparison.Ordinal) ? 700 : 60_000);
        run.Until(heard);
        run.For(100);
        Assert.Equal([heard], run.Heard);
        Assert.Equal(heard != "gate failed Timeout", client.InternalAllowReconnect);

        client.ConnectToServer(1, "practice", ["nonsense"], 700);
        run.Until(() => run.Heard.Count == 2);
        Assert.Equal("gate failed GateConnectFailed", run.Heard[1]);
    }

    [Fact]
    public void A_refused_way_back_to_the_account_can_be_tried_again() {
        run.Start(script: "on connectServer type=SwitchToAccount\n  send connectResponse type=Busy");
        VexmoorClient client = run.EnterAsAvatar("ada");
        Assert.True(client.SwitchToAccount());
        run.Until("gate failed GateConnectFailed");
        client.ConnectToServer(1, "practice", run.Address, 60_000);
        run.Until("account created", 2);
        client.SendMsg(PracticeGame.EnterWorld, default);
        run.Until("avatar created", 2);
        Assert.True(client.SwitchToAccount());
    }

    [Fact]
    public void A_connect_that_was_given_up_leaves_the_next_one_alone() {
        int wait = GameClientListener.ConnectWaitMs;
        GameClientListener.ConnectWaitMs = 300;
        try {
            run.Start();
            VexmoorClient client = run.Client(["127.0.0.1:1"]);
            client.OnMicroServiceConnectFailed += _ => run.Heard.RemoveAll(line => line.StartsWith("services", StringComparison.Ordinal));
            client.ConnectToServer(1, "practice", run.Address, 100);
            run.Until("gate failed Timeout");
            client.ConnectToServer(1, "practice", run.Address, 60_000);
            run.Until("gate failed MicroServiceConnectFailed");
            run.For(300);
            Assert.Equal(["gate failed Timeout", "gate failed MicroServiceConnectFailed"], run.Heard);
        } finally {
            GameClientListener.ConnectWaitMs = wait;
        }
    }

    [Fact]
    public void What_fails_in_a_game_s_callback_is_logged_and_not_repeated() {
        run.Start();
        VexmoorClient client = run.Client(["127.0.0.1:1"]);
        var answers = new List<bool>();
        OnVerify answer = (success, _) => {
            answers.Add(success);
            throw new InvalidOperationException($"game error {answers.Count}");
        };
        client.VerifyWithSDK("x", answer);
        client.Dispose();
        run.Until(() => HasFailed(1));

        LoginAgent.AllowLoginByName = false;
        client = run.Client();
        client.VerifyWithoutSDK("ada", answer);
        run.Until(() => HasFailed(2));
        VexmoorClient.SwitchToTcpNetworkProvider(_ => throw new InvalidOperationException("game error 3"));
        run.Until(() => HasFailed(3));
        Assert.Equal([false, false], answers);

        client = run.Client(["127.0.0.1:1"]);
        client.InitNetwork(99, _ => throw new InvalidOperationException("game error 4"));
        client.Dispose();
        Assert.True(HasFailed(4));
        Assert.Equal(2, run.Log.Lines.Count(line => line.Text.Contains("Shutdown GateConnector")));

        bool HasFailed(int number) => run.Failures.Exists(e => e.Message == $"game error {number}");
    }

    [Fact]
    public void A_switch_of_the_transport_that_a_shutdown_cut_off_blocks_nobody() {
        using (var before = new RunningClient()) {
            before.Start();
            before.EnterAsAccount("ada");
            _ = VexmoorClient.SwitchNetworkProvider(NetworkProviderType.KcpDefault, null);
            VexmoorClient.Uninitialize();
        }
        run.Start();
        Task<bool> switched = VexmoorClient.SwitchNetworkProvider(NetworkProviderType.KcpDefault, null);
        run.Until(() => switched.IsCompleted);
        Assert.True(switched.Result);
    }

    [Fact]
    public void Without_a_token_nobody_is_verified_nor_connected() {
        run.Start(script: """
            on MicroServiceRequest service="LoginService" method="verifySdk"
                send MicroServiceResponse rid=$rid params=pack({"Ret": [true, ""]})
            on MicroServiceRequest service="LoginService"
                send MicroServiceResponse rid=$rid params=pack([1, 2])
            """);
        VexmoorClient client = run.Client();
        var answers = new List<bool>();
        client.VerifyWithSDK("x", (success, token) => answers.Add(success || token != null));
        client.VerifyWithoutSDK("x", (success, token) => answers.Add(success || token != null)); // a reply that cannot be read
        run.Until(() => answers.Count == 2);
        Assert.Equal([false, false], answers);
        client.ConnectToServer(1, "practice", run.Address, 60_000);
        run.Until("gate failed GateConnectFailed");
        Assert.True(run.Log.Has("no login token found"));
    }

    [Fact]
    public void A_micro_service_gate_that_is_not_there_is_tried_so_many_times() {
        run.Start();
        VexmoorClient client = run.Client(["127.0.0.1:1", "nonsense"]);
        var statuses = new List<NetworkStatus>();
        client.InitNetwork(3, statuses.Add);
        client.InitNetwork(3, statuses.Add);
        run.Until(() => statuses.Count == 2);
        Assert.Equal([NetworkStatus.Failed, NetworkStatus.ConnectFailed], statuses);
        Assert.True(run.Log.Has("InitNetwork: microservice connect failed, retry 2/3"));

        RpcStatus? status = null;
        Assert.Equal(0UL, client.CallService("EchoService", "say", [], (answer, _) => status = answer));
        Assert.Null(status);
        run.Until(() => status == RpcStatus.NO_CONNECTION);

        client.InitNetwork(9, statuses.Add);
        client.Dispose();
        client.Dispose();
        client.InitNetwork(9, statuses.Add);
        Assert.Equal([NetworkStatus.Failed, NetworkStatus.Failed], statuses[2..]);
        Assert.Throws<ObjectDisposedException>(() => client.SendMsg(1, default));
        run.For(50);
        Assert.Equal(0, TimerManager.Instance.TotalTimerCount);
    }

    [Fact]
    public void Pushes_and_queue_notices_reach_the_game() {
        run.Start();
        run.EnterAsAccount("ada");
        run.Gate.Do("send entityMessage methodName=\"OnLoginQueueNotify\" parameters=pack(3, 40, 60)");
        run.Until("queue 3 40 60");
        run.Gate.Do("send bindAvatar avtMailbox=0x auth=0x clusterId=7"); // nobody knows the way there
        run.Until(() => run.Log.Has("BindAvatar to cross cluser 7, but no gatelist"));
        run.EnterAsAvatar("bob");
        run.Gate.Do("push News pack([1])");
        run.Until("push PracticeGate News 9101");
    }

    [Fact]
    public void The_end_of_a_replaced_connection_is_no_news() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        var avatar = client.Avatar!;
        var mailbox = new Mailbox(LoginTickets.IdOf("ada", "avatar"), "avatar of ada", 1, false);
        var right = new LoginInfo { BinaryMailbox = MessagePackSerializer.Serialize(mailbox), OnlineInfo = new OnlineInfo { ClusterId = 1 } };
        avatar.GameClient.BindAvatarInternal("ada", right);
        // The practice gate doesn't know this kind of right and refuses; the game then closes both connections itself.
        run.Until("gate failed GateConnectFailed");
        run.Until(() => run.Gate.Sessions.Count == 1);
        run.For(100);
        Assert.DoesNotContain("gate disconnected", run.Heard);
    }

    [Fact]
    public void A_gate_that_leaves_the_handshake_unfinished_is_tried_again() {
        MicroGateHandler.HandshakeTimeout = TimeSpan.FromMilliseconds(100);
        try {
            run.Start(script: "on requestEncryptToken\n  wait 0s");
            var statuses = new List<NetworkStatus>();
            run.Client().InitNetwork(2, statuses.Add);
            run.Until(() => statuses.Count == 1);
            Assert.Equal(NetworkStatus.ConnectFailed, statuses[0]);
        } finally {
            MicroGateHandler.HandshakeTimeout = TimeSpan.FromSeconds(10);
        }
    }

    static string Bytes(byte[] bytes) => "0x" + Convert.ToHexString(bytes);

    static string Pass(string kind) {
        var mailbox = new Mailbox(LoginTickets.IdOf("ada", kind), $"{kind} of ada", 1, false);
        return $"Mailbox={Bytes(MessagePackSerializer.Serialize(mailbox))} auth={Bytes(LoginTickets.Right(mailbox))}";
    }

    string BindSoul => $"send bindSoul soul{Pass("soul")} gates=pack([{{\"PublicIp\": \"127.0.0.1\", \"PublicPort\": {run.Gate.Port}}}])";

    [Fact]
    public void No_connection_of_a_soul_is_forgotten() {
        run.Start(script: "on connectServer type=BindSoul\n  wait 0s");
        IGameClient game = run.EnterAsAvatar("ada").Avatar!.GameClient;
        for (int i = 0; i < 3; i++) run.Gate.Do(BindSoul);
        run.Until(() => run.Gate.Sessions.Count == 5);
        game.DisconnectSoul();
        run.Until(() => run.Gate.Sessions.Count == 2, "the souls to go");
    }

    [Fact]
    public void A_soul_has_a_connection_of_its_own() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        IGameClient game = client.Avatar!.GameClient;
        string soul = LoginTickets.IdOf("ada", "soul");
        run.Gate.Do(BindSoul);
        run.Until(() => game.GetEntity(soul) != null);
        var first = game.GetEntity<BaseClientSoul>(soul)!;
        string? answer = null;
        first.InvokeServer("Ask", 5, (int value) => answer = $"{value}");
        run.Until(() => answer == "5");
        Assert.True(game.ReconnectSoul());
        run.Until(() => game.GetEntity(soul) is { } second && second != first);

        // The avatar is still the player, and the one who comes back later.
        client.SendMsg(9, default);
        run.Until("message 9 ");
        Assert.Equal(LoginTickets.IdOf("ada", "avatar"), MessagePackSerializer.Deserialize<Mailbox>(game.ReconnectInfo!.Mailbox).Id);
    }

    /// <summary>Else the player stays in the world as a figure that nobody plays.</summary>
    [Theory]
    [InlineData("avatar", false)]
    [InlineData("avatar", true)]
    [InlineData("soul", false)]
    public void A_client_that_has_ended_follows_its_gate_nowhere(string what, bool inTheEvent) {
        run.Start();
        VexmoorClient client = run.EnterAsAccount("ada");
        client.SetCrossGateList(2, run.Address);
        if (inTheEvent) client.OnBindAvatar += client.Dispose;
        run.For(20);
        run.Gate.Do(what == "soul" ? BindSoul : $"send bindAvatar avt{Pass("avatar")} clusterId=2");
        Waiting.Until(() => IOManager.Instance.PendingCallCount > 0);
        if (inTheEvent) run.Until(() => client.IsDisposed);
        else client.Dispose();
        run.Until(() => run.Gate.Sessions.Count == 0);
        run.For(200);
        Assert.Empty(run.Gate.Sessions);
    }

    [Fact]
    public void A_connect_that_is_begun_when_the_account_goes_has_an_outcome() {
        using var silent = new System.Net.Sockets.TcpListener(System.Net.IPAddress.Loopback, 0);
        silent.Start();
        run.Start();
        VexmoorClient client = run.EnterAsAccount("ada");
        bool isAccepted = false;
        void Return() {
            client.ConnectToServer(1, "practice", run.Address, 60_000);
            isAccepted = true;
        }
        client.OnAccountDestroyed += Return;
        client.ConnectToServer(1, "practice", [$"{silent.LocalEndpoint}"], 300);
        run.Until("gate failed Timeout");
        client.OnAccountDestroyed -= Return;
        if (!isAccepted) Return();
        run.Until("account created", 2);
    }

    [Fact]
    public void A_game_that_goes_elsewhere_when_its_avatar_is_due_gets_there() {
        run.Start();
        VexmoorClient client = run.EnterAsAccount("ada");
        void Leave() {
            client.OnBindAvatar -= Leave;
            client.ConnectToServer(1, "practice", run.Address, 60_000);
        }
        client.OnBindAvatar += Leave;
        client.SendMsg(PracticeGame.EnterWorld, default);
        run.Until("account created", 2);
    }

    [Fact]
    public void After_a_way_back_that_failed_no_services_count_as_connected() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        run.Gate.Do("die");
        Waiting.Until(() => run.Gate.Ended.Task.IsCompleted);
        client.ReconnectToServer(1000);
        run.Until("gate failed MicroServiceConnectFailed");
        Assert.False(client.IsMsGateConnected);
    }

    [Fact]
    public void A_figure_of_the_games_own_class_that_begins_badly_is_in_all_the_same() {
        run.Start();
        OwnAvatar.BeginsBadly = true;
        try {
            VexmoorClient client = run.EnterAsAvatar("ada");
            run.Until("services connected");
            Assert.IsType<OwnAvatar>(client.Avatar);
        } finally {
            OwnAvatar.BeginsBadly = false;
        }
    }

    [Fact]
    public void A_figure_of_the_games_own_class_that_leaves_badly_leaves_room_for_the_next_one() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        Assert.IsType<OwnAvatar>(client.Avatar);
        OwnAvatar.LeavesBadly = true;
        try {
            Assert.True(client.SwitchToAccount());
            run.Until("account created", 2);
        } finally {
            OwnAvatar.LeavesBadly = false;
        }
        client.SendMsg(PracticeGame.EnterWorld, default);
        run.Until("avatar created", 2);
    }

    [Fact]
    public void An_avatar_may_live_in_another_cluster() {
        run.Start();
        VexmoorClient client = run.EnterAsAccount("ada");
        client.SetCrossGateList(2, run.Address);
        run.Gate.Do($"send bindAvatar avt{Pass("avatar")} clusterId=2");
        run.Until("services connected");
        Assert.Equal(2, client.Avatar!.GameClient.ClusterId);
        Assert.DoesNotContain("gate disconnected", run.Heard);
    }

    [Fact]
    public void A_cluster_that_never_answers_is_a_failure() {
        GateConnector.BindTimeout = TimeSpan.FromMilliseconds(200);
        using var silent = new System.Net.Sockets.TcpListener(System.Net.IPAddress.Loopback, 0);
        silent.Start();
        try {
            run.Start();
            VexmoorClient client = run.EnterAsAccount("ada");
            client.SetCrossGateList(2, [$"{silent.LocalEndpoint}"]);
            run.Gate.Do($"send bindAvatar avt{Pass("avatar")} clusterId=2");
            run.Until("gate failed GateConnectFailed");
        } finally {
            GateConnector.BindTimeout = TimeSpan.FromSeconds(10);
        }
    }
}
