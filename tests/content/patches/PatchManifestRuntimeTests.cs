/*
 * Plays the life of a patch folder: files are put there as a download would, PatchedCache loads
 * them as at a start, and PatchManifestRuntime checks them after an update. Install writes a
 * complete signed patch, Start loads it, Update drives the check to its end, and Used tells which
 * contents would replace the shipped ones. The starts of one test share the process and its
 * singletons, so what differs between them is mostly what lies on disk. The private folder keeps
 * the rollback counter, which is why tests delete it to begin afresh.
 */
using System.Text;
using Client.Content;
using Engine;
using Engine.Scenes;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Tests;

/// <summary>What the game takes from its patch folder, at starts, after updates, and after programs that were killed.</summary>
public sealed class PatchManifestRuntimeTests : PatchTest {
    static readonly Dictionary<string, string> first = new() {
        ["3f/town.bundle"] = "houses",
        ["3f/wood.bundle"] = "trees",
        ["LuaOverride/lantern.lua"] = "return 'red'"
    };
    /// <summary>
    /// The wood is the same as in the first patch, while the town and one script differ and another
    /// script is new. A mixture of the two patches therefore equals neither of them.
    /// </summary>
    static readonly Dictionary<string, string> second = new() {
        ["3f/town.bundle"] = "more houses",
        ["3f/wood.bundle"] = "trees",
        ["LuaOverride/lantern.lua"] = "return 'blue'",
        ["LuaOverride/gull.lua"] = "return 2"
    };

    // An update's writes, in their order: the list comes first, and the version last.
    static List<(string Path, byte[] Bytes)> Writes(int patch, Dictionary<string, string> files) {
        var (list, signature) = Sign(patch, files);
        return [
            ("tq5-patch-manifest.json", list),
            ("tq5-patch-manifest.sig", signature),
            .. files.Select(static file => (file.Key, Encoding.UTF8.GetBytes(file.Value))),
            ("patched.data", PatchRegistryFile.Encode(files.Keys)),
            ("localPatchMeta.data", [0, 0, 0, 0]),
            ("Version.txt", Encoding.ASCII.GetBytes($"1.1.{patch}"))
        ];
    }

    void Install(int patch, Dictionary<string, string> files) { foreach (var (path, bytes) in Writes(patch, files)) Put(path, bytes); }

    /// <summary>
    /// Errors are cleared because many tests load patches that are meant to be refused. A test that
    /// wants to see the error must call LoadPatched itself.
    /// </summary>
    void Start() {
        PatchedCache.Instance.LoadPatched(true);
        Errors.Clear();
    }

    // What the game would read in place of its own files.
    Dictionary<string, string> Used() =>
        first.Keys.Union(second.Keys).Where(PatchedCache.Instance.IsFilePatched)
            .ToDictionary(static path => path, path => File.ReadAllText(Path.Combine(Patch, path)));

    /// <summary>
    /// Moves the check on until it has no more steps and returns its verdict. A check that ends
    /// without calling back fails at isGood!.Value, as the verdict is then still null.
    /// </summary>
    bool Update(int patch, int queued = 1, Func<string, bool>? mustExist = null) {
        (GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion) = (1, (uint)patch);
        bool? isGood = null;
        var check = PatchManifestRuntime.VerifyAfterDownload(queued, good => isGood = good, mustExist);
        Waiting.Until(() => !check.MoveNext());
        Errors.Clear();
        return isGood!.Value;
    }

    [Fact]
    public void Wherever_an_update_is_killed_the_next_start_has_a_whole_game() {
        var writes = Writes(2, second);
        // With the 9 writes of the second patch, done runs from 0 to 9. At done 3 and half 1, for
        // example, the list, the signature and the new town are whole, and the wood is cut to
        // "tr".
        for (int done = 0; done <= writes.Count; done++)
            for (int half = 0; half < 2; half++) {
                Directory.Delete(Patch, true);
                // The counter must go too: once an earlier round has accepted patch 2, installing
                // patch 1 would be refused as a rollback.
                Directory.Delete(Folders.Private, true);
                Directory.CreateDirectory(Folders.Private);
                Install(1, first);
                Start();
                Assert.Equal(first, Used());
                foreach (var (path, bytes) in writes.Take(done)) Put(path, bytes);
                if (half == 1 && done < writes.Count) Put(writes[done].Path, writes[done].Bytes[..(writes[done].Bytes.Length / 2)]);

                Start();
                var used = Used();
                // Sets of pairs compare path and content together, so a new town beside an old
                // script is found out. Nothing at all is allowed, since the shipped files then
                // serve.
                Assert.True(used.Count == 0 || used.ToHashSet().SetEquals(first) || used.ToHashSet().SetEquals(second),
                    $"a mixture after {done} writes: {string.Join(' ', used)}");
                if (done == writes.Count) Assert.Equal(second, used);
                Start();                                // nor does the start itself spoil anything
                Assert.Equal(used, Used());

                // The update is repeated, and ends well.
                foreach (var (path, bytes) in writes) Put(path, bytes);
                Assert.True(Update(2));
                PatchManifestRuntime.CommitAfterVersionWritten();
                Assert.Equal(second, Used());
                Start();
                Assert.Equal(second, Used());
            }
    }

    [Fact]
    public void An_older_patch_is_refused_however_well_it_is_signed() {
        Install(2, second);
        Start();
        Install(1, first);
        Start();
        Assert.Equal("Drop:Rollback", PatchManifestRuntime.LastOutcome);
        var (list, signature) = Sign(1, first);
        // The same refusal meets a list as it is read for an update, before any of its files are
        // looked at.
        Assert.Equal(PatchManifestError.Rollback, Assert.Throws<PatchManifestException>(() => PatchManifestRuntime.ReadNewList(list, signature)).Code);
        Assert.Empty(Used());
        Assert.Equal((false, 0u), (File.Exists(Path.Combine(Patch, "Version.txt")), GameVersionProxy.LocalPatchVersion));
        // Patch 2 equals the counter and is not older, so it is accepted again after the refusal.
        Install(2, second);
        Start();
        Assert.Equal(second, Used());
        File.WriteAllText(Path.Combine(Folders.Private, "tq5-patch-rollback.txt"), "many");
        Start();
        Assert.Contains(Lines, static line => line.Contains("rollback counter unreadable, reset"));
        // An unreadable counter does not block the installed patch; it is written anew from the
        // number of that patch.
        Assert.Equal("2", File.ReadAllText(Path.Combine(Folders.Private, "tq5-patch-rollback.txt")));
    }

    [Fact]
    public void Patches_of_one_round_are_equally_new() {
        Install(200_000_103, second);                   // that of the newer game, and then that of the older one
        Start();
        Install(200_000_101, first);
        Start();
        // 200,000,101 passes after 200,000,103, though it is lower, whereas 200,000,099 is
        // refused. Small numbers get no such leave: 1 after 2 is a rollback in the test above.
        Assert.Equal(first, Used());
        Install(200_000_099, second);
        Start();
        Assert.Equal("Drop:Rollback", PatchManifestRuntime.LastOutcome);
    }

    [Fact]
    public void An_update_counts_once_it_was_checked() {
        Install(1, first);
        Start();
        // With nothing queued and the version unchanged, the verdict of the start is taken over
        // instead of checking again.
        Assert.True(Update(1, queued: 0));
        Assert.Contains(Lines, static line => line.Contains("reused-start"));

        // The same version with another list needs the whole check.
        Put("tq5-patch-manifest.sig", new byte[384]);
        Assert.False(Update(1, queued: 0));
        Assert.Equal("Drop:SignatureInvalid", PatchManifestRuntime.LastOutcome);
        Assert.Empty(Used());

        Install(1, first);
        Assert.True(Update(1));
        File.Delete(Path.Combine(Patch, "3f/town.bundle"));
        Directory.Delete(Folders.Private, true);
        Directory.CreateDirectory(Folders.Private);
        // A listed file that is absent does not fail the update by itself; it does in the next
        // call, where mustExist names it.
        Assert.True(Update(1));
        Assert.False(Update(1, mustExist: static path => path == "3f/town.bundle"));

        // Back to the game as it was shipped.
        Install(1, first);
        Start();
        // Patch number 0 stands for no patch: the update succeeds and the installed one is no
        // longer used.
        Assert.True(Update(0));
        Assert.Empty(Used());

        GameVersionProxy.RemoteGameVersion = 2;
        bool? isGood = null;
        // The local game version is 1, so a remote 2 does not match, and the check ends at its
        // first step with the verdict false. Assert.False also fails on null, which proves that
        // the callback came.
        Assert.False(PatchManifestRuntime.VerifyAfterDownload(1, good => isGood = good).MoveNext());
        Assert.False(isGood);
        Errors.Clear();
    }

    [Fact]
    public void A_file_that_comes_while_the_game_runs_counts_if_the_list_has_it_so() {
        Install(1, first);
        // Missing before the first start, the file has not been seen yet and does not count as
        // lost.
        File.Delete(Path.Combine(Patch, "3f/town.bundle"));
        Start();
        RuntimeUtils.IsLauncherStage = false;
        // As long as "houses", just as "tr33s" is as long as "trees", so the size cannot tell them
        // apart and the digest has to.
        Put("3f/town.bundle", "hauses");
        PatchedCache.Instance.AddFile("3f/town.bundle");
        Assert.False(PatchedCache.Instance.IsFilePatched("3f/town.bundle"));
        Put("3f/town.bundle", "houses");
        PatchedCache.Instance.AddFile("3f/town.bundle");
        Assert.True(PatchedCache.Instance.IsFilePatched("3f/town.bundle") && PatchedCache.Instance.IsFileInRuntimeCache("3f/town.bundle"));
        Put("3f/wood.bundle", "tr33s");                 // another one comes in the place of a right one
        PatchedCache.Instance.AddFile("3f/wood.bundle");
        Assert.False(PatchedCache.Instance.IsFilePatched("3f/wood.bundle"));
        Put("3f/wood.bundle", "trees");
        PatchedCache.Instance.AddFile("3f/wood.bundle");
        PatchManifestRuntime.KeepProof();
        Lines.Clear();
        Start();
        // Two of the three files pass on the kept proof without being read through again, and one
        // is still hashed.
        Assert.Contains(Lines, static line => line.Contains("present 3 hashed 1 proof 2"));
    }

    [Fact]
    public void A_file_that_is_lost_is_missed_once_and_no_update_fails_for_it_again() {
        Install(1, first);
        Start();
        File.Delete(Path.Combine(Patch, "3f/wood.bundle"));
        Start();
        // The wood was there at the start before, so its absence is a loss, and the whole patch is
        // given up rather than used with a gap.
        Assert.Equal("Repair", PatchManifestRuntime.LastOutcome);
        Assert.Empty(Used());

        // It is fetched when it is needed, so that the update goes without it.
        Install(1, first);
        File.Delete(Path.Combine(Patch, "3f/wood.bundle"));
        Assert.True(Update(1));
        Assert.Equal(2, Used().Count);

        // Nor is one that the launcher takes away itself, though nothing else has changed.
        PatchManifestRuntime.CommitAfterVersionWritten();
        Start();
        // The file is struck off before it is deleted. That makes its absence expected, so that
        // the later start ends with Ok and not with Repair.
        PatchManifestRuntime.ForgetFiles(["3f/town.bundle"]);
        File.Delete(Path.Combine(Patch, "3f/town.bundle"));
        Assert.True(Update(1, queued: 0));
        Assert.Equal("LuaOverride/lantern.lua", Assert.Single(Used()).Key);
        PatchManifestRuntime.KeepProof();
        Start();
        Assert.Equal("Ok", PatchManifestRuntime.LastOutcome);
    }

    [Fact]
    public void What_is_installed_counts_also_where_nothing_can_be_written() {
        Install(1, first);
        Directory.Delete(Folders.Private, true);        // as on a full disk
        Start();
        Assert.Equal(first, Used());
        Directory.CreateDirectory(Folders.Private);
        // Once the folder is back, this start hashes the files and leaves the proof that the next
        // one relies on.
        Start();
        Assert.Equal(first, Used());
        Lines.Clear();
        Start();
        Assert.Contains(Lines, static line => line.Contains("hashed 1 proof 2"));
    }

    [Theory]
    [InlineData("")]
    [InlineData("damaged")]
    [InlineData("of another release")]
    public void Nothing_changes_while_another_window_plays_with_it(string what) {
        Directory.CreateDirectory(Path.Combine(Folders.Shipped, "Recovery"));
        File.WriteAllText(Path.Combine(Folders.Shipped, "Recovery/rodavadezov-tree.sha256"), new string('a', 64));
        Start();
        Install(1, first);
        Start();
        // An open handle on this file stands for the other window. FileMode.Open needs the file to
        // exist, so the starts before must have made it; sharing for reading lets State read it
        // meanwhile.
        using (new FileStream(Patch + ".play", FileMode.Open, FileAccess.Read, FileShare.Read)) {
            Put("LuaOverride/tide.lua", "of nobody");
            Directory.CreateDirectory(Patch + "_whole");
            File.WriteAllText(Patch + "_whole/Version.txt", "1.1.2");
            if (what == "damaged") Put("3f/wood.bundle", "tr33s");
            if (what == "of another release") File.WriteAllText(Path.Combine(Folders.Shipped, "Recovery/rodavadezov-tree.sha256"), new string('b', 64));
            var before = State();
            Start();
            // While the other window plays, a patch that no longer fits is refused for this
            // process alone: nothing is used, yet the folder stays as it was, stray files
            // included.
            Assert.Equal(what == "" ? first : [], Used());
            Assert.Equal(before, State());
        }
        // Then it is put in order.
        Directory.Delete(Patch + "_whole", true);
        Start();
        Assert.Equal(what == "" ? first : [], Used());
        // With the other window gone, the start may clean up, and a refused patch loses its
        // version file.
        Assert.Equal(what == "", File.Exists(Path.Combine(Patch, "Version.txt")));

        // The bare prefix takes in the neighbours of the patch folder as well, such as the .play
        // file and the _whole folder.
        Dictionary<string, string> State() => Directory.GetFiles(TemporaryFolder, "*", SearchOption.AllDirectories)
            .Where(file => file.StartsWith(Patch, StringComparison.Ordinal)).ToDictionary(static file => file, File.ReadAllText);
    }

    [Fact]
    public void Another_key_than_the_pinned_one_opens_nothing() {
        Install(1, first);
        File.WriteAllText(Path.Combine(Folders.Shipped, PatchKey.PinFileName), new string('0', 64));
        // Called directly, because Start would clear the error that the next line takes.
        PatchedCache.Instance.LoadPatched(true);
        Assert.Contains("pinned key does not match", TakeError());
        Assert.Equal("drop:exception", PatchManifestRuntime.LastOutcome);
        Assert.Empty(Used());
    }
}
