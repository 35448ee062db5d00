using System.Collections.Concurrent;
using Client.Content;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>
/// The resource manager of earlier builds, for content and tools that still need it. It sleeps until somebody calls
/// <see cref="Init"/>, or puts a <see cref="ResourceManagerSwitch"/> into a scene. Main thread, unless a member says otherwise.
/// </summary>
public sealed partial class ResourceManager : Singleton<ResourceManager> {
    static readonly ConcurrentQueue<Action> ThreadActionCall = [];
    static readonly Lock _unzipLock = new();

    readonly Dictionary<string, nint> m_kOpenedFileDict = [];
    AssetLoader? assetLoader;
    DLoadingManager? downloadManager;
    SceneObject? hidden;
    long downSize;
    float usedTime;

    /// <summary>The manifest of this build is in place.</summary>
    public event Action? OnVersionReady;

    public ResourceManifest? manifest { get; private set; }
    public AppVersion manifestVersion { get; private set; }

    /// <summary>Bytes a second, as of the last two seconds.</summary>
    public float DownSpeed { get; private set; }

    public DLoadingManager Downloads => downloadManager ??= new();

    // ---- life ----

    public override bool Init() {
        if (IsInited) return true;
        hidden = new SceneObject("Hidden") { Scene = Scene.Persistent, Active = false };
        ResourceInfo.GetHidden = () => hidden?.Transform;
        assetLoader = new();
        Downloads.Onfinish += OnDownFinish;
        Log.Info("ResourceManager init");
        OnLoadDynamicInfoFile();
        manifestVersion = ResourceManifest.LoadLocalAppVersion();
        VersionManager.Instance.SetLocalManifestVersion(manifestVersion);
        base.Init();
        ResourceManifest.LoadManifestThread(OnThreadLoadManifest);
        return true;
    }

    void OnThreadLoadManifest(ResourceManifest loaded) {
        if (!IsInited) return;
        if (manifest == null) SetManifest(loaded);      // else somebody has brought another
        Log.Info($"On load manifest {manifestVersion.GetShowVersion()} load in {Time.Real:0.00}");
        OnVersionReady?.Invoke();
    }

    /// <summary>Goes on with another manifest.</summary>
    public void SetManifest(ResourceManifest other) {
        manifest = other;
        if (other.GetBuildVersion() > 0) manifestVersion = other.GetAppVersion();
        VersionManager.Instance.SetLocalManifestVersion(manifestVersion);
    }

    public override void Uninit() {
        if (!IsInited) return;
        CloseAllFile();
        ResHandlerPool.Instance.Uninit();
        foreach (var info in infos.Values.ToArray()) info.OnDispose();
        assetLoader?.Dispose();
        manifest?.OnDisposed();
        hidden.Destroy();
        backQueues.Clear();
        OnBackInfo.Clear();
        dynamicResLoadingDic.Clear();
        (assetLoader, manifest, downloadManager, hidden, asyncNum) = (null, null, null, null, 0);
        (OnVersionReady, OnLogLoadResource, onLogLoadedResource) = (null, null, null);
        base.Uninit();
    }

    // ---- every frame ----

    public void PreUpdate() { while (ThreadActionCall.TryDequeue(out var action)) action(); }

    public void Update(float dt) {
        if (assetLoader == null) return;
        AllocLoad();
        assetLoader.Update();
        OnUpdateAssetBack();
        Downloads.Update(dt);
        UpdateDynamicResActions();
        if ((usedTime += dt) <= 2) return;
        (DownSpeed, downSize, usedTime) = (downSize / usedTime, 0, 0);
    }

    public void UpdateEnd() => downloadManager?.EndUpdate();

    /// <summary>Any thread; it runs with the next frame.</summary>
    public static void RunInMainThread(Action? action) { if (action != null) ThreadActionCall.Enqueue(action); }

    /// <summary>The same with a record.</summary>
    public static void RunInMainFileMetaThread(Action<FileMeta>? callback, FileMeta meta) { if (callback != null) ThreadActionCall.Enqueue(() => callback(meta)); }

    void OnDownFinish(FileMeta meta) => downSize += meta.len;

    // ---- the manifest ----

    public IManifestSlot? GetSlotBySlotKey(string? key) => manifest?.GetSlotByKey(key);
    public IReadOnlyList<AssetBundleInfo> GetDependBundleInfo(string abName) => manifest?.GetDependBundleInfo(abName) ?? [];
    public FileMeta? GetFileMeta(string abName) => manifest?.GetFileMeta(abName);
    public List<FileMeta> GetPkgFileMetas(string pkgName, string name) => (manifest?.GetSlot(name) as AssetManifestSlot)?.GetFileMetasByPkgName(pkgName) ?? [];

    /// <summary>The slot that has a resource; empty when none has.</summary>
    public string GetLanguageByPath(string path) => manifest?.GetSlot(path)?.GetSlotName() ?? "";

    /// <summary>The files of a language that are still missing come now.</summary>
    public void DownLoadLang(string lang) { if (manifest != null) Downloads.DownLoadFMetas(manifest.DownLoadLang(lang).FindAll(static meta => !IsHere(meta)), lang); }

    public void ReDownloadBundle(AssetBundleInfo bundle, Action<FileMeta>? callback) => Downloads.ReDownLoad(bundle, callback);

    /// <summary>1 and 2 are for weak devices, 3 to 5 for the others.</summary>
    public void SetCurLoadLod(int lod) => manifest?.SetLoadLod(lod);

    public void SetPCLoadMode() => manifest?.SetLoadMode(AppConst.PC_HD);

    /// <summary>What is asked for again from now on comes in this language.</summary>
    public void SetCurrentLanguage(string lang) {
        manifest?.SetCurrentLanguage(lang);
        assetLoader?.OnLanguageChange();
    }

    public void SwitchMultiverse(string dir) {
        manifest?.ReadMultiverseSlot(dir);
        manifest?.SetMultiverse(dir);
    }

    // ---- files; any thread ----

    /// <summary>A file was downloaded, or came with the game.</summary>
    internal static bool IsHere(FileMeta meta) => meta.loaded = File.Exists(GetFullPathByLongName(meta.GetLongName()));

    /// <summary>Of the downloaded file, else of the one that came with the game, whether there is one or not.</summary>
    public static string GetFullPathByLongName(string longName) {
        string path = FileNames.Below(AppConst.ABPath, longName);
        return File.Exists(path) ? path : FileNames.Below(AppConst.StreamABPath, longName);
    }

    /// <summary>The caller gives the memory back.</summary>
    public static UnmanagedDataView LoadDataFromFilePath(string? path) => File.Exists(path) ? FileStreamNI.ReadFileData(path) : UnmanagedDataView.NullValue;

    public static void ReleaseUnmanagedView(ref UnmanagedDataView view) { if (!view.IsNull()) FileStreamNI.FreeFileData(ref view); }

    /// <summary>A file of the manifest, which is unpacked when it is missing. The caller gives the memory back.</summary>
    public static UnmanagedDataView LoadPersistManifestDataView(string fileName, out string path) => HasManifestFile(fileName, out path) ? LoadDataFromFilePath(path) : UnmanagedDataView.NullValue;

    internal static bool HasManifestFile(string fileName, out string path) {
        path = FileNames.Below(AppConst.ABPath, fileName);
        if (File.Exists(path)) return true;
        lock (_unzipLock) {
            string packed = Path.Combine(AppConst.StreamABPath, AppConst.BundleManifestZip);
            if (!File.Exists(path) && File.Exists(packed)) ZipUtils.UnZip(packed, AppConst.ABPath, true);
        }
        return File.Exists(path);
    }

    /// <summary>The file of a resource in native memory, which the caller gives back.</summary>
    public UnmanagedDataView LoadDataFromFile(string name) =>
        manifest?.GetSlot(name) is AssetManifestSlot slot && slot.TryGetFileMeta(slot.GetPath(name), out var meta) ? LoadDataFromFilePath(GetFullPathByLongName(meta.GetLongName())) : UnmanagedDataView.NullValue;

    /// <summary>The file of a resource that is read as it is; none when it isn't here.</summary>
    public byte[]? LoadByteFromFile(string name) {
        if (manifest?.GetSlot(name) is not AssetManifestSlot slot || !slot.TryGetFileMeta(slot.GetPath(name), out var meta)) return null;
        string path = GetFullPathByLongName(meta.GetLongName());
        return File.Exists(path) ? File.ReadAllBytes(path) : null;
    }

    public string LoadStringFromFile(string name) => LoadByteFromFile(name) is { } bytes ? System.Text.Encoding.UTF8.GetString(bytes) : "";

    /// <summary>Opens the file of a resource once; 0 when it can't be.</summary>
    public nint OpenFile(string fileName) {
        if (m_kOpenedFileDict.TryGetValue(fileName, out nint open)) return open;
        nint file = GetFileMeta(fileName) is { } meta ? FileStreamNI.OpenFile(GetFullPathByLongName(meta.GetLongName()), 0) : 0;
        if (file != 0) m_kOpenedFileDict.Add(fileName, file);
        return file;
    }

    public void CloseFile(string fileName) { if (m_kOpenedFileDict.Remove(fileName, out nint file)) FileStreamNI.CloseFile(file); }
    public void CloseAllFile() { foreach (string name in m_kOpenedFileDict.Keys.ToArray()) CloseFile(name); }
}
