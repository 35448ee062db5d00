using Builder;
using Client.Content;
using Client.Game;
using Delivery;
using Engine;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Kit.Tests;

/// <summary>The launcher against a real server: what it fetches, what it asks, and what players have after each way an update can end.</summary>
public sealed class UpdateTests : UpdateTest {
    int packages;

    public UpdateTests() => Server.Served += line => { if (line.Contains("/p-")) Interlocked.Increment(ref packages); };

    void Update(int patch) {
        Offer(patch);
        StartLauncher();
        RunToEnd();
        Assert.Equal((true, AbortPipelineErrorCode.None), Ended);
        Assert.True(AndroidQaCdnUpdates.IsPreparedVersionInstalled(GameVersionProxy.LocalVersion()));
    }

    [Fact]
    public void A_game_fetches_what_is_new_once() {
        Update(1);
        Assert.Equal("patch 1", Sign());
        Update(2);
        Assert.Equal("patch 2", Sign());
        packages = 0;
        Update(2);
        Assert.Equal(("patch 2", 0), (Sign(), packages));
        Assert.Empty(Complaints);
    }

    [Theory]
    [InlineData("", 2)]
    [InlineData("1", 1)]                                // the packages that this build has fetched first
    public void A_package_that_was_left_out_comes_with_the_update_or_when_it_is_needed(string first, int asked) {
        Copy(Folder + "/out", Folder + "/whole");
        string vfs = Folder + "/out/VFS/";
        File.WriteAllText(vfs + DynamicResManager.BuiltInName, "0\n1");
        var log = GameFiles.In(vfs).First(static file => file.Package == 120);
        File.Delete(vfs + log.Place);
        Assert.Equal("1.1.3", new PatchBuild(Tree, new PatchKeys(), Folder + "/out", Folder + "/whole").Write(3));
        LauncherConfig.UpdateBuildConfig("FirstDownloadDynamicRes", first);
        Update(3);
        Assert.Equal(asked, packages);
        Leave();
        Restart();
        Assert.True(Load("log.txt").Asset is "all quiet", Last);
        Assert.Equal(2, packages);

        // It gets lost, and isn't missed for ever.
        Leave();
        foreach (string file in Directory.GetFiles(Folder + "/patch", "*", SearchOption.AllDirectories)) if (Path.GetFileName(file) == Path.GetFileName(log.Name)) File.Delete(file);
        Complaints.Clear();
        Update(3);
        Leave();
        Restart();
        Assert.True(Load("log.txt").Asset is "all quiet", Last);
    }

    [Fact]
    public void A_new_game_that_has_all_of_a_patch_drops_it() {
        Update(2);
        Leave();
        Publish("patch 2");
        for (int start = 0; start < 2; start++) {
            packages = 0;
            Update(2);
            Assert.Equal(("patch 2", 0), (Sign(), packages));
        }
        Assert.Empty(Complaints);
    }

    [Theory]
    [InlineData("NotFound")]
    [InlineData("ShortBody")]
    [InlineData("WrongBytes")]
    [InlineData("SilentBody")]
    public void It_tries_again_when_the_server_is_back(string fault) {
        Update(1);
        Offer(2);
        int asked = 0;
        // The signed list still comes, what it names doesn't.
        Server.Served += line => { if (line.Contains("p-0000") && Interlocked.Increment(ref asked) == 1) Server.Misbehave(Enum.Parse<DeliveryFault>(fault)); };
        StartLauncher();
        Assert.Equal("PATCH_DOWNLOAD_FILE_ERROR", Question());
        Server.Misbehave(DeliveryFault.None, 0);
        Answer(true);
        RunToEnd();
        Assert.Equal((true, 1, "patch 2"), (Ended!.Value.Success, asked, Sign()));      // what was there isn't fetched again
    }

    [Fact]
    public void After_several_failures_the_player_may_go_on_without() {
        Update(1);
        Offer(2);
        bool isList = false;
        Server.Served += line => { if (line.Contains("clientconfig") && !isList) { isList = true; Server.Misbehave(DeliveryFault.NotFound); } };
        StartLauncher();
        for (int i = 0; i < LauncherPatchPipeline.MAX_TRY_COUNT; i++) {
            Assert.Equal("PATCH_LOAD_REMOTE_CONFIG_ERROR", Question());
            Answer(true);
        }
        Assert.Equal("PATCH_ERROR_AND_SKIP_TIPS", Question());
        Answer(false);
        RunToEnd();
        Assert.True(LauncherPatchPipeline.LauncherPatchSkipped);
        Assert.Equal("patch 1", Sign());
    }

    [Fact]
    public void Whoever_goes_on_with_half_an_update_plays_without_it() {
        Update(1);
        Offer(2);
        string lastGood = "/p-000";                     // the first package comes, and later none
        Server.Served += line => { if (line.Contains(lastGood)) Server.Misbehave(DeliveryFault.ShortBody); };
        StartLauncher();
        for (string asked = ""; asked != "PATCH_ERROR_AND_SKIP_TIPS"; Answer(asked != "PATCH_ERROR_AND_SKIP_TIPS")) {
            asked = Question();
            lastGood = "remotePatchMeta";
            Server.Misbehave(DeliveryFault.None, 0);
            Assert.All(Patched(), file => Assert.True(PatchManifestGate.CheckFile(file, $"{Folder}/patch/{file}"), $"{file} is used, and nobody has signed it"));
        }
        RunToEnd();
        Assert.True(LauncherPatchPipeline.LauncherPatchSkipped);
        Assert.Empty(Patched());
        Assert.Equal("shipped", Sign());

        IEnumerable<string> Patched() => Directory.GetFiles(Folder + "/patch", "*", SearchOption.AllDirectories).Select(file => Path.GetRelativePath(Folder + "/patch", file)).Where(PatchedCache.Instance.IsFilePatched);
    }

    [Fact]
    public void Whoever_quits_keeps_the_old_game() {
        Offer(1);
        Server.Served += line => { if (line.Contains("clientconfig")) Server.Misbehave(DeliveryFault.NotFound); };
        StartLauncher();
        Question();
        Answer(false);
        App.RunFrames(3);
        Assert.Null(Ended);
        Assert.False(App.IsStarted);
    }

    [Fact]
    public void A_repair_takes_all_patches_away() {
        Update(1);
        Offer(2);
        packages = 0;
        Server.Served += line => { if (line.Contains("p-0000") && packages <= 1) Server.Misbehave(DeliveryFault.SilentBody); };
        StartLauncher();
        Assert.True(App.RunUntil(() => packages > 0));
        Panel!.OnRepairClient();
        Assert.Equal("PATCH_REPAIR_CLIENT_TIPS", Question());
        Answer(false);                                  // not now; but the download has stopped meanwhile
        Assert.Equal("PATCH_ABORT_ERROR", Question());
        Server.Misbehave(DeliveryFault.None, 0);
        Answer(true);
        RunToEnd();
        Assert.Equal("patch 2", Sign());

        StartLauncher();
        Assert.True(App.RunUntil(static () => Panel != null));
        Panel.OnRepairClient();
        Assert.Equal("PATCH_REPAIR_CLIENT_TIPS", Question());
        Answer(true);
        App.RunFrames(3);
        Assert.False(App.IsStarted);
        Assert.Empty(Directory.GetFileSystemEntries(Folder + "/patch"));
    }

    // Each file is written apart and then takes its place, so these are all the states that a killed program can leave behind.
    [Fact]
    public void A_program_that_is_killed_at_any_write_leaves_a_whole_game() {
        Update(1);
        Leave();
        Keep("before");
        Update(2);
        Leave();
        Keep("after");
        string before = Folder + "/before/", after = Folder + "/after/";
        string[] written = [.. Directory.GetFiles(after, "*", SearchOption.AllDirectories).Select(file => Path.GetRelativePath(after, file))
            .Where(file => !File.Exists(before + file) || !File.ReadAllBytes(before + file).AsSpan().SequenceEqual(File.ReadAllBytes(after + file)))
            .OrderBy(file => File.GetLastWriteTimeUtc(after + file))];
        Assert.InRange(written.Length, 6, 30);
        for (int count = 0; count <= written.Length; count++) {
            string state = count == 0 ? "before the first write" : "after writing " + written[count - 1];
            PutBack(written[..count]);
            string alone = Sign();                      // no server is asked
            Assert.True(alone is "shipped" or "patch 1" or "patch 2", $"{state}: {alone}");
            Leave();
            PutBack(written[..count]);
            Update(2);
            Assert.True(Sign() == "patch 2", state);
            Leave();
        }
    }

    // Patches, and what is remembered of them elsewhere.
    (string Name, string Path)[] Places => [("patch", Folder + "/patch"), ("private", Folders.Private)];

    void Keep(string name) { foreach (var place in Places) Copy(place.Path, $"{Folder}/{name}/{place.Name}"); }

    // What was there before the update, with these files of the updated game.
    void PutBack(string[] written) {
        string state = Folder + "/state";
        Copy(Folder + "/before", state);
        foreach (string file in written) {
            Directory.CreateDirectory(Path.GetDirectoryName($"{state}/{file}")!);
            File.Copy($"{Folder}/after/{file}", $"{state}/{file}", true);
        }
        foreach (var place in Places) {
            Directory.Delete(place.Path, true);
            Copy($"{state}/{place.Name}", place.Path);
        }
        Directory.Delete(state, true);
    }
}
