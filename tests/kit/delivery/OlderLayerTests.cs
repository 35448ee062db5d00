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

public sealed class OlderLayerTests : DownloadTest {
    readonly string before = AppConst.ABPath;
    readonly PatchKeys keys = new();
    readonly string platform;

    static ResourceManager Manager => ResourceManager.Instance;

    public OlderLayerTests() {
        AppConst.ABPath = Directory.CreateDirectory(Folder + "/user/abs").FullName;
        platform = Folder + "/delivery/android";
        keys.WritePublicHalf(Folder);
        VersionManager.Instance.localAppVersion = new("1.0.0.1");
        CdnNetManager.Instance.SetConnectCdnUrl([First.Address, Second.Address]);
    }

    public override void Dispose() {
        Manager.Uninit();
        AppConst.ABPath = before;
        CdnNetManager.Instance.SetConnectCdnUrl(null);
        VersionManager.Instance.localAppVersion = default;
        base.Dispose();
    }

    static byte[] Bundle(string name, params (string Name, string Text)[] texts) {
        var writer = new BundleWriter(name);
        foreach (var (asset, text) in texts) writer.Add(asset, asset, typeof(TextAsset), Encoding.UTF8.GetBytes(text));
        var made = new MemoryStream();
        writer.Save(made);
        return made.ToArray();
    }

    ResourceManifest Release(string version, string greeting = "hello") {
        var release = new OlderRelease(platform, keys);
        release.Add("common", "letters", Bundle("letters", ("letter.bytes", greeting)), "paper");
        release.Add("common", "paper", Bundle("paper", ("paper.bytes", "white")));
        release.Add("english", "greeting.english", Bundle("greeting", ("greeting.bytes", "welcome")));
        release.Add("korean", "greeting.korean", Bundle("greeting", ("greeting.bytes", "eoseo oseyo")));
        return release.Write(version);
    }

    static void Go(Func<bool> until) => Run(() => {
        Manager.PreUpdate();
        Manager.Update(Time.RealDelta);
        Manager.UpdateEnd();
        return until();
    });

    void Start(ResourceManifest manifest) {
        Manager.Init();
        Manager.SetManifest(manifest);
        manifest.SetCurrentLanguage("english");
    }

    string? Load(string name) {
        string? text = null;
        bool isDone = false;
        var handle = Manager.AsyncLoadAsset(name, callback: found => {
            text = found.GetProviderDataById(found.CurProviderPoint)!.GetDataObject() is byte[] bytes ? Encoding.UTF8.GetString(bytes) : null;
            isDone = true;
        });
        Assert.False(handle.IsMiss(), string.Join('\n', Errors));
        Go(() => isDone);
        Assert.True(ResHandlerPool.Instance.RecycleProvider(handle.CurProviderPoint));
        return text;
    }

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
            string text = OlderManifests.Read($"{platform}/1.0.0.1/{file}")!.ToString();
            Assert.StartsWith(text, whole);             // the first of the slots, or all
        }
        File.WriteAllText(platform + "/1.0.0.1/common.manifest", "no manifest");
        Assert.Null(OlderManifests.Read(platform + "/1.0.0.1/common.manifest"));
    }

    [Fact]
    public void Pieces_of_a_large_file_outlive_the_program() {
        byte[] film = new byte[6_000_000];
        new Random(2).NextBytes(film);
        Directory.CreateDirectory(platform + "/1/common");
        File.WriteAllBytes(platform + "/1/common/film", film);
        Directory.CreateDirectory(AppConst.RemotePath);
        File.WriteAllBytes(AppConst.RemotePath + "/film.part0", film[..DownloadConst.ChunkSize]);           // what a killed program has left
        var meta = new FileMeta { name = "film", longName = "film", md5 = Convert.ToHexStringLower(System.Security.Cryptography.MD5.HashData(film)), len = (uint)film.Length };
        int ended = 0;
        for (int i = 0; i < 2; i++) Manager.Downloads.DownLoad(meta, "common", true, _ => ended++);
        Go(() => ended == 2);
        Assert.True(meta.loaded);
        Assert.Equal(film, File.ReadAllBytes(AppConst.ABPath + "/film"));
        Assert.Equal(film.Length - DownloadConst.ChunkSize, First.Sent + Second.Sent);
        Assert.Empty(Errors);
    }

    [Fact]
    public void An_update_leads_over_all_versions_between() {
        Release("1.0.0.1");
        foreach (string file in Directory.GetFiles(platform + "/1.0.0.1", "*.manifest")) File.Copy(file, Path.Combine(AppConst.ABPath, Path.GetFileName(file)));         // came with the game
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
