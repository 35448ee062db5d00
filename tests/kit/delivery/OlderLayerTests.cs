using System.Diagnostics;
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
        Assert.Equal(2, Directory.GetFiles(AppConst.ABPath).Length);
        Assert.Equal("welcome", Load("greeting.bytes"));
        Manager.SetCurrentLanguage("korean");
        Assert.Equal("eoseo oseyo", Load("greeting.bytes"));
        Assert.Empty(Errors);
        int asked = First.Answered;
        Assert.Equal("hello", Load("letter.bytes"));
        Assert.Equal(asked, First.Answered);
    }

    [Fact]
    public void A_file_that_no_server_has_right_is_named_and_nothing_waits_for_it() {
        Start(Release("1.0.0.1"));
        First.Misbehave(DeliveryFault.WrongBytes);
        Second.Misbehave(DeliveryFault.WrongBytes);
        Assert.Null(Load("paper.bytes"));
        Assert.Contains(Errors, static text => text.Contains("Download file") && text.Contains("failed"));
        Assert.Empty(Directory.GetFiles(AppConst.ABPath));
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
        File.WriteAllText(Platform + "/1.0.0.1/common.manifest", "no manifest");
        Assert.Null(OlderManifests.Read(Platform + "/1.0.0.1/common.manifest"));
    }

    [Fact]
    public void Pieces_of_a_large_file_outlive_a_program_that_is_killed() {
        byte[] film = new byte[16_000_000];
        new Random(2).NextBytes(film);
        Directory.CreateDirectory(Platform + "/1/common");
        File.WriteAllBytes(Platform + "/1/common/film", film);
        string md5 = Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(film));

        First.Misbehave(DeliveryFault.SilentBody, 1);   // so that it is surely in the middle
        string[] words = [typeof(DownloadVictim).Assembly.Location, Folder + "/victim", AppConst.ABPath, AppConst.RemotePath, First.Address, md5, $"{film.Length}"];
        int whole = film.Length / 2 / DownloadConst.ChunkSize;
        var begun = new FileInfo($"{AppConst.RemotePath}/film.part{whole}");
        using (var victim = Process.Start(new ProcessStartInfo("dotnet", words) { RedirectStandardOutput = true })!) {
            victim.OutputDataReceived += static (_, _) => { };
            victim.BeginOutputReadLine();
            Assert.True(SpinWait.SpinUntil(() => {
                Thread.Sleep(20);
                begun.Refresh();
                return victim.HasExited || begun is { Exists: true, Length: > 0 };
            }, DownloadVictim.LongestLife));
            Assert.False(victim.HasExited);
            victim.Kill();
            victim.WaitForExit();
        }
        Assert.False(File.Exists(AppConst.ABPath + "/film"));

        long sent = First.Sent + Second.Sent;
        var meta = new FileMeta { name = "film", longName = "film", md5 = md5, len = (uint)film.Length };
        int ended = 0;
        for (int i = 0; i < 2; i++) Manager.Downloads.DownLoad(meta, "common", true, _ => ended++);
        Go(() => ended == 2);
        Assert.True(meta.loaded);
        Assert.Equal(film, File.ReadAllBytes(AppConst.ABPath + "/film"));
        Assert.Equal(film.Length - whole * DownloadConst.ChunkSize, First.Sent + Second.Sent - sent);
        Assert.Empty(Errors);
    }

    [Fact]
    public void An_update_leads_over_all_versions_between() {
        Release("1.0.0.1");
        foreach (string file in Directory.GetFiles(Platform + "/1.0.0.1", "*.manifest")) File.Copy(file, Path.Combine(AppConst.ABPath, Path.GetFileName(file)));         // came with the game
        Release("1.0.0.2", "good day");
        Release("1.0.0.3", "good evening");
        File.WriteAllText(Folder + "/delivery/patchlist.json", $$"""{ "code": 0, "data": { "hotfix_version": "1.0.0.3", "cdn_list": ["{{First.Address}}", "http://elsewhere"] } }""");
        var states = new List<VersionUpdateSystem.UpdateState>();
        var update = new VersionUpdateSystem();
        bool isOver = false;
        update.UpdateEvent += states.Add;
        update.FinishEvent += () => isOver = true;
        var host = new Engine.Scenes.SceneObject("Update").Add<Routines>();
        host.StartRoutine(update.StartVersionUpdate(new() { version_url = [First.Address + "/patchlist.json"], package_env = "test" }));
        Go(() => isOver);
        Assert.Equal(VersionUpdateSystem.UpdateState.None, update.ErrorState);
        Assert.Equal("1.0.0.3", VersionManager.Instance.localAppVersion.GetShowVersion());
        Assert.Equal([VersionUpdateSystem.UpdateState.Downloading, VersionUpdateSystem.UpdateState.SaveInfo, VersionUpdateSystem.UpdateState.Finish], states[^3..]);

        int sent = First.Answered;
        Manager.Init();
        bool isReady = false;
        Manager.OnVersionReady += () => isReady = true;
        Go(() => isReady);
        Assert.Equal("good evening", Load("letter.bytes"));
        Assert.True(First.Answered <= sent + 1, "only the paper, which has not changed since the first version, was still missing");
    }

    [Theory]
    [InlineData("""{ "versions": [] }""", VersionUpdateSystem.UpdateState.None)]
    [InlineData("""{ "versions": [ { "version": "1.0.0.3", "lastVersion": "1.0.0.1" } ] }""", VersionUpdateSystem.UpdateState.WaitForDown)]
    [InlineData("""{ "versions": [ { "version": "1.0.0.3", "patch": null } ] }""", VersionUpdateSystem.UpdateState.ReqVersionTree)]
    public void Lists_without_files_make_no_newer_version(string tree, VersionUpdateSystem.UpdateState fault) {
        Directory.CreateDirectory(Platform + "/1.0.0.3");
        File.WriteAllText($"{Platform}/1.0.0.3/{AppConst.PatchTree}", tree);
        File.WriteAllBytes($"{Platform}/1.0.0.3/{AppConst.PatchTree}.sig", new PatchKeys().Sign(Encoding.UTF8.GetBytes(tree)));
        File.WriteAllText(Folder + "/delivery/patchlist.json", """{ "data": { "hotfix_version": "1.0.0.3" } }""");
        var update = new VersionUpdateSystem();
        bool isOver = false;
        var told = VersionUpdateSystem.UpdateState.None;
        update.FinishEvent += () => isOver = true;
        update.ErrorEvent += (state, _, _) => (told, isOver) = (state, true);
        new Engine.Scenes.SceneObject("Update").Add<Routines>().StartRoutine(update.StartVersionUpdate(new() { version_url = [First.Address + "/patchlist.json"], package_env = "test" }));
        Go(() => isOver);
        Assert.Equal((fault, "1.0.0.1"), (told, VersionManager.Instance.localAppVersion.GetShowVersion()));
    }

    [Theory]
    [InlineData("1.0.0.3<1.0.0.2", "1.0.0.2, which is not listed")]
    [InlineData("1.0.0.2<1.0.0.3 1.0.0.3<1.0.0.2", "1.0.0.3, which is not older")]
    [InlineData("1.0.0.2<", "no way leads to version 1.0.0.3")]
    public void A_broken_way_is_refused(string versions, string fault) {
        var tree = new VersionInfoTree { versions = [.. versions.Split(' ').Select(static text => text.Split('<')).Select(static v => new VersionInfo { version = v[0], lastVersion = v[1] })] };
        Assert.Contains(fault, Assert.Throws<InvalidDataException>(() => VersionUpdateInfo.AnalyzeVersionInfo(Engine.Json.Write(tree), new("1.0.0.1"), new("1.0.0.3"))).Message);
    }

    [Fact]
    public void Files_that_lie_over_each_other_are_refused_and_equal_ones_come_once() {
        VersionData File(string name, uint offset, uint len, string md5 = "") => new(name, offset, len, md5, "1.0.0.2");
        List<VersionInfo> chain = [new() { version = "1.0.0.2" }];
        var plan = VersionUpdateInfo.MergeDownLoadData(chain, new() { ["1.0.0.2"] = [File("c", 20, 5), File("a", 0, 10, "x"), File("b", 10, 5), File("twin", 0, 10, "x"), File("none", 0, 0)] }, out long total);
        Assert.Equal((30, "0-15 20-25"), ((int)total, string.Join(' ', plan.Select(static range => $"{range.Source.offset}-{range.Source.size}"))));
        Assert.Contains("b lies over a", Assert.Throws<InvalidDataException>(() => VersionUpdateInfo.MergeDownLoadData(chain, new() { ["1.0.0.2"] = [File("a", 0, 10), File("b", 5, 10)] }, out _)).Message);
    }

    sealed class Routines : Engine.Scenes.Component;
}
