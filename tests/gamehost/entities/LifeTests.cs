/*
 * Follows persistent entities through creation, saving, loading, destruction and the closing of
 * the host, and plain ones where timers and spaces are concerned. The helpers Create, Load and End
 * start an operation and poll the cluster until its callback has come, so a test can go on as if
 * the call were synchronous. What happened is read from the stored document, from the cluster's
 * journal, whose lines name a step and a version, and from the runtime's log and failures.
 * Fisher's hooks and save interval are static, so Dispose has to reset them for the next test.
 */
using GameHost.Tests.Spaces;
using Kestrix.GameHost;
using Kestrix.Logging;
using MongoDB.Bson;

namespace GameHost.Tests.Entities;

public sealed class LifeTests : IDisposable {
    readonly TestCluster cluster = new();
    readonly GameServer town;

    public LifeTests() => town = cluster.Start();

    public void Dispose() {
        (Fisher.WhenCreated, Fisher.WhenDestroyed, Fisher.SaveInterval) = (null, null, 600);
        cluster.Dispose();
    }

    /// <summary>
    /// Asks the store on each use, so it shows the latest save and not the state at the start of
    /// the test.
    /// </summary>
    BsonDocument Stored => cluster.Store["entities", "f"]!;

    /// <summary>
    /// The action first runs on the new entity before its first save, so what it sets is already in
    /// version 1. A refused creation throws from the callback, with the server's message.
    /// </summary>
    Fisher Create(GameServer server, Action<Fisher>? first = null) {
        Fisher? created = null;
        server.CreatePersistentEntity<Fisher>("Fisher", "f", null, first, (ok, message, fisher) =>
            created = ok ? fisher : throw new InvalidOperationException(message));
        cluster.PollUntil(() => created != null);
        return created!;
    }

    (bool Ok, string? Message, Fisher? Fisher) Load(GameServer server, string type = "Fisher", string id = "f") {
        (bool, string?, Fisher?)? answer = null;
        // The answer is a nullable tuple, because a load may well answer with no entity, and that
        // must differ from not having answered yet.
        server.CreateEntityFromDb(type, id, (ok, message, fisher) => answer = (ok, message, (Fisher?)fisher));
        cluster.PollUntil(() => answer != null);
        return answer!.Value;
    }

    /// <summary>
    /// The callback also comes when the last save is given up, so this returns for an entity that
    /// has lost its document to another server.
    /// </summary>
    void End(ServerEntity entity, bool writeDb = true) {
        bool isOver = false;
        entity.Destroy(writeDb, cb: () => isOver = true);
        cluster.PollUntil(() => isOver);
    }

    [Fact]
    public void What_an_entity_has_is_there_again_at_its_next_life() {
        Fisher fisher = Create(town, fisher => fisher.Mood = "hungry");
        // A new document starts with term 0 and version 1. Loading raises the term, saving raises
        // the version.
        Assert.Equal(("hungry", 0, 1), (Stored["Mood"].AsString, Stored["__db_term__"].ToInt64(), Stored["__db_version__"].ToInt64()));
        (fisher.Coins, fisher.Secret, fisher.Boat.Holes) = (uint.MaxValue, [1, 2], 3);
        fisher.Bag["eel"] = new Fish { Kind = "eel", Weight = 1.5f };
        fisher.Log.Add(-7);
        // Coins, Secret, Holes, the eel in the bag and the log entry make five. The eel's own
        // values were set before it was in the bag and count for nothing more. The 1 is the
        // version that the changes build on.
        Assert.Equal(5, cluster.Journal.Count(line => line == "change 1")); // the initializer's value belongs to the first state
        End(fisher);
        Assert.Equal(["save 2", "saved 2", "end 2"], cluster.Journal.TakeLast(3));

        Fisher again = Load(town).Fisher!;
        // uint.MaxValue is 4294967295, too large for a signed 32-bit number, so it shows that the
        // store keeps it whole.
        Assert.Equal(("hungry", uint.MaxValue, 3, -7), (again.Mood, again.Coins, again.Boat.Holes, again.Log[0]));
        Assert.Equal(("eel", 1.5f), (again.Bag["eel"]!.Kind, again.Bag["eel"]!.Weight));
        Assert.Equal([1, 2], again.Secret!);
        // One load, so the term went from 0 to 1.
        Assert.Equal(1, Stored["__db_term__"].ToInt64());
        End(again);
        // 1 from the creation, 2 from the first end and 3 from the second, although nothing was
        // changed in that life.
        Assert.Equal(3, Stored["__db_version__"].ToInt64());
    }

    [Fact]
    public void Who_has_loaded_an_entity_last_owns_it() {
        Fisher old = Create(town);
        // The load on the second server begins a new term, and from then on the first server's
        // fisher may no longer write.
        Fisher fisher = Load(cluster.Start("harbour")).Fisher!;
        (old.Mood, fisher.Mood) = ("lost", "kept");
        End(fisher);
        End(old); // gives up: its term is over
        Assert.Equal("kept", Stored["Mood"].AsString);
        // Both servers share this journal. The first "end 2" comes from the new owner, and the old
        // one may not add another.
        Assert.DoesNotContain("end 2", cluster.Journal.Skip(cluster.Journal.IndexOf("end 2") + 1));
        Assert.True(cluster.Runtime.Log.Has("belongs to another server by now"));
    }

    [Fact]
    public void A_load_waits_for_the_last_save_and_ends_who_is_still_there() {
        Fisher fisher = Create(town);
        fisher.Coins = 5;
        // Set only after the creation, whose own write would fail otherwise.
        cluster.Store.FailingWrites = 1; // the save before the load; it is tried again after two seconds
        Fisher again = Load(town).Fisher!;
        Assert.True(fisher.IsDestroyed());
        // The 5 was only in memory when the load was asked for, so it had to be saved before the
        // document was read.
        Assert.Equal(5u, again.Coins);
        Assert.Same(again, town.GetEntity("f"));
    }

    /// <summary>It has been elsewhere, and has more by now than the store.</summary>
    [Fact]
    public void A_load_that_had_to_wait_leaves_who_has_come_back_meanwhile() {
        Fisher fisher = Create(town);
        // Makes the last save fail at first, so that the loads below find it unfinished and have
        // to wait.
        cluster.Store.FailingWrites = 1;
        fisher.Destroy(true);
        List<bool> answers = [];
        for (int i = 0; i < 2; i++) town.CreateEntityFromDb("Fisher", "f", (ok, _, _) => answers.Add(ok));
        // Arrives under the same id while the loads wait, with the state that the destroyed fisher
        // had.
        Fisher back = town.CreateEntityInternal<Fisher>("Fisher", "f", null, fisher.GetPropertyBytesForMigrating(true), null, CreateEntityFlag.TELEPORT);
        cluster.PollUntil(() => answers.Count == 2);
        // Both loads give up, the second one too, which has also waited for the first.
        Assert.Equal([false, false], answers);
        Assert.False(back.IsDestroyed());
        Assert.Same(back, town.GetEntity("f"));
        Assert.NotNull(Load(town).Fisher);              // who asks now means that one
        Assert.True(back.IsDestroyed());
    }

    [Fact]
    public void Of_two_loads_at_once_the_second_has_what_the_first_one_changed() {
        End(Create(town));
        var loaded = new List<Fisher>();
        for (int i = 0; i < 2; i++) {
            town.CreateEntityFromDb("Fisher", "f", (_, _, fisher) => {
                loaded.Add((Fisher)fisher!);
                // The first load counts from 0 to 1. The second one saves and ends that fisher
                // before it reads, so it counts from 1 to 2.
                loaded[^1].Coins++;
            });
        }
        cluster.PollUntil(() => loaded.Count == 2);
        Assert.Equal((2u, true), (loaded[1].Coins, loaded[0].IsDestroyed()));
    }

    [Fact]
    public void A_creation_that_fails_says_so_and_leaves_nobody() {
        // Each way of creating refuses the other's type: Fisher needs the persistent one, Talker
        // the plain one. A type name that is not registered is an argument error.
        Assert.Throws<InvalidOperationException>(() => town.CreateEntity<Fisher>("Fisher", "f"));
        Assert.Throws<ArgumentException>(() => town.CreateEntity<Talker>("Nobody", "f"));
        Assert.Throws<InvalidOperationException>(() => town.CreatePersistentEntity<Talker>("Talker", "f", null, null, null));
        // The load finds no document, so the refused creations have not written one either.
        Assert.Equal((true, null, null), Load(town)); // there is none, which is no failure

        (bool, string, Fisher?)? answer = null;
        cluster.Store.FailingWrites = 1;
        town.CreatePersistentEntity<Fisher>("Fisher", "f", null, null, (ok, message, fisher) => answer = (ok, message, fisher));
        cluster.PollUntil(() => answer != null);
        // Unlike a later save, the first write is not tried again: only one write fails, so a
        // second try would have succeeded.
        Assert.Equal((false, "the disk is full", null), answer);

        // The document must exist for the next load, so that it is the unknown type that makes it
        // fail. That the id can be used again also shows that the failed creation left nothing
        // behind.
        End(Create(town));
        (bool ok, string? message, Fisher? fisher) = Load(town, "Nobody");
        Assert.Equal((false, "entity type: Nobody is not found", null), (ok, message, fisher));
        Assert.Null(town.GetEntity("f"));
    }

    [Fact]
    public void Hooks_may_end_entities() {
        // Each takes the other along; neither ends twice.
        Fisher.WhenDestroyed = fisher => (town.GetEntity("a") is { } other && other != fisher
            ? (ServerEntity)other : (ServerEntity)town.GetEntity("f")!).Destroy(false);
        Fisher fisher = Create(town);
        Fisher other = town.CreateEntityInternal<Fisher>("Fisher", "a", null, null, null, CreateEntityFlag.TELEPORT);
        // Only this one is ended by the test. Its hook finds the other and ends it, whose hook in
        // turn comes back to this one.
        fisher.Destroy(false);
        Assert.Empty(town.GetEntitys());
        Assert.True(fisher.IsDestroyed() && other.IsDestroyed());
        Assert.Throws<InvalidOperationException>(() => fisher.Destroy(false));
        // An entity that is already ending cannot be told to end later. The exception from the
        // hook is recorded as a failure and does not stop the end.
        Fisher.WhenDestroyed = fisher => fisher.DelayDestroy(TimeSpan.Zero, EntityDestroyReason.NORMAL);

        Fisher.WhenCreated = fisher => fisher.Destroy(false);
        // A load runs the creation hook too. It still succeeds and hands over the fisher, which
        // has already ended and left the server.
        Assert.Equal((true, true), (Load(town).Fisher!.IsDestroyed(), town.GetEntity("f") == null));
        // A first creation that ends itself is refused instead, before anything is stored.
        Assert.Throws<InvalidOperationException>(() => town.CreatePersistentEntity<Fisher>("Fisher", "g", null, null, null));
        Assert.Null(cluster.Store["entities", "g"]);
        Assert.Single(cluster.Runtime.Failures); // the end that was refused
    }

    /// <summary>A crash before the last save is there must find the journal open.</summary>
    [Fact]
    public void The_journal_ends_with_the_last_save() {
        Fisher fisher = Create(town);
        // Collects the store's answers until the loop below gives them, so both saves are under
        // way at the same time.
        cluster.Store.Held = new Queue<Action>();
        fisher.SaveEntity(null);
        fisher.Coins = 5;
        fisher.Destroy(true);
        while (cluster.Store.Held.TryDequeue(out Action? answer)) answer();
        cluster.Store.Held = null;
        // The change falls between the two saves, so it builds on version 2 and is part of version
        // 3. "end 3" may come only after "saved 3", although Destroy was called long before.
        Assert.Equal(["save 2", "change 2", "save 3", "saved 2", "saved 3", "end 3"], cluster.Journal.TakeLast(6));
    }

    /// <summary>Also in its place, and from its document, which has its last save by then.</summary>
    [Fact]
    public void An_entity_may_begin_anew_from_inside_of_its_end() {
        // Takes itself off first, or the end of the next fisher would start another load. The 8 is
        // set during the end and must still get into the last save.
        Fisher.WhenDestroyed = old => {
            Fisher.WhenDestroyed = null;
            old.Coins = 8;
            town.CreateEntityFromDb("Fisher", "f", null);
        };
        Fisher fisher = Create(town);
        fisher.Destroy(true);
        // The old fisher has 8 coins as well, so the test for another object is needed.
        cluster.PollUntil(() => town.GetEntity("f") is Fisher { Coins: 8 } next && next != fisher);

        var square = town.CreateEntity<Square>("Square");
        var stroller = town.CreateEntity<Stroller>("Stroller", "s");
        square.Enter(stroller, 1, 0, 0, 0, 0, 0);
        stroller.WhenDestroyed = () => square.Enter(town.CreateEntity<Stroller>("Stroller", "s"), 2, 0, 0, 0, 0, 0);
        stroller.Destroy(false);
        // The first number given to Enter is X. The new stroller stands at 2 and is the only one
        // in the square, so the old one has left.
        Assert.Equal((2f, 1), (((Stroller)town.GetEntity("s")!).Position.X, square.AllEntities().Count));
        Assert.Empty(cluster.Runtime.Failures);
    }

    [Fact]
    public void Timers_end_with_their_entity() {
        var talker = town.CreateEntity<Talker>("Talker");
        // Counted before the talker has timers, as the number to come back to at the end.
        int timers = town.TotalTimerCount();
        ulong fired = talker.AddTimer(TimeSpan.Zero, _ => talker.Heard.Add("once"));
        ulong repeated = talker.AddRepeatTimer(TimeSpan.FromMilliseconds(1), _ => talker.Heard.Add("again"));
        cluster.PollUntil(() => talker.Heard.Count > 3);
        // A timer that has fired is gone, so it can't be removed. Neither can one that belongs to
        // the server and not to the talker.
        Assert.Equal((1, false, false),
            (talker.Heard.Count(word => word == "once"), talker.RemoveTimer(fired), talker.RemoveTimer(town.AddTimer(TimeSpan.Zero, _ => { }))));
        talker.DelayDestroy(TimeSpan.FromHours(1), EntityDestroyReason.NORMAL);
        Assert.Throws<InvalidOperationException>(() => talker.DelayDestroy(TimeSpan.Zero, EntityDestroyReason.NORMAL));
        // Replaces the wait that is running, and the new one may be shorter: an hour becomes a
        // millisecond. A second DelayDestroy is refused.
        talker.ExtendDelayDestroy(TimeSpan.FromMilliseconds(1));
        cluster.PollUntil(talker.IsDestroyed);
        // Polled because the server's own timer from above has to fire before the count is back.
        cluster.PollUntil(() => town.TotalTimerCount() == timers);
        Assert.False(talker.RemoveTimer(repeated));
        Assert.Equal(0, cluster.Runtime.Log.Count(LogLevel.Error));
    }

    [Fact]
    public void Who_lives_on_is_saved_at_intervals() {
        // Down from 600, so that the coins reach the store within the poll without a call to save
        // or destroy.
        Fisher.SaveInterval = 1;
        Fisher fisher = Create(town);
        fisher.Coins = 3;
        cluster.PollUntil(() => Stored["Coins"].ToInt64() == 3);
        // The fisher lives on after the test, so its regular saving is stopped by hand.
        fisher.ShutdownAutoPersistent();
    }

    [Fact]
    public void A_closing_host_saves_everybody() {
        Fisher fisher = Create(town);
        town.CreateEntity<Talker>("Talker", "t");
        fisher.Coins = 9;
        town.Shutdown();
        // The fisher's save has been started but not answered yet, so the host may not close at
        // once. The talker has nothing to save.
        Assert.False(town.CheckGameServerCanClose());
        cluster.PollUntil(town.CheckGameServerCanClose);
        Assert.Equal(9, Stored["Coins"].ToInt64());
    }
}
