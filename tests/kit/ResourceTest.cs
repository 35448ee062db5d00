/*
 * Gives each test its own temporary folder and drives the resource runtime through it. Put writes
 * sources under in, Build turns them into bundles under out, and Restart points the resource
 * manager at these and waits until it is ready. Load and Run then push frames forward by hand,
 * since answers arrive during ticks. The manager and its settings are shared by the whole process,
 * so Dispose has to put them back.
 */
using System.Runtime.CompilerServices;
using Builder;
using Client.Content;
using Engine;
using Vexmoor.MuliThreadJobWork;

namespace Kit.Tests;

/// <summary>Builds a small game out of source files, and starts the resource runtime on it.</summary>
public abstract class ResourceTest : IDisposable {
    protected readonly string Folder = Directory.CreateTempSubdirectory("game").FullName;
    protected readonly List<string> Complaints = [];

    protected ResourceTest() {
        StartEngine();
        PatchKeys.ForBuild(null).WritePublicHalf(Directory.CreateDirectory(Folder + "/out").FullName);
        GameVersionProxy.SetImplementHandler(new FirstVersion());
        // Subscribed last, so messages from starting the engine don't count as complaints.
        Log.Written += (text, _, kind) => { if (kind is not LogKind.Info) Complaints.Add(text); };
    }

    protected void StartEngine() => App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Folder + "/user", ShippedFolder = Folder + "/out" });

    protected static NewResourceManager Resources => NewResourceManager.Instance;
    protected string Vfs => Folder + "/out/VFS";

    /// <summary>
    /// The order matters: handles and files are let go before the manager is shut down, the engine
    /// stops after that, and the folder goes last because an open file can keep it from being
    /// deleted. The static settings return to zero or null, or the next test would inherit them.
    /// </summary>
    public virtual void Dispose() {
        Resources.ClearAllHandles();
        Resources.CloseAllFile();
        Resources.Uninit();
        Resources.OnInitRetCallback = null;
        AssetMetaMapper.LanguageId = AssetMetaMapper.QualityId = AssetMetaMapper.Multiverse = 0;
        AssetMetaMapper.CustomQualityResolver = null;
        App.Stop();
        Directory.Delete(Folder, true);
        GC.SuppressFinalize(this);
    }

    protected void Put(string path, string text) => Put(path, System.Text.Encoding.UTF8.GetBytes(text));

    protected void Put(string path, byte[] data) {
        string full = Path.Combine(Folder, "in", path);
        Directory.CreateDirectory(Path.GetDirectoryName(full)!);
        File.WriteAllBytes(full, data);
    }

    /// <summary>
    /// Returns the faults instead of failing, so a test can also expect some. Progress messages are
    /// dropped.
    /// </summary>
    internal List<Fault> Build() => new ContentBuild(Folder + "/in", Folder + "/out", Folder + "/cache", "", static _ => { }).Run();

    /// <summary>Builds what was put, and starts on it.</summary>
    protected void Start() {
        Assert.Empty(Build());
        Restart();
    }

    protected void Restart() {
        Resources.ClearAllHandles();
        Resources.Uninit();
        RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        bool? isReady = null;
        // Set before Init, so an answer given during that call isn't lost. Null means no answer
        // yet, which keeps a failed start apart from one that never ends.
        Resources.OnInitRetCallback = ready => isReady = ready;
        Resources.Init();
        Run(() => isReady != null);
        Assert.True(isReady);
    }

    /// <summary>Frames until it holds, with the runtime's own tick in each.</summary>
    protected static void Run(Func<bool> until, [CallerArgumentExpression(nameof(until))] string what = "") => Assert.True(App.RunUntil(() => {
        // Ticks before it asks, so an answer that arrives in this tick ends the wait in the same
        // frame. If the wait fails, the message shows the source text of the condition, such as
        // "() => isDone".
        Tick();
        return until();
    }), $"waited in vain until {what}");

    protected static void Run(int frames) {
        for (int i = 0; i < frames; i++) {
            App.RunFrames(1);
            Tick();
        }
    }

    static void Tick() {
        MuliThreadJobWork.Instance.Update();
        Resources.Update(Time.RealDelta);
    }

    /// <summary>Asks for something, and waits for the answer.</summary>
    protected static ResHandle Load(string name, ZkAsset.LoadGroupTag group = ZkAsset.LoadGroupTag.Default) {
        // Set by the callback whatever the outcome, so the caller has to look at the handle to
        // learn whether the load worked.
        bool isDone = false;
        var handle = Resources.AsyncLoadAsset(name, _ => isDone = true, group);
        Run(() => isDone);
        return handle;
    }

    /// <summary>
    /// Fixes both local versions at 1, so no version has to be read from anywhere.
    /// </summary>
    sealed class FirstVersion : GameVersion {
        public override void LoadVersion() => LocalEngineVersion = LocalGameVersion = 1;
    }
}
