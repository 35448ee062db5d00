/*
 * Runs the resource runtime against a real local delivery server. A test puts source files in
 * place and builds them into the shipped folder, Serve makes the delivery folder and its signed
 * list from that build, and files are then deleted from the shipped folder so that they have to be
 * fetched into the patch folder. Restart makes the runtime read its folders and lists afresh.
 * Names must be looked up and the build must be served before anything is deleted, because both
 * depend on what was built. Settings and managers are static, so tests put back what they change.
 */
using System.Net;
using Client.Content;
using Client.Game;
using Delivery;
using Engine.Graphics;
using Engine.Scenes;
using Kit.Tests;
using ZkAsset;

namespace Client.Tests;

/// <summary>Files that are missing come from a server; only what its signed list names is ever opened.</summary>
public sealed class DeliveryTests : ResourceTest {
    DeliveryServer? server;

    public override void Dispose() {
        server?.Dispose();
        // The setting outlives the test; without this, later tests would ask a server that has
        // gone.
        LauncherConfig.UpdateBuildConfig("content_server", "");
        base.Dispose();
    }

    /// <summary>
    /// Offers the present build for download and fetches its list. It can be called again: the
    /// delivery folder is made anew, while a running server is kept.
    /// </summary>
    void Serve(Action<DeliveryFolder>? change = null) {
        var folder = new DeliveryFolder(Folder + "/delivery");
        folder.AddGame(Vfs);
        // Runs before the list is written, so what a test adds or replaces here is named in it.
        change?.Invoke(folder);
        folder.Write();
        server ??= new DeliveryServer(Folder + "/delivery", FreePort.Find());
        LauncherConfig.UpdateBuildConfig("content_server", server.Address);
        CdnUrlManager.Instance.SetConnectCdnUrl([]);                    // what an update before this has set
        DownloadPatchListWork.Fetch().Ends();
    }

    /// <summary>
    /// Looks the name up in the running runtime, so a build must have been started before.
    /// </summary>
    string FileOf(string name) => AssetMetaMapper.Instance.GetAssetMeta(name, true)!.FileName;

    [Fact]
    public void A_deleted_bundle_is_fetched_again_and_kept() {
        Put("game/harbour/pier.scene.json", """{ "objects": [ { "name": "Plank" } ] }""");
        Put("game/harbour/sign.txt", "Lantern Bay");
        Start();
        Serve();
        // Looked up while the runtime is up, because the file is deleted next.
        string bundle = FileOf("pier.engine");
        File.Delete(Path.Combine(Vfs, bundle));
        foreach (string pack in Directory.GetFiles(Vfs, "*.bytes")) File.Delete(pack);
        File.Delete(Path.Combine(Vfs, FileOf("tqfonts")));

        // Left while things were on their way, and entered again.
        Resources.Uninit();
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        // The first start is given up halfway, so nobody must hear of its end.
        Resources.OnInitRetCallback = null;
        Resources.Init();
        Resources.AsyncLoadAsset("sign.txt", static _ => Assert.Fail("nobody waits for it any more"));
        Run(2);
        Resources.ClearAllHandles();
        Resources.Uninit();
        bool? isReady = null;
        Resources.OnInitRetCallback = ready => isReady = ready;
        // Complaints about the interrupted start don't count; the check at the end covers what
        // comes from here on.
        Complaints.Clear();
        Resources.Init();
        Run(() => isReady != null);
        Assert.True(isReady);
        Assert.False(Load("pier.engine").IsError);
        Assert.NotNull(Scene.FindObject("Plank"));
        Assert.Equal("Lantern Bay", Load("sign.txt").Asset);
        Assert.True(File.Exists(Folder + "/patch/" + bundle));
        int asked = server!.Answered;
        Restart();
        Assert.False(Load("pier.engine").IsError);
        // After a restart the server isn't asked again, so the bundle came from the patch folder.
        Assert.Equal(asked, server.Answered);
        Assert.Empty(Complaints);
    }

    /// <summary>
    /// The offset and length choose a part of the file: 8 and 3 give "Bay" out of "Lantern Bay",
    /// and -1 means up to the end. The last name has characters that must be escaped in an address.
    /// </summary>
    [Theory]
    [InlineData("harbour.txt", 0, 0, "")]               // a file without content
    [InlineData("harbour.txt", 8, 3, "Bay")]
    [InlineData("pier #1/100%.txt", 0, -1, "la la")]
    public void Any_file_can_be_fetched(string name, int offset, int length, string text) {
        Put("game/harbour/sign.txt", "Lantern Bay");
        Start();
        Serve();
        Directory.CreateDirectory(Folder + "/delivery/pier #1");
        // Written after the list was made, so Save fetches files that the list doesn't name, too.
        File.WriteAllText(Folder + "/delivery/harbour.txt", "Lantern Bay");
        File.WriteAllText(Folder + "/delivery/pier #1/100%.txt", "la la");
        PatchServer.Save(name, Folder + "/came/it", offset, length, default).Ends();
        Assert.Equal(text, File.ReadAllText(Folder + "/came/it"));
    }

    [Fact]
    public void What_the_signed_list_does_not_name_is_never_opened() {
        Put("game/harbour/sign.txt", "Lantern Bay");
        Put("game/harbour/song.txt", "la la");
        Start();
        string sign = FileOf("sign.txt"), song = FileOf("song.txt");
        // The list now names other contents than the shipped ones, which makes it visible below
        // which copy was opened.
        Serve(folder => { folder.Add(sign, "Harbour of Lights"u8.ToArray()); folder.Add(song, "tra la"u8.ToArray()); });

        // What the list names goes before the shipped file, and what it doesn't is deleted.
        string patch = Folder + "/patch/";
        void Leave(string file, string text) {
            Directory.CreateDirectory(Path.GetDirectoryName(patch + file)!);
            File.WriteAllText(patch + file, text);
        }
        Leave(sign, "Harbour of Lights");
        // No list names this script, so the restart deletes it.
        Leave("LuaOverride/launch.lua", "return 'mine'");
        Restart();
        Assert.Equal("Harbour of Lights", Resources.LoadStringFromFile("sign.txt"));
        // The list has a newer version, but it isn't in the patch folder, so the shipped file is
        // used.
        Assert.Equal("la la", Resources.LoadStringFromFile("song.txt"));
        Assert.False(File.Exists(patch + "LuaOverride/launch.lua"));

        // Changed while the game runs: refused, and nothing else takes its place.
        File.WriteAllText(patch + sign, "Harbour of Nights");
        // "Nights" is as long as "Lights", so the size alone wouldn't show the change. Each way of
        // opening the file has to refuse it in its own manner: empty text, null or a null view.
        Assert.Equal("", Resources.LoadStringFromFile("sign.txt"));
        Assert.Null(Resources.LoadByteFromFile("sign.txt"));
        Assert.True(Resources.LoadDataViewFromFile("sign.txt").IsNull());
        Assert.Null(Resources.OpenFile("sign.txt"));
        File.WriteAllText(patch + sign, "Harbour of Lights");

        // One wrong file, and none counts: half a patch would be a game that nobody made.
        Leave(song, "tra li");
        Restart();
        // The sign was whole again, but the song has the right size with the wrong content, and
        // that drops the entire patch.
        Assert.Equal("Lantern Bay", Resources.LoadStringFromFile("sign.txt"));
        Assert.Equal("la la", Resources.LoadStringFromFile("song.txt"));
        Assert.False(File.Exists(patch + song));

        // A list that somebody else signed: no patch counts.
        File.WriteAllText(patch + "Version.txt", "1.1.1");
        // A space at the end doesn't change what the JSON says, but the signature is over the
        // exact bytes.
        File.AppendAllText(patch + "tq5-patch-manifest.json", " ");
        Restart();
        Assert.Equal("Lantern Bay", Resources.LoadStringFromFile("sign.txt"));
    }

    [Fact]
    public void What_comes_broken_or_not_at_all_ends_in_a_failure() {
        Put("game/harbour/pier.scene.json", """{ "objects": [] }""");
        Put("game/harbour/beach.scene.json", """{ "objects": [] }""");
        Start();
        Serve();
        var (pier, beach) = (FileOf("pier.engine"), FileOf("beach.engine"));
        File.Delete(Path.Combine(Vfs, pier));
        File.Delete(Path.Combine(Vfs, beach));
        string packageFile = Assert.Single(Directory.GetFiles(Folder + "/delivery", "*.pkg", SearchOption.AllDirectories));
        byte[] package = File.ReadAllBytes(packageFile);
        // Changes one bit in every seventh byte and keeps the length, so the damage shows only in
        // the content.
        for (int i = 0; i < package.Length; i += 7) package[i] ^= 1;
        File.WriteAllBytes(packageFile, package);
        Restart();
        Assert.True(Load("pier.engine").IsError);
        // What arrived damaged must not stay in the patch folder, where it could pass for a good
        // file later.
        Assert.False(File.Exists(Folder + "/patch/" + pier));
        // From here on nobody answers at all, which is the other way to fail.
        server!.Dispose();
        Assert.True(Load("beach.engine").IsError);
        // Two files give six complaints, because each download is tried more than once.
        Assert.Equal(6, Complaints.Count(static c => c.Contains("[OnDownloadComplete] download failed!")));
    }

    [Fact]
    public void Packages_come_in_groups_and_are_remembered() {
        Put("game/harbour/sign.txt", "Lantern Bay");
        Put("game/@120-lighthouse/log.txt", "all quiet");
        Put("game/@120-lighthouse/tower.scene.json", """{ "objects": [ { "name": "Tower" } ] }""");
        Put("game/@121-island/tree.txt", "a palm");
        Assert.Empty(Build());
        // Names the packages that count as shipped. 120 and 121 aren't among them, so they have to
        // be fetched.
        File.WriteAllText(Path.Combine(Vfs, DynamicResManager.BuiltInName), "0\n1");       // the two islands come later
        Restart();
        var told = new List<string>();
        var packages = DynamicResManager.Instance;
        // Notes the end of groups, finished packages and failed groups, all in one list; the other
        // two callbacks aren't needed.
        void Listen() => packages.RegisterActionCallBack(group => told.Add($"group {group}"), null, told.Add, null, group => told.Add($"error {group}"));
        Listen();

        // Nobody knows yet what there is to fetch: that is a failure, and no package counts as installed.
        packages.StartDownloadDynamicGroup(1, ["lighthouse"], true);
        // The failure is told during the call itself, as no round has been run in between.
        Assert.Equal(["error 1"], told);
        Assert.False(packages.IsDynamicResInstalled("lighthouse"));

        Serve();
        // Removes the packs that lie directly in the "VFS" folder and the bundle of the tower, so
        // both packages have something missing.
        foreach (string file in Directory.GetFiles(Vfs, "*.b*", SearchOption.AllDirectories)) {
            bool isPack = Path.GetFileName(Path.GetDirectoryName(file)) == "VFS";
            if (isPack ? file.EndsWith(".bytes", StringComparison.Ordinal) : file.Contains(FileOf("tower.engine"))) File.Delete(file);
        }
        Restart();
        told.Clear();
        Assert.Equal(0, packages.GetDynamicResProcess("lighthouse"));
        // Size and progress come as one number, with the digits of the progress behind the size. A
        // size of 40 gives 40000 while nothing is here and 401 when all is; unknown or no packages
        // give 1, which is size 0 and finished.
        long both = packages.GetAllResTotalSize(["island", "lighthouse"]) * 1000;
        Assert.Equal((both, 1L, 1L),
            (packages.GetAllResProcess(["island", "lighthouse"]), packages.GetAllResProcess(["unknown"]), packages.GetAllResProcess([])));
        packages.StartDownloadDynamicGroup(7, ["lighthouse", "island"], false);
        Run(1);
        // Stopping frees the number of the group, so that the same group can be started again at
        // once.
        Assert.True(packages.StopDownloadDynamicRes(7, null));
        packages.StartDownloadDynamicGroup(7, ["lighthouse", "island"], false);
        Run(() => told.Contains("group 7"));
        Assert.Equal(["group 1", "group 7", "island", "lighthouse"], told.Order(StringComparer.Ordinal));      // the first group has it now, too
        Assert.Equal(1, packages.GetDynamicResProcess("island"));
        Assert.Equal(packages.GetAllResTotalSize(["island", "lighthouse"]) * 10 + 1, packages.GetAllResProcess(["island", "lighthouse"]));
        // What has been fetched must still be known after a switch of the content and a restart.
        Assert.True(AssetMetaMapper.Instance.SwitchMultiverse("m121"));
        Restart();
        Assert.True(packages.IsDynamicResGroupInstalled(["lighthouse", "island"]));
        Assert.Equal("all quiet", Resources.LoadStringFromFile("log.txt"));
        told.Clear();
        packages.StartDownloadDynamicGroup(7, ["lighthouse", "island"], false);
        // Everything is here already, so the answers come within the call, without a round being
        // run.
        Assert.Equal(["group 7", "island", "lighthouse"], told.Order(StringComparer.Ordinal));
        Assert.Equal(1, packages.GetDynamicResProcess("island"));
    }

    /// <summary>
    /// The next group is asked for inside the callback of the one before, while the manager is
    /// still telling of that one. With the packages here all ten groups must succeed; without a
    /// list of files all ten must fail.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Who_asks_for_the_next_packages_in_the_answer_gets_one_answer_for_each_time(bool isHere) {
        Put("game/@120-lighthouse/log.txt", "all quiet");
        Put("game/@121-island/tree.txt", "a palm");
        Assert.Empty(Build());
        if (!isHere) File.WriteAllText(Path.Combine(Vfs, DynamicResManager.BuiltInName), "0\n1");        // and nobody knows where they are
        Restart();
        const int stages = 10;
        int finished = 0, failed = 0;
        var packages = DynamicResManager.Instance;
        packages.RegisterActionCallBack(group => { finished++; Ask(group + 1); }, null, null, null, group => { failed++; Ask(group + 1); });
        Ask(1);
        Run(() => finished + failed >= stages);
        // Three more rounds would bring to light an answer that comes twice.
        Run(3);
        Assert.Equal(isHere ? (stages, 0) : (0, stages), (finished, failed));

        // Stops after the tenth group; otherwise the callbacks would ask on without end.
        void Ask(int group) { if (group <= stages) packages.StartDownloadDynamicGroup(group, ["lighthouse", "island"], false); }
    }

    [Fact]
    public void A_package_that_is_neither_here_nor_on_the_list_does_not_count_as_installed() {
        Put("game/harbour/sign.txt", "Lantern Bay");
        Put("game/@120-lighthouse/log.txt", "all quiet");
        Assert.Empty(Build());
        File.WriteAllText(Path.Combine(Vfs, DynamicResManager.BuiltInName), "0\n1");
        Restart();
        Serve();
        // The packs go only after Serve has copied them, and the list in the patch folder is now
        // the only thing that knows of them.
        foreach (string pack in Directory.GetFiles(Vfs, "*.bytes")) File.Delete(pack);
        string list = Folder + "/patch/" + PatchMetaContainer.FileName;
        byte[] whole = File.ReadAllBytes(list);
        // The list cut in half, empty, and with its full length but only zeros. None of them may
        // make the package look complete.
        foreach (byte[] damaged in (byte[][])[whole[..(whole.Length / 2)], [], new byte[whole.Length]]) {
            // The runtime is ended before its list is exchanged, and Restart then reads the
            // damaged one.
            Resources.Uninit();
            File.WriteAllBytes(list, damaged);
            Restart();
            var told = new List<string>();
            var packages = DynamicResManager.Instance;
            packages.RegisterActionCallBack(group => told.Add($"group {group}"), null, told.Add, null, group => told.Add($"error {group}"));
            packages.StartDownloadDynamicGroup(1, ["lighthouse"], true);
            Assert.Equal(["error 1"], told);
            Assert.False(packages.IsDynamicResInstalled("lighthouse"));
        }
    }

    [Fact]
    public void What_failed_while_no_server_answered_comes_when_it_is_asked_for_again() {
        Put("game/harbour/sign.txt", "Lantern Bay");
        Put("game/harbour/flags_bundle/red.png", new Texture2D(8, 4).ToPng());
        Put("game/harbour/flags_bundle/blue.png", new Texture2D(16, 4).ToPng());
        Put("game/harbour/mast.json", """{ "type": "Material", "shader": "Standard", "textures": { "_MainTex": "game/harbour/flags_bundle/red.png" } }""");
        Start();
        Serve();
        // Both pictures lie in this bundle, so the blue one and the material depend on it as well.
        File.Delete(Path.Combine(Vfs, FileOf("red.png")));
        foreach (string pack in Directory.GetFiles(Vfs, "*.bytes")) File.Delete(pack);
        Restart();
        // The new server has to listen on the same port, because the setting still holds the old
        // address.
        int port = new Uri(server!.Address).Port;
        server.Dispose();
        Assert.True(Load("sign.txt").IsError);          // and is still held
        Assert.True(Load("red.png").IsError);
        server = new DeliveryServer(Folder + "/delivery", port);
        // The failed handles were never released, so a new request must try again instead of
        // handing out the old failure.
        Assert.Equal("Lantern Bay", Load("sign.txt").Asset);
        Assert.NotNull(Load("mast.mat").Asset);         // it needs the same bundle
        Assert.Equal(16, Load("blue.png").GetAsset<Texture2D>()?.Width);
    }

    [Fact]
    public void What_could_not_be_opened_for_a_moment_comes_with_the_next_request() {
        Put("game/harbour/lamp.object.json", """{ "name": "Lamp" }""");
        Put("game/harbour/post.object.json", """{ "name": "Post" }""");
        Start();
        Assert.NotNull(Load("post.prefab").Asset);      // the table of their pack is read once
        string bundle = AssetMetaMapper.Instance.GetAssetMeta("lamp.prefab", true)!.VFSFullPath;
        byte[] whole = File.ReadAllBytes(bundle);
        // The length stays the same and only the content is gone, so the bundle is found but can't
        // be opened.
        File.WriteAllBytes(bundle, new byte[whole.Length]);
        Assert.True(Load("lamp.prefab").IsError);       // and is still held
        File.WriteAllBytes(bundle, whole);
        Assert.NotNull(Load("lamp.prefab").Asset);
    }

    // All that was built lies on the server only.
    void BuildToFetch() {
        Assert.Empty(Build());
        File.WriteAllText(Path.Combine(Vfs, DynamicResManager.BuiltInName), "0\n1");
        Restart();
        // Must come before the packs are deleted, since the delivery folder is filled from them.
        // The restart after it makes the runtime notice that they are missing.
        Serve();
        foreach (string file in Directory.GetFiles(Vfs, "*.bytes")) File.Delete(file);
        Restart();
    }

    /// <summary>"lighthouse" and "island" can be fetched. The list gets what groups of packages hear.</summary>
    List<string> OfferTwoPackages() {
        Put("game/@120-lighthouse/log.txt", "all quiet");
        Put("game/@121-island/tree.txt", "a palm");
        BuildToFetch();
        var told = new List<string>();
        // Single packages aren't listened to, so the list holds nothing but the ends of groups.
        DynamicResManager.Instance.RegisterActionCallBack(group => told.Add($"group {group}"), null, null, null, group => told.Add($"error {group}"));
        return told;
    }

    [Fact]
    public void Groups_that_share_packages_or_are_misspelt_all_hear_of_their_end() {
        var told = OfferTwoPackages();
        var packages = DynamicResManager.Instance;
        packages.StartDownloadDynamicGroup(1, Array.Empty<string>(), true);
        packages.StartDownloadDynamicGroup(2, ["lihgthouse"], true);
        packages.StartDownloadDynamicGroup(5, ["lihgthouse", "lighthouse"], true);      // the one that there is comes all the same
        // Both answers come at once: an empty group has nothing to wait for, and a group with only
        // unknown names can't be fetched.
        Assert.Equal(["group 1", "error 2"], told);
        Run(() => told.Contains("group 5"));
        Assert.DoesNotContain("error 5", told);

        // What was on its way when the runtime ended can be asked for again.
        packages.StartDownloadDynamicGroup(3, ["island"], true);
        Restart();
        told.Clear();
        packages.StartDownloadDynamicGroup(3, ["island"], true);
        // Shares "island" with group 3, which is still waiting for it.
        packages.StartDownloadDynamicGroup(4, ["lighthouse", "island"], true);
        // False, because group 4 still needs the package and its download must go on.
        Assert.False(packages.StopDownloadDynamicRes(3, null));         // the other one goes on waiting
        Run(() => told.Contains("group 4"));
        Assert.True(packages.IsDynamicResGroupInstalled(["lighthouse", "island"]));
        Assert.DoesNotContain("error 4", told);
    }

    [Fact]
    public void The_next_scripts_hear_only_of_groups_of_their_own() {
        var told = OfferTwoPackages();
        var packages = DynamicResManager.Instance;
        packages.StartDownloadDynamicGroup(1, ["lighthouse", "island"], false);
        packages.StartDownloadDynamicGroup(2, ["island"], false);
        // Drops the groups but not their downloads: both packages still arrive below, and only the
        // group started afterwards is told of.
        packages.ForgetGroups();
        packages.StartDownloadDynamicGroup(1, ["lighthouse"], false);
        Run(() => packages.IsDynamicResGroupInstalled(["lighthouse", "island"]));
        Assert.Equal(["group 1"], told);
    }

    [Fact]
    public void A_package_that_is_needed_now_passes_those_that_may_wait() {
        string[] all = ["lighthouse", "island", "reef"];
        for (int i = 0; i < all.Length; i++) Put($"game/@12{i}-{all[i]}/log.txt", all[i]);
        BuildToFetch();
        var told = new List<string>();
        var packages = DynamicResManager.Instance;
        packages.RegisterActionCallBack(null, null, told.Add, null, null);
        int most = DownloadConst.MaxConcurrentJobsDm;
        // With one download at a time, the order in which packages finish shows the order in which
        // they were chosen.
        DownloadConst.MaxConcurrentJobsDm = 1;
        try {
            packages.StartDownloadDynamicGroup(1, all, false);
            // Comes last in the first group, but is asked for again as urgent, which must move it
            // to the front.
            packages.StartDownloadDynamicGroup(2, ["reef"], true);
            Run(() => told.Count == all.Length);
        } finally { DownloadConst.MaxConcurrentJobsDm = most; }
        Assert.Equal("reef", told[0]);
    }

    [Fact]
    public void Who_stops_a_package_takes_no_file_from_others() {
        foreach (string name in (string[])["a", "b"]) Put($"game/@120-lighthouse/{name}.txt", new string(name[0], 50_000));
        BuildToFetch();
        var manager = DownloadManager.Instance;
        var before = (DownloadConst.MaxConcurrentJobsDm, DownloadConst.JobMaxRetry, DownloadConst.LargeFileThreshold);
        (DownloadConst.MaxConcurrentJobsDm, DownloadConst.JobMaxRetry, DownloadConst.LargeFileThreshold) = (1, 1, 10);           // a request for each
        try {
            // The first file fails for good, and its complaint tells which of the two it was.
            server!.Misbehave(DeliveryFault.NotFound);
            DynamicResManager.Instance.StartDownloadDynamicGroup(1, ["lighthouse"], false);
            string? lost = null;
            Run(() => (lost = Complaints.FirstOrDefault(static c => c.Contains("download failed"))) != null);
            server.Misbehave(DeliveryFault.Silence);    // the other one is still on its way
            // The complaint is a sentence, so the file name is picked out as the word that ends in
            // ".bundle".
            lost = lost!.Split(' ').First(static word => word.EndsWith(".bundle", StringComparison.Ordinal));
            bool isHere = false;
            // Asks for the lost file by itself, apart from its package. Stopping the package must
            // leave this request alone.
            manager.StartDownload([manager.GetPatchMeta(lost)!], (_, _, failed) => isHere = !failed, "HIGH");
            Assert.True(DynamicResManager.Instance.StopDownloadDynamicRes(1, null));
            server.Misbehave(DeliveryFault.None);
            Run(() => isHere);
        } finally { (DownloadConst.MaxConcurrentJobsDm, DownloadConst.JobMaxRetry, DownloadConst.LargeFileThreshold) = before; }
    }

    [Fact]
    public void What_comes_later_comes_in_the_order_that_the_content_gives() {
        foreach (string name in (string[])["a", "b", "c"]) Put($"game/@999-later/{name}.scene.json", $$"""{ "objects": [ { "name": "{{name}}" } ] }""");
        // Only fills the place for the first build. The real list needs the names of the bundles,
        // and those are known after that build.
        Put("game/harbour/downloadSequence.data", [0]);
        Assert.Empty(Build());
        Restart();
        // Not in alphabetical order, so that files which come by name instead of by the list would
        // be noticed.
        string[] files = [FileOf("c.engine"), FileOf("a.engine"), FileOf("b.engine")];
        var list = new ByteBufferWriter(1000);
        // The list is a count of four bytes and then each name with its length.
        list.WriteUInt32((uint)files.Length);
        foreach (string file in files) list.WriteAscii(file);
        Put("game/harbour/downloadSequence.data", list.GetOutByteBuffer());
        Assert.Empty(Build());
        File.WriteAllText(Path.Combine(Vfs, DynamicResManager.BuiltInName), "0\n1");
        Serve();
        foreach (string file in files) File.Delete(Path.Combine(Vfs, file));
        var order = new List<string>();
        (DownloadConst.BackgroundBatchSize, DownloadConst.SequenceDownloadEnabled) = (1, true);
        try {
            Restart();
            Run(() => {
                // Asked again in each round: adds the files that have appeared in the patch folder
                // since the last look.
                order.AddRange(files.Where(file => !order.Contains(file) && LauncherUtils.IsFilePatched(file)));
                return order.Count == files.Length;
            });
        } finally { DownloadConst.BackgroundBatchSize = 50; }
        Assert.Equal(files, order);
        Assert.Empty(Complaints);
    }

    /// <summary>
    /// Each list is signed properly, so the signature can't be what refuses it; the reason is a
    /// missing path, hash or size, or a member that is null.
    /// </summary>
    [Theory]
    [InlineData("""{"path":null,"size":1,"sha256":"00"}""")]
    [InlineData("""{"path":"a","size":1,"sha256":null}""")]
    [InlineData("""{"path":"a","size":null,"sha256":"00"}""")]
    [InlineData("null")]
    public void A_signed_list_with_gaps_is_refused(string member) {
        Put("game/harbour/sign.txt", "Lantern Bay");
        Start();
        new DeliveryFolder(Folder + "/patch").Sign($$"""{"schema":"tq5-android-patch-manifest/v1","version":"1.1.1","patch":1,"members":[{{member}}]}""");
        File.WriteAllText(Folder + "/patch/Version.txt", "1.1.1");
        Restart();
        // Dropping the patch leaves one complaint and doesn't keep the game from starting with its
        // shipped files.
        Assert.Contains("outcome=Drop:JsonInvalid", Assert.Single(Complaints));
        Assert.Equal("Lantern Bay", Resources.LoadStringFromFile("sign.txt"));
    }

    [Fact]
    public void Files_next_to_each_other_come_in_one_run() {
        PatchMeta At(uint offset, uint version = 1) => new() { FileName = $"{offset}", FileSize = 100, Offset = offset, Version = version };
        // Each file takes 100 bytes. The gap of 10 before offset 110 is bridged, but the 16 from
        // 210 to 226 begin a new run. Offset 326 follows directly, yet its version differs, so it
        // begins another, which 426 joins.
        var runs = DynamicResPackage.SplitIntoContinuousGroups("a.pkg", [At(0), At(110), At(226), At(326, 2), At(426, 2)]);
        Assert.Equal([2, 1, 2], runs.Select(static r => r.PatchMetas.Count));
    }
}
