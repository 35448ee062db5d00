/*
 * Runs whole games through LocalWorld, with server and client in one process, and checks what a
 * player sees, what is replicated to her and what the store file keeps from one start to the next.
 * A world moves only when a test calls Update, and the seconds passed there are its time. Tests
 * therefore act, then update until a condition holds. Leaving a world's using block closes it and
 * writes its state, after which a test may read or damage the file and start anew on it.
 */
using GameHost.Tests.Players;
using Kestrix.ClientForEngine;
using Kestrix.Common.Entity;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using Kestrix.Logging;
using Kestrix.Tests.Runtime;
using MongoDB.Bson;

namespace GameHost.Tests.Local;

public sealed class LocalWorldTests : IDisposable {
    /// <summary>
    /// Only a name: no file is there before the first world writes one. xUnit makes a new instance
    /// for each test case, so no two cases share it.
    /// </summary>
    readonly string file = Path.Combine(Path.GetTempPath(), Path.GetRandomFileName());

    /// <summary>
    /// The hooks are static and would otherwise act on the guests of the next test.
    /// </summary>
    public void Dispose() {
        (Guest.Mistake, Guest.WhenChanged) = (null, null);
        File.Delete(file);
    }

    static GuestOnClient Enter(LocalWorld world) {
        // The first word heard is Welcome, the last step of the server's OnLogin, so the login is
        // complete when this returns. With 0 seconds the ferryman stays where he began.
        UpdateUntil(world, () => world.Player is GuestOnClient { Heard.Count: > 0 }, 0);
        return (GuestOnClient)world.Player!;
    }

    static void UpdateUntil(LocalWorld world, Func<bool> so, float seconds) => Waiting.Until(so, () => world.Update(seconds));

    [Fact]
    public void A_world_starts_in_one_line_and_is_there_the_next_time() {
        string id;
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) {
            using var failures = new Failures();
            GuestOnClient mira = Enter(world);
            id = mira.Id;
            Assert.Equal(["Mira 1"], mira.Heard);

            // Somebody walks into view, and away again.
            IEnumerable<FerrymanOnClient> seen() => world.Client.ClientContext.EntityManager.Entities().OfType<FerrymanOnClient>();
            // No time has passed yet, so he still stands at 100, outside her area.
            Assert.Empty(seen());
            // Each update takes him 1 nearer, so some 80 of them bring him into view.
            UpdateUntil(world, () => seen().Any(), 0.1f);
            FerrymanOnClient ferryman = seen().Single();
            UpdateUntil(world, () => ferryman.Position.X == 0, 0.1f);
            // He stands beside her by now, so only his leaving the space can take him from her
            // client.
            world.Server.GetEntity<Harbour>(nameof(Harbour))!.Leave(world.Server.GetEntity<Harbour>(nameof(Harbour))!.Ferryman);
            UpdateUntil(world, () => ferryman.IsDestroyed(), 0);

            // The player's calls reach what is marked for players, and nothing else.
            mira.CallServer("TakeCoins", 5);
            mira.CallServer("Destroy");
            // Wave is called last, so once its echo is heard the two calls before it have been
            // dealt with as well.
            mira.CallServer("Wave", "all");
            UpdateUntil(world, () => mira.Heard.Count > 1, 0);
            Assert.Equal(["Mira 1", "waved to all"], mira.Heard);
            // A refused call is no failure of the server.
            Assert.Empty(failures.Seen);
        }
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) {
            GuestOnClient mira = Enter(world);
            // The same id shows that she was loaded and not made anew. The count tells more: had
            // TakeCoins got through, it would be 1 - 5 + 1 = -3.
            Assert.Equal((id, "Mira 2"), (mira.Id, mira.Heard[0]));
        }
        // The options may name the file, too.
        using (LocalWorld world = LocalWorld.Start<Harbour>(player: "Jonas", options: new() { FakeServerStorageFile = file, DisableFakeServerNoise = true }))
            Assert.Equal("Jonas 1", Enter(world).Heard[0]);
        // Somebody else has started the framework, and doesn't poll.
        using (new FrameworkUse(LogLevel.Error, LogType.None))
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Jonas")) Assert.Equal("Jonas 2", Enter(world).Heard[0]);
    }

    /// <summary>A town's people tell of their places all the time; several may be on their way at once.</summary>
    [Fact]
    public void Who_walks_is_seen_there_and_leaves_no_garbage() {
        using LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira");
        GuestOnClient mira = Enter(world);
        FerrymanOnClient? seen = null;
        UpdateUntil(world, () => (seen = world.Client.ClientContext.EntityManager.Entities().OfType<FerrymanOnClient>().SingleOrDefault()) != null, 0.1f);
        ArenaEntity ferryman = world.Server.GetEntity<Harbour>(nameof(Harbour))!.Ferryman;
        var guest = (ArenaEntity)world.Server.GetServerAvatars().Single();
        // Everything in here is measured. The check is therefore a plain comparison of tuples, and
        // a text is built only when it fails.
        long made = Allocations.LeastAllocated(() => {
            for (int step = 1; step <= 5; step++) {
                ferryman.ChangeTransform(step, 0, 0, 0, 0, 0);
                // The guest walks the other way, so that the two positions can't be mistaken for
                // each other. At step 5 they are 10 apart, still within her area of 20.
                guest.ChangeTransform(-step, 0, 0, 0, 0, 0);
                world.Update(0);
                // A single update has to carry both moves to the client; there is no second try.
                if ((seen!.Position.X, mira.Position.X) != (step, -step))
                    throw new InvalidOperationException($"seen at {seen.Position} and {mira.Position} after step {step}");
            }
        });
        Assert.Equal(0, made);
    }

    /// <summary>
    /// What is replicated to a player's own figure: first values, a container, a component, and each change, also one made while
    /// she logs in.
    /// </summary>
    [Fact]
    public void A_players_own_figure_has_what_its_server_has() {
        using LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira");
        using var failures = new Failures();
        GuestOnClient mira = Enter(world);
        var guest = (Guest)world.Server.GetServerAvatars().Single();
        // The first two are the initial values from the declarations. The ticket was added in
        // OnLogin, while she was being replicated.
        Assert.Equal((3, 5, 1), (mira.Coins, mira.Oars.Strokes, mira.Bag!["ticket"]));
        guest.Coins = 8;
        guest.Bag["hat"] = 2;
        // 5 strokes and 4 more make the 9 that is awaited. It is the last of the three changes, so
        // the coins and the hat have to be there by then.
        mira.CallServer("Row", 4);
        UpdateUntil(world, () => mira.Oars.Strokes == 9, 0);
        Assert.Equal((8, 2, 2), (mira.Coins, mira.Bag!["hat"], mira.Bag.Count));
        Assert.Empty(failures.Seen);
    }

    /// <summary>The hook hears of a new container when all have it.</summary>
    [Theory]
    [InlineData("replaces", "5")]
    [InlineData("removes", "")]
    [InlineData("fails", "3,4")]
    public void Whatever_a_hook_does_with_a_new_container_the_client_has_what_its_server_has(string what, string expected) {
        using LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira");
        using var failures = new Failures();
        GuestOnClient mira = Enter(world);
        Guest.WhenChanged = guest => {
            // Taken back first, because the assignments below change the property again and would
            // call the hook once more.
            Guest.WhenChanged = null;
            if (what == "replaces") guest.Bag = new() { ["rope"] = 5 };
            else if (what == "removes") guest.Bag = null!;
            else throw new InvalidOperationException("a mistake");
        };
        var guest = (Guest)world.Server.GetServerAvatars().Single();
        guest.Bag = new() { ["rope"] = 3 };
        // The set has to go on as if the hook hadn't thrown, and the new container must still
        // report its changes. That gives "3,4" on both sides.
        if (what == "fails") guest.Bag["hat"] = 4;
        // A marker: it changes after the bag, so the client that has 77 should have all that came
        // before.
        guest.Coins = 77;
        UpdateUntil(world, () => mira.Coins == 77, 0);
        // A removed bag counts as an empty text, the same as one without entries.
        Assert.Equal((expected, expected), (string.Join(',', guest.Bag?.Values ?? []), string.Join(',', mira.Bag?.Values ?? [])));
        // The hook's exception is reported exactly once and doesn't come out of the assignment to
        // Bag.
        Assert.Equal(what == "fails" ? 1 : 0, failures.Seen.Count);
    }

    /// <summary>Something else goes on with the framework.</summary>
    [Fact]
    public void A_world_whose_game_cant_start_leaves_nothing_behind() {
        // This use keeps the framework alive throughout, so the number of timers can be compared
        // before and after each world.
        using var other = new FrameworkUse(LogLevel.Error, LogType.None);
        int timers = Kestrix.Core.TimerManager.Instance.TotalTimerCount;
        // The game's own exception comes out as it was thrown. The file must be free again too,
        // since the next world starts on it.
        Assert.Equal("a mistake", Assert.Throws<InvalidOperationException>(() =>
            LocalWorld.Start(static _ => throw new InvalidOperationException("a mistake"), file)).Message);
        Assert.Equal(timers, Kestrix.Core.TimerManager.Instance.TotalTimerCount);
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) {
            Enter(world);
            var talker = world.Server.CreateEntity<Talker>(nameof(Talker));
            // Closing the world destroys the talker, who then still opens a channel to the
            // harbour. The timers of that late call must be gone as well when the world is.
            talker.WhenDestroyed = () => talker.ChannelServer(world.Server.GetEntity<Harbour>(nameof(Harbour))!.GetMailbox(), "Farewell");
            ((Guest)world.Server.GetServerAvatars().Single()).Bag["$"] = 7;
        }
        Assert.Equal(timers, Kestrix.Core.TimerManager.Instance.TotalTimerCount);
        // The entry was set right before closing, so the last save has to contain it, and a name
        // made of a dollar sign must survive the file's notation.
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) Assert.Equal(7, Enter(world).Bag!["$"]);
    }

    /// <summary>A game whose properties have other types by now loses those alone, and its maker reads which.</summary>
    [Fact]
    public void A_property_that_is_stored_as_something_else_is_named_and_left_out() {
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) Enter(world);
        BsonDocument stored = StoreText.Read(File.ReadAllText(file));
        // Single holds because only the guest is stored; harbour and ferryman leave no record.
        BsonDocument mira = stored["entities"].AsBsonDocument.Elements.Single().Value.AsBsonDocument;
        (mira["Coins"], mira["Bag"], mira["@"]["Oars"]["Strokes"]) = ("many", "none", new BsonArray());
        // The canonical form writes each number with its type, so what isn't damaged here comes
        // back as wide as it was.
        File.WriteAllText(file, stored.ToJson(new() { OutputMode = MongoDB.Bson.IO.JsonOutputMode.CanonicalExtendedJson }));
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) {
            var log = new LogCapture();
            // Early enough although the world has started: the player's record is read only during
            // the updates in Enter.
            Kestrix.Logging.Log.SetLogger(log);
            GuestOnClient again = Enter(world);
            // Visits was left whole and goes on to 2. The damaged ones fall back to 3, 5 and an
            // empty bag, in which the login counts its first ticket again.
            Assert.Equal(("Mira 2", 3, 5, 1), (again.Heard[0], again.Coins, again.Oars.Strokes, again.Bag!["ticket"]));
            Assert.True(log.Has("Guest.Coins is left out: the store has String \"many\", where a Int32 is wanted"));
            Assert.True(log.Has("Guest.Bag is left out: the store has String \"none\", where a PropertyDict<String, Int32> is wanted"));
            Assert.True(log.Has("Oars.Strokes is left out: the store has a list"));
            again.CallServer("Row", 4);                 // what the program sets counts, and all else is stored as it was
            UpdateUntil(world, () => again.Oars.Strokes == 9, 0);
        }
        mira = StoreText.Read(File.ReadAllText(file))["entities"].AsBsonDocument.Elements.Single().Value.AsBsonDocument;
        // Nobody set Coins, so its foreign value is still there after the save. Strokes was set by
        // Row, so 9 has replaced the list.
        Assert.Equal(("many", 9), (mira["Coins"].AsString, mira["@"]["Oars"]["Strokes"].ToInt32()));
    }

    /// <summary>One begins anew as far as nobody can read what was noted, and that lies aside.</summary>
    [Theory]
    [InlineData("account", "entityId", null)]
    [InlineData("account", "entityId", "5")]
    [InlineData("account", null, "'lost'")]
    [InlineData("entities", "_username", "[1]")]
    [InlineData("entities", "__db_term__", "'x'")]
    [InlineData("entities", null, "'lost'")]
    [InlineData("entities", "@", "[1]")]
    [InlineData("entities", "@", "{ Oars: 5 }")]
    public void NoRecordKeepsItsPlayerOut(string collection, string? field, string? damage) {
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) Enter(world);
        BsonDocument stored = StoreText.Read(File.ReadAllText(file)), records = stored[collection].AsBsonDocument;
        string id = records.Names.Single();
        // The damage is written as JSON text and wrapped in a document to be parsed, so "5"
        // becomes a number and "'lost'" a string. Null stands for taking the field away.
        BsonValue? value = damage == null ? null : BsonDocument.Parse($"{{ v: {damage} }}")["v"];
        // Without a field the whole record is replaced by the value; otherwise one field is
        // removed or overwritten.
        if (field == null) records[id] = value;
        else if (value == null) records[id].AsBsonDocument.Remove(field);
        else records[id][field] = value;
        File.WriteAllText(file, stored.ToJson(new() { OutputMode = MongoDB.Bson.IO.JsonOutputMode.CanonicalExtendedJson }));
        // The second start shows that the first left a readable file behind. The number of visits
        // isn't checked, since it depends on whether her old figure could still be found.
        for (int start = 0; start < 2; start++)
            using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) Assert.StartsWith("Mira ", Enter(world).Heard[0]);
    }

    [Fact]
    public void WhoIsForgottenLeavesNothingBehindAndAllElseStays() {
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) {
            Enter(world);
            world.Keep("passwords", new BsonDocument { { "_id", "Mira" }, { "password", "hash" } });
            world.Keep("others", new BsonDocument("_id", "Jonas"));
            world.Server.GetServerAvatars().Single().SaveEntity(null);
            // Her records have to lie in the file first, or their absence later would prove
            // nothing.
            UpdateUntil(world, () => File.ReadAllText(file).Contains("hash"), 0);
            string inTheWay = file + ".tmp";
            // The store writes to this name before it replaces the file, so a directory there
            // makes each write fail.
            Directory.CreateDirectory(inTheWay);
            Task gone = world.Forget("Mira", "passwords", ["Mira"]);
            // Forget must not report success while the file still has her.
            UpdateUntil(world, () => gone.IsFaulted, 0);
            Directory.Delete(inTheWay);
            gone = world.Forget("Mira", "passwords", []);               // whoever asks once more
            UpdateUntil(world, () => gone.IsCompletedSuccessfully, 0);
            // Checked while the world runs: a finished task means that the file is already rid of
            // her, without waiting for the close.
            Assert.DoesNotContain("Mira", File.ReadAllText(file));
        }
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) {
            Assert.Equal("Jonas", world.Records("others").Single()["_id"]);
            // She is a new guest, so her visits begin at 1, while the record of Jonas has outlived
            // it all.
            Assert.Equal("Mira 1", Enter(world).Heard[0]);
        }
    }

    [Fact]
    public void Of_those_who_may_be_forgotten_the_one_who_takes_most_room_goes_first() {
        string[] players = ["Guest 1", "Guest 2", "Guest 3", "Mira"];
        // An account without a figure, such as somebody might type in. Reckoning the sizes has to
        // cope with it.
        File.WriteAllText(file, "{ \"account\": { \"by hand\": { \"entityId\": \"1\" } } }");
        using LocalWorld world = LocalWorld.Start<Harbour>(file);
        foreach (string player in players) {
            var client = new PlayerClient();
            world.Enter(client, player);
            UpdateUntil(world, () => client.Owner is Guest { Visits: > 0 }, 0);
            var guest = (Guest)client.Owner!;
            // 500 entries make these two far larger than the others. One of them may be forgotten,
            // and the other is held back by the filter below.
            if (player is "Guest 2" or "Mira") for (int i = 0; i < 500; i++) guest.Bag[$"thing {i}"] = i;
            guest.Destroy(true);
        }
        UpdateUntil(world, () => File.ReadAllText(file).Contains("thing 499"), 0);
        // The filter says who may go at all, the number how much may stay, and the sorting in what
        // order they go: the list runs from small to large, and it is the one at its end who is
        // forgotten.
        void ForgetSome(long most) => world.ForgetSome(static one => one.Player != "Mira", most, static all => all.OrderBy(static one => one.Size));
        // 1 << 20 is 1,048,576, more than all of them need, so nobody goes.
        ForgetSome(1 << 20);
        Assert.All(players, player => Assert.True(world.Knows(player)));
        ForgetSome(10_000);
        // Guest 2 alone has to go: the small ones may stay once he is gone, and Mira stays in
        // spite of her size.
        Assert.Equal(["Guest 1", "Guest 3", "Mira"], players.Where(world.Knows));
    }

    [Fact]
    public void A_world_knows_whether_it_is_kept() {
        using (LocalWorld alone = LocalWorld.Start<Harbour>()) Assert.False(alone.IsKept);
        using LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira");
        Assert.True(world.IsKept);
        string inTheWay = file + ".tmp";
        Directory.CreateDirectory(inTheWay);
        Enter(world);
        // One write that fails is enough for the world to say that it isn't kept.
        UpdateUntil(world, () => !world.IsKept, 0);
        Directory.Delete(inTheWay);
        // The store tries again by itself, so IsKept comes back without a new start.
        UpdateUntil(world, () => world.IsKept, 0);
    }

    /// <summary>The file as it lies there while the world runs is what a killed program leaves.</summary>
    [Fact]
    public void A_killed_world_goes_on_from_its_last_save() {
        string left = file + ".left";
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) {
            Enter(world);
            var mira = (Guest)world.Server.GetServerAvatars().Single();
            mira.Visits = 41;
            mira.SaveEntity(null);
            // Set after the save and never saved on its own, so a killed program would lose it.
            mira.Visits = 50;
            // The file writes numbers as quoted text beside their type, hence the quotes in what
            // is searched for.
            UpdateUntil(world, () => File.ReadAllText(file).Contains("\"41\""), 0);
            // Moved away before the world closes, because closing saves the 50 too. That goes to a
            // new file, which the copy replaces below.
            File.Move(file, left);
        }
        File.Move(left, file, overwrite: true);
        // 41 and this login make 42; 51 would mean that the closing save had been read.
        using (LocalWorld world = LocalWorld.Start<Harbour>(file, "Mira")) Assert.Equal("Mira 42", Enter(world).Heard[0]);
    }

    /// <summary>While the game has the mistake, and when it is mended, also without a new start.</summary>
    [Theory]
    [ClassData(typeof(Mistakes))]
    public void A_mistake_in_a_games_hook_costs_no_player_what_she_has(string hook, bool ends) {
        using LocalWorld world = LocalWorld.Start<Harbour>(file);
        using var failures = new Failures();
        Enter(world);
        // Gives null when she doesn't get in. The login is decided, one way or the other, when no
        // account entity is left on the server.
        Guest? Come() {
            var client = new PlayerClient();
            world.Enter(client, "Mira");
            UpdateUntil(world, () => !world.Server.GetEntitys().OfType<FakeAccount>().Any(), 0);
            return client.Owner as Guest;
        }
        void Leave() {
            foreach (Guest guest in world.Server.GetEntitys().OfType<Guest>()) guest.Destroy(true);
            // The next login must not overtake the save, so this waits until the server has
            // nothing left to do.
            UpdateUntil(world, world.Server.CheckGameServerCanClose, 0);
        }
        int coins = Come()!.Coins = 500;
        Leave();
        Mistakes.Make(hook, ends);
        // With some mistakes she still comes in and earns a coin, with others she doesn't. So 501
        // or 500 is expected, but never a fresh guest's 3.
        if (Come() is { } mira) coins = ++mira.Coins;
        Leave();
        Guest.Mistake = null;
        Assert.Equal(coins, Come()!.Coins);
        // A mistake in the game must not pass for a damaged record, which would be laid aside
        // here.
        Assert.Empty(world.Records(LocalStore.Unreadable));
    }

    /// <summary>A client that gets no answer in time tries again, and both tries may be read at once.</summary>
    [Fact]
    public void A_player_who_comes_in_twice_at_once_has_one_figure() {
        // The number of updates between the two tries differs from 0 to 7, so that the second
        // meets the first at different stages of its login.
        for (int between = 0; between < 8; between++) {
            // The file is shared by all rounds, so a new name makes each of them a first login.
            string player = $"Mira {between}";
            using LocalWorld world = LocalWorld.Start<Harbour>(file);
            PlayerClient first = new(), second = new();
            world.Enter(first, player);
            for (int i = 0; i < between; i++) world.Update(0);
            world.Enter(second, player);
            UpdateUntil(world, () => second.Owner is Guest { Visits: > 0 }, 0);
            // A second figure might turn up late; these updates give it the time to do so.
            for (int i = 0; i < 10; i++) world.Update(0);
            Assert.Equal(second.Owner, Assert.Single(world.Server.GetServerAvatars(), guest => guest.GetUsername() == player));
            // It must be the last thing the first client is told, or it would take itself for the
            // one who plays.
            Assert.Equal("BE_KICKED", first.Told[^1]);
        }
    }
}
