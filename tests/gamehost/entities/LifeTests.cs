using Kestrix.GameHost;
using Kestrix.Logging;
using MongoDB.Bson;

namespace GameHost.Tests.Entities;

public sealed class LifeTests : IDisposable {
    readonly TestCluster _cluster = new();
    readonly GameServer _town;

    public LifeTests() => _town = _cluster.Start();

    public void Dispose() {
        (Fisher.WhenCreated, Fisher.WhenDestroyed, Fisher.SaveInterval) = (null, null, 600);
        _cluster.Dispose();
    }

    BsonDocument Stored => _cluster.Store["entities", "f"]!;

    Fisher Create(GameServer server, Action<Fisher>? first = null) {
        Fisher? created = null;
        server.CreatePersistentEntity<Fisher>("Fisher", "f", null, first, (ok, message, fisher) => created = ok ? fisher : throw new InvalidOperationException(message));
        _cluster.PollUntil(() => created != null);
        return created!;
    }

    (bool Ok, string? Message, Fisher? Fisher) Load(GameServer server, string type = "Fisher", string id = "f") {
        (bool, string?, Fisher?)? answer = null;
        server.CreateEntityFromDb(type, id, (ok, message, fisher) => answer = (ok, message, (Fisher?)fisher));
        _cluster.PollUntil(() => answer != null);
        return answer!.Value;
    }

    void End(ServerEntity entity, bool writeDb = true) {
        bool isOver = false;
        entity.Destroy(writeDb, cb: () => isOver = true);
        _cluster.PollUntil(() => isOver);
    }

    [Fact]
    public void What_an_entity_has_is_there_again_at_its_next_life() {
        Fisher fisher = Create(_town, fisher => fisher.Mood = "hungry");
        Assert.Equal(("hungry", 0, 1), (Stored["Mood"].AsString, Stored["__db_term__"].ToInt64(), Stored["__db_version__"].ToInt64()));
        (fisher.Coins, fisher.Secret, fisher.Boat.Holes) = (uint.MaxValue, [1, 2], 3);
        fisher.Bag["eel"] = new Fish { Kind = "eel", Weight = 1.5f };
        fisher.Log.Add(-7);
        Assert.Equal(5, _cluster.Journal.Count(line => line == "change 1")); // the initializer's value belongs to the first state
        End(fisher);
        Assert.Equal(["save 2", "saved 2", "end 2"], _cluster.Journal.TakeLast(3));

        Fisher again = Load(_town).Fisher!;
        Assert.Equal(("hungry", uint.MaxValue, 3, "eel", 1.5f, -7), (again.Mood, again.Coins, again.Boat.Holes, again.Bag["eel"]!.Kind, again.Bag["eel"]!.Weight, again.Log[0]));
        Assert.Equal([1, 2], again.Secret!);
        Assert.Equal(1, Stored["__db_term__"].ToInt64());
        End(again);
        Assert.Equal(3, Stored["__db_version__"].ToInt64());
    }

    [Fact]
    public void Who_has_loaded_an_entity_last_owns_it() {
        Fisher old = Create(_town);
        Fisher fisher = Load(_cluster.Start("harbour")).Fisher!;
        (old.Mood, fisher.Mood) = ("lost", "kept");
        End(fisher);
        End(old); // gives up: its term is over
        Assert.Equal("kept", Stored["Mood"].AsString);
        Assert.DoesNotContain("end 2", _cluster.Journal.Skip(_cluster.Journal.IndexOf("end 2") + 1));
        Assert.True(_cluster.Runtime.Log.Has("belongs to another server by now"));
    }

    [Fact]
    public void A_load_waits_for_the_last_save_and_ends_who_is_still_there() {
        Fisher fisher = Create(_town);
        fisher.Coins = 5;
        _cluster.Store.FailingWrites = 1; // the save before the load; it is tried again after two seconds
        Fisher again = Load(_town).Fisher!;
        Assert.True(fisher.IsDestroyed());
        Assert.Equal(5u, again.Coins);
        Assert.Same(again, _town.GetEntity("f"));
    }

    [Fact]
    public void A_creation_that_fails_says_so_and_leaves_nobody() {
        Assert.Throws<InvalidOperationException>(() => _town.CreateEntity<Fisher>("Fisher", "f"));
        Assert.Throws<ArgumentException>(() => _town.CreateEntity<Talker>("Nobody", "f"));
        Assert.Throws<InvalidOperationException>(() => _town.CreatePersistentEntity<Talker>("Talker", "f", null, null, null));
        Assert.Equal((true, null, null), Load(_town)); // there is none, which is no failure

        (bool, string, Fisher?)? answer = null;
        _cluster.Store.FailingWrites = 1;
        _town.CreatePersistentEntity<Fisher>("Fisher", "f", null, null, (ok, message, fisher) => answer = (ok, message, fisher));
        _cluster.PollUntil(() => answer != null);
        Assert.Equal((false, "the disk is full", null), answer);

        End(Create(_town));
        (bool ok, string? message, Fisher? fisher) = Load(_town, "Nobody");
        Assert.Equal((false, "entity type: Nobody is not found", null), (ok, message, fisher));
        Assert.Null(_town.GetEntity("f"));
    }

    [Fact]
    public void Hooks_may_end_entities() {
        // Each takes the other along; neither ends twice.
        Fisher.WhenDestroyed = fisher => (_town.GetEntity("a") is { } other && other != fisher ? (ServerEntity)other : (ServerEntity)_town.GetEntity("f")!).Destroy(false);
        Fisher fisher = Create(_town);
        Fisher other = _town.CreateEntityInternal<Fisher>("Fisher", "a", null, null, null, CreateEntityFlag.TELEPORT);
        fisher.Destroy(false);
        Assert.Empty(_town.GetEntitys());
        Assert.True(fisher.IsDestroyed() && other.IsDestroyed());
        Assert.Throws<InvalidOperationException>(() => fisher.Destroy(false));
        Fisher.WhenDestroyed = fisher => fisher.DelayDestroy(TimeSpan.Zero, EntityDestroyReason.NORMAL);

        Fisher.WhenCreated = fisher => fisher.Destroy(false);
        Assert.Equal((true, true), (Load(_town).Fisher!.IsDestroyed(), _town.GetEntity("f") == null));
        Assert.Throws<InvalidOperationException>(() => _town.CreatePersistentEntity<Fisher>("Fisher", "g", null, null, null));
        Assert.Null(_cluster.Store["entities", "g"]);
        Assert.Single(_cluster.Runtime.Failures); // the end that was refused
    }

    [Fact]
    public void Timers_end_with_their_entity() {
        var talker = _town.CreateEntity<Talker>("Talker");
        int timers = _town.TotalTimerCount();
        ulong fired = talker.AddTimer(TimeSpan.Zero, _ => talker.Heard.Add("once"));
        ulong repeated = talker.AddRepeatTimer(TimeSpan.FromMilliseconds(1), _ => talker.Heard.Add("again"));
        _cluster.PollUntil(() => talker.Heard.Count > 3);
        Assert.Equal((1, false, false), (talker.Heard.Count(word => word == "once"), talker.RemoveTimer(fired), talker.RemoveTimer(_town.AddTimer(TimeSpan.Zero, _ => { }))));
        talker.DelayDestroy(TimeSpan.FromHours(1), EntityDestroyReason.NORMAL);
        Assert.Throws<InvalidOperationException>(() => talker.DelayDestroy(TimeSpan.Zero, EntityDestroyReason.NORMAL));
        talker.ExtendDelayDestroy(TimeSpan.FromMilliseconds(1));
        _cluster.PollUntil(talker.IsDestroyed);
        _cluster.PollUntil(() => _town.TotalTimerCount() == timers);
        Assert.False(talker.RemoveTimer(repeated));
        Assert.Equal(0, _cluster.Runtime.Log.Count(LogLevel.Error));
    }

    [Fact]
    public void Who_lives_on_is_saved_at_intervals() {
        Fisher.SaveInterval = 1;
        Fisher fisher = Create(_town);
        fisher.Coins = 3;
        _cluster.PollUntil(() => Stored["Coins"].ToInt64() == 3);
        fisher.ShutdownAutoPersistent();
    }

    [Fact]
    public void A_closing_host_saves_everybody() {
        Fisher fisher = Create(_town);
        _town.CreateEntity<Talker>("Talker", "t");
        fisher.Coins = 9;
        _town.Shutdown();
        Assert.False(_town.CheckGameServerCanClose());
        _cluster.PollUntil(_town.CheckGameServerCanClose);
        Assert.Equal(9, Stored["Coins"].ToInt64());
    }
}
