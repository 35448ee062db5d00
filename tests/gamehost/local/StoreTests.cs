/*
 * Checks LocalStore, which keeps named collections of BSON records in one file, and StoreText,
 * which reads and writes the text of that file. A test writes through one store, closes it and
 * opens another on the same path, or reads the text itself, in between killing the process,
 * cutting the text or blocking the writes. A file belongs to one store from its construction to
 * Shutdown, so a test must shut one down before it opens the next. Flush and Shutdown write at
 * once, while other writes and answers come as the runtime is polled.
 */
using System.Diagnostics;
using System.Text;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
using Kestrix.Tests.Runtime;
using MongoDB.Bson;

namespace GameHost.Tests.Local;

public sealed class StoreTests : IDisposable {
    /// <summary>
    /// Each test has a folder to itself, so it can compare the complete list of files that a store
    /// leaves.
    /// </summary>
    readonly string folder = Directory.CreateTempSubdirectory().FullName;
    readonly RunningRuntime runtime = new();

    string FilePath => Path.Combine(folder, "store.json");

    public void Dispose() {
        runtime.Dispose();
        Directory.Delete(folder, true);
    }

    [Fact]
    public void A_program_that_is_killed_leaves_a_whole_state() {
        int before = 0;
        // All rounds use the same file, so each victim goes on from what the killed one before it
        // has left.
        for (int kill = 0; kill < 8; kill++) {
            // The test assembly is started as a program of its own, with the path of the store as
            // its argument.
            var start = new ProcessStartInfo("dotnet", [typeof(StoreTests).Assembly.Location, FilePath]) { RedirectStandardOutput = true };
            using (Process victim = Process.Start(start)!) {
                // Each line is the number of a state that is safely written. Later rounds read
                // more of them and so kill at a later point; the last one read is kept.
                for (int i = 0; i <= kill; i++) before = int.Parse(victim.Line());
                Thread.Sleep(kill % 4); // somewhere in a later write
                victim.Kill();
                victim.Ends();
            }
            // Opening has to work although the killed process never released the file.
            var store = new LocalStore(null!, FilePath);
            // The records are spread over two collections, even numbers in "entities" and odd ones
            // in "account", so a state is whole only if both were written together.
            int StateOf(int i) => store.LoadEntity(i % 2 == 0 ? "entities" : "account", $"{i}").Item2!["state"].AsInt32;
            int[] states = [.. Enumerable.Range(0, StoreVictim.Records).Select(StateOf).Distinct()];
            // One distinct number means that no record is from another write than the rest. It may
            // be above the reported one, as the victim went on after its last line, but never
            // below.
            Assert.True(Assert.Single(states) >= before);
            store.Shutdown();
        }
    }

    [Theory]
    [InlineData("")]
    [InlineData("[1]")]
    [InlineData("{ \"account\": {")]
    [InlineData("{} {}")]
    [InlineData("}")]
    [InlineData("{ \"account\": [{ \"a\": {} }] }")]
    [InlineData("{ \"account\": { \"a\": { \"coins\": } } }")]
    public void A_file_that_is_no_store_stays_as_it_is(string text) {
        File.WriteAllText(FilePath, text);
        // The constructor has to refuse. A store that began empty instead would replace the text
        // with its first write.
        Assert.StartsWith("JsonDocument.Parse failed : ", Assert.Throws<FormatException>(() => new LocalStore(null!, FilePath)).Message);
        Assert.Equal(text, File.ReadAllText(FilePath));
    }

    /// <summary>The stored document, what is asked of it, and what it is afterwards; nothing when the answer is no.</summary>
    [Theory]
    [InlineData("{ _id: 'a', n: 5 }", "{ _id: 'a' }", "{ $inc: { n: 1 }, $set: { m: 'x' } }", "{ _id: 'a', n: 6, m: 'x' }")]
    [InlineData("{ _id: 'a', n: NumberLong(5) }", "{ _id: 'a' }", "{ $inc: { n: 1, k: 2 } }", "{ _id: 'a', n: NumberLong(6), k: 2 }")]
    [InlineData("{ _id: 'a', n: 'text' }", "{ _id: 'a' }", "{ $inc: { n: 1 } }", "{ _id: 'a', n: 'text' }")]
    [InlineData("{ _id: 'a', v: 2, t: 1 }", "{ _id: 'a', v: { $lt: NumberLong(3) }, t: { $eq: NumberLong(1) } }", "{ $set: { v: NumberLong(3) } }", "{ _id: 'a', v: NumberLong(3), t: 1 }")]
    [InlineData("{ _id: 'a', v: 3, t: 1 }", "{ _id: 'a', v: { $lt: NumberLong(3) }, t: { $eq: NumberLong(1) } }", "{ $set: { v: 3, x: 1 } }", null)] // not newer
    [InlineData("{ _id: 'a', v: 2, t: 2 }", "{ _id: 'a', v: { $lt: NumberLong(3) }, t: { $eq: NumberLong(1) } }", "{ $set: { v: 3 } }", null)] // another owner
    [InlineData("{ _id: 'a' }", "{ _id: 'a', v: { $lt: NumberLong(3) } }", "{ $set: { v: 3 } }", "{ _id: 'a', v: 3 }")]
    [InlineData("{ _id: 'b' }", "{ _id: 'a' }", "{ $set: { _id: 'a' } }", "{ _id: 'a' }")]
    [InlineData("{ _id: 'a', n: 5 }", "{ _id: 'a' }", "{ $set: { m: 1 }, $inc: { n: 'x' } }", "fails")]
    public void A_write_changes_what_matches_and_nothing_else(string stored, string query, string update, string? expected) {
        BsonDocument document = BsonDocument.Parse(stored);
        var store = new LocalStore(null!, FilePath);
        // Written out by the Flush that follows, so the file can later be compared with what it
        // was before the change.
        store.DbInsertOneDoc("", "entities", document, null, null, null);
        store.Flush();
        string before = File.ReadAllText(FilePath);
        (bool Ok, string? Key, BsonDocument? Record)? answer = null;
        // Upsert makes a record where none has the id, as in the case that stores "b" and asks for
        // "a". Where "a" exists but its conditions don't hold, the answer is no and nothing is
        // added. A field that is missing passes $lt.
        void Modify() => store.DbFindAndModifyDoc(
            "", "entities", BsonDocument.Parse(query), BsonDocument.Parse(update), new FindAndModifyOptions { Upsert = true },
            (ok, key, record) => answer = (ok, key, record), null);
        if (expected == "fails") {
            // The failing $inc comes after a $set in the same update. The unchanged file below
            // shows that the $set wasn't kept either.
            Assert.Throws<InvalidCastException>(Modify);
        } else {
            Modify();
            // The answer comes with a later poll and not within the call, so a caller may rely on
            // its own code finishing first.
            Assert.Null(answer);
            runtime.PollUntil(() => answer != null);
            Assert.Equal((expected != null, "a"), (answer!.Value.Ok, answer.Value.Key));
        }
        store.Shutdown();
        if (expected is null or "fails") {
            Assert.Equal(before, File.ReadAllText(FilePath));
            return;
        }
        var again = new LocalStore(null!, FilePath);
        Assert.Equal(BsonDocument.Parse(expected).ToJson(), again.LoadEntity("entities", "a").Item2.ToJson()); // each number as wide as it was
        again.Shutdown();
    }

    [Theory]
    [InlineData("$oid", "$oid")] // a type in the file's notation
    [InlineData("$$date", "$$date")]
    [InlineData("a\0b", "ab")]
    public void A_name_that_a_player_makes_up_harms_nobody(string name, string stored) {
        // BSON can't hold a zero character in a name, so it is dropped here: "a\0b" is stored as
        // "ab".
        BsonValue document = PropertyDocuments.ToBson(new Dictionary<string, object?> { [name] = 5L });
        var store = new LocalStore(null!, FilePath);
        // The name serves as the record's key too, so it is tried at both depths of the file.
        store.SaveEntity("entities", stored, document.AsBsonDocument);
        store.Shutdown();
        var again = new LocalStore(null!, FilePath);
        Assert.Equal(new BsonDocument(stored, 5L), again.LoadEntity("entities", stored).Item2);
        again.Shutdown();
    }

    [Fact]
    public void A_file_has_one_store_at_a_time() {
        var store = new LocalStore(null!, FilePath);
        store.SaveEntity("account", "mira", new BsonDocument { { "_id", "mira" }, { "says", "a\r\nb" } });
        Assert.EndsWith("store.json is in use by another server", Assert.Throws<IOException>(() => new LocalStore(null!, FilePath)).Message);
        store.Shutdown();
        // Neither a lock nor a temporary file is left after Shutdown.
        Assert.Equal(["store.json"], Directory.GetFiles(folder).Select(Path.GetFileName));

        // What doesn't change stays as it was.
        var next = new LocalStore(null!, FilePath);
        next.SaveEntity("account", "jonas", new BsonDocument("_id", "jonas"));
        next.SaveEntity("entities", "1", new BsonDocument("_id", "1"));
        next.Flush();
        // Comes after a Flush, so a record that is already in the file is replaced, while mira,
        // whom this store only read, must stay.
        next.SaveEntity("account", "jonas", new BsonDocument { { "_id", "jonas" }, { "age", 7L } });
        next.Shutdown();
        BsonDocument all = StoreText.Read(File.ReadAllText(FilePath));
        Assert.Equal(BsonDocument.Parse("""
            {
                account: { mira: { _id: 'mira', says: 'a\r\nb' }, jonas: { _id: 'jonas', age: NumberLong(7) } },
                entities: { '1': { _id: '1' } }
            }
            """), all);
    }

    /// <summary>Of a large store only what changes is written. What lies there when a machine goes down is the last state, or the one before.</summary>
    [Fact]
    public void A_large_file_has_its_changes_at_its_end() {
        var store = new LocalStore(null!, FilePath);
        // 30 records of 50,000 characters make about 1.5 million, enough for the store to append
        // its changes instead of writing everything again.
        for (int i = 0; i < 30; i++) store.SaveEntity("entities", $"{i}", new BsonDocument { { "_id", $"{i}" }, { "filling", new string('x', 50_000) } });
        store.Flush();
        long whole = new FileInfo(FilePath).Length;
        // Returns the text once the store has written the change by itself. There is no Flush
        // here, and the text to compare with is read after the change, which isn't in the file yet
        // at that moment.
        string Change(Action change) {
            change();
            string before = File.ReadAllText(FilePath);
            runtime.PollUntil(() => File.ReadAllText(FilePath) != before);
            return File.ReadAllText(FilePath);
        }
        // Dollar sign, line breaks and plus stand in both the name and the value or either of
        // them, to be told apart from the file's own notation.
        Change(() => store.SaveEntity("account", "$mira\r\n+ ", new BsonDocument { { "_id", "mira" }, { "says", "a\r\n+ b" } }));
        string text = Change(() => store.Remove("entities", "7"));
        // Two changes may add at most 1000 characters; a rewritten file would not have grown this
        // way.
        Assert.InRange(text.Length, whole + 1, whole + 1000);
        // Without its last nine characters the removal of "7" is incomplete. It then counts as not
        // written: 30 records instead of 29, and isCut says so.
        BsonDocument all = StoreText.Read(text, out bool isCut), cut = StoreText.Read(text[..^9], out bool isCutShort);
        Assert.Equal((false, 29, "a\r\n+ b"), (isCut, all["entities"].AsBsonDocument.ElementCount, all["account"]["$mira\r\n+ "]["says"].AsString));
        Assert.Equal((true, 30), (isCutShort, cut["entities"].AsBsonDocument.ElementCount));
        store.Shutdown();
        // Shutdown has turned the file into one plain JSON document again. The only difference
        // left is that a leading dollar sign is doubled in it.
        Assert.Equal(all, BsonDocument.Parse(File.ReadAllText(FilePath).Replace("\"$$", "\"$")));
    }

    [Fact]
    public void A_change_that_was_cut_off_anywhere_was_never_written() {
        static KeyValuePair<string, byte[][]> Mira(BsonValue value) =>
            new("account", [StoreText.WriteRecord("mira", new BsonDocument { { "_id", "mira" }, { "value", value } })]);
        using var file = new MemoryStream();
        StoreText.Write(file, [Mira(1)]);
        int whole = (int)file.Length;
        // Values of many types and a letter of two bytes, so that the cuts fall into every sort of
        // notation used here.
        StoreText.WriteChanges(file,
            [Mira(new BsonArray { 2L, 0.5, true, BsonNull.Value, "é\n", ObjectId.Empty, new BsonDateTime(5), new BsonBinaryData([1, 2]) })]);
        byte[] all = file.ToArray();
        for (int length = whole; length < all.Length; length++) {
            // A file that was cut may end at once or be filled with zeros up to its full length,
            // as a file system can leave it after a crash. Both are tried at each length.
            foreach (int zeros in (int[])[0, all.Length - length]) {
                // A cut may split the two bytes of the letter. GetString then puts a replacement
                // character there and doesn't throw, so Read has to recognise the damage.
                BsonDocument state = StoreText.Read(Encoding.UTF8.GetString([.. all[..length], .. new byte[zeros]]), out bool isCut);
                // The old value holds at each cut. Only the very first case, with nothing after
                // the whole state, isn't reported as cut.
                Assert.Equal((1, length + zeros > whole), (state["account"]["mira"]["value"], isCut));
            }
        }
    }

    [Fact]
    public void A_full_disk_gets_back_what_was_half_written() {
        if (!File.Exists("/dev/full")) return;          // only Linux has a disk that is always full
        var store = new LocalStore(null!, FilePath);
        store.SaveEntity("account", "mira", new BsonDocument("_id", "mira"));
        // The store's temporary file now leads to a device on which each write fails for want of
        // room.
        File.CreateSymbolicLink(FilePath + ".tmp", "/dev/full");
        Assert.Throws<IOException>(store.Flush);
        // The half-written file is gone, while the lock stays because the store is still open.
        Assert.Equal(["store.json", "store.json.lock"], Directory.GetFileSystemEntries(folder).Select(Path.GetFileName).Order());
        store.Shutdown();
        // With the link out of the way the write succeeds, so the failed Flush has not lost the
        // record.
        Assert.Contains("mira", File.ReadAllText(FilePath));
    }

    [Fact]
    public void A_record_that_cant_be_written_keeps_no_other_one_from_the_file() {
        BsonDocument deep = [];
        // 200 documents within each other are more than the store can write, as the log entry
        // below confirms.
        for (int i = 0; i < 200; i++) deep = new BsonDocument("in", deep);
        var store = new LocalStore(null!, FilePath);
        store.SaveEntity("entities", "a", new BsonDocument("coins", 1));
        store.Flush();
        store.SaveEntity("entities", "a", deep);
        store.SaveEntity("entities", "b", new BsonDocument("coins", 2));
        store.Shutdown();
        // The file keeps the last form of "a" that could be written, and "b" arrives although it
        // was saved after the bad one.
        Assert.Equal(BsonDocument.Parse("{ a: { coins: 1 }, b: { coins: 2 } }"), StoreText.Read(File.ReadAllText(FilePath))["entities"]);
        Assert.True(runtime.Log.Has("a of \"entities\" can't be written"));
    }

    [Fact]
    public void A_store_that_a_link_leads_to_stays_there() {
        if (OperatingSystem.IsWindows()) return;        // links are for administrators there
        string disk = Path.Combine(Directory.CreateDirectory(folder + "/disk").FullName, "town.json");
        // The link's target doesn't exist yet, so the first store has to create it there.
        File.CreateSymbolicLink(FilePath, disk);
        for (int start = 0; start < 2; start++) {
            var store = new LocalStore(null!, FilePath);
            store.SaveEntity("account", $"{start}", new BsonDocument("_id", $"{start}"));
            store.Shutdown();
        }
        // Read from the target itself: a store that replaced the link with a file would have left
        // fewer than two records here.
        Assert.Equal(2, StoreText.Read(File.ReadAllText(disk))["account"].AsBsonDocument.ElementCount);
    }

    [Fact]
    public void A_store_that_begins_again_has_its_file_again() {
        var store = new LocalStore(null!, FilePath);
        store.Shutdown();
        var other = new LocalStore(null!, FilePath);
        other.SaveEntity("account", "jonas", new BsonDocument("_id", "jonas"));
        other.Shutdown();
        // The store was shut down and takes its file again here, as the refused second store
        // shows.
        store.ClearStore();
        Assert.Throws<IOException>(() => new LocalStore(null!, FilePath));
        store.SaveEntity("account", "mira", new BsonDocument("_id", "mira"));
        // Jonas was written by another store in the meantime. That both names are there proves
        // that the file was read anew and not overwritten from memory.
        runtime.PollUntil(() => File.ReadAllText(FilePath) is var text && text.Contains("mira") && text.Contains("jonas"));
        store.Shutdown();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void What_finds_no_room_at_the_end_lies_elsewhere_until_the_next_start(bool makesRoom) {
        if (OperatingSystem.IsWindows()) return;
        int timers = TimerManager.Instance.TotalTimerCount;
        var store = new LocalStore(null!, FilePath);
        Directory.CreateDirectory(FilePath + ".tmp"); // no write gets through
        store.SaveEntity("account", "a", new BsonDocument("_id", "a"));
        // Doesn't throw although nothing can be written. The state goes to another place, and no
        // timer for a further try may stay behind.
        store.Shutdown();
        Assert.Equal(timers, TimerManager.Instance.TotalTimerCount);
        Assert.Equal("{}", File.ReadAllText(FilePath));
        // In one case the next start doesn't even find the store's file and has only what was
        // rescued.
        if (makesRoom) File.Delete(FilePath);
        // What lies in the folder is a link to the place where the state was put.
        string elsewhere = new FileInfo(Directory.GetFiles(folder, "*.rescued*").Single()).LinkTarget!;
        store = new LocalStore(null!, FilePath);
        // The rescued state is read even while writes are still blocked.
        Assert.True(store.LoadEntity("account", "a").Item1);
        Directory.Delete(FilePath + ".tmp");
        store.Shutdown();
        Assert.Contains("\"a\"", File.ReadAllText(FilePath));
        // Once the state is back in the store's file, the link and the directory it led to are
        // cleared away.
        Assert.Equal(["store.json"], Directory.GetFileSystemEntries(folder).Select(Path.GetFileName));
        Assert.False(Directory.Exists(Path.GetDirectoryName(elsewhere)));
    }

    /// <summary>Copies of the folder have plain files and new times: what was rescued counts for the state that it goes on from, and else stays.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void What_was_rescued_belongs_to_its_state(bool isPutBack) {
        if (OperatingSystem.IsWindows()) return;
        BsonDocument Record(string id) => new("_id", id);
        var store = new LocalStore(null!, FilePath);
        store.SaveEntity("account", "a", Record("a"));
        store.Shutdown();
        // This copy knows only "a". The rescued state will go on from a later one that has "c" as
        // well.
        File.Copy(FilePath, FilePath + ".backup");
        store = new LocalStore(null!, FilePath);
        store.SaveEntity("account", "c", Record("c"));
        store.Flush();
        Directory.CreateDirectory(FilePath + ".tmp"); // no write gets through
        store.SaveEntity("account", "b", Record("b"));
        store.Shutdown();
        string link = Directory.GetFiles(folder, "*.rescued*").Single(), elsewhere = new FileInfo(link).LinkTarget!;
        // Read before Drop takes the link away. Writing to that name afterwards makes a plain
        // file, as a copy of the folder would have.
        byte[] rescued = File.ReadAllBytes(elsewhere);
        Rescue.Drop(link);
        File.WriteAllBytes(link, rescued);
        Directory.Delete(FilePath + ".tmp");
        if (isPutBack) File.Copy(FilePath + ".backup", FilePath, true);
        // The times are made to mislead in both cases: the rescued file looks newer when it
        // doesn't belong to the store's state and older when it does. A rule that takes the newer
        // file would fail both.
        File.SetLastWriteTimeUtc(isPutBack ? FilePath : link, DateTime.UtcNow.AddDays(-1));
        store = new LocalStore(null!, FilePath);
        Assert.Equal(!isPutBack, store.LoadEntity("account", "b").Item1);
        Assert.True(runtime.Log.Has(isPutBack ? "isn't used" : "goes on from"));
        store.Shutdown();
        // A rescued file that was used is gone after Shutdown; one that wasn't stays for whoever
        // may need it.
        Assert.Equal(isPutBack, File.Exists(link));
    }
}
