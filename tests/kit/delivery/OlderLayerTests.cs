/*
 * Tests the older resource layer from the first request for an asset to a whole version update,
 * with releases that are written to a local server's folder. Release makes a version and answers
 * its manifest, Start gives it to the manager, and Load or Go run frames until something has come.
 * The update tests use Update instead, which lays out three versions, runs the update routine and
 * answers its error state, and StartAgain, which stands for the next start. One test kills another
 * process in the middle of a download to see what is left. The last ones feed broken version lists
 * and file plans to the code that reads them.
 */
using System.Diagnostics;
using System.IO.Compression;
using System.Text;
using Builder;
using Client.Content;
using Delivery;
using Engine;
using Engine.Assets;
using Vexmoor;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Kit.Tests;

public sealed class OlderLayerTests : OlderTest {
    [Fact]
    public void What_is_missing_comes_with_what_it_needs_and_in_the_language_that_is_spoken() {
        var manifest = Release("1.0.0.1");
        Start(manifest);
        Assert.Equal("hello", Load("letter.bytes"));
        // Two files are here after one asset: the bundle with the letter and one that it needs.
        // The rest of the release stays on the server until it is asked for.
        Assert.Equal(2, Directory.GetFiles(AppConst.ABPath).Length);
        Assert.Equal("welcome", Load("greeting.bytes"));
        Manager.SetCurrentLanguage("korean");
        Assert.Equal("eoseo oseyo", Load("greeting.bytes"));
        Assert.Empty(Errors);
        int asked = First.Answered;
        // Asking for what is already here must not reach the server, which the unchanged count of
        // answers shows.
        Assert.Equal("hello", Load("letter.bytes"));
        Assert.Equal(asked, First.Answered);
    }

    [Fact]
    public void Who_asks_in_another_language_while_others_are_told_takes_nothing_from_them() {
        Start(Release("1.0.0.1"));
        var told = new List<string?>();
        // The first callback changes the language and asks again while the second request is still
        // to be told. Both of these then get the Korean text, and a null in the list would mean
        // that the change took the data away from one of them.
        Ask(() => {
            Manager.SetCurrentLanguage("korean");
            Ask();
        });
        Ask();
        Go(() => told.Count == 3);
        Assert.Equal(["welcome", "eoseo oseyo", "eoseo oseyo"], told);
        Assert.Empty(Errors);

        void Ask(Action? then = null) => Manager.AsyncLoadAsset("greeting.bytes", callback: found => {
            told.Add(found.GetProviderDataById(found.CurProviderPoint)!.GetDataObject() is byte[] bytes ? Encoding.UTF8.GetString(bytes) : null);
            then?.Invoke();
        });
    }

    [Fact]
    public void Who_waits_while_an_update_comes_gets_what_was_asked_for() {
        Start(Release("1.0.0.1"));
        string? told = null;
        // This request is still waiting when the next manifest is set. It gets "hello" from the
        // release it was made under, while the Load after it already gets "good day".
        Manager.AsyncLoadAsset("letter.bytes", callback: found =>
            told = Encoding.UTF8.GetString((byte[])found.GetProviderDataById(found.CurProviderPoint)!.GetDataObject()!));
        Manager.SetManifest(Release("1.0.0.2", "good day"));
        Go(() => told != null);
        Assert.Equal(("hello", "good day"), (told, Load("letter.bytes")));
        // Merging into the manifest in use has to take effect as well, without another call of
        // SetManifest.
        Manager.manifest!.Merge(Release("1.0.0.3", "good evening"));
        Assert.Equal("good evening", Load("letter.bytes"));
        Assert.Empty(Errors);
    }

    [Fact]
    public void A_file_that_no_server_has_right_is_named_and_nothing_waits_for_it() {
        Start(Release("1.0.0.1"));
        First.Misbehave(DeliveryFault.WrongBytes);
        Second.Misbehave(DeliveryFault.WrongBytes);
        Assert.Null(Load("paper.bytes"));
        Assert.Contains(Errors, static text => text.Contains("Download file") && text.Contains("failed"));
        Assert.Empty(Directory.GetFiles(AppConst.ABPath));
        // The failure must not stick to the name: once the servers are good again, the same
        // request brings the file.
        First.Misbehave(DeliveryFault.None, 0);
        Second.Misbehave(DeliveryFault.None, 0);
        Assert.Equal("white", Load("paper.bytes"));
    }

    [Fact]
    public void The_kit_reads_all_forms_of_what_it_wrote() {
        string whole = Release("1.0.0.1").ToString();
        foreach (string file in (string[])["manifest", "common.manifest", "common_index.manifest"]) {
            string text = OlderManifests.Read($"{Platform}/1.0.0.1/{file}")!.ToString();
            Assert.StartsWith(text, whole);             // the first of the slots, or all
        }
        // Text that is no manifest gives null and no exception, so callers have to check the
        // answer.
        File.WriteAllText(Platform + "/1.0.0.1/common.manifest", "no manifest");
        Assert.Null(OlderManifests.Read(Platform + "/1.0.0.1/common.manifest"));
    }

    /// <summary>
    /// The larger film comes in parts, and the second part's file is the sign that it has begun.
    /// The smaller one is watched under its own name. KILL gives the program no chance to tidy up,
    /// while TERM lets it end by itself with exit code 0.
    /// </summary>
    [Theory]
    [InlineData(16_000_000, "film.part2", "KILL")]
    [InlineData(4_000_000, "film", "KILL")]
    [InlineData(4_000_000, "film", "TERM")]
    public void What_has_come_of_a_file_outlives_the_program(int length, string begun, string signal) {
        byte[] film = new byte[length];
        // The fixed seed gives the same bytes in each run, so a failure can be repeated.
        new Random(2).NextBytes(film);
        Directory.CreateDirectory(Platform + "/1/common");
        File.WriteAllBytes(Platform + "/1/common/film", film);
        string md5 = Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(film));

        First.Misbehave(DeliveryFault.SilentBody, 1);   // so that it is surely in the middle
        // These are the arguments of another process, which downloads into the folders of this
        // test. What it leaves there can be continued here afterwards.
        string[] words = [typeof(DownloadVictim).Assembly.Location, Folder + "/victim", AppConst.ABPath, AppConst.RemotePath, First.Address, md5, $"{length}"];
        var arriving = new FileInfo($"{AppConst.RemotePath}/{begun}");
        using (var victim = Process.Start(new ProcessStartInfo("dotnet", words) { RedirectStandardOutput = true })!) {
            // The output is redirected, so somebody has to read it. Otherwise a full pipe could
            // block the victim before it has downloaded anything.
            victim.OutputDataReceived += static (_, _) => { };
            victim.BeginOutputReadLine();
            // The wait also ends when the victim has exited, so that the next assertion reports it
            // at once. Refresh is needed because FileInfo remembers the length it has seen.
            Waiting.Until(() => {
                arriving.Refresh();
                return victim.HasExited || arriving is { Exists: true, Length: > 0 };
            });
            Assert.False(victim.HasExited);
            using (var kill = Process.Start("kill", ["-" + signal, $"{victim.Id}"])) kill.Ends();
            Assert.Equal(signal == "TERM", victim.Ends() == 0);
        }
        Assert.False(File.Exists(AppConst.ABPath + "/film"));
        // The sum of what lies in the download folder is what survived, whether in one file or in
        // several parts.
        long there = new DirectoryInfo(AppConst.RemotePath).EnumerateFiles().Sum(static file => file.Length);
        Assert.NotEqual(0, there % DownloadConst.ChunkSize);            // the last one is half a piece

        // The victim's own download has already been counted by the servers, so the count has to
        // start here.
        long sent = First.Sent + Second.Sent;
        var meta = new FileMeta { name = "film", longName = "film", md5 = md5, len = (uint)length };
        int ended = 0;
        // Two requests for the same file have to end with two callbacks, yet the bytes are sent
        // once.
        for (int i = 0; i < 2; i++) Manager.Downloads.DownLoad(meta, "common", true, _ => ended++);
        Go(() => ended == 2);
        Assert.True(meta.loaded);
        Assert.Equal(film, File.ReadAllBytes(AppConst.ABPath + "/film"));
        // Exactly the missing bytes are sent, no more: nothing that outlived the process is
        // fetched again.
        Assert.Equal(length - there, First.Sent + Second.Sent - sent);
        Assert.Empty(Errors);
    }

    // From the first version to the third, while the first one's manifests are there.
    VersionUpdateSystem.UpdateState Update(List<VersionUpdateSystem.UpdateState>? states = null) {
        Release("1.0.0.1");
        ZipFile.CreateFromDirectory(Platform + "/1.0.0.1", Path.Combine(AppConst.StreamABPath, AppConst.BundleManifestZip));          // came with the game
        foreach (string file in Directory.GetFiles(Platform + "/1.0.0.1", "*.manifest")) File.Copy(file, Path.Combine(AppConst.ABPath, Path.GetFileName(file)));
        Release("1.0.0.2", "good day");
        Release("1.0.0.3", "good evening", "anchor");             // from here on the index is another, too
        File.WriteAllText(Folder + "/delivery/patchlist.json",
            $$"""{ "code": 0, "data": { "hotfix_version": "1.0.0.3", "cdn_list": ["{{First.Address}}", "http://elsewhere"] } }""");
        var update = new VersionUpdateSystem();
        bool isOver = false;
        update.UpdateEvent += state => {
            states?.Add(state);
            // A folder with the name of the file makes writing it fail at the moment of saving.
            // After that File.Exists is false for this path, so it happens once even if the state
            // comes again.
            if (state == VersionUpdateSystem.UpdateState.SaveInfo && Obstacle is { } path && File.Exists(path)) {
                File.Delete(path);
                Directory.CreateDirectory(path);
            }
        };
        update.FinishEvent += () => isOver = true;
        // The update is a routine that goes on from frame to frame, so it needs a component in a
        // scene to run on, and Go to let the frames pass.
        new Engine.Scenes.SceneObject("Update").Add<Routines>().StartRoutine(
            update.StartVersionUpdate(new() { version_url = [First.Address + "/patchlist.json"], package_env = "test" }));
        Go(() => isOver);
        return update.ErrorState;
    }

    string? Obstacle;                                   // where a file can't be written

    /// <summary>
    /// Init just begins the work and the event comes some frames later, so it is early enough to
    /// subscribe after the call. Nothing is loaded before the event.
    /// </summary>
    void StartAgain() {
        bool isReady = false;
        Manager.Init();
        Manager.OnVersionReady += () => isReady = true;
        Go(() => isReady);
    }

    [Fact]
    public void An_update_leads_over_all_versions_between() {
        var states = new List<VersionUpdateSystem.UpdateState>();
        Assert.Equal(VersionUpdateSystem.UpdateState.None, Update(states));
        Assert.Equal("1.0.0.3", VersionManager.Instance.localAppVersion.GetShowVersion());
        Assert.Equal([VersionUpdateSystem.UpdateState.Downloading, VersionUpdateSystem.UpdateState.SaveInfo, VersionUpdateSystem.UpdateState.Finish],
            states[^3..]);

        int sent = First.Answered;
        StartAgain();
        Assert.Equal("good evening", Load("letter.bytes"));
        // The update has already brought the new files, so the next start may cost one request at
        // most.
        Assert.True(First.Answered <= sent + 1, "only the paper, which has not changed since the first version, was still missing");
    }

    [Fact]
    public void An_update_that_stops_between_its_manifests_goes_on_with_the_next_start() {
        Obstacle = Path.Combine(AppConst.ABPath, "common_index.manifest");
        Assert.Equal(VersionUpdateSystem.UpdateState.SaveInfo, Update());
        // The local version stays at the old one as long as the manifests are not complete, though
        // a part of them may already be new.
        Assert.Equal("1.0.0.1", VersionManager.Instance.localAppVersion.GetShowVersion());
        Directory.Delete(Obstacle);
        // The failed update has left its errors. Clearing them makes the last assertion speak for
        // the new start alone.
        Errors.Clear();
        StartAgain();
        Assert.Equal("good evening", Load("letter.bytes"));
        Assert.Equal("1.0.0.3", Manager.manifestVersion.GetShowVersion());
        Assert.Empty(Errors);
    }

    [Fact]
    public void An_update_while_the_manager_works_is_seen_at_once() {
        StartAgain();
        Manager.SetManifest(Release("1.0.0.1"));
        int ready = 0;
        Manager.OnVersionReady += () => ready++;
        Manager.SetCurrentLanguage("korean");
        Assert.Equal("hello", Load("letter.bytes"));
        bool isHeld = false;
        // The handle is not given back, so the old letter is still in use while the update
        // replaces it.
        Manager.AsyncLoadAsset("letter.bytes", callback: _ => isHeld = true);
        Go(() => isHeld);
        Assert.Equal(VersionUpdateSystem.UpdateState.None, Update());
        // The event has to come once for this update. The Load after it then gets the new text in
        // spite of the old handle, and the language stays as it was chosen.
        Go(() => ready == 1);
        Assert.Equal("good evening", Load("letter.bytes"));
        Assert.Equal("korean", Manager.GetCurrentLanguage());
    }

    /// <summary>
    /// An empty list ends the update without a fault. An entry without a patch stops it when the
    /// download is prepared, and one whose patch is null is refused when the list is read. In each
    /// case the local version stays at 1.0.0.1.
    /// </summary>
    [Theory]
    [InlineData("""{ "versions": [] }""", VersionUpdateSystem.UpdateState.None)]
    [InlineData("""{ "versions": [ { "version": "1.0.0.3", "lastVersion": "1.0.0.1" } ] }""", VersionUpdateSystem.UpdateState.WaitForDown)]
    [InlineData("""{ "versions": [ { "version": "1.0.0.3", "patch": null } ] }""", VersionUpdateSystem.UpdateState.ReqVersionTree)]
    public void Lists_without_files_make_no_newer_version(string tree, VersionUpdateSystem.UpdateState fault) {
        Directory.CreateDirectory(Platform + "/1.0.0.3");
        File.WriteAllText($"{Platform}/1.0.0.3/{AppConst.PatchTree}", tree);
        // The list is signed over exactly the bytes that were written, so it is its content that
        // is judged and not its signature.
        File.WriteAllBytes($"{Platform}/1.0.0.3/{AppConst.PatchTree}.sig", new PatchKeys().Sign(Encoding.UTF8.GetBytes(tree)));
        File.WriteAllText(Folder + "/delivery/patchlist.json", """{ "data": { "hotfix_version": "1.0.0.3" } }""");
        var update = new VersionUpdateSystem();
        bool isOver = false;
        var told = VersionUpdateSystem.UpdateState.None;
        update.FinishEvent += () => isOver = true;
        // Either event ends the wait. If the update finishes without a fault, told keeps None,
        // which is what the first case expects.
        update.ErrorEvent += (state, _, _) => (told, isOver) = (state, true);
        new Engine.Scenes.SceneObject("Update").Add<Routines>().StartRoutine(
            update.StartVersionUpdate(new() { version_url = [First.Address + "/patchlist.json"], package_env = "test" }));
        Go(() => isOver);
        Assert.Equal((fault, "1.0.0.1"), (told, VersionManager.Instance.localAppVersion.GetShowVersion()));
    }

    /// <summary>
    /// Each step is written as version&lt;lastVersion, and blanks separate the steps. The first
    /// case leads back to a version that isn't in the list, the second runs in a circle, and the
    /// third has no entry for the version that is wanted.
    /// </summary>
    [Theory]
    [InlineData("1.0.0.3<1.0.0.2", "1.0.0.2, which is not listed")]
    [InlineData("1.0.0.2<1.0.0.3 1.0.0.3<1.0.0.2", "1.0.0.3, which is not older")]
    [InlineData("1.0.0.2<", "no way leads to version 1.0.0.3")]
    public void A_broken_way_is_refused(string versions, string fault) {
        var steps = versions.Split(' ').Select(static text => text.Split('<')).Select(static v => new VersionInfo { version = v[0], lastVersion = v[1] });
        var tree = new VersionInfoTree { versions = [.. steps] };
        Assert.Contains(fault, Assert.Throws<InvalidDataException>(() =>
            VersionUpdateInfo.AnalyzeVersionInfo(Engine.Json.Write(tree), new("1.0.0.1"), new("1.0.0.3"))).Message);
    }

    [Fact]
    public void Files_that_lie_over_each_other_are_refused_and_equal_ones_come_once() {
        VersionData File(string name, uint offset, uint len, string md5 = "") => new(name, offset, len, md5, "1.0.0.2");
        List<VersionInfo> chain = [new() { version = "1.0.0.2" }];
        // a (0 to 10) and b (10 to 15) touch and become one range, c stays apart, twin has the
        // place and md5 of a and adds no range, and the empty file adds nothing.
        var plan = VersionUpdateInfo.MergeDownLoadData(chain, new() {
            ["1.0.0.2"] = [File("c", 20, 5), File("a", 0, 10, "x"), File("b", 10, 5), File("twin", 0, 10, "x"), File("none", 0, 0)]
        }, out long total);
        // Size holds the end of a range here and not its length: c starts at 20 with 5 bytes and
        // gives 20-25. The total counts twin as well, 10 + 5 + 5 + 10 = 30, though the ranges
        // cover 20 bytes.
        Assert.Equal((30, "0-15 20-25"), ((int)total, string.Join(' ', plan.Select(static range => $"{range.Source.offset}-{range.Source.size}"))));
        // b starts at 5 inside a, which ends at 10, and isn't the same file, so the plan is
        // refused with both names in the message.
        Assert.Contains("b lies over a", Assert.Throws<InvalidDataException>(() =>
            VersionUpdateInfo.MergeDownLoadData(chain, new() { ["1.0.0.2"] = [File("a", 0, 10), File("b", 5, 10)] }, out _)).Message);
    }

    sealed class Routines : Engine.Scenes.Component;
}
