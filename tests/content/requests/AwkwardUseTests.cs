/*
 * Checks that misuse of the content runtime by one caller leaves other callers unharmed: handles
 * given back twice, callbacks that throw, loaders that close each other, and an engine stopped
 * with requests open. A test first writes its content with Put or PutPier, then asks through
 * Resources or a front end and advances frames with Run until answers or deletions have come.
 * Handles, complaints and loaded scenes are shared state, so the order of giving back, forced
 * deletion and assertion matters throughout.
 */
using Client.Content;
using Engine;
using Engine.Scenes;
using Kit.Tests;

namespace Client.Tests;

/// <summary>Who gives back too often, throws, or comes back late harms nobody else.</summary>
public sealed class AwkwardUseTests : ResourceTest {
    /// <summary>
    /// Each text file holds its own name, so a test can tell from the content which file a handle
    /// really carries. It ends with Start, so extra content has to be put before it.
    /// </summary>
    void PutPier() {
        Put("game/harbour/pier.scene.json", """{ "objects": [ { "name": "Plank" } ] }""");
        Put("game/harbour/gamemain.scene.json", """{ "objects": [ { "name": "World" } ] }""");
        foreach (string name in new[] { "a", "b", "c", "d" }) Put($"game/harbour/{name}.txt", name);
        Start();
    }

    /// <summary>
    /// Counts scenes called pier, not objects called Plank, so two copies of the same scene count
    /// as 2.
    /// </summary>
    static int Planks => Scene.All.Count(static s => s.Name.Equals("pier", StringComparison.OrdinalIgnoreCase));

    [Fact]
    public void Assets_stay_with_who_asked_for_them() {
        PutPier();
        var first = Load("a.txt");
        first.Dispose();
        var second = Load("b.txt");
        // The second Dispose comes when b.txt is already handed out; if it counted again, the
        // newer request could lose its asset.
        first.Dispose();
        Assert.Equal("b", second.Asset);

        Resources.PreLoadAssets(["c.txt"]);
        var third = Load("c.txt");
        // One preload is released three times, in another case. The two surplus calls mustn't use
        // up the reference that third holds, and the forced deletion makes such a loss visible at
        // once.
        for (int i = 0; i < 3; i++) Resources.UnLoadAssets(["C.txt"]);
        AssetLoader.Instance.HandleDeferredDelete(true);
        Assert.Equal("c", third.Asset);

        // In a pause, too, nothing stays for ever that nobody needs.
        third.Dispose();
        // Time stands still for 200 frames, yet the unused file has to go. The scale returns to 1
        // before the assertion, so a failure there doesn't leave time stopped.
        Time.Scale = 0;
        Run(200);
        Time.Scale = 1;
        Assert.Null(AssetLoader.Instance.GetAssetElementByPath("c.txt"));

        Assert.Empty(Complaints);
        // The name is unknown, so the callback runs inside the call itself. Its exception ends up
        // in Complaints and the caller still receives a handle to give back.
        var refused = Resources.AsyncLoadAsset("nothing.txt", static _ => throw new InvalidOperationException("told too early"));
        Assert.Contains("told too early", Complaints[^1]);
        refused.Dispose();
        second.Dispose();
        Assert.Equal(0, Resources.GetActiveHandleCount());
    }

    [Fact]
    public void Loaders_may_close_each_other_and_be_used_again() {
        PutPier();
        var told = new List<string>();
        var loaders = Enumerable.Range(0, 4).Select(i => new ZkAsset.Loader($"{i}")).ToList();
        // All four record at the same time, so the single request for a.txt counts once in each of
        // them.
        foreach (var loader in loaders) loader.BeginRecord(false);
        Resources.AsyncLoadAsset("a.txt");
        foreach (var loader in loaders) loader.EndRecord();
        foreach (var loader in loaders) loader.OnFinish(ids => {
            told.Add($"{loader.Name}: {ids.Count}");
            // Closes two loaders from within a callback. Only 2 and 3 are checked below, as they
            // are the ones left open.
            if (loader.Name == "3") foreach (int other in new[] { 0, 1 }) loaders[other].Dispose();
        });
        Run(20);
        Assert.Contains("2: 1", told);
        Assert.Contains("3: 1", told);

        // A used loader starts afresh: the list must be exactly "1". A leftover of a.txt would
        // make it 2, and the old callback would add "2: 1".
        told.Clear();
        loaders[2].BeginRecord(false);
        Resources.AsyncLoadAsset("b.txt");
        loaders[2].EndRecord();
        loaders[2].OnFinish(ids => told.Add($"{ids.Count}"));
        Run(20);
        Assert.Equal(["1"], told);
        loaders[2].Dispose();
        loaders[3].Dispose();
        Assert.Empty(Complaints);
    }

    [Fact]
    public void A_handle_unloads_the_scene_that_it_brought_and_no_other() {
        PutPier();
        var old = Load("pier.engine");
        var second = Load("pier.engine");
        var first = Scene.All.First(static s => s.Name.Equals("pier", StringComparison.OrdinalIgnoreCase));
        second.Dispose();
        Run(() => Planks == 1);
        Assert.True(first.IsLoaded);

        // The scene of old is gone now, but its handle is still held. Giving it back later mustn't
        // take the new pier of the same name.
        Load("gamemain.engine");                        // replaces everything
        var ground = Load("pier.engine");
        old.Dispose();
        Run(20);
        Assert.Equal(1, Planks);

        // Whatever was loaded or on its way when the runtime ended is gone after it.
        Resources.AsyncLoadAsset("pier.engine");
        Run(2);
        // The first round checks ground and the request under way; the later ones check the pier
        // loaded at the end of the round before.
        for (int i = 0; i < 3; i++) {
            Restart();
            Run(20);
            Assert.Equal(0, Planks);
            Load("pier.engine");
        }
        Assert.Equal(0, ground.HandleId);
    }

    [Fact]
    public void Who_comes_late_hears_the_same_as_the_first() {
        Put("game/harbour/a.txt", "a");
        Assert.Empty(Build());
        // Without this file Init answers false, which gives the refusal that is repeated below.
        File.Delete(Path.Combine(Vfs, Client.Game.Tq5Startup.GenHashFileName(MurmurHash.GetLowerHashCode("tqfonts"))));
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        var heard = new List<bool>();
        Resources.OnInitRetCallback = heard.Add;
        Resources.Init();
        Resources.Init();                               // nobody knows yet
        Assert.Empty(heard);
        Run(() => heard.Count > 0);
        // The two calls made while waiting share one answer; this one is answered before it
        // returns, hence two entries in all.
        Resources.Init();
        Assert.Equal([false, false], heard);

        // Whoever asks again within a refusal is refused as plainly.
        var failed = new List<bool>();
        var front = new Vexmoor.VexaResManagerImpl();
        front.CreateAssetAsync("nothing.asset", first => {
            failed.Add(first.IsFailed);
            front.CreateAssetAsync("nothing.asset", second => failed.Add(second.IsFailed), Vexmoor.EVexaResType.Asset);
        }, Vexmoor.EVexaResType.Asset);
        Run(() => failed.Count == 2);
        Assert.Equal([true, true], failed);
    }

    [Fact]
    public void A_second_run_of_the_engine_finds_nothing_of_the_first() {
        PutPier();
        var (left, file) = (Load("a.txt"), Resources.OpenFile("b.txt"));
        Load("pier.engine");
        Assert.NotNull(file);
        string before = RuntimeConst.VFSPath;
        var options = App.Options;
        App.Stop();                                     // without a word to the runtime
        // The other shipped folder must change VFSPath, which shows that the runtime noticed the
        // new start; SetFolders then leads back to the built content.
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = options.PersistentFolder, ShippedFolder = Folder + "/other" });
        Assert.NotEqual(before, RuntimeConst.VFSPath);
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        bool? isReady = null;
        Resources.OnInitRetCallback = ready => isReady = ready;
        Resources.Init();
        Run(() => isReady != null);
        Assert.True(isReady);
        Assert.Equal(0, Resources.GetActiveHandleCount());
        // A handle of the first run is given back in the second, after the count was found to be
        // 0, and mustn't disturb the new a.txt.
        left.Dispose();
        Assert.Equal("a", Load("a.txt").Asset);
        Assert.False(Load("pier.engine").IsError);
        Assert.NotNull(Scene.FindObject("Plank"));
    }
}
