/*
 * Tests the single pieces of the older resource layer: loaders that count their files, texts and
 * mapped files without a bundle, jobs that cut and join large files, zipped packages, bytes behind
 * an address, the bundles of the first picture, timing and build marks. The usual path is to put
 * content into the server's folder, describe it in a manifest or a list, give that to the manager
 * with Start or OnLoadDynamicInfoFinish, and run frames with Go until a callback has set a local
 * variable. MakePackages serves the package tests and also removes the local record of packages,
 * so it has to run before the manager is to find them missing. Several tests call Uninit and then
 * Init for a new start.
 */
using System.IO.Compression;
using System.Security.Cryptography;
using System.Text;
using Delivery;
using Dependency.Vexmoor.Resource.Editor.BuildTools.FirstPackageTools;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Engine.Graphics;
using Vexmoor;
using Vexmoor.ZkAsset;
using ZkAsset;

namespace Kit.Tests;

public sealed class OlderPiecesTests : OlderTest {
    /// <summary>
    /// Answers null as long as the data isn't there or isn't bytes, so it can serve as the
    /// condition of a wait.
    /// </summary>
    static string? TextOf(ResHandle handle) =>
        handle.GetProviderDataById(handle.CurProviderPoint)!.GetDataObject() is byte[] bytes ? Encoding.UTF8.GetString(bytes) : null;

    [Fact]
    public void A_loader_knows_how_far_its_files_are_and_when_all_have_come() {
        var manifest = Release("1.0.0.1");
        Start(manifest);
        using var loader = new Loader("harbour");
        List<long>? told = null;
        loader.BeginRecord(true);
        // A record can't be opened inside another one, and the loader can't be disposed before
        // EndRecord has closed it.
        Assert.Throws<InvalidOperationException>(() => loader.BeginRecord(true));
        var handles = loader.LoadGroup(".bytes");
        Assert.Equal(["letter.bytes", "paper.bytes", "greeting.bytes"], loader.GetResources());
        Assert.True(Loader.GetResourcesNum()["paper.bytes"] > 0);
        Assert.Throws<InvalidOperationException>(loader.Dispose);
        loader.EndRecord();
        loader.OnFinish(ids => told = ids);
        long size = loader.GetSize();
        // No frame has passed since the request, so nothing is finished and the size still to come
        // is the whole size. After the wait the two have changed places.
        Assert.Equal((0, 3, 0.0, size, 0L),
            (loader.GetFinishedCount(), loader.GetTotalCount(), loader.GetProgress(), loader.GetDownSize(), loader.GetFinishedSize()));
        Go(() => told != null);
        // Both sides are sorted, because the files may finish in another order than they were
        // asked for.
        Assert.Equal(handles.Select(static handle => handle.CurProviderPoint).Order(), told!.Order());
        Assert.Equal((3, 1.0, 0L, size), (loader.GetFinishedCount(), loader.GetProgress(), loader.GetDownSize(), loader.GetFinishedSize()));
        Assert.Same(loader, ResourceManager.GetLoader("harbour"));

        // What is given back is no longer waited for.
        told = null;
        // With false the record goes on from the earlier one. The total of 3 loses the handle that
        // is given back, gains the new letter and loses it again, which leaves 2.
        loader.BeginRecord(false);
        Manager.ReleaseAsset((int)handles[0].GetHandlerId());
        var dropped = Manager.AsyncLoadAsset("letter.bytes");
        loader.EndRecord();
        loader.OnFinish(ids => told = ids);
        Assert.Null(told);
        // Giving back the last open request ends the wait within this very call. No frame runs
        // between it and the assertion.
        Manager.ReleaseAsset((int)dropped.GetHandlerId());
        Assert.Single(told!);
        Assert.Equal((2, 1.0), (loader.GetTotalCount(), loader.GetProgress()));

        // Another language comes without changing the one that is spoken.
        Manager.ReleaseAsset((int)handles[2].GetHandlerId());
        // The language that is given here holds for this load alone, and the manifest still
        // answers English afterwards.
        var greeting = Assert.Single(loader.LoadGroup("greeting.bytes", "korean"));
        Go(greeting.Ready);
        Go(() => TextOf(greeting) != null);
        Assert.Equal(("eoseo oseyo", "english"), (TextOf(greeting), manifest.GetCurrentLanguage()));
        Assert.Empty(Errors);
    }

    [Fact]
    public void A_text_is_told_of_when_its_file_is_here() {
        byte[] text = "ahoy"u8.ToArray();
        var meta = new FileMeta {
            name = "ahoy", variantName = "ahoy", md5 = Convert.ToHexStringLower(MD5.HashData(text)), len = (uint)text.Length,
            fileNames = ["ahoy.txt"], loadTypes = [(ushort)LoadType.Txt]
        };
        Directory.CreateDirectory(Platform + "/1/common");
        // On the server the file lies under its md5, while the game asks for it by the name in
        // fileNames.
        File.WriteAllBytes($"{Platform}/1/common/{meta.md5}", text);
        Start(new(1, new Dictionary<string, AssetManifestSlot> {
            ["common"] = new("common", [meta], [], [], AssetManifestSlot.NumberNames([meta])),
            ["english"] = new("english", [], [], [], [])
        }));
        string? read = null;
        // The text is read inside the callback, as the file is sure to be on the disk by then.
        Manager.AsyncLoadAsset("ahoy.txt", callback: _ => read = Manager.LoadStringFromFile("ahoy.txt"));
        Go(() => read != null);
        Assert.Equal("ahoy", read);
        Assert.Empty(Errors);
    }

    /// <summary>A text is read by its name when it has come, and so in the language of then.</summary>
    [Theory]
    [InlineData(LoadType.Txt, "korean")]
    [InlineData(LoadType.MMapFile, "english")]
    public unsafe void A_file_without_a_bundle_comes_in_another_language_when_it_is_asked_for_again(LoadType type, string first) {
        Start(new(1, new Dictionary<string, AssetManifestSlot> { ["english"] = Slot("english"), ["korean"] = Slot("korean") }));
        var read = new List<string>();
        Ask();
        // No frame has run, so the first request is still waiting. Its callback reads the text by
        // name and finds the Korean one, whereas the mapped file belongs to the handle and stays
        // English.
        Manager.SetCurrentLanguage("korean");
        Go(() => read.Count == 1);
        Ask();
        Go(() => read.Count == 2);
        Assert.Equal([first, "korean"], read);
        Assert.Empty(Errors);

        void Ask() => Manager.AsyncLoadAsset("words", callback: found => {
            var file = found.GetProviderDataById(found.CurProviderPoint)!.GetMMapPtr();
            // The mapped bytes carry no end mark, so the size has to go along with the pointer.
            read.Add(type == LoadType.Txt ? Manager.LoadStringFromFile("words") : Encoding.UTF8.GetString((byte*)file.mmapPtr, file.size));
        });
        // Both slots call their file "words" and differ in the name on the server, such as
        // words.korean. The length in characters serves as the length in bytes because the text is
        // plain ASCII.
        AssetManifestSlot Slot(string language) {
            File.WriteAllText($"{Directory.CreateDirectory($"{Platform}/1/{language}")}/words.{language}", language);
            var meta = new FileMeta {
                name = "words." + language, variantName = "words", len = (uint)language.Length, fileNames = ["words"], loadTypes = [(ushort)type]
            };
            return new(language, [meta], [], [], AssetManifestSlot.NumberNames([meta]));
        }
    }

    [Fact]
    public void Resources_can_be_loaded_at_once_and_copied_later() {
        var manifest = Release("1.0.0.1");
        Start(manifest);
        // After the restart nothing is held in memory, but the files stay on the disk. That lets
        // the loader further down work without a server.
        foreach (string name in (string[])["letter.bytes", "paper.bytes"]) Load(name);           // so that their files are here
        Manager.RestartLoader();
        Manager.SetAsyncMaxCount(-1);
        var letter = Manager.AsyncLoadAsset("letter.bytes");
        using var loader = new Vexmoor.ZkAsset.AssetLoader();
        var info = new AssetInfo("letter.bytes", "letter.bytes", LoadType.Bytes, RefInfoPriority.Normal, null, "common");
        loader.LoadInfo(info);
        // The elements are evaluated from left to right, and the test relies on it. The weight is
        // 5 before, LoadSynNum(4) loads the piece whole though it weighs more than was asked for
        // and answers 5, and then nothing is left.
        Assert.Equal((5, 5, 0), (loader.GetWeight(), loader.LoadSynNum(4), loader.GetWeight()));
        Assert.Equal("hello", Encoding.UTF8.GetString((byte[])info.GetObject("letter.bytes", LoadType.Bytes)!));
        // The manager's own request for the same letter isn't disturbed by the second loader and
        // comes in its usual way.
        Go(() => TextOf(letter) == "hello");
        Assert.Empty(Errors);

        int told = 0;
        var writer = new BundleWriter("lamps");
        writer.Add("lamp", "lamp", typeof(ObjectTemplate), """{ "name": "Lamp" }"""u8);
        // The stream has to be closed before the bundle is opened from the same path in the next
        // line.
        using (var to = File.Create(Folder + "/lamps.bundle")) writer.Save(to);
        info.SetAsset(Engine.Assets.Bundle.Open(Folder + "/lamps.bundle")!.Load<ObjectTemplate>("lamp"));
        // The callback gets back the number that was passed in, together with an inactive copy. An
        // active copy would set -1, and the wait for 7 would not succeed.
        info.GetSceneNodeAsync("lamp", 7, (number, copy) => told = copy.Active ? -1 : number);
        // The copy isn't made within the call itself but in a later frame.
        Assert.Equal(0, told);
        Go(() => told == 7);
    }

    [Fact]
    public void What_fails_again_after_a_restart_can_still_be_asked_for() {
        var manifest = Release("1.0.0.1");
        Start(manifest);
        string file = Path.Combine(AppConst.ABPath, manifest.GetFileMeta("letters")!.GetLongName());
        // The file has the right name and a wrong content, so opening it as a bundle fails.
        File.WriteAllText(file, "no bundle");
        // This handle is not given back, so the restart loads it again and fails a second time.
        var kept = Manager.AsyncLoadAsset("letter.bytes");
        Go(kept.Ready);
        Manager.RestartLoader();
        int frames = 0;
        // About a hundred frames give the repeated load time to fail before the same asset is
        // asked for anew.
        Go(() => ++frames > 100);
        Assert.Null(Load("letter.bytes"));
        // Without the broken file the bundle comes from the server, which shows that the two
        // failures have left nothing that blocks the name.
        File.Delete(file);
        Assert.Equal("hello", Load("letter.bytes"));
    }

    [Fact]
    public void A_large_file_can_be_fetched_by_its_pieces() {
        // The size makes one full piece and a rest: 5,000,001 = 4,194,304 + 805,697.
        byte[] film = new byte[5_000_001];
        new Random(3).NextBytes(film);
        File.WriteAllBytes(Folder + "/delivery/film", film);
        var source = new RemoteMeta { url = First.Address + "/film" };
        var size = RS_JobWorkerResource.GetDownSize(source);
        long length = 0;
        // The first job fetches just the length, which the later steps need for the meta. It is
        // found in the remote meta of the finished job.
        Vexmoor.MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(size, done => length = ((RS_JobWorkerResource)done).m_kRemoteMeta.size, true);
        Go(() => length == film.Length);

        var meta = new FileMeta { name = "film", longName = "film", len = (uint)length, md5 = Convert.ToHexString(MD5.HashData(film)) };
        var pieces = new List<FileMeta>();
        // The file is split into several jobs, and each finished piece is handed to pieces.Add.
        // They may end in either order, which is why they are sorted by offset further down.
        Vexmoor.MuliThreadJobWork.MuliThreadJobWork.Instance.AddMultiJobCallback(RS_JobWorkerResource.DownDecomposition(meta, source, pieces.Add), true);
        Go(() => pieces.Count == 2);
        Assert.Equal([("film_0.temp", 4_194_304u, true), ("film_1.temp", 805_697u, true)],
            pieces.OrderBy(static piece => piece.offset).Select(static piece => (piece.name, piece.len, piece.loaded)));
        FileMeta? whole = null;
        // Joining needs the complete list of pieces, so it is started after both have been
        // reported.
        Vexmoor.MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(RS_JobWorkerResource.MergeDownFileJob(meta, source, pieces, done => whole = done)!, true);
        Go(() => whole != null);
        Assert.True(whole!.loaded && RS_JobWorkerResource.CheckFileMd5(AppConst.ABPath + "/film", meta.md5));
        // A file of exactly one segment isn't split: the list of jobs is empty, and the caller has
        // to fetch it in the ordinary way.
        Assert.Empty(RS_JobWorkerResource.DownDecomposition(new() { name = "small", len = RS_JobWorkerResource.SegmentSize }, source, null));
    }

    [Fact]
    public void A_very_large_file_comes_in_pieces_side_by_side() {
        byte[] film = new byte[9_000_000];
        new Random(4).NextBytes(film);
        var meta = new FileMeta { name = "long-film", len = (uint)film.Length, md5 = Convert.ToHexString(MD5.HashData(film)) };
        Directory.CreateDirectory(Platform + "/1/common");
        File.WriteAllBytes($"{Platform}/1/common/{meta.GetLongName()}", film);
        int before = First.Answered, ended = 0;
        Manager.Downloads.DownLoad(meta, "common", true, _ => ended++);
        Go(() => ended == 1);
        // Three requests were made for the one file, though its callback came once.
        Assert.Equal((true, 3), (meta.loaded, First.Answered - before));
        Assert.True(RS_JobWorkerResource.CheckFileMd5(meta.GetLocalPersistentPath(), meta.md5));
    }

    [Fact]
    public void What_belongs_to_a_language_that_nobody_speaks_comes_when_it_is_asked_for() {
        var manifest = Release("1.0.0.1");
        Start(manifest);
        Directory.CreateDirectory(Platform + "/1/korean");
        // The package holds the same content twice, end to end, so the second song starts at
        // Content.Length. Offset and length tell which part of the package belongs to a song.
        File.WriteAllBytes(Platform + "/1/korean/pack", [.. Content, .. Content]);
        FileMeta Song(string name, int offset) => new() { name = name, len = (uint)Content.Length, offset = (uint)offset, pkgName = "pack" };
        var songs = new[] { Song("first", 0), Song("second", Content.Length) };
        int ended = 0;
        foreach (var song in songs) Manager.Downloads.DownLoad(song, "korean", true, _ => ended++);
        Go(() => ended == 2);
        Assert.All(songs, song => Assert.True(song.loaded && !Manager.Downloads.IsLoading(song)));
    }

    [Fact]
    public void A_file_with_a_temporary_name_on_the_server_gets_its_whole_one() {
        Directory.CreateDirectory(Platform + "/1/common");
        File.WriteAllBytes(Platform + "/1/common/film.temp", Content);
        var meta = new FileMeta { name = "film.temp", len = (uint)Content.Length };
        int ended = 0;
        // The second request comes while the first is under way, and both have to be told.
        for (int i = 0; i < 2; i++) Manager.Downloads.DownLoad(meta, "common", true, _ => ended++);
        Go(() => ended == 2);
        // The download changes the name in the meta itself, from film.temp to film. IsLoading is
        // asked with the changed meta and must not find a request left over under the old name.
        Assert.Equal((true, "film", AppConst.ABPath + "/film", false),
            (meta.loaded, meta.name, meta.GetLocalPersistentPath(), Manager.Downloads.IsLoading(meta)));
        Assert.Equal(Content, File.ReadAllBytes(AppConst.ABPath + "/film"));
        Assert.Empty(Errors);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_film_that_has_come_once_is_there_without_the_servers(bool isSure) {
        // With a known md5 the server has the film under that, otherwise under its own name. On
        // the disk it is called film.mp4 in both cases.
        string md5 = isSure ? Convert.ToHexStringLower(MD5.HashData(Content)) : "", folder = Folder + "/user/films", name = isSure ? md5 : "film.mp4";
        Directory.CreateDirectory(Platform + "/1");
        File.WriteAllBytes($"{Platform}/1/{name}", Content);
        foreach (bool isAway in (bool[])[false, true]) {
            string? path = null;
            // In the second round both servers refuse, so a path can come from the disk alone.
            if (isAway) foreach (var server in new[] { First, Second }) server.Misbehave(DeliveryFault.NotFound);
            Manager.Downloads.ReqDownCdnFilesToPath("film.mp4", folder, null, came => path = came, md5);
            Go(() => path != null);
            Assert.Equal(folder + "/film.mp4", path);
        }
        Assert.Equal(Content, File.ReadAllBytes(folder + "/film.mp4"));
    }

    /// <summary>Puts them on the servers, and none of them here. Answers their list.</summary>
    List<DynamicResData> MakePackages(params string[] names) {
        string folder = Directory.CreateDirectory(Platform + "/1/dynamicres").FullName;
        var datas = new List<DynamicResData>();
        foreach (string name in names) {
            string zip = $"{folder}/{name}.zip";
            // Creating an archive fails if the file exists, and one test makes the same package
            // twice.
            File.Delete(zip);
            // An archive is complete when it is closed, so both streams have to end before the
            // size and the md5 are taken. The content must have at least 200,000 bytes.
            using (var archive = ZipFile.Open(zip, ZipArchiveMode.Create))
            using (var to = archive.CreateEntry(name + ".bundle").Open()) to.Write(Content, 0, 200_000);
            // Size and md5 are those of the zip as it is sent, not of the bundle inside it.
            datas.Add(new() {
                resKey = name, zipPath = name, zipName = name + ".zip", zipSize = (uint)new FileInfo(zip).Length,
                md5 = Convert.ToHexStringLower(MD5.HashData(File.ReadAllBytes(zip)))
            });
        }
        Directory.CreateDirectory(Path.GetDirectoryName(known)!);
        // Without this record a new start takes none of the packages for downloaded.
        File.Delete(known);
        return datas;
    }

    /// <summary>
    /// The manager keeps one line here for each package that has come, and reads them at its next
    /// start.
    /// </summary>
    readonly string known = Path.Combine(Path.GetFullPath(AppConst.LocalABPath), "dynamicres.txt");

    [Fact]
    public void Packages_come_together_and_are_known_afterwards() {
        var datas = MakePackages("islet", "reef");
        string list = Directory.CreateDirectory(Platform + "/1/dynamicinfo/1.0.0.1").FullName;
        File.WriteAllText(list + "/dynamicinfo.json", Engine.Json.Write(new DynamicResDatas { datas = [.. datas] }));

        Start(Release("1.0.0.1"));
        bool isKnown = false;
        First.Misbehave(Delivery.DeliveryFault.NotFound, 1);            // the next server is asked
        Manager.StartDownLoadDynamicInfo(() => isKnown = true);
        Go(() => isKnown);
        // Despite its name this answers a number: for a package that is listed and not yet here,
        // the bytes that have to be downloaded.
        Assert.Equal(datas[1].zipSize, Manager.IsDynamicResExistAndDownLoaded("reef"));
        // Broken JSON, a missing list, an empty entry and a name that leads out of the folder are
        // reported as errors. The good list from before stays in force, as the downloads below
        // rely on it.
        foreach (string bad in (string[])[
            "{",
            """{ "datas": null }""",
            """{ "datas": [ null ] }""",
            """{ "datas": [ { "resKey": "x", "zipName": "../x" } ] }"""
        ]) Manager.OnLoadDynamicInfoFinish(bad);
        Errors.Clear();

        var told = new List<string>();
        bool isTwice = false;
        Manager.RegisterActionCallBack(group => told.Add($"all of {group}"), null, told.Add, null, group => told.Add($"fault in {group}"));
        // A group without packages is finished at once, within the call and without a frame.
        Manager.DownLoadDynamicRes(6, []);
        Assert.Equal(["all of 6"], told);
        told.Clear();
        Manager.DownLoadDynamicRes(7, ["islet", "reef"]);
        // The reef is already on its way as part of group 7. Asking for it alone must not fetch it
        // twice or take the answer away from either side.
        Manager.DownLoadDynamicRes("reef", isHere => isTwice = isHere);
        // The three messages are one for each package and one for the group, which has to come
        // last.
        Go(() => told.Count == 3);
        Assert.Equal("all of 7", told[^1]);
        Assert.True(isTwice);
        Assert.Equal(["islet.bundle", "reef.bundle"], Directory.GetFiles(AppConst.ABPath).Select(Path.GetFileName).Order());
        Assert.Equal(2, File.ReadAllLines(known).Length);
        Assert.Empty(Errors);
        Manager.Uninit();
        Manager.Init();
        Assert.True(Manager.IsDynamicResDownLoaded("islet"));

        // It is here also when nobody can write that down.
        File.Delete(known);
        Manager.Uninit();
        Manager.Init();
        // The new start has no list of packages yet, and without one it couldn't tell what "islet"
        // is.
        Manager.OnLoadDynamicInfoFinish(File.ReadAllText(list + "/dynamicinfo.json"));
        bool isHere = false;
        // A folder in the place of the record makes writing it fail. The package still counts as
        // here, and one error is reported.
        Directory.CreateDirectory(known);
        try {
            Manager.DownLoadDynamicRes("islet", found => isHere = found);
            Go(() => isHere);
        } finally { Directory.Delete(known); }
        Assert.Single(Errors);
    }

    [Fact]
    public void A_package_comes_again_when_the_servers_have_a_newer_one() {
        Start(Release("1.0.0.1"));
        for (int i = 0; i < 2; i++) {
            // Another first byte gives the zip another md5, which is how the manager sees that the
            // package it has is out of date.
            Content[0]++;
            Manager.OnLoadDynamicInfoFinish(Engine.Json.Write(new DynamicResDatas { datas = [.. MakePackages("islet")] }));
            Assert.False(Manager.IsDynamicResDownLoaded("islet"));
            bool? isHere = null;
            Manager.DownLoadDynamicRes("islet", found => isHere = found);
            Go(() => isHere != null);
            Assert.Equal((true, Content[0]), (isHere, File.ReadAllBytes(AppConst.ABPath + "/islet.bundle")[0]));
        }
        // After a new start the record must name the newer package, or it would be fetched again.
        Manager.Uninit();
        Manager.Init();
        Assert.True(Manager.IsDynamicResDownLoaded("islet"));
    }

    /// <summary>As when another scene is opened just then.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_package_that_is_unpacked_while_the_manager_begins_anew_is_told_only_to_who_asks_then(bool asksAnew) {
        string list = Engine.Json.Write(new DynamicResDatas { datas = [.. MakePackages("islet")] });
        var manifest = Release("1.0.0.1");
        var told = new List<string>();
        Open();
        // While this file is held open for nobody else, a package can be downloaded but not
        // unpacked, which keeps the first request unfinished over the restart.
        using (File.Open(AppConst.ABPath + "/.dirlock", FileMode.Create, FileAccess.ReadWrite, FileShare.None)) {       // nobody can unpack yet
            Fetch("before");
            Manager.Uninit();
            Open();
            if (asksAnew) Fetch("now");
        }
        // The lock is free from here on. The wait asks the manager and not the list, because
        // without a new request nobody is told.
        Go(() => Manager.IsDynamicResDownLoaded("islet"));
        // The request from before the restart stays without an answer, even though its package has
        // been unpacked.
        Assert.Equal(asksAnew ? ["now True"] : [], told);
        Assert.Empty(Errors);

        void Open() {
            Start(manifest);
            Manager.OnLoadDynamicInfoFinish(list);
        }
        void Fetch(string time) {
            bool isFetched = false;
            Manager.Downloads.Onfinish += _ => isFetched = true;
            Manager.DownLoadDynamicRes("islet", isHere => told.Add($"{time} {isHere}"));
            // Waits for the download alone. The package's own callback can't come while the lock
            // is held, so waiting for that would not end.
            Go(() => isFetched);
        }
    }

    [Fact]
    public void Bytes_behind_an_address_come_or_are_stopped() {
        // One pixel.
        byte[] picture = Convert.FromBase64String("iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==");
        File.WriteAllBytes(Folder + "/delivery/flag.png", picture);
        var came = new Dictionary<string, byte[]?>();
        // The blanks around the address are ignored. The answer is the number of the request, by
        // which it can be stopped.
        Assert.Equal(0, Manager.DownloadResBytesAsync($" {First.Address}/flag.png ", 3, 5, (_, data) => came["flag"] = data));
        int stopped = Manager.DownloadResBytesAsync(Second.Address + "/flag.png", 3, 5, (_, data) => came.Add("stopped", data));
        Assert.Equal(1, stopped);
        Manager.StopDownloadResBytes(stopped);
        // A second stop must do nothing. If the callback came again, came.Add would throw because
        // the key is already there.
        Manager.StopDownloadResBytes(stopped);
        Go(() => came.ContainsKey("flag"));
        Assert.Null(came["stopped"]);
        Assert.True(ResourceManager.TryParseSpriteBytes(came["flag"], out var sprite));
        Assert.Equal(1, sprite!.Texture!.Width);
        // Bytes that are no picture, or none at all, give false and no exception.
        Assert.False(ResourceManager.TryParseTextureBytes([1, 2, 3], out _));
        Assert.False(ResourceManager.TryParseTextureBytes(null, out _));
        // The number 0 is free again as the first request has ended, so numbers can't be kept
        // beyond the end of their request.
        Assert.Equal(0, Manager.DownloadResBytesAsync(First.Address + "/none", 1, 5, (_, data) => came["none"] = data));
        Go(() => came.ContainsKey("none"));
        Assert.Null(came["none"]);
    }

    [Fact]
    public void The_first_picture_comes_out_of_bundles_that_the_manager_takes_over() {
        var first = PreLoadBundleManager.Instance;
        // Both calls come before Init, when no bundle is open, and have to bear that.
        first.WarmUpShader();
        first.DisableSplashScreen();
        Put("tqshaders", "Warm.json", typeof(ShaderVariants), """{ "type": "ShaderVariants", "variants": [ { "shader": "UI/Default", "keywords": [] } ] }""");
        Put("splashscreen_prefab", "splashscreen.prefab", typeof(ObjectTemplate), """{ "name": "Splash", "position": [1, 2, 3], "active": false }""");
        foreach (string name in (IEnumerable<string>)["tmpshader", "fontttf", "tqfonts", .. AppConst.LoadSceneDepend])
            Put(name, "note", typeof(TextAsset), name);
        Assert.True(first.Init());
        // The five are the shaders, the splash screen and the three named in the loop, and the
        // bundles that scenes need are added to them.
        Assert.Equal(5 + AppConst.LoadSceneDepend.Count, first.GetPreLoadBundle().Count);
        Assert.All(first.GetPreLoadBundle().Values, static bundle => Assert.NotNull(bundle.ab));
        var splash = Engine.Scenes.Scene.FindObject("Splash(Clone)")!;
        // The template is inactive and stands at 1, 2, 3. The copy has to be switched on and moved
        // to the origin.
        Assert.Equal((true, default), (splash.Active, splash.Transform.Position));
        first.WarmUpShader();

        var manifest = Release("1.0.0.1");
        Start(manifest);
        Assert.Equal("hello", Load("letter.bytes"));
        Manager.SetCurrentLanguage("korean");           // no concern of bundles that have no slot
        // The splash is hidden at once, while its object and bundle go in a later frame, so the
        // test waits for the bundle to leave the list.
        first.OnEnterClearSplash();
        Assert.False(splash.Active);
        Go(() => !first.GetPreLoadBundle().ContainsKey("splashscreen_prefab"));
        Assert.False(splash.Alive());
        first.Uninit();
        Assert.Empty(Errors);

        static void Put(string bundle, string asset, Type kind, string text) {
            var writer = new BundleWriter(bundle);
            writer.Add(asset, asset, kind, Encoding.UTF8.GetBytes(text));
            using var to = File.Create(Path.Combine(AppConst.ABPath, bundle));
            writer.Save(to);
        }
    }

    [Fact]
    public void Loads_are_timed_while_that_is_on() {
        Start(Release("1.0.0.1"));
        var profile = ResourceProfile.Instance;
        Load("paper.bytes");
        // The paper was loaded while timing was off, so it must not have been counted.
        Assert.Equal(0u, profile.GetInfo("Asset.LoadAsync", "paper.bytes").count);
        // The switch and the profile are shared by the whole process, so both are reset in the
        // finally block even when an assertion fails.
        AppConst.EnableProfile = true;
        try {
            Load("letter.bytes");
            // One load is timed on two levels, once for the bundle and once for the asset in it.
            foreach (var (kind, name) in new[] { ("AssetBundle.LoadAsync", "letters"), ("Asset.LoadAsync", "letter.bytes") }) {
                var (_, count, time) = (name, profile.GetInfo(kind, name).count, profile.GetInfo(kind, name).time);
                Assert.Equal(1u, count);
                Assert.True(time > 0);
                Assert.Equal(-1, profile.GetTime(kind, name));          // none is left open
            }
        } finally {
            AppConst.EnableProfile = false;
            profile.Clear();
        }
    }

    [Fact]
    public void What_comes_with_the_installation_is_marked_in_content_and_in_text() {
        var writer = new BundleWriter("marks");
        writer.Add("marks.json", "marks", typeof(AssetBuildMarker), """
            { "type": "AssetBuildMarker", "items": [
                { "key": "letters", "buildTypeMask": 3, "type": "FirstPackage" },
                { "key": "paper", "buildTypeMask": 4 } ] }
            """u8);
        using (var to = File.Create(Folder + "/marks.bundle")) writer.Save(to);
        var marker = Engine.Assets.Bundle.Open(Folder + "/marks.bundle")!.Load<AssetBuildMarker>("marks")!;
        Assert.Equal((3u, BuildType.FirstPackage), (marker.Items[0].BuildTypeMask, marker.Items[0].Type));

        // Entries are key,mask and are separated by semicolons. One with three fields is skipped,
        // as are empty ones, so "a" isn't found afterwards.
        var other = AssetBuildMarker.Parse("paper,1;film,2;a,b,c;;");
        // A key that is already there keeps its own mask: paper stays at 4 although the text says
        // 1. The new key is added at the end, so film gets index 2. Merging null changes nothing.
        marker.Merge(other);
        marker.Merge(null);
        Assert.Equal("letters\npaper\nfilm", marker.ToString());
        // Contains answers the index of the key, or -1 if it isn't there, so it can't be used as a
        // plain yes or no.
        Assert.Equal((4u, 2, -1), (marker.GetItemByIndex(1)!.BuildTypeMask, marker.Contains("film"), marker.Contains("a")));
        Assert.Null(marker.GetItemByIndex(3));
        // A mask that is no number isn't skipped like a wrong count of fields but throws.
        Assert.Throws<FormatException>(() => AssetBuildMarker.Parse("paper,many"));
        marker.Clear();
        Assert.Equal("", marker.ToString());
    }
}
