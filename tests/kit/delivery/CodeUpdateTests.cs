/*
 * Takes code updates through their whole course, from a signed offer on a local server to the call
 * that loads the assembly. Offer builds and signs a version in the delivery folder, Update runs a
 * TidecorePipeline to its end, and the Runtime here notes what it was told to load. The pipeline
 * finds the server, channel and runtime in static settings, so the constructor sets them before a
 * test runs and Dispose puts a real runtime back. One test leaves the pipeline out and calls
 * HotUpdateRuntime directly.
 */
using System.Text;
using Builder;
using Client.Content;
using Delivery;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Tidecore;

namespace Kit.Tests;

/// <summary>Code that comes from a server runs only when the game's key has signed the list that names it.</summary>
public sealed class CodeUpdateTests : ResourceTest {
    const string Name = "Harbour";

    /// <summary>
    /// Loads nothing, but keeps the order and content of the calls. The bytes offered as an
    /// assembly are plain text, so a test can read "code 2" straight from Loaded.
    /// </summary>
    sealed class Runtime : IHotUpdateRuntime {
        public readonly List<string> Loaded = [];
        public HotUpdateCode LoadShipped(string assemblyName) { Loaded.Add("shipped " + assemblyName); return HotUpdateCode.Ok; }
        public HotUpdateCode LoadWithMetaVersion(byte[]? assembly, byte[]? symbols, byte[] shipped, byte[]? current) {
            if (assembly == null) return HotUpdateCode.NoData;
            // The mark that comes with an update must begin with the shipped one: "build 1,
            // changed" fits "build 1", and "build 0" doesn't. A null mark counts as empty and is
            // refused as well, unless the shipped one is empty.
            if (!current.AsSpan().StartsWith(shipped)) return HotUpdateCode.OtherProgram;
            Loaded.Add(Encoding.ASCII.GetString(assembly));
            return HotUpdateCode.Ok;
        }
        public System.Reflection.Assembly? Find(string assemblyName) => null;
    }

    readonly Runtime runtime = new();
    readonly DeliveryServer server;

    public CodeUpdateTests() {
        Put("builtin/AppVersion.txt", "1.1");
        Put("builtin/TidecoreConfig.json", $$"""{ "type": "TidecoreConfig", "dheAssemblyNames": ["{{Name}}"] }""");
        // The files put above have to be built before the bundles are opened in the next step, or
        // the config would not be among them.
        Assert.Empty(Build());
        Client.Game.ContentBundles.Open();
        Directory.CreateDirectory(Folder + "/out/TidecoreSnapshot");
        // This is the shipped mark, with which the default mark of Offer begins.
        File.WriteAllText(Folder + $"/out/TidecoreSnapshot/{Name}.mv.bytes", "build 1");
        server = new(Directory.CreateDirectory(Folder + "/delivery").FullName);
        LauncherConfig.UpdateBuildConfig("client_config", server.Address);
        LauncherConfig.UpdateBuildConfig("Channel", "test");
        LauncherConfig.UpdateBuildConfig("ZoneCode", "bay");
        TidecoreLoadAssemblyWork.Runtime = runtime;
        if (Directory.Exists(TidecoreContext.LocalDir)) Directory.Delete(TidecoreContext.LocalDir, true);       // of an earlier test
    }

    public override void Dispose() {
        // The field is static, so without this a later test would go on writing to this test's
        // list.
        TidecoreLoadAssemblyWork.Runtime = new HotUpdateRuntime();
        server.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// The change is made to each record of the list. With isSigned false the signature is
    /// overwritten with zeros, while the list and the code stay as they were.
    /// </summary>
    void Offer(uint version, string code, Action<HotfixUpdateMeta>? change = null, bool isSigned = true, string mark = "build 1, changed") {
        var build = new CodeBuild(Folder + "/delivery", new PatchKeys(), [server.Address], "bay", "test");
        build.Add(Name, Encoding.ASCII.GetBytes(code), Encoding.ASCII.GetBytes(mark));
        build.Write(1, version);
        string file = build.FolderOf(1, version) + "/csharp_check_info.bytes";
        if (change != null) {
            var list = new HotUpdateMetaContainer();
            list.LoadFromBytes(File.ReadAllBytes(file));
            foreach (var meta in list.AllHotfixMeta.Values) change(meta);
            // Signed anew after the change; otherwise the list would be refused for its signature
            // and the test would not reach the fault it is about.
            build.Sign(1, version, list.SaveToBytes());
        }
        if (!isSigned) File.WriteAllBytes(file + ".sig", new byte[384]);
    }

    /// <summary>
    /// Gives what was loaded, in order and joined by spaces, or the code and message of the error.
    /// It waits for the final callback and not for the error, so the run is over when it returns.
    /// </summary>
    string Update() {
        // Cleared first, so that the result speaks of this run alone.
        runtime.Loaded.Clear();
        TidecoreError? error = null;
        bool? isGood = null;
        new TidecorePipeline { CoroutineProxy = new SceneObject("Update").Add<Camera>(), OnError = e => error = e }.Start(success => isGood = success);
        Assert.True(App.RunUntil(() => isGood != null));
        return error == null ? string.Join(' ', runtime.Loaded) : error.Code + " " + error.Message;
    }

    /// <summary>
    /// An inactive host can't begin a run, and one that is switched off breaks it off midway. No
    /// frame passes before the assertion, so the callback must have come at once, as null would
    /// fail too. The update at the end shows that neither run still blocks the next.
    /// </summary>
    [Fact]
    public void A_run_that_can_not_begin_or_go_on_makes_room_for_the_next() {
        Offer(2, "code 2");
        foreach (bool isActive in (bool[])[false, true]) {
            var host = new SceneObject("Update") { Active = isActive };
            bool? isGood = null;
            new TidecorePipeline { CoroutineProxy = host.Add<Camera>() }.Start(success => isGood = success);
            host.Active = false;
            Assert.False(isGood);
        }
        Assert.Equal("code 2", Update());
    }

    /// <summary>
    /// The steps build on each other: what one update leaves on disk is where the next begins, so
    /// neither their order nor the version numbers can be changed freely.
    /// </summary>
    [Fact]
    public void Signed_code_comes_and_everything_else_stays_out() {
        Offer(2, "code 2", isSigned: false);
        Assert.Equal("shipped Harbour", Update());
        // This list is properly signed, yet its file name leads out of the folder, so the shipped
        // code is used.
        Offer(2, "code 2", static meta => meta.FileName = "../" + meta.FileName);
        Assert.Equal("shipped Harbour", Update());

        Offer(2, "code 2");
        Assert.Equal("code 2", Update());
        long sent = server.Sent;
        Assert.Equal("code 2", Update());               // only the lists are asked for again
        Assert.True(server.Sent - sent < 2000);
        string file = Path.Combine(TidecoreContext.LocalDir, Name + ".dll.bytes");
        // The file on disk no longer matches the list, and its text must not be what gets loaded.
        File.WriteAllText(file, "mine");
        Assert.Equal("code 2", Update());

        // An older one, though it was signed once.
        Offer(1, "code 1");
        Assert.Equal("code 2", Update());
        // The signature is right but the checksum is one too high, so the run ends with an error
        // and doesn't fall back to the shipped code.
        Offer(3, "code 3", static meta => meta.Checksum1++);
        Assert.StartsWith("DownloadedFileMd5Mismatch", Update());
        // A manifest that can't be read must not keep a later version from coming in.
        File.WriteAllText(TidecoreContext.ManifestPath, "half");
        Offer(4, "code 4");
        Assert.Equal("code 4", Update());

        // A newer game has its own code, and servers elsewhere have no certificate that all know.
        Offer(5, "code 5", mark: "build 0");
        Assert.Equal("shipped Harbour", Update());
        using var far = new DeliveryServer(Folder + "/delivery", certificate: new PatchKeys().MakeCertificate());
        LauncherConfig.UpdateBuildConfig("client_config", far.Address);
        Offer(6, "code 6");
        Assert.Equal("code 6", Update());
        File.Delete(Folder + "/delivery/bay/test/clientconfig.json");
        Assert.StartsWith("ClientConfigFetchFailed", Update());
    }

    /// <summary>
    /// The config names two assemblies and the server has only one of them. The result keeps the
    /// config's order: Boats as shipped, then Harbour from the update.
    /// </summary>
    [Fact]
    public void What_an_update_leaves_out_is_loaded_as_it_was_shipped() {
        Asset.BuiltIn<TidecoreConfig>(nameof(TidecoreConfig))!.dheAssemblyNames = ["Boats", Name];
        Offer(2, "code 2");
        Assert.Equal("shipped Boats code 2", Update());
    }

    [Fact]
    public void Only_code_for_this_build_is_loaded() {
        byte[] assembly = File.ReadAllBytes(typeof(Tq5.Security.PatchManifest).Assembly.Location), build = [1, 2];
        var real = new HotUpdateRuntime();
        string name = typeof(Tq5.Security.PatchManifest).Assembly.GetName().Name!;
        // The test itself uses this assembly, so it is already in the process; Find still gives
        // null, as it answers only for what this runtime has loaded.
        Assert.Null(real.Find(name));
        // The build is 1, 2. The mark 1, 2, 3 begins with it and is taken; 1, 3, 3 further down
        // differs in its second byte and is refused.
        Assert.Equal(HotUpdateCode.Ok, real.LoadWithMetaVersion(assembly, null, build, [1, 2, 3]));
        var first = real.Find(name);
        Assert.Equal(HotUpdateCode.Ok, real.LoadWithMetaVersion(assembly, null, build, [1, 2, 3]));      // an update that is tried again
        Assert.NotSame(first, real.Find(name));
        Assert.Equal(HotUpdateCode.OtherProgram, real.LoadWithMetaVersion(assembly, null, build, [1, 3, 3]));
        // The first 100 bytes are no whole assembly, which must come back as a code and not as an
        // exception.
        Assert.Equal(HotUpdateCode.BadAssembly, real.LoadWithMetaVersion(assembly[..100], null, build, build));
        Assert.Equal(HotUpdateCode.NoData, real.LoadWithMetaVersion(null, null, build, build));
    }

    /// <summary>Also where the code comes before the game begins, as long as the object that begins it is not active.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void After_a_failure_the_player_can_have_it_tried_again(bool hasBegun) {
        var first = new SceneObject("Start") { Active = hasBegun };
        var start = first.Add<StartupWithTidecore>();
        start._confirmPanel = new SceneObject("Panel") { Active = false };
        if (!hasBegun) {
            // The start object is inactive here and couldn't carry a run, so another object does.
            // The failure is a real one in this case, while the other case hands the error over
            // directly.
            start._pipeline = new() { CoroutineProxy = new SceneObject("Update").Add<Camera>(), OnError = start.OnError };
            start.StartPipeline();                      // there is no server with code yet
        } else start.OnError(new(TidecoreErrorCode.DownloadFailed, TidecoreErrorHandler.RestartPipeline, "no server"));
        Assert.True(App.RunUntil(() => start._confirmPanel.Active));
        // A failure alone must not set the game going: the object becomes active only after the
        // second try has loaded the code.
        Assert.Equal(hasBegun, first.Active);
        Offer(1, "code 1");
        start.OnClickYes();
        Assert.False(start._confirmPanel.Active);
        Assert.True(App.RunUntil(() => runtime.Loaded.Count > 0 && first.Active));
    }
}
