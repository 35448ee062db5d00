/*
 * Drives a running client through callbacks that destroy entities, ask again, throw or end the
 * framework, and checks that the framework carries on. A test starts run, takes a client from it
 * or builds a GameClient itself, and then moves things along with run.Until, run.For or PollOnce.
 * What went wrong inside is read afterwards from run.Failures and run.Log, and what the game was
 * told from run.Heard. RestlessEntity and RestlessPart serve the first test, while NoSockets
 * replaces the network provider in tests that need connecting to fail.
 */
using Gate;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Net;
using Kestrix.Protocol;

namespace Kestrix.Tests.Client;

/// <summary>Leaves while it comes, or leaves again while it leaves.</summary>
public class RestlessEntity(string? entityId) : ClientEntity(entityId) {
    public int Leaves { get; private set; }

    public override void OnConstruction() => AddComponent(new RestlessPart());

    public override void OnCreated() {
        if (Id == "leaves at once") Destroy();
    }

    /// <summary>
    /// Counts before it calls Destroy again, so a hook that ran a second time would show as a
    /// Leaves above 1.
    /// </summary>
    public override void OnDestroy() {
        Leaves++;
        Destroy();
    }
}

public class RestlessPart : BaseComponent {
    public override void OnInitializeComponent() {
        if (GetOwner()!.Id == "a part leaves at once") GetOwner<ClientEntity>()!.Destroy();
    }

    /// <summary>
    /// The owner is already leaving when its parts are taken down, so this is a second way back
    /// into Destroy, next to the one in OnDestroy.
    /// </summary>
    public override void OnUninitializeComponent() => GetOwner<ClientEntity>()!.Destroy();
}

/// <summary>What a game does in its callbacks, and when it does it, is no business of the framework's health.</summary>
public sealed class AwkwardGameTests : IDisposable {
    readonly RunningClient run = new();

    public void Dispose() => run.Dispose();

    [Theory]
    [InlineData("leaves at once", false)]
    [InlineData("a part leaves at once", false)]
    [InlineData("leaves later", true)]
    public void An_entity_leaves_once(string id, bool lives) {
        run.Start();
        GameClient client = new GameClient.Builder().Build();
        var entity = (RestlessEntity?)client.CreateEntity("RestlessEntity", id, new byte[] { 0, 0x80 }, null);
        Assert.Equal(lives, entity != null);
        // Destroy is asked for twice here, once more in OnDestroy and once more by the part, yet
        // Leaves must end at 1. Where the entity left during its creation, CreateEntity returned
        // null, and the expected 0 comes from the null check.
        entity?.Destroy();
        entity?.Destroy();
        Assert.Equal(lives ? 1 : 0, entity?.Leaves ?? 0);
        Assert.Empty(client.ClientContext.EntityManager.Entities());
        Assert.Empty(run.Failures);
        client.ShutdownChannelManager();
    }

    [Fact]
    public void An_entity_takes_only_itself_away_and_is_found_by_the_id_of_its_image() {
        run.Start();
        GameClient client = new GameClient.Builder().Build();
        BaseEntity older = client.CreateEntity("SampleEntity", "x", new byte[] { 0, 0x80 }, null)!;
        // Frees the id while the test keeps hold of older. Its Destroy comes after newer has taken
        // the same id, so a removal that went by id alone would take newer away.
        client.RemoveEntity("x");
        BaseEntity newer = client.CreateEntity("SampleEntity", "x", new byte[] { 0, 0x80 }, null)!;
        ((ClientEntity)older).Destroy();
        Assert.Same(newer, client.GetEntity("x"));
        // Asked for as y, but the id in the image wins: the entity is found under x, and newer,
        // which held x until then, is destroyed. The empty manager at the end shows that nothing
        // stayed behind under y.
        ClientEntity renamed = client.CreateEntity("SampleEntity", "y", Convert.FromHexString("0081A35F6964A178"), null)!; // "_id": "x"
        Assert.Same(renamed, client.GetEntity("x"));
        Assert.True(newer.IsDestroyed());
        renamed.Destroy();
        Assert.Empty(client.ClientContext.EntityManager.Entities());
        client.ShutdownChannelManager();
    }

    /// <summary>Each asks again from inside the answer, for ever. One poll must end all the same, and the answers keep coming.</summary>
    public static TheoryData<string> Insistent => ["network when disposed", "network twice", "login by name", "connect without sockets", "connect without key"];

    [Theory]
    [MemberData(nameof(Insistent))]
    public void Who_asks_again_in_the_answer_is_answered_later(string what) {
        run.Start();
        VexmoorClient client = run.Client();
        // Shared by all cases. The limit of 100,000 ends a chain of repeats, and setting the count
        // to that limit at the end of the test keeps late answers from asking again.
        int answers = 0;
        void Network(NetworkStatus status) {
            // A success neither counts nor asks again, because && then skips the increment.
            if (status != NetworkStatus.Success && answers++ < 100_000) client.InitNetwork(3, Network);
        }
        void Login(bool success, byte[]? token) {
            if (answers++ < 100_000) client.VerifyWithoutSDK("ada", Login);
        }
        void Connect() => client.ConnectToServer(1, "practice", run.Address, 60_000);
        client.OnGateConnectFailed += _ => {
            if (answers++ < 100_000) Connect();
        };
        switch (what) {
            case "network when disposed":
                client.InitNetwork(3, Network);
                client.Dispose();
                break;
            case "network twice":
                client.InitNetwork(3, _ => { });
                client.InitNetwork(3, Network);
                break;
            case "login by name":
                LoginAgent.AllowLoginByName = false;
                client.VerifyWithoutSDK("ada", Login);
                break;
            case "connect without sockets":
                bool? verified = null;
                client.VerifyWithoutSDK("ada", (success, _) => verified = success);
                // The login has to be through before the sockets go, so that the failure comes
                // from connecting and not from logging in.
                run.Until(() => verified == true);
                KestrixFramework.UpdateNetworkProvider(new NoSockets());
                Connect();
                break;
            case "connect without key":
                Utils.GatePublicKey = "";
                Connect();
                break;
        }
        // Dispose or a refused call may already have answered, so the wait is for one answer
        // beyond those. For "network twice" a single refusal is enough, since Network does not
        // count a success that may follow it.
        int before = what == "network twice" ? 0 : answers;
        run.Until(() => answers > before);
        // An answer given from within the asking call would nest and push the count far up in one
        // poll. With at most 10 answers a poll, 1000 polls add at most 10,000, so the limit of
        // 100,000 does not hide a runaway chain.
        for (int poll = 0; poll < 1000; poll++) {
            int had = answers;
            VexmoorClient.PollOnce();
            Assert.InRange(answers - had, 0, 10);
        }
        if (what == "connect without key") Assert.True(run.Log.Has("the gates' public key is missing"));
        answers = 100_000;
    }

    sealed class NoSockets : INetworkProvider {
        public INetClient CreateNetClient() => throw new System.Net.Sockets.SocketException((int)System.Net.Sockets.SocketError.TooManyOpenSockets);
    }

    [Fact]
    public void A_service_gate_is_tried_again_after_a_time_without_sockets() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        INetworkProvider sockets = Net.Network.Instance!;
        // Swapped before the gate restarts, so that the attempt to reconnect meets the missing
        // sockets. The real provider, kept in sockets, goes back in once the failure has been
        // heard.
        KestrixFramework.UpdateNetworkProvider(new NoSockets());
        run.RestartGate();
        run.Until("services failed NetworkError");
        KestrixFramework.UpdateNetworkProvider(sockets);
        run.Until(() => run.Gate.Sessions.Any(session => session.IsForServices));
        Assert.False(client.IsDisposed);
    }

    [Fact]
    public void Handlers_that_throw_hold_nothing_up() {
        run.Start();
        VexmoorClient client = run.Client();
        static void Fail() => throw new InvalidOperationException("a game that fails");
        client.OnBindAvatar += Fail;
        client.OnAccountCreated += Fail;
        client.OnGateConnected += Fail;
        client.OnSwitchToAccount += Fail;
        client.OnAccountDestroyed += () => client.ExitAccount();
        client.VerifyWithoutSDK("ada", (_, _) => client.ConnectToServer(1, "practice", run.Address, long.MaxValue));
        run.Until("account created");
        client.SendMsg(PracticeGame.EnterWorld, default);
        run.Until("services connected");
        // Starts at 2 because the first account and the first services connection were awaited
        // above; i tells which occurrence to wait for.
        for (int i = 2; i < 4; i++) {
            Assert.True(client.SwitchToAccount());
            run.Until("account created", i);
            client.SendMsg(PracticeGame.EnterWorld, default);
            run.Until("services connected", i);
        }
        Assert.All(run.Failures, failure => Assert.Equal("a game that fails", failure.Message));
    }

    [Fact]
    public void After_a_long_frame_what_has_arrived_counts() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        RpcStatus? status = null;
        client.CallService("EchoService", "say", [5], (answer, _) => status = answer, new RequestOptions { Timeout = TimeSpan.FromMilliseconds(200) });
        for (uint i = 0; i < 50; i++) client.SendMsg(7, default);
        // The answers have to arrive but stay unhandled, so this wait must not run a frame. The
        // sleep of 250 ms then carries the call past its 200 ms timeout before the next frame sees
        // both the answer and the deadline.
        Waiting.Until(() => IOManager.Instance.PendingCallCount > 50);
        Thread.Sleep(250);
        run.Until(() => status != null);
        Assert.Equal(RpcStatus.SUCCESS, status);
        // The longest possible timeout must not overflow into one that has already passed. status
        // still holds the earlier SUCCESS after 50 ms, which shows that this callback has not run;
        // Dispose then answers it.
        client.CallService("NoService", "say", [5], (answer, _) => status = answer, new RequestOptions { Timeout = TimeSpan.MaxValue });
        run.For(50);
        Assert.Equal(RpcStatus.SUCCESS, status);
        client.Dispose();
        Assert.Equal(RpcStatus.NO_CONNECTION, status);
    }

    [Fact]
    public void Logins_go_in_the_order_asked() {
        run.Start();
        VexmoorClient client = run.Client();
        var answers = new List<string>();
        string[] users = [.. Enumerable.Range(0, 20).Select(i => $"u{i}")];
        foreach (string user in users) client.VerifyWithoutSDK(user, (_, token) => answers.Add(user));
        run.Until(() => answers.Count == users.Length);
        Assert.Equal(users, answers);
        client.ConnectToServer(1, "practice", run.Address, 60_000);
        run.Until("account created");
        // All 20 logins were answered, and the token kept for connecting is that of the last one
        // asked, u19.
        Assert.Equal(users[^1], client.GetLoginToken()!.Username);
    }

    [Fact]
    public void A_login_that_ends_with_its_client_has_failed() {
        run.Start();
        VexmoorClient client = run.EnterAsAccount("ada");
        bool? verified = null;
        client.VerifyWithoutSDK("ada", (success, _) => verified = success);
        client.Dispose();
        // Fails on null as well, so it also proves that Dispose ran the callback.
        Assert.False(verified);
    }

    [Fact]
    public void A_message_that_no_frame_holds_costs_itself_only() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        // The payload alone fills the body limit, which leaves no room for the rest of the
        // message. Message 6 must still get through on the same connection.
        client.SendMsg(5, new byte[RpcParserLimit]);
        client.SendMsg(6, default);
        run.Until("message 6 ");
        Assert.True(run.Log.Has("is too long for a frame and was not sent"));
        Assert.DoesNotContain("gate disconnected", run.Heard);
    }

    const int RpcParserLimit = Rpc.RpcParser.MaxBodySize;

    [Fact]
    public void The_end_of_the_framework_takes_all_clients_along() {
        run.Start();
        VexmoorClient client = run.EnterAsAvatar("ada");
        int after = 0;
        bool ended = false;
        // Five calls wait for the same poll. The first ends the framework and then sets ended, so
        // any of the other four, or the tick function, would raise after if it still ran.
        for (int i = 0; i < 5; i++) KestrixFramework.Post(() => {
            if (ended) after++;
            else VexmoorClient.Uninitialize();
            ended = true;
        });
        KestrixFramework.SetTickFunc(() => after += ended ? 1 : 0);
        VexmoorClient.PollOnce();
        Assert.Equal(0, after);
        Assert.True(client.IsDisposed);
    }
}
