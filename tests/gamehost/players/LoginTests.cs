/*
 * Takes players through login, reconnection and moves between servers, with one test cluster, one
 * store and one set of player services. Start opens a server with its harbour, Knock brings a
 * client to the door, and the tests then poll the cluster until the services, the servers or the
 * client show the expected state. The number in "Welcome Mira 8" is the count of visits that was
 * stored, plus one, so it tells whether anything was lost in between. Static switches such as
 * Guest.Mistake outlive a test, which is why Dispose puts them back.
 */
using GameHost.Tests.Local;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using MessagePack;
using MongoDB.Bson;

namespace GameHost.Tests.Players;

public sealed class LoginTests : IDisposable {
    /// <summary>
    /// LongestSave is static and one test shortens it. xUnit makes a new object for each test, so
    /// this keeps the value from before the test.
    /// </summary>
    readonly TimeSpan longestSave = ServerEntity.LongestSave;
    readonly TestCluster cluster = new();
    readonly LocalStore store = new(null!, "");
    readonly PlayerServices services;

    public LoginTests() {
        // The services find a figure by its id on whichever server has it. The list of servers is
        // read at each call, so those that a test starts later are found too.
        services = new PlayerServices(id => cluster.Servers.Select(server => server.GetEntity(id)).FirstOrDefault(entity => entity != null));
        // The counter for new figures stands at 100, so the first one made in a test gets the uid
        // 101.
        store.SaveEntity("globalId", "uid", new BsonDocument { { "_id", "uid" }, { "value", 100 } });
    }

    public void Dispose() {
        (Doorman.Choice, Doorman.Mistake, Guest.Mistake, Guest.SaysWhenSaved) = (null, null, null, true);
        // The switches go back before the cluster is disposed, so a hook that still runs meanwhile
        // meets no mistake.
        ServerEntity.LongestSave = longestSave;
        cluster.Dispose();
    }

    /// <summary>
    /// All servers of a test share the same store and services. A figure that moves, or a player
    /// who comes in elsewhere, finds the same data there.
    /// </summary>
    GameServer Start(string name) {
        GameServer server = cluster.Start(name);
        (server.StoreImpl, server.MicroImpl, server.EnableLoginQueue) = (store, services, true);
        // The harbour has the name of its server as its id; the tests look it up with "town" or
        // "island".
        server.CreateEntity<Harbour>(nameof(Harbour), name);
        return server;
    }

    /// <summary>What happens when a gate has a new client.</summary>
    static (PlayerClient, Doorman) Knock(GameServer server, string player) {
        var client = new PlayerClient();
        var account = server.CreateEntity<Doorman>("Account");
        account.SetClient(client);
        account.OnBecomePlayerInternal();
        // The name is all that the token holds, so whoever knocks twice with the same name is the
        // same player.
        byte[] token = MessagePackSerializer.Serialize(new MixedLoginToken { Username = player });
        try {
            // A mistake in a step that runs within this call can come out here. It is swallowed
            // only while a test has set one; otherwise the error fails the test.
            server.OnEntityMessage(FakeMessage.Call("Login", new RpcArguments().And(token)), client);
        } catch (InvalidOperationException) when (Doorman.Mistake != null) { }
        return (client, account);
    }

    [Fact]
    public void A_player_waits_in_the_queue_and_gets_the_same_figure_each_time() {
        GameServer town = Start("town");
        // With two waiting she stays in the queue. Once the number is 0, the next QueryLoginQueue
        // lets her in.
        services.Waiting = 2;
        (PlayerClient client, Doorman account) = Knock(town, "Mira");
        cluster.PollUntil(() => services.Queue.Count == 1);
        // The service has her in its list before the account has heard the answer; another round
        // lets that arrive.
        cluster.Runtime.Manager.PollWithoutSleep();
        Assert.Equal(LoginPhase.QUEUING, account.CurrentLoginPhase);
        services.Waiting = 0;
        account.QueryLoginQueue("Mira");
        cluster.PollUntil(() => client.Told.Contains("Welcome Mira 1"));
        // The whole list is compared, so a message too many, or one in another order, fails as
        // well.
        Assert.Equal(["ClientAccount", "OnQueueFinishedNotify", "GuestOnClient", "Welcome Mira 1"], client.Told);
        var mira = (Guest)client.Owner!;
        // The account has handed over to the figure and is gone: no accounts, one avatar, and the
        // uid 101 from the counter at 100.
        Assert.Equal((true, 101, 0, 1), (account.IsDestroyed(), mira.Uid, town.Players.Accounts, town.Players.Avatars));

        // A client that says again that it is ready isn't in a second time.
        town.OnEntityMessage(FakeMessage.Call("OnClientReadyInternal", new RpcArguments().And(true).And(false).And(false)), client);
        Assert.Equal(1, mira.Visits);

        // She comes in a second time: the first one goes, and nothing is lost.
        mira.Visits = 7;
        (PlayerClient second, _) = Knock(town, "Mira");
        // The 7 was only in the memory of the first figure. An 8 means that it was saved before
        // the second login loaded it; loaded too early, it would be a 2.
        cluster.PollUntil(() => second.Told.Contains("Welcome Mira 8"));
        Assert.Equal("BE_KICKED", client.Told[^1]);
        var again = (Guest)second.Owner!;
        // The same id and still 101, not 102: the figure was loaded and not made anew.
        Assert.Equal((mira.Id, true, 101, 1), (again.Id, mira.IsDestroyed(), again.Uid, town.GetServerAvatars().Count));

        again.Destroy(true);
        cluster.PollUntil(() => services.Sessions.Count == 0 && !services.Queue.Contains("Mira"));
        Assert.Empty(cluster.Runtime.Failures);
    }

    /// <summary>However far a login has come: when its account ends, nobody stays behind, and the player can come again.</summary>
    [Fact]
    public void A_login_can_end_at_any_step() {
        GameServer town = Start("town");
        // Each turn lets the login go one round further before it is cut off, from none at all up
        // to 39.
        for (int steps = 0; steps < 40; steps++) {
            (PlayerClient client, Doorman account) = Knock(town, "Mira");
            for (int i = 0; i < steps; i++) cluster.Runtime.Manager.PollWithoutSleep();
            // In the later turns the login may be through and the account gone already; then it is
            // the figure that has to end.
            if (!account.IsDestroyed()) account.Destroy(true, EntityDestroyReason.EXIT_ACCOUNT);
            else ((Guest)client.Owner!).Destroy(true);
            // Calls still under way must have ended too, or a late answer to this login could fall
            // into the next turn.
            cluster.PollUntil(() => services.Sessions.Count == 0 && services.Queue.Count == 0 && IOManager.Instance.PendingCallCount == 0);
            // The harbour and its ferryman belong to the server and stay; anything else would be
            // left over from a login.
            Assert.Equal([nameof(Harbour), nameof(Ferryman)], town.GetEntitys().Select(entity => entity.GetType().Name));
            Assert.Equal((0, 0, 0), (town.Players.Accounts, town.Players.QueuedAccounts, town.Players.Avatars));
        }
        Assert.Empty(cluster.Runtime.Failures);
    }

    /// <summary>As long as the mistake is there she may stay outside, but nobody keeps her session, her place in the queue or what she has.</summary>
    [Theory]
    [ClassData(typeof(Mistakes))]
    public void A_mistake_in_a_games_hook_keeps_nobody_out_once_it_is_mended(string hook, bool ends) {
        GameServer town = Start("town");
        // Sessions and queue are what the services keep, the last check is the server's own view.
        // All three have to agree.
        bool isNobodyIn() => services.Sessions.Count == 0 && services.Queue.Count == 0 && town.CheckGameServerCanClose();
        void Visit(int number) {
            (PlayerClient client, _) = Knock(town, "Mira");
            cluster.PollUntil(() => client.Told.Contains($"Welcome Mira {number}"));
            ((Guest)client.Owner!).Destroy(true);
            cluster.PollUntil(isNobodyIn);
        }
        // A first visit without the mistake, so that there is a stored figure which the mistake
        // could harm.
        Visit(1);
        Mistakes.Make(hook, ends);
        (PlayerClient client, Doorman account) = Knock(town, "Mira");
        cluster.PollUntil(() => account.IsDestroyed());
        // The end of the account doesn't mean that the figure has settled. Some more rounds let it
        // appear, or go, before the guests are sent away.
        for (int i = 0; i < 20; i++) cluster.Runtime.Manager.PollWithoutSleep();
        // The mistake is still set here, so it also strikes while a figure ends, and the session
        // must be given up all the same.
        foreach (Guest guest in town.GetEntitys().OfType<Guest>()) guest.Destroy(true);
        cluster.PollUntil(isNobodyIn);
        Guest.Mistake = null;
        // If she got in despite the mistake, that visit was counted and stored, and the next is
        // her third. If not, it is her second.
        Visit(client.Told.Contains("Welcome Mira 2") ? 3 : 2);
        // The server may have let go of a figure that its space still lists, so the harbour is
        // asked as well.
        Assert.Empty(town.GetEntity<Harbour>("town")!.GetEntities<Guest>());
    }

    /// <summary>It doesn't stay with a client that waits for ever, and nobody keeps its session or its place in the queue.</summary>
    [Theory]
    [ClassData(typeof(Doorman.Steps))]
    public void An_account_with_a_mistake_in_a_step_of_its_own_lets_its_player_in_or_says_so(string step, bool isKnown, bool ends) {
        GameServer town = Start("town");
        bool isNobodyIn() => services.Sessions.Count == 0 && services.Queue.Count == 0 && town.CheckGameServerCanClose();
        void Leave() {
            foreach (Guest guest in town.GetEntitys().OfType<Guest>()) guest.Destroy(true);
            cluster.PollUntil(isNobodyIn);
        }
        // A known player has a figure in the store, so her login loads it, where a new player's
        // has to make one.
        if (isKnown) {
            (PlayerClient first, _) = Knock(town, "Mira");
            cluster.PollUntil(() => first.Told.Contains("Welcome Mira 1"));
            Leave();
        }
        Doorman.Mistake = (step, ends);
        (PlayerClient client, Doorman account) = Knock(town, "Mira");
        // Whatever the step and the kind of mistake, the account has to end, be it after handing
        // over or after giving up.
        cluster.PollUntil(account.IsDestroyed);
        for (int i = 0; i < 20; i++) cluster.Runtime.Manager.PollWithoutSleep();
        // With an error, the client must have heard a welcome or the name of a reason, such as
        // "LOGIC_ERROR". An account that was simply ended owes it no word.
        if (!ends) Assert.Contains(client.Told, static told => told.StartsWith("Welcome") || Enum.TryParse(told, out DisconnectClientReason _));
        Doorman.Mistake = null;
        Leave();
        (PlayerClient again, _) = Knock(town, "Mira");
        // Any number will do, since the visit with the mistake may or may not have counted.
        cluster.PollUntil(() => again.Told.Any(static told => told.StartsWith("Welcome")));
    }

    [Fact]
    public void A_figure_that_never_says_that_it_is_saved_keeps_its_player_out_only_for_a_while() {
        GameServer town = Start("town");
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        (Guest.SaysWhenSaved, ServerEntity.LongestSave) = (false, TimeSpan.FromSeconds(0.1));
        ((Guest)client.Owner!).Destroy(true);
        // The figure doesn't report its save, so the session can go only when the limit of 0.1
        // seconds has run out.
        cluster.PollUntil(() => services.Sessions.Count == 0 && services.Queue.Count == 0 && town.CheckGameServerCanClose());
        (PlayerClient again, _) = Knock(town, "Mira");
        // A 2 shows that the first visit did reach the store, though nobody said so.
        cluster.PollUntil(() => again.Told.Contains("Welcome Mira 2"));
    }

    [Fact]
    public void A_player_chooses_a_figure_of_her_own_and_only_once() {
        GameServer town = Start("town");
        (PlayerClient mira, _) = Knock(town, "Mira");
        cluster.PollUntil(() => mira.Told.Contains("Welcome Mira 1"));
        string hers = ((Guest)mira.Owner!).Id;
        // Set after Mira is in, so her own login took the usual way and only that of Jonas asks
        // for a choice.
        Doorman.Choice = (account, own) => {
            if (own.Count == 0) {
                // This figure belongs to Mira. The choice must come to nothing, and must not keep
                // Jonas from making one of his own right after.
                account.SelectAvatar(hers);
                account.CreateCharacter(null, null);
            } else {
                // Chosen twice in a row: the second call must not bring in another figure or
                // disturb the first.
                account.SelectAvatar(own[0]);
                account.SelectAvatar(own[0]);
            }
        };
        (PlayerClient jonas, _) = Knock(town, "Jonas");
        cluster.PollUntil(() => jonas.Told.Contains("Welcome Jonas 1"));
        // A figure too many could turn up late, so the count is taken some rounds after the
        // welcome.
        for (int i = 0; i < 20; i++) cluster.Runtime.Manager.PollWithoutSleep();
        // Mira still has her figure, there are two avatars and not three, and both sessions have
        // come as far as the binding.
        Assert.Equal((hers, 2, "BindAvatar", "BindAvatar"),
            (((Guest)mira.Owner!).Id, town.Players.Avatars, services.Sessions["Mira"].Type, services.Sessions["Jonas"].Type));
        Assert.Equal(["Mira", "Jonas"], services.Queue);
    }

    [Theory]
    [InlineData(true)] // the figure is loaded without a client
    [InlineData(false)] // she goes before she has shown the proof
    public void Whoever_loses_the_connection_on_the_way_in_stands_in_the_world_all_the_same(bool inTheQueue) {
        GameServer town = Start("town");
        services.Waiting = inTheQueue ? 2 : 0;
        (PlayerClient client, Doorman account) = Knock(town, "Mira");
        client.IsGone = true;
        // The two moments at which the line breaks: while the account still waits in the queue, or
        // when the client has been shown the figure but hasn't said that it is ready.
        cluster.PollUntil(() => inTheQueue ? account.CurrentLoginPhase == LoginPhase.QUEUING && services.Queue.Count == 1
            : client.Told.Contains("GuestOnClient"));
        cluster.Runtime.Manager.PollWithoutSleep();
        // The owner is whoever has the client at that moment, the account in the first case and
        // the figure in the second.
        client.Owner!.OnLoseClientInternal();
        services.Waiting = 0;
        // Her client is gone and can't ask any more, so the test asks in its place.
        if (inTheQueue) account.QueryLoginQueue("Mira");
        cluster.PollUntil(() => account.IsDestroyed() && town.Players.Avatars == 1);
        var mira = (Guest)town.GetServerAvatars().Single();
        // A visit counts when the client is ready, not when the figure enters the world, so it is
        // still 0.
        Assert.Equal(0, mira.Visits);
        // The range takes the ten characters from index 8 to 17.
        Assert.DoesNotContain(mira.Id[8..18], mira.Auth); // everybody knows her id, and the next one

        for (int i = 0; i < 2; i++) { // the second time she is only back
            var again = new PlayerClient();
            // Both ways back in are tried, each with the id and the proof of the figure that
            // stands there without a client.
            Assert.Equal(BindEntityStatus.OK, inTheQueue
                ? town.OnBindAvatar(mira.Id, mira.Auth, again, false, true)
                : town.OnReConnecetion(mira.Id, mira.Auth, again));
            cluster.PollUntil(mira.IsClientReady);
            // The first turn brings the count from 0 to 1, the second leaves it at 1, since a
            // return isn't a new visit.
            Assert.Equal((1, "town"), (mira.Visits, mira.Space<Harbour>()?.Id));
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_figure_moves_to_another_server_with_all_that_it_has(bool disconnects) {
        GameServer town = Start("town"), island = Start("island");
        town.TeleportDisconnect = island.TeleportDisconnect = disconnects;
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest);
        var mira = (Guest)client.Owner!;
        cluster.PollUntil(() => mira.Visits == 1);
        mira.Visits = 7;
        mira.AddTimerContext(TimeSpan.FromHours(1), new Alarm { Text = "tea" });
        var next = new PlayerClient();
        // The client that the figure is given on the other server when the connection comes along.
        cluster.NewClient = next;

        mira.Teleport(island.GetEntity<Harbour>("island")!.GetMailbox());
        // The second call comes while the first move is under way and must not start another, or
        // two figures could arrive.
        mira.Teleport(island.GetEntity<Harbour>("island")!.GetMailbox());
        // The figure gets a new proof when it arrives. Waiting for it in the session makes sure
        // that the services know of the move, not only the island.
        cluster.PollUntil(() => island.Players.Avatars == 1 && services.Sessions["Mira"].Info.Auth != mira.Auth);
        Guest arrived = (Guest)island.GetServerAvatars().Single();
        // With a disconnect the player has to be called back by a push; without one the figure
        // gets its client by itself.
        cluster.PollUntil(() => disconnects ? services.Pushes.Count == 1 : arrived.HasClient);
        Assert.Equal((true, 0), (mira.IsDestroyed(), town.Players.Avatars));
        Assert.Equal((mira.Id, 7, "Mira", 101, true), (arrived.Id, arrived.Visits, arrived.GetUsername(), arrived.Uid, arrived.IsLogin()));
        if (disconnects) {
            Assert.Equal(("MIGRATE_OK", "OnBindAvatar Mira"), (client.Told[^1], services.Pushes.Single()));
            // The proof from the town is worth nothing after the move; only the one made on the
            // island opens the door.
            Assert.Equal(BindEntityStatus.VERIFY_AUTH_FAILED, island.OnBindAvatar(arrived.Id, mira.Auth, next, false, true));
            Assert.Equal(BindEntityStatus.OK, island.OnBindAvatar(arrived.Id, arrived.Auth, next, false, true));
            cluster.PollUntil(arrived.IsClientReady);
        } else {
            Assert.Equal("OnUpdateReconnectInfo", next.Told[0]);
        }
        arrived.SaveEntity(null); // the store takes it from its new owner
        Assert.Equal(7, store.LoadEntity("entities", mira.Id).Item2!["Visits"].ToInt64());
        // The backup is binary. Latin1 turns each byte into one character, so the text can be
        // searched for without decoding the rest.
        Assert.Contains("tea", System.Text.Encoding.Latin1.GetString(arrived.BackupTimers()));
        Assert.Empty(cluster.Runtime.Failures);
    }

    /// <summary>It leaves, arrives and ends with the mistake. Whatever comes of it, she can come again, and has all.</summary>
    [Theory]
    [ClassData(typeof(Mistakes))]
    public void A_mistake_in_a_games_hook_costs_nobody_anything_on_the_way_to_another_server(string hook, bool ends) {
        GameServer town = Start("town"), island = Start("island");
        void Leave(GameServer server) {
            foreach (Guest there in server.GetEntitys().OfType<Guest>()) there.Destroy(true);
            cluster.PollUntil(() => services.Sessions.Count == 0 && services.Queue.Count == 0);
        }
        // Two rounds, first with a disconnect and then without. Each takes two visits, 1 and 2,
        // then 3 and 4; the arrival on the island isn't one of them.
        for (int visit = 1; visit <= 3; visit += 2) {
            town.TeleportDisconnect = island.TeleportDisconnect = visit == 1;
            (PlayerClient client, _) = Knock(town, "Mira");
            cluster.PollUntil(() => client.Told.Contains($"Welcome Mira {visit}"));
            var mira = (Guest)client.Owner!;
            // Adds four and keeps the new total. It is only in memory so far, so it has to survive
            // the move or the failure of it.
            int strokes = mira.GetComponentByClass<Oars>()!.Strokes += 4;
            Mistakes.Make(hook, ends);
            cluster.NewClient = client;
            mira.Teleport(island.GetEntity<Harbour>("island")!.GetMailbox());
            cluster.PollUntil(mira.IsDestroyed);
            for (int i = 0; i < 20; i++) cluster.Runtime.Manager.PollWithoutSleep();
            // She leaves the island while the mistake is still set, so saving and logging out have
            // to cope with it too.
            Leave(island);
            Guest.Mistake = null;
            (PlayerClient again, _) = Knock(town, "Mira");
            // A number that is too low would mean that an older state had been written over hers.
            cluster.PollUntil(() => again.Told.Contains($"Welcome Mira {visit + 1}"));
            Assert.Equal(strokes, ((Guest)again.Owner!).GetComponentByClass<Oars>()!.Strokes);
            Leave(town);
        }
    }

    /// <summary>It would arrive without them, and that would be stored.</summary>
    [Fact]
    public void A_figure_that_cant_be_put_together_elsewhere_keeps_its_components() {
        GameServer town = Start("town"), island = Start("island");
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        var mira = (Guest)client.Owner!;
        mira.GetComponentByClass<Oars>()!.Strokes = 9;
        // Set once she is in the town, so it strikes when she is put together on the island: she
        // has a lantern there, but the error comes before the rest.
        Guest.Mistake = static (guest, hook) => {
            if (hook != nameof(Guest.OnConstruction)) return;
            guest.AddComponent(new Lantern());
            throw new InvalidOperationException("a mistake in the middle");
        };
        mira.Teleport(island.GetEntity<Harbour>("island")!.GetMailbox());
        // Either outcome is allowed, a lost session or an arrival. What counts is what the store
        // has afterwards.
        cluster.PollUntil(() => mira.IsDestroyed() && (services.Sessions.Count == 0 || island.Players.Avatars == 1));
        foreach (Guest there in island.GetEntitys().OfType<Guest>()) there.Destroy(true);
        cluster.PollUntil(() => services.Sessions.Count == 0 && services.Queue.Count == 0);
        Guest.Mistake = null;
        (PlayerClient again, _) = Knock(town, "Mira");
        cluster.PollUntil(() => again.Told.Contains("Welcome Mira 2"));
        // A half-built figure that was saved would have lost the 9.
        Assert.Equal(9, ((Guest)again.Owner!).GetComponentByClass<Oars>()!.Strokes);
    }

    /// <summary>One came along from another server, which has given it the same number.</summary>
    [Fact]
    public void Calls_of_services_with_the_same_number_each_hear_of_their_end() {
        GameServer town = Start("town");
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        var mira = (Guest)client.Owner!;
        foreach (string name in (string[])["OnA", "OnB", "OnC"])
            mira.AddTimerContext(TimeSpan.FromMilliseconds(50), new MicroRequestAvatarCallContext { RequestId = 5, CallbackName = name });
        // The answer names both the number and the callback. It must end the call of OnB and leave
        // the two others with the number 5 waiting.
        mira.OnCallByPlayerInternal(default!, "OnB", 5, null);
        // Two timeouts and not three, since OnB has had its answer.
        cluster.PollUntil(() => cluster.Runtime.Log.Lines.Count(static line => line.Text.Contains("micro request timeout, rid: 5")) == 2);
        // The figure has no methods with these names, so each attempt to call one leaves a line in
        // the log. One line for each name means that each heard of its end exactly once.
        foreach (string name in (string[])["OnA", "OnB", "OnC"])
            Assert.Single(cluster.Runtime.Log.Lines, line => line.Text.Contains($"no rpc method: `{name}`"));
    }

    [Fact]
    public void A_figure_that_cant_leave_is_stored_and_logged_out() {
        GameServer town = Start("town");
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        var mira = (Guest)client.Owner!;
        mira.Visits = 7;
        mira.Teleport(new Mailbox("harbour", "moon", 2, false)); // no hub leads to that cluster
        cluster.PollUntil(() => services.Sessions.Count == 0);
        Assert.Equal("MIGRATE_FAIL", client.Told[^1]);
        (PlayerClient again, _) = Knock(town, "Mira");
        // The 7 was saved although the move failed, so this visit is the eighth.
        cluster.PollUntil(() => again.Told.Contains("Welcome Mira 8"));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Whoever_leaves_for_a_space_that_has_closed_can_come_in_again(bool disconnects) {
        GameServer town = Start("town"), island = Start("island");
        town.TeleportDisconnect = island.TeleportDisconnect = disconnects;
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        var mira = (Guest)client.Owner!;
        mira.Visits = 7;
        cluster.NewClient = client;
        // The island is there, but no space on it has this id, so the move fails at its goal and
        // not on the way.
        mira.Teleport(new Mailbox("closed harbour", "island", 1, false));
        cluster.PollUntil(() => services.Sessions.Count == 0 && services.Queue.Count == 0);
        // With a disconnect the client was sent off before the failure showed, so its last word is
        // still the good one. A client that came along is told of the failure.
        Assert.Equal(disconnects ? "MIGRATE_OK" : "MIGRATE_FAIL", client.Told[^1]);
        (PlayerClient again, _) = Knock(town, "Mira");
        cluster.PollUntil(() => again.Told.Contains("Welcome Mira 8"));
    }

    [Theory]
    [InlineData("NotifyMigrate")]
    [InlineData("UpdateLoginInfo")]
    [InlineData("UpdateGate")]
    public void Whose_figure_ends_since_no_service_answers_hears_it_and_can_come_in_again(string unanswered) {
        GameServer town = Start("town"), island = Start("island");
        town.TeleportDisconnect = island.TeleportDisconnect = false;
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        var mira = (Guest)client.Owner!;
        mira.Visits = 7;
        (cluster.NewClient, services.Unanswered) = (client, unanswered);
        // UpdateGate is started directly here, while the two others come up in the course of a
        // move.
        if (unanswered == "UpdateGate") mira.StartUpdateGateToAvatarService(1, 1);
        else mira.Teleport(island.GetEntity<Harbour>("island")!.GetMailbox());
        cluster.PollUntil(() => services.Sessions.Count == 0 && services.Queue.Count == 0);
        Assert.Equal("AVATAR_SERVICE_FAILED", client.Told[^1]);
        // The services have to answer again before she knocks, since her login needs them too.
        services.Unanswered = null;
        (PlayerClient again, _) = Knock(town, "Mira");
        cluster.PollUntil(() => again.Told.Contains("Welcome Mira 8"));
    }

    /// <summary>What changes before her client has the figure is a part of that, and what changes while she comes in follows.</summary>
    [Theory]
    [InlineData(AOINotifyPolicy.PUSH)]
    [InlineData(AOINotifyPolicy.PULL)]
    public void Her_client_has_what_her_figure_has_whenever_that_changes(AOINotifyPolicy policy) {
        // No mistake this time: the hook serves to change the list during the login, before the
        // client has the figure.
        Guest.Mistake = static (guest, hook) => { if (hook == "OnLogin") guest.Letters.Add(1); };
        GameServer town = Start("town");
        town.AOINotifyPolicy = policy;
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest guest && guest.IsClientReady());
        var mira = (Guest)client.Owner!;
        // The numbers from 10 on differ from the 1, 2 and 3 added elsewhere, so the wait below
        // can't take an older letter for the new one.
        for (int visit = 10; visit < 13; visit++) {
            mira.Letters.Add(visit);
            cluster.PollUntil(() => client.Figure!.Letters![^1] == visit);
            Assert.Equal(mira.Letters, client.Figure!.Letters!);
            client.Owner!.OnLoseClientInternal();
            // Added while no client is there to hear of it. The next turn compares the whole list,
            // and would miss them if the new client had been given an old state.
            for (int i = 2; i < 4; i++) mira.Letters.Add(i);
            client = new PlayerClient();
            Assert.Equal(BindEntityStatus.OK, town.OnReConnecetion(mira.Id, mira.Auth, client));
            cluster.PollUntil(mira.IsClientReady);
        }
    }

    /// <summary>The other server numbers anew what the figure has.</summary>
    [Fact]
    public void A_client_that_comes_along_to_another_server_goes_on_seeing_what_its_figure_has() {
        GameServer town = Start("town"), island = Start("island");
        town.TeleportDisconnect = island.TeleportDisconnect = false;
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        ((Guest)client.Owner!).Bag = new() { ["tea"] = 2 };
        cluster.NewClient = client;
        ((Guest)client.Owner).Teleport(island.GetEntity<Harbour>("island")!.GetMailbox());
        // Her client is the same one throughout, so only the server of its owner shows that the
        // move is done.
        cluster.PollUntil(() => client.Owner is Guest there && there.GameServer == island);
        ((Guest)client.Owner).Bag["tea"] = 20;
        // There is no poll in between: the change has to be at the client as soon as it is made.
        Assert.Equal(20, client.Figure!.Bag!["tea"]);
    }

    /// <summary>Else the next save there would write what the class has in their place.</summary>
    [Fact]
    public void What_an_older_release_cant_read_travels_along() {
        GameServer town = Start("town"), island = Start("island");
        // One whole stay: she comes in, does something, is sent away from whichever server she is
        // on, and is stored.
        void Visit(Action<Guest> act) {
            (PlayerClient client, _) = Knock(town, "Mira");
            cluster.PollUntil(() => client.Owner is Guest { Visits: > 0 });
            act((Guest)client.Owner!);
            foreach (GameServer server in cluster.Servers) foreach (Guest guest in server.GetEntitys().OfType<Guest>()) guest.Destroy(true);
            cluster.PollUntil(() => services.Sessions.Count == 0 && services.Queue.Count == 0);
        }
        string id = "";
        // The first stay only makes the figure and its record, which is then spoilt by hand.
        Visit(mira => id = mira.Id);
        // Both values become texts where the class has numbers, one in the figure itself and one
        // in a component, which the record keeps under "@" by its name.
        BsonDocument stored = store.LoadEntity("entities", id).Item2!;
        (stored["Coins"], stored["@"]["Oars"]["Strokes"]) = ("500 gold", "many");
        store.SaveEntity("entities", id, stored);
        Visit(mira => {
            mira.Teleport(island.GetEntity<Harbour>("island")!.GetMailbox());
            cluster.PollUntil(() => island.Players.Avatars == 1 && services.Pushes.Count == 1);
            // The text can't be read as a number, so the figure goes about with 3.
            Assert.Equal(3, ((Guest)island.GetServerAvatars().Single()).Coins);
        });
        // The island has saved her by now. The texts must still be there, and not the 3.
        stored = store.LoadEntity("entities", id).Item2!;
        Assert.Equal(("500 gold", "many"), (stored["Coins"].ToString(), stored["@"]["Oars"]["Strokes"].ToString()));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Whoever_takes_over_her_figure_from_another_cluster_sees_who_is_around(bool hasProof) {
        GameServer town = Start("town");
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        var mira = (Guest)client.Owner!;
        town.GetEntity<Harbour>("town")!.Ferryman.ChangeTransform(1, 0, 0, 0, 0, 0);
        var next = new PlayerClient();
        if (!hasProof) services.Unanswered = nameof(services.RequireAuthAsync);
        // An OK means that the bind has begun. Whether the proof holds is found out later, so a
        // missing answer shows only after polling.
        Assert.Equal(BindEntityStatus.OK, town.OnBindAvatar(mira.Id, mira.Auth, next, true, true));
        cluster.PollUntil(() => hasProof ? mira.IsClientReady() : mira.IsDestroyed());
        // With the proof she is shown the ferryman, who was there before her. Without it the
        // figure ends and the client hears why.
        Assert.Contains(hasProof ? nameof(FerrymanOnClient) : "REQUEST_MS_GATE_AUTH_FAILED", next.Told);
    }

    /// <summary>Her line has broken while the services were slow: what they didn't answer then concerns nobody any more.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Whoever_has_come_back_meanwhile_doesnt_go_for_an_earlier_client(bool isCross) {
        GameServer town = Start("town");
        (PlayerClient client, _) = Knock(town, "Mira");
        cluster.PollUntil(() => client.Owner is Guest { Visits: 1 });
        var mira = (Guest)client.Owner!;
        PlayerClient next = new(), last = new();
        // Unanswered for the one bind only; the reconnection after it is served as usual.
        services.Unanswered = nameof(services.RequireAuthAsync);
        town.OnBindAvatar(mira.Id, mira.Auth, next, isCross, true);
        services.Unanswered = null;
        // She is back with another client while the request for the earlier one is still open.
        // When that fails, it must not take the figure from her.
        town.OnReConnecetion(mira.Id, mira.Auth, last);
        cluster.PollUntil(mira.IsClientReady);
        Assert.Same(mira, last.Owner);
        Assert.False(mira.IsDestroyed());
    }

    [Fact]
    public void A_login_ends_with_an_answer_that_nobody_understands() {
        GameServer town = Start("town");
        // A session of a kind that the login doesn't know, put there before she knocks, so that
        // the account comes upon it.
        services.Sessions["Mira"] = ("BindNobody", new LoginInfo());
        (PlayerClient client, Doorman account) = Knock(town, "Mira");
        cluster.PollUntil(account.IsDestroyed);
        // She hears that something is wrong, and the account ends instead of waiting for ever.
        Assert.Equal("LOGIC_ERROR", client.Told[^1]);
    }
}
