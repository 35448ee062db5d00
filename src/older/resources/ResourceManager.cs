using System.Collections;
using System.Collections.Concurrent;
using Client.Base;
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
    const int Secure = 0x10000;

    static readonly ConcurrentQueue<Action> ThreadActionCall = [];
    static readonly Lock _unzipLock = new();

    readonly Dictionary<string, nint> m_kOpenedFileDict = [];
    readonly Attempts manifestReads = new();
    AssetLoader? assetLoader;
    DLoadingManager? downloadManager;
    CoroutineGroup? routines;
    SceneObject? hidden;
    long downSize;
    float usedTime;

    /// <summary>The manifest of this build is in place.</summary>
    public event Action? OnVersionReady;

    public ResourceManifest? manifest { get; private set; }
    public AppVersion manifestVersion { get; private set; }

    /// <summary>Rises with each change of what the manifest says about files.</summary>
    internal int Manifests { get; set; }

    /// <summary>Bytes a second, as of the last two seconds.</summary>
    public float DownSpeed { get; private set; }

    public DLoadingManager Downloads => downloadManager ?? StartDownloadManager();

    /// <summary>As given to <see cref="StartDownManifest"/>: takes a state and what tries again. Nothing here calls it.</summary>
    public Action<VersionUpdateSystem.UpdateState, Action>? LoadManifestErrorCallBack { get; private set; }

    /// <summary>Long names of the files that came with the game, as its own list has them.</summary>
    public IReadOnlySet<string> streamAssetsManifest { get; private set; } = new HashSet<string>();

    // ---- life ----

    public override bool Init() {
        if (IsInited) return true;
        FileSwitch.TryFinish();
        hidden = new SceneObject("Hidden") { Scene = Scene.Persistent, Active = false };
        ResourceInfo.GetHidden = () => hidden?.Transform;
        (assetLoader, Priority) = (new(), RefInfoPriority.Normal);
        _ = Downloads;                                  // makes the folder of bundles
        Log.Info("ResourceManager init");
        OnLoadDynamicInfoFile();
        OnLoadManifestVersion();
        base.Init();
        ReadManifest(OnThreadLoadManifest);
        return true;
    }

    // While another is being read nobody wants this one any more.
    void ReadManifest(Action<ResourceManifest> whenRead) {
        var read = manifestReads.Begin();
        ResourceManifest.LoadManifestThread(loaded => { if (read.End() && IsInited) whenRead(loaded); });
    }

    DLoadingManager StartDownloadManager() {
        downloadManager = new();
        downloadManager.Onfinish += OnDownFinish;
        downloadManager.OnManifestReady += OnDLoadReady;
        downloadManager.finishDynamicInfoAction += OnLoadDynamicInfoFinish;
        return downloadManager;
    }

    void OnThreadLoadManifest(ResourceManifest loaded) {
        if (manifest == null) SetManifest(loaded);      // else somebody has brought another
        Log.Info($"On load manifest {manifestVersion.GetShowVersion()} load in {Time.Real:0.00}");
        OnVersionReady.Tell();
    }

    /// <summary>Goes on with another manifest.</summary>
    public void SetManifest(ResourceManifest other) {
        manifest = other;
        Manifests++;
        if (other.GetBuildVersion() > 0) manifestVersion = other.GetAppVersion();
        VersionManager.Instance.SetLocalManifestVersion(manifestVersion);
    }

    public override void Uninit() {
        if (!IsInited) return;
        CloseAllFile();
        manifestReads.Drop();
        routines?.Dispose();
        routines = null;
        downloadBytesAsyncGuids.Clear();
        ResHandlerPool.Instance.Uninit();
        foreach (var info in infos.Values.ToArray()) info.OnDispose();
        downloadManager?.Dispose();
        assetLoader?.Dispose();
        manifest?.OnDisposed();
        hidden.Destroy();
        backQueues.Clear();
        OnBackInfo.Clear();
        dynamicResLoadingDic.Clear();
        downloadProcessEventDic.Clear();
        (assetLoader, manifest, downloadManager, hidden, asyncNum) = (null, null, null, null, 0);
        (OnVersionReady, OnLogLoadResource, onLogLoadedResource) = (null, null, null);
        base.Uninit();
    }

    /// <summary>Begins a routine that ends with the manager.</summary>
    internal CoroutineHandler Start(IEnumerator steps) => (routines ??= new()).StartCoroutine(steps, false);

    /// <summary>Ends all loads, and closes what was opened for them.</summary>
    public void StopLoader() {
        assetLoader?.Dispose();
        (assetLoader, asyncNum) = (null, 0);
    }

    public void OnQuitStopManager() => StopLoader();

    /// <summary>The same, and loads anew what somebody has or waits for.</summary>
    public void RestartLoader() {
        StopLoader();
        assetLoader = new();
        foreach (var info in infos.Values.OfType<AssetInfo>().ToArray()) {
            if (info.Ready() && info.GetLoaderType() is LoadType.Engine or LoadType.MMapFile) continue;          // they live without their bundle
            info.SetAsset(null);
            Begin(info);
        }
    }

    // ---- every frame ----

    public void PreUpdate() => UpdateMainThread();

    /// <summary>Runs what others have left for the main thread.</summary>
    public void UpdateMainThread() { foreach (var action in ThreadActionCall.Round()) action.Tell(); }

    public void Update(float dt) {
        if (!IsInited) return;
        AllocLoad();
        assetLoader?.Update();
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
    public static void RunInMainFileMetaThread(Action<FileMeta>? callback, FileMeta meta) {
        if (callback != null) ThreadActionCall.Enqueue(() => callback(meta));
    }

    void OnDownFinish(FileMeta meta) => downSize += meta.len;

    /// <summary>Bytes since <see cref="DownSpeed"/> was taken.</summary>
    public long GetDownloadDataSize() => downSize;

    public float GetDownSpeed() => DownSpeed;

    // ---- the manifest ----

    public AppVersion LoadLocalManifestVersion() => ResourceManifest.LoadLocalAppVersion();

    public void OnLoadManifestVersion() {
        manifestVersion = LoadLocalManifestVersion();
        VersionManager.Instance.SetLocalManifestVersion(manifestVersion);
    }

    /// <summary>Reads the manifest of the bundle folder anew, as after an update. The present one answers until then.</summary>
    public void StartDownManifest(bool isUpdate, Action<VersionUpdateSystem.UpdateState, Action>? errorCallBack) {
        LoadManifestErrorCallBack = errorCallBack;
        Downloads.StartReqManifest(isUpdate);
    }

    /// <summary>The same; a newer one that lies among the downloads takes its place first.</summary>
    public void OnDLoadReady(AppVersion serverAppVer, byte[]? serverBytes) {
        if (serverBytes is { Length: > 0 } && manifestVersion < serverAppVer)
            try {
                string[] files = Directory.GetFiles(AppConst.RemotePath, "*" + AppConst.BundleManifestExt);
                FileSwitch.Replace([.. files.Select(static file => (file, Path.GetFileName(file)))]);
                foreach (string file in files) File.Delete(file);
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Log.Error($"move manifest failed {AppConst.RemotePath} -> {AppConst.ABPath}: {e.Message}");
            }
        ReadManifest(loaded => {
            var old = manifest;
            SetManifest(loaded);
            OnLoadManifestVersion();
            if (old != null) loaded.GoOnFrom(old);
            old?.OnDisposed();
            OnVersionReady.Tell();
        });
    }

    /// <summary>Nothing is known until another comes.</summary>
    public void ReloadManifest() {
        manifest?.OnDisposed();
        manifest = null;
    }

    public ResourceManifest? GetResourceManifest() => manifest;
    public void SetResourceManifest(AssetManifestSlot slot) => manifest?.AddAssetSlot(slot.GetSlotName(), slot);
    public AppVersion GetCurManifestVer() => manifest?.GetAppVersion() ?? default;

    /// <summary>Bytes of all files that count for this player, and of those that are here.</summary>
    public uint totalSize { get; private set; }
    public uint finishedSize { get; private set; }

    public void CalculateSize() => (totalSize, finishedSize) = (manifest?.GetTotalSize() ?? 0, manifest?.GetFinishedSize() ?? 0);

    public enum EPlayMode { Editor, OfflinePlay, FirstPlay, EmptyPlay }

    /// <summary>What is here is played, and the rest comes when somebody asks for it.</summary>
    public static EPlayMode GetPlayMode() => EPlayMode.OfflinePlay;

    /// <summary>Bundles can be asked for.</summary>
    public bool IsBundleLoaded(AssetBundleInfo bundleInfo) => AppConst.UseResources || manifest != null && Downloads.IsReady();

    /// <summary>Texts are read as files, at once.</summary>
    public static bool CanLoadAsync(LoadType loadType) => !ResourceInfo.IsText(loadType);

    public string GetCodePath(string name) => manifest != null && manifest.TryGetAssetPath(name, out string path) ? path : name;
    public string GetCurrentLanguage() => manifest?.GetCurrentLanguage() ?? AppConst.DefaultLanguage;

    public IManifestSlot? GetSlotBySlotKey(string? key) => manifest?.GetSlotByKey(key);
    public IReadOnlyList<AssetBundleInfo> GetDependBundleInfo(string abName) => manifest?.GetDependBundleInfo(abName) ?? [];
    public FileMeta? GetFileMeta(string abName) => manifest?.GetFileMeta(abName);
    public List<FileMeta> GetPkgFileMetas(string pkgName, string name) => (manifest?.GetSlot(name) as AssetManifestSlot)?.GetFileMetasByPkgName(pkgName) ?? [];

    /// <summary>The slot that has a resource; empty when none has.</summary>
    public string GetLanguageByPath(string path) => GetLanguage(path) ?? "";

    /// <summary>The same; none when none has.</summary>
    public string? GetLanguage(string name) => manifest?.GetSlot(name)?.GetSlotName();

    /// <summary>The files of a language that are still missing come now.</summary>
    public void DownLoadLang(string lang) {
        if (manifest == null) return;
        bool IsShipped(FileMeta meta) => AppConst.UseStreamAssets && streamAssetsManifest.Contains(meta.GetLongName());
        Downloads.DownLoadFMetas(manifest.DownLoadLang(lang).FindAll(meta => !IsHere(meta) && !IsShipped(meta)), lang);
    }

    /// <summary>Reads the list of the files that came with the game. One that is missing or damaged changes nothing.</summary>
    public void ReadSteamAssetsFileList() {
        string path = Path.Combine(AppConst.StreamABPath, AppConst.StreamListName);
        try {
            using var reader = new ByteBufferReader(File.ReadAllBytes(path));
            streamAssetsManifest = reader.ReadUTF8Array().ToHashSet(StringComparer.OrdinalIgnoreCase);           // they are written in small letters
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or IndexOutOfRangeException) {
            Log.Error($"The list {path} can't be read: {e.Message}");
        }
    }

    public void ReDownloadBundle(AssetBundleInfo bundle, Action<FileMeta>? callback) => Downloads.ReDownLoad(bundle, callback);

    /// <summary>1 and 2 are for weak devices, 3 to 5 for the others.</summary>
    public void SetCurLoadLod(int lod) => manifest?.SetLoadLod(lod);

    public void SetPCLoadMode() => manifest?.SetLoadMode(AppConst.PC_HD);

    /// <summary>What is asked for again from now on comes in this language.</summary>
    public void SetCurrentLanguage(string lang) {
        manifest?.SetCurrentLanguage(lang);
        OnLanguageChange();
    }

    /// <summary>The same for what is asked for next, while everything else goes on in the language that is spoken.</summary>
    internal void LoadIn(string lang) {
        manifest?.SetCurrentLanguage(lang);
        ForgetLanguage();
    }

    /// <summary>Runs when the language changes: whoever keeps things of it lets go of them.</summary>
    public static Action? ClearAllPoolObject;

    public void OnLanguageChange() {
        ClearAllPoolObject.Tell();
        ForgetLanguage();
    }

    void ForgetLanguage() {
        manifest?.ClearDependMapCache();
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

    public static void ReleaseUnmanagedData(ref UnmanagedDataView view) => ReleaseUnmanagedView(ref view);

    public static void ReleaseUnmanagedView(ref UnmanagedDataView view) { if (!view.IsNull()) FileStreamNI.FreeFileData(ref view); }

    /// <summary>A file of the manifest, which is unpacked when it is missing. The caller gives the memory back.</summary>
    public static UnmanagedDataView LoadPersistManifestDataView(string fileName, out string path) =>
        HasManifestFile(fileName, out path) ? LoadDataFromFilePath(path) : UnmanagedDataView.NullValue;

    internal static bool HasManifestFile(string fileName, out string path) {
        path = FileNames.Below(AppConst.ABPath, fileName);
        if (File.Exists(path)) return true;
        lock (_unzipLock) {
            string packed = Path.Combine(AppConst.StreamABPath, AppConst.BundleManifestZip);
            if (!File.Exists(path) && File.Exists(packed)) ZipUtils.UnZip(packed, AppConst.ABPath, false);          // the others may be newer by now
        }
        return File.Exists(path);
    }

    /// <summary>The downloaded file; false when it came with the game, or is missing.</summary>
    public static bool TryGetPersistentPath(string longName, out string path) => File.Exists(path = FileNames.Below(AppConst.ABPath, longName));

    /// <summary>Where the file of a bundle is; empty when no slot has it.</summary>
    public string GetRelativePath(string abName) => GetFileMeta(abName) is { } meta ? GetFullPathByLongName(meta.GetLongName()) : "";

    /// <summary>Where the file of a resource is; empty, and a line in the log, when no slot has it.</summary>
    public string GetRelativePathByName(string name) {
        if (manifest?.GetSlot(name) is AssetManifestSlot slot && slot.TryGetFileMeta(slot.GetPath(name), out var meta))
            return GetFullPathByLongName(meta.GetLongName());
        Log.Error("can not get full path by asset name " + name);
        return "";
    }

    public string GetFileRelativePath(string name) => GetRelativePathByName(name);
    public bool IsFileExist(string name) => File.Exists(GetFileRelativePath(name));

    /// <summary>For makers, who have files in place of bundles: the file of a resource; none when there is none.</summary>
    public string? GetAssetFullPathInEditor(string name) {
        if (manifest == null || !AppConst.UseResources && !AppConst.UseLocalCode) return null;
        if (!manifest.TryGetAssetPath(name.ToLowerInvariant(), out string path)) return null;
        return AppConst.AllAssetRoots.Select(root => Path.Combine(AppConst.AppPathWithOutAssets, root + path)).FirstOrDefault(File.Exists);
    }

    /// <summary>The file of a resource in native memory, which the caller gives back.</summary>
    public UnmanagedDataView LoadDataFromFile(string name) => LoadDataFromFilePath(GetFileRelativePath(name));

    public UnmanagedDataView LoadLuaFromFile(string name) => LoadDataFromFile(name);

    /// <summary>The file of a resource that is read as it is; none when it isn't here.</summary>
    public byte[]? LoadByteFromFile(string name) => LoadByteFromFilePath(GetFileRelativePath(name));

    public static byte[]? LoadByteFromFilePath(string? path) => File.Exists(path) ? File.ReadAllBytes(path) : null;

    public string LoadStringFromFile(string name) => LoadByteFromFile(name) is { } bytes ? System.Text.Encoding.UTF8.GetString(bytes) : "";

    /// <summary>The text of a file that no slot lists; none when it isn't here.</summary>
    public static string? LoadStringFromRawFile(string name) =>
        LoadByteFromFilePath(GetFullPathByLongName(name)) is { } bytes ? System.Text.Encoding.UTF8.GetString(bytes) : null;

    /// <summary>Opens the file of a resource once; 0 when it can't be. A secure one is for this user alone.</summary>
    public nint OpenFile(string fileName, bool security = false) {
        if (m_kOpenedFileDict.TryGetValue(fileName, out nint open)) return open;
        nint file = OpenFileByRelativePath(GetFileRelativePath(fileName), security);
        if (file != 0) m_kOpenedFileDict.Add(fileName, file);
        return file;
    }

    /// <summary>The same for a path. The caller closes it.</summary>
    public static nint OpenFileByRelativePath(string path, bool security = false) {
        if (path.Length > 0) return FileStreamNI.OpenFile(path, security ? Secure : 0);
        Log.Error("file not found! filePath:" + path);
        return 0;
    }

    public void CloseFile(string fileName) { if (m_kOpenedFileDict.Remove(fileName, out nint file)) FileStreamNI.CloseFile(file); }
    public void CloseFile(nint file) { if (m_kOpenedFileDict.FirstOrDefault(open => open.Value == file).Key is { } name) CloseFile(name); }
    public void CloseAllFile() { foreach (string name in m_kOpenedFileDict.Keys.ToArray()) CloseFile(name); }
}
