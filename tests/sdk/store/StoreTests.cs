/*
 * Checks that records and preferences survive on a real disk, below the TemporaryFolder of the
 * base class. The record tests go through small SqliteService subclasses that fix a record type
 * and a database name; the others use PreferenceStore with a path or the static Preference.
 * Several tests read back through a second object or from the raw file, so a value that merely
 * stayed in memory would not pass. Some damage, block or hold the file between two calls, so the
 * order of their steps matters.
 */
using Engine.Tests;
using Microsoft.Data.Sqlite;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>What the platform's services keep on the disk.</summary>
public sealed class StoreTests : EngineTest {
    public sealed class Letter {
        [PrimaryKey(AutoIncrement = true)] public int Id { get; set; }
        public string? Text { get; set; }
        public long Time { get; set; }
    }

    sealed class Letters(string folder) : SqliteService<Letter>(folder) {
        public override string DbName() => "letters.db";
        public List<Letter> Newest(int count) => Query("ORDER BY Time DESC LIMIT $0", count);
    }

    /// <summary>
    /// The name contains a folder, so the insert works only if "a" has been created below the given
    /// folder by then.
    /// </summary>
    sealed class Accounts(string folder) : SqliteService<Account>(folder) { public override string DbName() => "a/b"; }

    [Fact]
    public void Records_come_back_as_they_were() {
        var accounts = new Accounts(TemporaryFolder);
        Assert.Equal(0, accounts.TotalCount());
        // Pasted into the SQL text, this name would end its own string and break the statement; it
        // has to travel as a value.
        accounts.InsertModel(new() { accountId = "1", name = "it's \"Ann\"; DROP TABLE Account" });
        accounts.InsertOrReplaceModel(new() { accountId = "1", name = "Ann", token = "" });
        accounts.InsertModel(new() { accountId = "2" });
        // A plain insert refuses a key that is taken and leaves the row alone: the name of "2" is
        // still null in the next check, which also tells null from the empty token of "1".
        Assert.Throws<SqliteException>(() => accounts.InsertModel(new() { accountId = "2", name = "Ben" }));
        Assert.Equal([("1", "Ann", ""), ("2", null, null)], accounts.QueryAll().Select(static a => (a.accountId, a.name, a.token)));
        accounts.DeleteModel(new() { accountId = "1" });
        accounts.UpdateModel(new() { accountId = "2", name = "Ben" });
        Assert.Equal("Ben", Assert.Single(accounts.QueryAll()).name);
        accounts.DeleteAll();
        Assert.Equal(0, accounts.TotalCount());
    }

    [Fact]
    public void Several_threads_write_and_none_is_lost() {
        // Each insert opens its own Letters, so the writers share only the file. Thread 2 writes
        // the times 200 to 239, hence 239 and 238 as the newest two.
        Parallel.For(0, 3, thread => {
            for (int i = 0; i < 40; i++) new Letters(TemporaryFolder).InsertModel(new() { Text = "x", Time = thread * 100 + i });
        });
        var letters = new Letters(TemporaryFolder);
        Assert.Equal(120, letters.QueryAll().Select(static l => l.Id).Distinct().Count());
        Assert.Equal([239, 238], letters.Newest(2).Select(static l => l.Time));
    }

    [Fact]
    public void Damaged_files_are_put_aside() {
        var letters = new Letters(TemporaryFolder);
        letters.InsertModel(new() { Text = "old" });
        // The same object has already used the database, so the next insert must notice the damage
        // by itself, move the file to ".broken" and begin an empty one.
        File.WriteAllText(letters.DBPath(), new string('x', 5000));
        letters.InsertModel(new() { Text = "new" });
        Assert.Equal("new", Assert.Single(letters.QueryAll()).Text);
        Assert.StartsWith("xxx", File.ReadAllText(letters.DBPath() + ".broken"));

        string path = TemporaryFolder + "/texts.json";
        // The text breaks off inside the second key. Even the complete "name" before it is not
        // salvaged: Get gives null, and Ann remains only in the copy.
        File.WriteAllText(path, """{ "name": "Ann", "lang""");
        var texts = new PreferenceStore(path, isSecret: true);
        Assert.Null(texts.Get("name"));
        Assert.True(texts.Save("name", "Ben"));
        Assert.Equal("Ben", new PreferenceStore(path, isSecret: true).Get("name"));
        Assert.Contains("Ann", File.ReadAllText(path + ".broken"));
        if (!OperatingSystem.IsWindows()) Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, File.GetUnixFileMode(path));
    }

    [Fact]
    public void Two_games_leave_each_others_texts_alone() {
        string path = TemporaryFolder + "/texts.json";
        PreferenceStore ann = new(path, isSecret: true), ben = new(path, isSecret: true);
        Assert.Null(ann.Get("token 2") ?? ben.Get("token 1"));          // both have read the file
        // Ann's store read the file before Ben's token was in it, so her last save must merge with
        // what is on the disk, not write back her older picture.
        Assert.True(ann.Save("token 1", "a") && ben.Save("token 2", "b") && ann.Save("token 1", null));
        var turn = Engine.WholeFile.Hold(path);                // the disk is slow
        var saved = Task.Run(() => ben.Save("token 2", "c"));
        Assert.False(saved.Wait(500));
        turn.Dispose();
        Assert.True(saved.Ends());
        var next = new PreferenceStore(path, isSecret: true);
        Assert.Equal((null, "c"), (next.Get("token 1"), next.Get("token 2")));
        // The single & runs both calls, which also assigns both out variables. The first value
        // stored wins: ann gets it back instead of her own.
        Assert.True(next.Keep("key", static () => "of the first", out string first) & ann.Keep("key", static () => "of the second", out string second));
        Assert.Equal(("of the first", "of the first"), (first, second));
    }

    [Fact]
    public void What_could_not_be_written_is_not_called_kept_until_it_is() {
        string path = TemporaryFolder + "/texts.json";
        Directory.CreateDirectory(path + ".new");       // stands in the way
        var texts = new PreferenceStore(path, isSecret: true);
        // The second round shows that a failed value is not taken for saved: saving it again must
        // fail and report again.
        for (int attempt = 0; attempt < 2; attempt++) {
            Assert.False(texts.Save("id", "1"));
            Assert.Contains("can't be written", TakeError());
        }
        Directory.Delete(path + ".new");
        Assert.True(texts.Save("id", "1"));
        Assert.Equal("1", new PreferenceStore(path, isSecret: true).Get("id"));
    }

    [Fact]
    public void Secrets_and_other_texts_lie_apart() {
        Preference.Save("a", "1");
        Preference.SecuritySave("a", "2");
        // Null is kept here as an empty text, so the default "x" is not used; in the plain store,
        // saving null removes the key and the default returns.
        Preference.SecuritySave("b", null);
        Assert.Equal(("1", "2", "", "missing", null), (
            Preference.Get("a", ""), Preference.SecrurityGet("a", ""), Preference.SecrurityGet("b", "x"),
            Preference.Get("c", "missing"), Preference.Get("c", null)));
        Preference.Save("a", null);
        Assert.Equal("gone", Preference.Get("a", "gone"));
    }
}
