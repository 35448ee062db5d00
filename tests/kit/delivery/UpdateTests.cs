/*
 * Plays whole updates: the launcher runs frame by frame against a server in the same process, on
 * the small game and the two patches that the base class has built. A test usually offers a patch,
 * starts the launcher, answers its boxes or lets it run to its end, and then restarts the game to
 * read the sign that tells which content it has. Offer goes by the digest of the game in the out
 * folder, so that folder must hold the player's game when it is called. Faults are set from
 * handlers of Server.Asked, in the middle of a download, and the count of package requests shows
 * what was really fetched. Helpers further down build more patches, take a package out of the
 * game, or put back the folders of a killed program.
 */
using System.IO.Compression;
using System.Security.Cryptography;
using Builder;
using Client.Audio;
using Client.Content;
using Client.Game;
using Delivery;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Sounds;
using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Kit.Tests;

/// <summary>The launcher against a real server: what it fetches, what it asks, and what players have after each way an update can end.</summary>
public sealed class UpdateTests : UpdateTest {
    /// <summary>
    /// Requests for packages, counted since the test began or last set this to 0. It is raised with
    /// Interlocked, as requests needn't come on the test's own thread.
    /// </summary>
    int packages;

    /// <summary>
    /// Being subscribed first, it has already counted a request when the handlers of the tests see
    /// it: "packages == 1" in those is true during the first package. Feeds and lists have no "/p-"
    /// in their names and don't count.
    /// </summary>
    public UpdateTests() => Server.Asked += file => { if (file.Contains("/p-")) Interlocked.Increment(ref packages); };

    /// <summary>
    /// For updates that need no answer: a box would keep the launcher from ending, and RunToEnd
    /// would fail with the last lines of the log. Success alone isn't enough, since the launcher
    /// also reports it when it goes on without an update, so the installed version is compared too.
    /// </summary>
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
        // Patch 2 is there already, so from here on no package may be asked for. In the tuple
        // below Sign runs before packages is read, and so what the game itself might fetch at its
        // start is counted as well.
        packages = 0;
        Update(2);
        Assert.Equal(("patch 2", 0), (Sign(), packages));
        Assert.Empty(Complaints);

        // Write times show more than contents do: a file that is written again with the same bytes
        // would be noticed here.
        Dictionary<string, DateTime> times = Times();
        Update(2);                                      // waiting for the disk takes a while
        Assert.Equal(times, Times());

        // Covers the patch folder and the private one, with full paths as keys, so files that
        // appear or vanish make a difference too.
        Dictionary<string, DateTime> Times() =>
            Places.SelectMany(static place => Directory.GetFiles(place.Path, "*", SearchOption.AllDirectories))
                .ToDictionary(static file => file, File.GetLastWriteTimeUtc);
    }

    [Fact]
    public void The_way_back_is_a_patch_too() {
        Update(2);
        // The out folder is given both as the shipped game and as the new one, so patch 3 leads
        // back to the shipped content. It is still a patch, as it differs from patch 2. Patch 4
        // would be the same as patch 3, and Write gives null.
        Assert.Equal("1.1.3", new PatchBuild(Tree, new PatchKeys(), ShippedContent.Of(Folder + "/out"), Folder + "/out").Write(3));
        Assert.Null(new PatchBuild(Tree, new PatchKeys(), ShippedContent.Of(Folder + "/out"), Folder + "/out").Write(4));
        Update(3);
        Assert.Equal("shipped", Sign());
        // Once more, as a patch that brings back the shipped files must also count as installed at
        // the next start.
        Update(3);
        Assert.Equal("shipped", Sign());
        Assert.Empty(Complaints);
    }

    [Fact]
    public void A_server_whose_list_can_not_be_read_is_passed_over() {
        Update(1);
        Offer(2);
        Copy(Folder + "/delivery", Folder + "/broken");
        // The list becomes a proper archive with the expected entry, and only the text in it makes
        // no sense. So the download and the unpacking succeed, and reading the records is what
        // fails.
        string list = new DeliveryTree(Folder + "/broken", zone: LauncherConfig.ZoneName).PackageFolder(1, 2) + "/remotePatchMeta.data";
        File.Delete(list);
        using (var archive = ZipFile.Open(list, ZipArchiveMode.Create))
        using (var entry = new StreamWriter(archive.CreateEntry("remotePatchMeta.data.temp").Open()))
            entry.Write("16 records that nobody can read");
        using var broken = new DeliveryServer(Folder + "/broken");
        LauncherConfig.UpdateBuildConfig("content_server", broken.Address);
        // The feed has to name the broken server, or the launcher would fetch from the good one.
        // Offer writes into the delivery folder only, so the new feed is copied over to the broken
        // one afterwards.
        Tree.Servers = [broken.Address];
        Offer(2);
        Copy(Folder + "/delivery/android", Folder + "/broken/android", "clientconfig.json");
        StartLauncher();
        // Each OK is another try that fails in the same way. After MAX_TRY_COUNT of them the box
        // changes to one where Cancel goes on without the update, and patch 1 must still be whole.
        for (int i = 0; i < LauncherPatchPipeline.MAX_TRY_COUNT; i++) {
            Assert.Equal("PATCH_LOAD_REMOTE_CONFIG_ERROR", Question());
            Answer(true);
        }
        Assert.Equal("PATCH_ERROR_AND_SKIP_TIPS", Question());
        Answer(false);
        RunToEnd();
        Assert.Equal("patch 1", Sign());

        // Now both servers are named, the broken one first. Nobody answers a box here, so the
        // update ends only if the launcher turns to the second server by itself.
        LauncherConfig.UpdateBuildConfig("content_server", $"{broken.Address} {Server.Address}");
        Tree.Servers = [broken.Address, Server.Address];
        Offer(2);
        Copy(Folder + "/delivery/android", Folder + "/broken/android", "clientconfig.json");
        StartLauncher();
        RunToEnd();
        Assert.Equal("patch 2", Sign());
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Games_know_a_server_by_the_key_for_patches_or_by_one_that_it_has_signed(bool isSame) {
        // With isSame the server's certificate is made from the patch keys directly. Otherwise it
        // has a key of its own, which the patch keys have signed and which is read back from a
        // file, as on a server that doesn't hold the patch keys.
        string key = Folder + "/server.pem", offered = Folder + "/offered";
        File.WriteAllText(key, new PatchKeys().MakeServerKey());
        using var far = new DeliveryServer(offered, certificate: isSame ? new PatchKeys().MakeCertificate() : PatchKeys.ReadServerKey(key));
        Assert.StartsWith("https://", far.Address);
        LauncherConfig.UpdateBuildConfig("content_server", far.Address);
        Tree.Servers = [far.Address];
        Offer(1);
        var taken = new DeliveryTree(offered);          // what was made elsewhere
        Tree.List(new());
        // The first Take brings something and the second finds nothing new, so it gives 0. The
        // order within the tuple matters.
        Assert.Equal((true, 0), (taken.Take(Folder + "/delivery") > 0, taken.Take(Folder + "/delivery")));
        Assert.Throws<FormatException>(() => taken.Take(Folder));              // what lies beside it isn't for everybody
        // Keeps the state with patch 1 on offer. Once patch 2 has been taken, this older copy must
        // be refused, though it was right in its time.
        Copy(Folder + "/delivery", Folder + "/earlier");
        Offer(2);
        Tree.List(new());
        taken.Take(Folder + "/delivery");
        Assert.Throws<FormatException>(() => taken.Take(Folder + "/earlier"));             // games refuse to go back by it
        StartLauncher();
        RunToEnd();
        Assert.Equal("patch 2", Sign());
    }

    /// <summary>
    /// Each case spoils files of one name in an otherwise good copy, by cutting off their end or by
    /// deleting them. Take has to refuse the copy before it changes anything, and must accept the
    /// whole one afterwards.
    /// </summary>
    [Theory]
    [InlineData("p-0001.pkg", false)]                   // a copy that was interrupted
    [InlineData("p-0001.pkg", true)]
    [InlineData("clientconfig.json", false)]
    [InlineData("files.txt", false)]
    [InlineData("files.txt", true)]
    public void A_copy_that_is_not_whole_changes_nothing(string name, bool isMissing) {
        string copy = Folder + "/copy", offered = Folder + "/offered";
        var taken = new DeliveryTree(offered, zone: LauncherConfig.ZoneName);
        Tree.Know(ShippedContent.Of(Folder + "/out"));
        Offer(1);
        Tree.List(new());
        taken.Take(Folder + "/delivery");
        // Patch 2 has to be absent from the taken tree, so that the next copy has packages to
        // bring and a spoilt one among them matters.
        Directory.Delete(taken.PackageFolder(1, 2), true);
        Offer(2);
        Tree.DropReplaced();
        Tree.List(new());
        Copy(Folder + "/delivery", copy);
        // This damage is in the receiving tree, in the patch that is about to be replaced. It
        // belongs to the state compared below, and it mustn't keep the whole copy from being
        // taken.
        File.WriteAllText(taken.PackageFolder(1, 1) + "/p-0000.pkg", "damaged by the disk");
        string state = State();
        foreach (string file in Directory.GetFiles(copy, name, SearchOption.AllDirectories)) {
            // Needs files of at least 100 bytes, also where the file is then deleted, since the
            // range throws on shorter ones.
            byte[] half = File.ReadAllBytes(file)[..^100];
            if (isMissing) File.Delete(file); else File.WriteAllBytes(file, half);
        }
        Assert.Throws<FormatException>(() => taken.Take(copy));
        Assert.Equal(state, State());
        // Taking patch 2 leaves the folder of patch 1 alone. Only DropReplaced removes it, as a
        // step of its own.
        Assert.True(taken.Take(Folder + "/delivery") > 0);
        Assert.True(Directory.Exists(taken.PackageFolder(1, 1)));       // somebody may still be fetching it
        taken.DropReplaced();
        Assert.Equal((false, true), (Directory.Exists(taken.PackageFolder(1, 1)), Directory.Exists(taken.PackageFolder(1, 2))));

        // Paths with digests of their contents, sorted because the order of GetFiles isn't fixed.
        // Any file that is added, lost or changed makes another text.
        string State() => string.Join('\n', Directory.GetFiles(offered, "*", SearchOption.AllDirectories).Order()
            .Select(static file => file + ContentTree.DigestOf(file)));
    }

    /// <summary>Each maker's first patch is only for the game of its own release.</summary>
    [Fact]
    public void A_copy_from_another_maker_takes_nothing_from_those_with_the_game_of_before() {
        string offered = Folder + "/offered";
        Directory.CreateDirectory(offered);
        using var far = new DeliveryServer(offered);
        LauncherConfig.UpdateBuildConfig("content_server", far.Address);
        Tree.Servers = [far.Address];
        Offer(1);
        var taken = new DeliveryTree(offered, zone: LauncherConfig.ZoneName);
        Tree.List(new());
        taken.Take(Folder + "/delivery");

        // The player's game is set aside, since Publish builds into the out folder. It has to be
        // back there before the launcher starts.
        Copy(Folder + "/out", Folder + "/mine");
        Publish("a new game");
        var newer = ShippedContent.Of(Folder + "/out");
        Publish("its patch");
        var other = new DeliveryTree(Folder + "/other", zone: LauncherConfig.ZoneName) { Servers = [far.Address] };
        // This patch is made for the other maker's release and lies in a tree of its own. The
        // digest of its base differs from the one that patch 1 was offered for.
        Assert.NotNull(new PatchBuild(other, new PatchKeys(), newer, Folder + "/out").Write(9));
        other.List(new());
        // The second copy goes into the same tree as the first. It must add its feed beside the
        // one for the shipped game, or the launcher below would find no patch 1.
        taken.Take(Folder + "/other");
        Directory.Delete(Folder + "/out", true);
        Directory.Move(Folder + "/mine", Folder + "/out");
        StartLauncher();
        RunToEnd();
        Assert.Equal("patch 1", Sign());
    }

    [Fact]
    public void A_game_that_is_not_to_be_updated_stays_as_it_is() {
        // The setting lies in the game's own folder and is read again by the two calls below. The
        // server does offer patch 1 to this game, so only this file can hold the update back.
        File.WriteAllText(Folder + "/out/Tq5BuildSetting.json", $$"""{ "enable_update": false, "content_server": "{{Server.Address}}" }""");
        LauncherConfig.LoadLocalBuildConfig();
        LauncherConfig.LoadDefaultBuildConfig();
        Offer(1);
        for (int start = 0; start < 2; start++) {       // what the server says doesn't take the place of it
            StartLauncher();
            RunToEnd();
            Assert.Equal((true, AbortPipelineErrorCode.None), Ended);
            Assert.False(LauncherConfig.EnableUpdate);
            Assert.Equal("shipped", Sign());
        }
    }

    [Fact]
    public void Who_comes_back_from_the_game_gets_a_patch_that_was_not_there_at_the_first_start() {
        // Offer(0) writes a feed with updates turned off, so the first run ends well and fetches
        // nothing. The second start skips Leave, as when a player comes out of the game, and has
        // to ask for the feed anew instead of keeping the first answer.
        foreach (int patch in (int[])[0, 1]) {
            Offer(patch);
            StartLauncher(isFirst: patch == 0);
            RunToEnd();
            Assert.Equal((true, AbortPipelineErrorCode.None), Ended);
        }
        Assert.Equal("patch 1", Sign());
    }

    [Fact]
    public void A_launcher_that_has_gone_in_the_middle_leaves_room_for_the_next() {
        Offer(1);
        // The fault is for one request and is set while the first package is being asked for, when
        // packages is already 1. The second package then falls silent, and later requests are
        // answered again, because the count has moved past 1.
        Server.Asked += file => { if (file.Contains("/p-") && packages == 1) Server.Misbehave(DeliveryFault.SilentBody, 1); };         // the next one
        StartLauncher();
        Assert.True(App.RunUntil(() => Volatile.Read(ref packages) == 2), Last);
        // This start calls Leave first, which destroys the old launcher while its download still
        // hangs. The new one has to get by with what that left behind.
        StartLauncher();
        RunToEnd();
        Assert.Equal((true, AbortPipelineErrorCode.None), Ended);
        Assert.Equal("patch 1", Sign());
    }

    /// <summary>It isn't updated, but hotfixes and packages come from there all the same.</summary>
    [Fact]
    public void A_second_window_knows_the_server_too() {
        using var far = new DeliveryServer(Folder + "/delivery", certificate: new PatchKeys().MakeCertificate());
        LauncherConfig.UpdateBuildConfig("content_server", far.Address);
        Offer(1);
        // Holds patch.play open in the way another running window would, so this launcher may read
        // it but can't take it for itself. The game therefore stays as shipped.
        using (new FileStream(Folder + "/patch.play", FileMode.Create, FileAccess.ReadWrite, FileShare.Read)) {
            StartLauncher();
            RunToEnd();
        }
        // A 404 is as good as any other answer here: it can only arrive if the connection was
        // made, and so the server's certificate was accepted even without an update.
        using var request = new Engine.Net.WebRequest(far.Address + "/nothing");
        request.Send();
        Assert.True(App.RunUntil(() => request.IsDone));
        Assert.Equal((404, "shipped"), (request.Status, Sign()));
    }

    [Fact]
    public void A_server_with_a_key_that_somebody_else_has_signed_is_none() {
        using (var rsa = RSA.Create(3072)) File.WriteAllText(Folder + "/other.pem", rsa.ExportPkcs8PrivateKeyPem());
        // The server's key is signed by a patch key that the player's game doesn't know.
        File.WriteAllText(Folder + "/server.pem", new PatchKeys(Folder + "/other.pem").MakeServerKey());
        using var far = new DeliveryServer(Folder + "/delivery", certificate: PatchKeys.ReadServerKey(Folder + "/server.pem"));
        LauncherConfig.UpdateBuildConfig("content_server", far.Address);
        Offer(1);
        StartLauncher();
        RunToEnd();
        // The update counts as ended well, because the starter goes straight into the game when
        // there is no server. HasServer is what tells this from a real update.
        Assert.Equal((true, false), (Ended!.Value.Success, AndroidQaCdnUpdates.HasServer));
        Assert.Equal("shipped", Sign());
    }

    [Fact]
    public void What_was_published_comes_from_where_the_servers_are_now() {
        // The patch is first offered with an address where nothing is expected to answer. Move has
        // to put the present servers in its place. The feed itself is found all the while through
        // content_server, which isn't touched.
        Tree.Servers = ["http://127.0.0.1:9"];
        Offer(1);
        Tree.Servers = [Server.Address];
        Tree.Move();
        StartLauncher();
        RunToEnd();
        Assert.Equal("patch 1", Sign());
    }

    [Fact]
    public void A_file_that_nobody_has_signed_is_left_out_and_the_update_ends() {
        // Puts a record into the list of patch 2 by hand. The list is unpacked, extended, saved
        // and packed again under the same entry name, since the launcher expects that form.
        string list = Tree.PackageFolder(1, 2) + "/remotePatchMeta.data", plain = Folder + "/records.data";
        AndroidQaCdnUpdates.ExtractPatchMetadata(File.ReadAllBytes(list), plain);
        var records = new PatchMetaContainer();
        records.Load(plain, false, "test");
        // Summaries alone don't make full records, so each is read and added before saving.
        // ToArray fixes the keys first, so that the loop doesn't depend on a collection that
        // AddData may change.
        foreach (int index in records.PathMetaSummaries.Keys.ToArray()) records.AddData(records.DeserializePatchMeta(index)!);
        var known = records.PatchMetas.Values.First(static record => record.PackageName == "p-0001.pkg");
        // The false record borrows size, checksums, package and offset from a real one. Its bytes
        // can thus be fetched and match the record, and only the absence of a signature is left to
        // give it away.
        records.AddData(new() {
            FileName = "stranger.txt", FileSize = known.FileSize, Checksum1 = known.Checksum1, Checksum2 = known.Checksum2,
            Version = 2, PatchVersion = 2, PackageName = known.PackageName, Offset = known.Offset
        });
        records.SaveToPath(plain);
        File.Delete(list);
        using (var archive = ZipFile.Open(list, ZipArchiveMode.Create)) archive.CreateEntryFromFile(plain, "remotePatchMeta.data.temp");
        // More than one start, because a file that is left out mustn't make the update look
        // unfinished and begin again each time.
        for (int start = 0; start < 3; start++) {
            Update(2);
            Assert.Equal("patch 2", Sign());
        }
        Assert.False(File.Exists(Folder + "/patch/stranger.txt"));
        Assert.Empty(Complaints);
    }

    [Fact]
    public void An_update_that_somebody_else_has_signed_costs_nothing() {
        Update(1);
        using (var rsa = RSA.Create(3072)) File.WriteAllText(Folder + "/other.pem", rsa.ExportPkcs8PrivateKeyPem());
        var other = new PatchKeys(Folder + "/other.pem");
        // The shipped game carries the public half of another key, so PatchBuild refuses to make a
        // patch that its players couldn't accept.
        Assert.Throws<CryptographicException>(() => new PatchBuild(Tree, other, ShippedContent.Of(Folder + "/out"), Folder + "/out").Write(3));
        // A copy of the game with the other key's public half lets the patch be built after all.
        // The player's own game keeps the old half, and so the launcher is the one that must
        // refuse.
        Copy(Folder + "/out", Folder + "/theirs");
        other.WritePublicHalf(Folder + "/theirs");
        Assert.NotNull(new PatchBuild(Tree, other, ShippedContent.Of(Folder + "/theirs"), Folder + "/out").Write(3));
        packages = 0;
        Offer(3);
        StartLauncher();
        Assert.Equal("PATCH_BUILD_CHECK_SUM_REMOTE_ERROR", Question());
        Answer(false);
        RunToEnd();
        Assert.Equal(("patch 1", 1), (Sign(), packages));           // only the list was fetched
    }

    /// <summary>
    /// The first value is the setting for what is fetched with the update, the second how many
    /// packages that update asks for. With "1" one package stays behind, and loading log.txt
    /// fetches it, so that the count is 2 in each case afterwards.
    /// </summary>
    [Theory]
    [InlineData("", 2)]
    [InlineData("1", 1)]                                // the packages that this build has fetched first
    [InlineData("lighthouse", 2)]
    public void A_package_that_was_left_out_comes_with_the_update_or_when_it_is_needed(string first, int asked) {
        var log = LeaveOutLighthouse(first);
        Update(3);
        Assert.Equal(asked, packages);
        Restart();
        Assert.True(Load("log.txt").Asset is "all quiet", Last);
        Assert.Equal(2, packages);

        // That a script has asked for it is remembered, and yet it isn't a part of the program.
        Assert.Equal("finished", AskForLighthouse());
        // Two further starts, since the first might still profit from what the running program
        // remembers.
        for (int start = 0; start < 2; start++) {
            Update(3);
            Restart();
            Assert.True(Load("log.txt").Asset is "all quiet", Last);
            Assert.True(DynamicResManager.Instance.IsDynamicResInstalled("lighthouse"));
        }

        // It gets lost, and isn't missed for ever.
        Leave();
        // Deletes the fetched file by its name wherever it lies under the patch folder. The update
        // that follows needn't bring it, but the load at the end must.
        foreach (string file in Directory.GetFiles(Folder + "/patch", "*", SearchOption.AllDirectories))
            if (Path.GetFileName(file) == Path.GetFileName(log.Name))
                File.Delete(file);
        Complaints.Clear();
        Update(3);
        Leave();
        Restart();
        Assert.True(Load("log.txt").Asset is "all quiet", Last);
    }

    [Fact]
    public void A_game_that_was_at_its_launcher_again_still_fetches_what_it_needs() {
        LeaveOutLighthouse("1");
        Update(3);
        Restart();
        // The launcher starts over the game without Leave, so the managers keep their state.
        // Resources.Init then goes back into the game in place of a full Restart, and the package
        // that stayed behind must still be found and fetched.
        StartLauncher(isFirst: false);
        RunToEnd();
        Resources.Init();
        Assert.True(Load("log.txt").Asset is "all quiet", Last);
    }

    [Fact]
    public void What_is_new_in_a_game_that_was_at_its_launcher_again_has_all_that_it_needs() {
        // The material and its texture lie in different places, and both are new in patch 3. The
        // material can only show its texture if the game also learns of new dependencies when it
        // comes back from the launcher.
        Put("game/harbour/flags_bundle/red.png", new Texture2D(8, 4).ToPng());
        Put("game/harbour/mast.json", """{ "type": "Material", "shader": "Standard", "textures": { "_MainTex": "game/harbour/flags_bundle/red.png" } }""");
        MakePatch(3);
        Update(1);
        Restart();
        Offer(3);
        StartLauncher(isFirst: false);
        RunToEnd();
        Resources.Init();
        Assert.NotNull(Load("mast.mat").GetAsset<Material>()?.GetTexture("_MainTex"));

        // Patch 4 adds a picture to the bundle that the material has just loaded. Blue can only be
        // found if the loaded bundle gives way to the patched one.
        Put("game/harbour/flags_bundle/blue.png", new Texture2D(8, 4).ToPng());
        MakePatch(4);                                   // of a bundle that is in use
        Offer(4);
        StartLauncher(isFirst: false);
        RunToEnd();
        Resources.Init();
        Assert.NotNull(Load("blue.png").GetAsset<Texture2D>());
    }

    [Fact]
    public void Sounds_of_a_patch_are_heard_whatever_bank_and_language_they_are_in() {
        const string sound = """{ "seconds": 1, "loops": true, "layers": [ { "pitch": 440 } ] }""";
        foreach (string file in (string[])["song", "splash", "English/word"]) Put($"sounds/{file}.sound.json", sound);
        Put("sounds/Init.bank.json", "{}");
        PutBank("Goose", ("Splash", "splash.sound.json", false), ("Word", "{language}/word.sound.json", false));
        PutBank("Band", ("Song", "song.sound.json", true));
        // Builds the sounds into the game that players have. What is put after this line differs
        // from it and comes with patch 3.
        Publish("shipped");
        Put("sounds/Korean/word.sound.json", sound);
        // Word moves from Goose to the new bank Talk and gets a Korean file, while Drum is added
        // to Band and plays a file that was there before. Between them the four events cover kept,
        // moved and new entries.
        PutBank("Goose", ("Splash", "splash.sound.json", false));
        PutBank("Talk", ("Word", "{language}/word.sound.json", false));
        PutBank("Band", ("Song", "song.sound.json", true), ("Drum", "splash.sound.json", false));       // the song itself is as it was
        MakePatch(3);
        Update(3);
        Restart();
        // The loader is static, so the finally block takes it back, or later tests would load
        // through it.
        CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
        try {
            AudioManager.m_kMainCamera = new SceneObject("Eye").Add<Camera>();
            AudioManager.Instance.Init();
            AD_WwiseManager.Instance.SetLanguage("Korean");
            // The sounds loop, so voices add up: 1 after Splash, then 2, 3 and 4 after Drum. A
            // sound that isn't found leaves the number short, and the wait fails with its name.
            int heard = 0;
            foreach (string name in (string[])["Splash", "Word", "Song", "Drum"]) {
                AudioManager.PostEvent2D(name);
                heard++;
                Run(() => {
                    AudioManager.Update();
                    return Sound.Figures.Voices == heard;       // none of them ends
                }, $"\"{name}\" is heard");
            }
            Assert.Equal("Korean", Sound.Language);
        } finally {
            AudioManager.Instance.Uninit();
            CoreSetting.m_kResourceLoader = null;
        }

        // Writes a bank with one looping play action for each event. {language} stays in the file
        // name as text, for the sound system to fill in when the event is played.
        void PutBank(string name, params (string Event, string File, bool IsStreamed)[] events) {
            var all = events.Select(static e => $$"""
                "{{e.Event}}": [ { "play": { "file": "{{e.File}}", "loops": true, "streamed": {{(e.IsStreamed ? "true" : "false")}} } } ]
                """);
            Put($"sounds/{name}.bank.json", $$"""{ "events": { {{string.Join(',', all)}} } }""");
        }
    }

    [Fact]
    public void A_package_that_did_not_come_before_she_went_on_comes_with_the_next_start() {
        LeaveOutLighthouse("lighthouse");
        Offer(3);
        // Misbehaves from the first package on, without a limit, so the package that should have
        // come with the update is refused as well. It lasts until the fault is taken back below.
        Server.Asked += file => { if (file.Contains("p-0000") && packages == 1) Server.Misbehave(DeliveryFault.NotFound); };
        StartLauncher();
        Assert.Equal("PATCH_DOWNLOAD_FILE_ERROR", Question());
        Answer(false);
        RunToEnd();
        Restart();
        // The server still fails at this point, so asking from within the game must report an
        // error and not wait or claim success.
        Assert.Equal("error", AskForLighthouse());
        Server.Misbehave(DeliveryFault.None, 0);
        Update(3);
        Restart();
        Assert.Equal("finished", AskForLighthouse());
        Assert.True(Load("log.txt").Asset is "all quiet", Last);
    }

    [Fact]
    public void Whoever_goes_on_without_an_update_gets_later_packages_as_they_were() {
        LeaveOutLighthouse("1");
        Update(3);
        Put("game/@120-lighthouse/log.txt", "a ship!");
        MakePatch(4);
        Offer(4);
        // A count of its own, as packages already holds those of Update(3). Only the first request
        // for p-0000 sets the fault, so that it stays off once it has been lifted.
        int asked = 0;
        Server.Asked += file => { if (file.Contains("p-0000") && Interlocked.Increment(ref asked) == 1) Server.Misbehave(DeliveryFault.NotFound); };
        StartLauncher();
        Assert.Equal("PATCH_DOWNLOAD_FILE_ERROR", Question());
        // The server is well again before the player declines. What is loaded later can therefore
        // be fetched, and it must be the text of patch 3, "all quiet", though patch 4 with "a
        // ship!" is on offer.
        Server.Misbehave(DeliveryFault.None, 0);
        Answer(false);
        RunToEnd();
        Restart();
        Assert.True(Load("log.txt").Asset is "all quiet", Last);
    }

    // Of what was put since. Players still have the game of before.
    void MakePatch(uint patch) {
        // Publish overwrites the out folder, so the player's game is copied away and moved back at
        // the end. The delete before that move is needed, because Directory.Move doesn't accept a
        // target that exists.
        Copy(Folder + "/out", Folder + "/shipped");
        Publish($"patch {patch}");
        new PatchBuild(Tree, new PatchKeys(), ShippedContent.Of(Folder + "/shipped"), Folder + "/out").Write(patch);
        Directory.Delete(Folder + "/out", true);
        Directory.Move(Folder + "/shipped", Folder + "/out");
    }

    // Out of the game, and into a patch.
    GameFile LeaveOutLighthouse(string first) {
        // The whole copy is what the patch leads to, and the out folder, from which the file is
        // then removed, is what players start with. The difference between them puts the
        // lighthouse into patch 3.
        Copy(Folder + "/out", Folder + "/whole");
        string vfs = Folder + "/out/VFS/";
        // Package 120 isn't among the numbers written here, so the game doesn't count it as built
        // in. Leaving it listed while its file is gone would describe another game than the one
        // meant.
        File.WriteAllText(vfs + DynamicResManager.BuiltInName, "0\n1");
        var log = GameFiles.In(vfs).First(static file => file.Package == 120);
        File.Delete(vfs + log.Place);
        Assert.Equal("1.1.3", new PatchBuild(Tree, new PatchKeys(), ShippedContent.Of(Folder + "/out"), Folder + "/whole").Write(3));
        LauncherConfig.UpdateBuildConfig("FirstDownloadDynamicRes", first);
        return log;
    }

    static string AskForLighthouse() {
        string told = "";
        // Both callbacks append, so a second call would show as "finishedfinished". The text is
        // returned without running frames, which means that the callbacks must come before
        // StartDownloadDynamicGroup returns.
        DynamicResManager.Instance.RegisterActionCallBack(_ => told += "finished", null, null, null, _ => told += "error");
        DynamicResManager.Instance.StartDownloadDynamicGroup(1, ["lighthouse"], false);
        return told;
    }

    [Fact]
    public void A_new_game_that_has_all_of_a_patch_drops_it() {
        Update(2);
        Leave();
        // Sign and cargo both follow from the text, so this new game has the same files as patch 2
        // gives. Offering that patch to it must lead to no package request, at the first start or
        // the second.
        Publish("patch 2");
        for (int start = 0; start < 2; start++) {
            packages = 0;
            Update(2);
            Assert.Equal(("patch 2", 0), (Sign(), packages));
        }
        Assert.Empty(Complaints);
    }

    [Fact]
    public void A_new_game_takes_no_patches_of_the_old_one() {
        Update(2);
        Leave();
        Publish("a new game");
        // The patch folder still holds patch 2 of the old game. The restart alone has to see that
        // it belongs to another base.
        Assert.Equal("a new game", Sign());             // before any server was asked
        Offer(0);
        StartLauncher();
        RunToEnd();
        Assert.Equal("a new game", Sign());
        Update(2);
        Assert.Equal("patch 2", Sign());
        Assert.Empty(Complaints);

        // Patch 2 is installed, and then the server offers 1.1.1, and then nothing. Neither may
        // lead back to an earlier state; a real way back needs a higher number.
        foreach (int older in (int[])[1, 0]) {          // a server that has lost some patches, or all, has nothing new
            Offer(older);
            StartLauncher();
            RunToEnd();
            Assert.Equal((true, AbortPipelineErrorCode.None), Ended);
            Assert.Equal("patch 2", Sign());
        }

        // Also for the next release, if the same people have made it. Others number theirs otherwise.
        Leave();
        Publish("the newest game");
        // Patch 2 is still remembered from the release before, so an offer of patch 1 counts as
        // old even for this new game.
        Offer(1);
        StartLauncher();
        RunToEnd();
        Assert.Equal((true, AbortPipelineErrorCode.None), Ended);
        Assert.Equal("the newest game", Sign());
        Leave();
        // Replaces what is remembered of the earlier base with two values that match nothing here,
        // as after a game from other people. The number 2 then no longer counts, and patch 1 is
        // taken.
        File.WriteAllText(Folder + "/patch.base", $"{new string('a', 64)} {new string('b', 64)}");
        Update(1);
        Assert.Equal("patch 1", Sign());
    }

    [Theory]
    [InlineData("NotFound")]
    [InlineData("ShortBody")]
    [InlineData("WrongBytes")]
    [InlineData("SilentBody")]
    [InlineData("NotFound", true)]
    public void It_tries_again_when_the_server_is_back(string fault, bool makesRoom = false) {
        Update(1);
        Offer(2);
        // Counts requests for p-0000 from here on; those of Update(1) came before the handler was
        // added.
        int asked = 0;
        // The base class allows 10 seconds of silence. Only this case has to wait for the limit to
        // pass, so it is shortened just here.
        if (fault == "SilentBody") SetPatience(2);
        // The signed list still comes, what it names doesn't.
        Server.Asked += file => { if (file.Contains("p-0000") && Interlocked.Increment(ref asked) == 1) Server.Misbehave(Enum.Parse<DeliveryFault>(fault)); };
        StartLauncher();
        Assert.Equal("PATCH_DOWNLOAD_FILE_ERROR", Question());
        Server.Misbehave(DeliveryFault.None, 0);
        // The player clears the folders while the box is open, patch 1 included. The next try must
        // not rely on files or folders that it saw before the question.
        if (makesRoom) foreach (string folder in (string[])["/patch", "/patch_temp"]) Directory.Delete(Folder + folder, true);
        Answer(true);
        RunToEnd();
        Assert.Equal((true, 1, "patch 2"), (Ended!.Value.Success, asked, Sign()));      // what was there isn't fetched again
    }

    [Fact]
    public void A_full_disk_is_told_as_that_and_not_as_a_fault_of_the_server() {
        if (!OperatingSystem.IsLinux()) return;         // which can play one
        Offer(1);
        StartLauncher();
        // The path depends on the folders that StartLauncher sets, so it is built after that call.
        // No frame has run yet, so the link is in place before the download opens the file.
        string list = RuntimeUtils.CombinationFullDownloadPath(PatchMetaContainer.FileName) + ".temp.download";
        Directory.CreateDirectory(Path.GetDirectoryName(list)!);
        // Linux answers each write to /dev/full with "no space left", which gives a real disk
        // error without filling a disk.
        File.CreateSymbolicLink(list, "/dev/full");
        Assert.Equal(LauncherLanguage.Get("PATCH_INSUFFICIENT_DEVICE_STORAGE_SPACE_ERROR"), Question());
        Answer(true);                                   // the link has gone: there is room
        RunToEnd();
        Assert.Equal("patch 1", Sign());
    }

    [Fact]
    public void After_several_failures_the_player_may_go_on_without() {
        Update(1);
        Offer(2);
        // The fault begins with the first request for the feed. The feed itself must still arrive:
        // without it the starter ends with an error at once, and no box is shown.
        bool isList = false;
        Server.Asked += file => { if (file.Contains("clientconfig") && !isList) { isList = true; Server.Misbehave(DeliveryFault.NotFound); } };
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
    public void Whoever_goes_on_with_half_an_update_plays_what_she_had() {
        Update(1);
        Offer(2);
        string lastGood = "/p-000";                     // the first package comes, and later none
        Server.Asked += file => { if (file.Contains(lastGood)) Server.Misbehave(DeliveryFault.ShortBody); };
        StartLauncher();
        // The step answers OK to each error and Cancel to the offer to skip. The condition is
        // checked after that answer, so the loop ends only when the skip has been accepted.
        for (string asked = ""; asked != "PATCH_ERROR_AND_SKIP_TIPS"; Answer(asked != "PATCH_ERROR_AND_SKIP_TIPS")) {
            asked = Question();
            // In later tries the fault starts after the list, so each try gets its list and then
            // loses its packages. The fault is lifted before the answer, or the list would fail
            // too.
            lastGood = "remotePatchMeta";
            Server.Misbehave(DeliveryFault.None, 0);
            // Looks at each stage of the failing update: whatever the cache counts as patched at
            // that moment has to pass the check of its signature.
            Assert.All(Patched(), file =>
                Assert.True(PatchManifestGate.CheckFile(file, $"{Folder}/patch/{file}"), $"{file} is used, and nobody has signed it"));
        }
        RunToEnd();
        Assert.True(LauncherPatchPipeline.LauncherPatchSkipped);
        Assert.NotEmpty(Patched());
        Assert.Equal("patch 1", Sign());

        // The query runs anew for each call, so it shows the folder and the cache as they are
        // then.
        IEnumerable<string> Patched() =>
            Directory.GetFiles(Folder + "/patch", "*", SearchOption.AllDirectories)
                .Select(file => Path.GetRelativePath(Folder + "/patch", file)).Where(PatchedCache.Instance.IsFilePatched);
    }

    [Fact]
    public void Whoever_wants_no_other_try_plays_at_once_and_another_try_takes_what_is_offered_by_then() {
        Update(1);
        Offer(2);
        // Moving the folder away makes the list of patch 2 unavailable while the feed still names
        // it.
        Directory.Move(Tree.PackageFolder(1, 2), Folder + "/lost");
        StartLauncher();
        Assert.Equal("PATCH_LOAD_REMOTE_CONFIG_ERROR", Question());
        Answer(false);
        RunToEnd();
        Assert.True(LauncherPatchPipeline.LauncherPatchSkipped);
        Assert.Equal("patch 1", Sign());

        StartLauncher();
        Question();
        // Patch 2 could be fetched again now, but patch 3 is offered as well before the answer.
        // Ending with "shipped" shows that a new try reads the feed again and doesn't go on with
        // patch 2.
        Directory.Move(Folder + "/lost", Tree.PackageFolder(1, 2));
        Assert.Equal("1.1.3", new PatchBuild(Tree, new PatchKeys(), ShippedContent.Of(Folder + "/out"), Folder + "/out").Write(3));
        Offer(3);
        Answer(true);
        RunToEnd();
        Assert.Equal((true, "shipped"), (Ended!.Value.Success, Sign()));
    }

    [Fact]
    public void A_repair_takes_all_patches_away() {
        Update(1);
        Offer(2);
        packages = 0;
        // The first package never finishes, which keeps the launcher in its download while the
        // repair box is opened.
        Server.Asked += file => { if (file.Contains("p-0000") && packages <= 1) Server.Misbehave(DeliveryFault.SilentBody); };
        StartLauncher();
        Assert.True(App.RunUntil(() => packages > 0));
        Panel!.OnRepairClient();
        Assert.Equal("PATCH_REPAIR_CLIENT_TIPS", Question());
        Answer(false);                                  // not now; but the download has stopped meanwhile
        // Declining the repair doesn't resume the download, so the launcher asks about that
        // separately, and OK starts another try.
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
        // The confirmed repair empties the patch folder and ends the program within a few frames,
        // so there is no Ended to wait for.
        App.RunFrames(3);
        Assert.False(App.IsStarted);
        Assert.Empty(Directory.GetFileSystemEntries(Folder + "/patch"));
    }

    [Fact]
    public void A_question_waits_for_the_answer_to_the_one_before() {
        Offer(1);
        (App.Device, LauncherDownloader._eViaCarrierDataCheckResult) = (App.Device with { Network = NetworkKind.Mobile }, default);
        LauncherConfig.UpdateBuildConfig("PatchSkipCheckWifi", "false");
        LauncherConfig.UpdateBuildConfig("PatchSkipCheckWifiSize", "1");
        StartLauncher();
        // Last keeps only 25 lines, but the condition is tried while the launcher runs, so the
        // line is seen before it drops out.
        Assert.True(App.RunUntil(() => Last.Contains("开始分析差异")));         // it compares files now
        Panel!.OnRepairClient();
        // Time enough for the launcher to want its own question. The repair box must still be the
        // one shown, and the question about wifi comes after its answer.
        App.RunFrames(100);
        Assert.Equal("PATCH_REPAIR_CLIENT_TIPS", Question());
        Answer(false);
        Assert.Contains("wifi", Question());
        Answer(true);
        RunToEnd();
        Assert.Equal("patch 1", Sign());
    }

    // Files come one by one beside the patch, and when all are there, they take its place one by one: these are the states that a killed
    // program can leave behind.
    [Theory]
    [InlineData("_next", "patch 1")]
    [InlineData("_whole", "patch 2")]
    public void A_program_that_is_killed_at_any_write_leaves_a_whole_game(string phase, string expected) {
        Update(1);
        Leave();
        Keep("before");
        Update(2);
        Leave();
        Keep("after");
        string before = Folder + "/before/", after = Folder + "/after/";
        // Files that patch 2 adds or changes, in the order they were written, with Version.txt
        // last whatever its time. The times come from the copies that Keep has made, as File.Copy
        // keeps the time of the last write.
        string[] written = [.. Directory.GetFiles(after + "patch", "*", SearchOption.AllDirectories).Select(file => Path.GetRelativePath(after + "patch", file))
            .Where(file => !File.Exists(before + "patch/" + file)
                || !File.ReadAllBytes(before + "patch/" + file).AsSpan().SequenceEqual(File.ReadAllBytes(after + "patch/" + file)))
            .OrderBy(static file => Path.GetFileName(file) == "Version.txt").ThenBy(file => File.GetLastWriteTimeUtc(after + "patch/" + file))];
        // With too few files hardly any state between would be tried, and each file costs two more
        // starts of the game.
        Assert.InRange(written.Length, 5, 30);
        // Both ends belong to it: 0 is a program killed before the first file, and written.Length
        // one killed after the last.
        for (int count = 0; count <= written.Length; count++) {
            string state = $"{phase}, {count} of {written.Length}";
            PutBack(phase, written, count);
            string alone = Sign();                      // no server is asked
            Assert.True(alone == expected, $"{state}: {alone}");
            Leave();
            // Sign may already have tidied up what it found, so the same state is laid out again
            // for the start that does ask a server.
            PutBack(phase, written, count);
            Update(2);
            Assert.True(Sign() == "patch 2", state);
            Leave();
        }
    }

    // Patches, and what is remembered of them elsewhere.
    (string Name, string Path)[] Places => [("patch", Folder + "/patch"), ("private", Folders.Private)];

    void Keep(string name) { foreach (var place in Places) Copy(place.Path, $"{Folder}/{name}/{place.Name}"); }

    // What was there before the update. So many of its files have arrived beside that, or have left there for their places.
    void PutBack(string phase, string[] written, int count) {
        // All that an earlier round may have left has to go first, the private folder included,
        // since what is remembered there must fit the patch folder put back next.
        foreach (string folder in (string[])["/patch", "/patch_next", "/patch_whole", "/" + Path.GetRelativePath(Folder, Folders.Private)])
            if (Directory.Exists(Folder + folder))
                Directory.Delete(Folder + folder, true);
        foreach (var place in Places) Copy($"{Folder}/before/{place.Name}", place.Path);
        string beside = Folder + "/patch" + phase;
        // With "_next" the first files lie beside an untouched patch 1. With "_whole" they are
        // already in place and the rest waits beside: for 2 of 6, two are in the patch folder and
        // four in patch_whole. That folder is made even when none is left for it.
        Take(written[..count], phase == "_next" ? beside : Folder + "/patch");
        if (phase == "_whole") Take(written[count..], Directory.CreateDirectory(beside).FullName);

        void Take(string[] files, string to) {
            foreach (string file in files) {
                Directory.CreateDirectory(Path.GetDirectoryName($"{to}/{file}")!);
                File.Copy($"{Folder}/after/patch/{file}", $"{to}/{file}", true);
            }
        }
    }
}
