using System.Globalization;
using Engine;
using Engine.Assets;
using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;
using ZkAsset;

namespace Client.Content;

/// <summary>
/// One file with assets, a bundle or plain bytes. Fetches it if it isn't on this device, opens it together with the
/// bundles that it needs, and closes it when the last user has let go.
/// </summary>
public sealed class BundleLoader : IRecycle {
    public ulong BundleHash;
    public bool IsBundle;
    public LoaderState LoadStep;
    readonly List<BundleLoader> _allDependency = [];
    readonly Dictionary<ulong, Action<BundleLoader>> _callBackToAssetDict = [];
    Bundle? _bundleLoaded;
    Bundle.Opening? _bundleCreateRequest;
    bool _checkIsComplete;
    int _downloadFailedCount, _refs;

    /// <summary>The variant that it has opened, or is about to.</summary>
    internal string? OpenFile { get; private set; }

    /// <summary>What would be opened for this bundle in the present language and quality is what it has.</summary>
    internal bool IsRight => OpenFile == null || FileNow() is not { } now || now == OpenFile;

    /// <summary>Another loader has the variant that counts.</summary>
    internal bool IsAside {
        get;
        set {
            field = value;
            if (_bundleCreateRequest != null) _bundleCreateRequest.IsAside = value;
            if (_bundleLoaded != null) _bundleLoaded.IsAside = value;
        }
    }

    internal Bundle? Bundle => _bundleLoaded;

    /// <summary>Rises when the record is recycled, so that what comes too late is known.</summary>
    [Kept("it counts the users")] internal int Generation { get; private set; }

    public int Refs => _refs;
    public string BundleName => BundleHash.ToString(CultureInfo.InvariantCulture);
    public bool IsError => LoadStep is LoaderState.ELoaderBundlePending or >= LoaderState.ELoaderBundleError;
    public bool IsAllDone => LoadStep >= LoaderState.ELoaderBundleLoaded;
    public bool IsSelfDone => IsError || _bundleLoaded != null;
    /// <summary>The engine was stopped since it was opened.</summary>
    internal bool IsClosed => _bundleLoaded != null && !_bundleLoaded.Alive();
    public bool IsStreamedSceneAssetBundle => _bundleLoaded is { HasScene: true };

    /// <summary>For the last two states, a later one counts too.</summary>
    public bool GetLoaderState(LoaderState state) {
        switch (state) {
            case LoaderState.ELoaderInit or LoaderState.ELoaderBundleStart or LoaderState.ELoaderBundlePending: return LoadStep == state;
            case LoaderState.ELoaderBundleLoaded or LoaderState.ELoaderBundleError: return LoadStep >= state;
            default:
                AssetLogger.ReleaseLogError($"[GetLoaderState] {state} not define");
                return false;
        }
    }

    public void SetLoaderState(LoaderState state) => LoadStep = state;

    // ---- users ----

    public void AddRef() => _refs++;

    public void RemoveRef() { if (_refs > 0 && --_refs == 0) BundleLoaderDependency.Instance.RecycleLoader(this); }

    /// <summary>Starts it, if nobody has or it has failed. The callback comes when all is done, which may be at once.</summary>
    public void LoadBundle(Action<BundleLoader>? callback, ulong assetHash) {
        if (LoadStep == LoaderState.ELoaderBundleError) BeginAnew();
        AddToAssetCallback(callback, assetHash);
        if (IsAllDone) {
            CallToAssetCallback();
            return;
        }
        if (LoadStep == LoaderState.ELoaderBundleStart) return;
        LoadStep = LoaderState.ELoaderBundleStart;
        LoadAllDependency();
        AsyncLoadBundle();
    }

    void BeginAnew() {
        Close();
        (LoadStep, _downloadFailedCount) = (LoaderState.ELoaderInit, 0);
        ReleaseDependencies();
        BundleLoaderDependency.Instance.Watch(this);
    }

    /// <summary>One callback for each key.</summary>
    public void AddToAssetCallback(Action<BundleLoader>? callback, ulong assetHash) {
        if (callback != null && assetHash != 0) _callBackToAssetDict.TryAdd(assetHash, callback);
    }

    /// <summary>An asset was given up before its file came.</summary>
    internal void RemoveAssetCallback(ulong assetHash) => _callBackToAssetDict.Remove(assetHash);

    public void CallToAssetCallback() {
        if (_callBackToAssetDict.Count == 0) return;
        var calls = ListPool<Action<BundleLoader>>.Pop(_callBackToAssetDict.Count);
        calls.AddRange(_callBackToAssetDict.Values);
        _callBackToAssetDict.Clear();
        foreach (var call in calls) call(this);
        ListPool<Action<BundleLoader>>.Push(calls);
    }

    // ---- what it needs ----

    public void LoadAllDependency() {
        if (!IsBundle) return;
        BundleLoaderDependency.Instance.GetDirectDependencies(BundleHash, _allDependency);
        foreach (var needed in _allDependency) {
            needed.AddRef();
            needed.LoadBundle(null, 0);
        }
    }

    public List<BundleLoader> GetAllDependency() => _allDependency;

    /// <summary>All are done, or one has failed.</summary>
    public bool IsAllDependencyLoadFinish(out bool error) {
        error = false;
        foreach (var needed in _allDependency) {
            if (!needed.IsAllDone) return false;
            if (needed.IsError) return error = true;
        }
        return true;
    }

    // ---- its own file ----

    public void AsyncLoadBundle() {
        if (!LauncherUtils.IsFileExistInLocal(BundleHash)) {
            Download();
            return;
        }
        if (!IsBundle) {
            LoadStep = LoaderState.ELoaderBundleLoaded;
            CallToAssetCallback();
            return;
        }
        if (_bundleCreateRequest != null) {
            AssetLogger.ReleaseLogWarning($"[AsyncLoadBundle] bundleCreateRequest repeated! please check!, BundleName is {BundleName}");
            return;
        }
        OpenFile = FileNow();
        _ = AssetMetaMapper.Instance.Choice;            // or nobody would know that it was chosen at all, when it is only for this moment
        if (LoadBundleUtils.LoadFromFileAsync(BundleHash) is { } request) {
            request.IsAside = IsAside;
            (_bundleCreateRequest, _checkIsComplete) = (request, true);
            return;
        }
        AssetLogger.ReleaseLogError($"[AsyncLoadBundle] bundleCreateRequest failed! bundleName {BundleName} is LoadStep? {LoadStep}!");
        Fail();
    }

    string? FileNow() {
        if (AssetMetaMapper.Instance.GetAssetMetaByBundleHash(BundleHash) is not { } meta) return null;
        string patch = LauncherUtils.IsFilePatched(meta.FileName) && PatchManifestGate.TryGetMember(meta.FileName, out var member) ? member.Sha256Hex : "";
        return $"{meta.VFSFileName} {meta.FileName} {patch}";
    }

    void Download() {
        if (AssetMetaMapper.Instance.GetAssetMetaByBundleHash(BundleHash) is not { } meta) {
            AssetLogger.ReleaseLogError("[AsyncLoadBundle] GetAssetMetaByBundleHash error!, BundleName is: " + BundleName);
            Fail();
            return;
        }
        int asked = Generation;
        OnDemandResManager.Instance.RequestDownloadFile(meta.FileName, success => { if (Generation == asked) OnDownloadComplete(success); });
    }

    /// <summary>Tries again until the retries are used up.</summary>
    public void OnDownloadComplete(bool success) {
        LoadStep = LoaderState.ELoaderBundleStart;
        if (success) {
            AsyncLoadBundle();
            return;
        }
        _downloadFailedCount++;
        AssetLogger.ReleaseLogError($"[OnDownloadComplete] download failed! bundleName {BundleName}!, count: {_downloadFailedCount}");
        if (_downloadFailedCount < LauncherConfig.GetBuildConfig("OnDemandDownloadRetryCount", AssetLoaderConfig.OnDemandDownloadRetryCount)) AsyncLoadBundle();
        else {
            BundleLoaderDependency.Instance.DownloadFailed.Tell(BundleName);
            Fail();
        }
    }

    void Fail() {
        OnBundleRequestCompleted();
        CallToAssetCallback();
    }

    /// <summary>Once a frame while the bundle is being opened.</summary>
    public void CheckBundleLoadComplete() {
        if (!_checkIsComplete || _bundleCreateRequest is not { IsDone: true }) return;
        _checkIsComplete = false;
        OnBundleRequestCompleted();
        if (LoadStep == LoaderState.ELoaderBundleError) CallToAssetCallback();
    }

    /// <summary>Takes the opened bundle; one that didn't open is tried once more inside the call.</summary>
    public void OnBundleRequestCompleted() {
        if (_bundleCreateRequest is not { } request) {
            AssetLogger.ReleaseLogWarning("[OnBundleRequestCompleted] _bundleCreateRequest is null for " + BundleName);
            LoadStep = LoaderState.ELoaderBundleError;
            return;
        }
        _bundleCreateRequest = null;
        _bundleLoaded = request.Result;
        if (_bundleLoaded != null) return;
        OpenFile = FileNow();
        _bundleLoaded = LoadBundleUtils.LoadFromFile(BundleHash);
        if (_bundleLoaded != null) AssetLogger.ReleaseLogWarning($"[OnBundleRequestCompleted] force load bundleName {BundleName} success!!");
        else {
            AssetLogger.ReleaseLogError($"[OnBundleRequestCompleted] force load bundleName {BundleName} failed!!");
            LoadStep = LoaderState.ELoaderBundleError;
        }
    }

    /// <summary>Once a frame; false when there is nothing left to wait for.</summary>
    public bool CheckAllDependency() {
        if (IsAllDone) return false;
        bool isFailed = false;
        if (!IsSelfDone || !IsAllDependencyLoadFinish(out isFailed)) return true;
        if (_bundleLoaded != null && _allDependency.Count > 0)
            _bundleLoaded.Needs = [.. _allDependency.Select(static needed => needed.Bundle).OfType<Bundle>()];
        LoadStep = isFailed ? LoaderState.ELoaderBundleError : LoaderState.ELoaderBundleLoaded;
        CallToAssetCallback();
        return false;
    }

    // ---- taking assets out ----

    /// <summary>None for plain bytes and for scenes.</summary>
    public Operation<Asset>? LoadAssetAsync(string path) {
        if (!IsBundle || !CanTake("LoadAssetAsync", path) || IsStreamedSceneAssetBundle) return null;
        if (AssetMetaMapper.Instance.GetAssetMeta(path, true) is not { } meta) return null;
        return _bundleLoaded!.LoadAsync(NameOf(meta), RuntimeUtils.ConvertLoadType(meta.LoadType));
    }

    /// <summary>Inside the call. Plain bytes come as their kind says: bytes, a text, or an open file.</summary>
    public object? LoadAsset(string path) {
        if (!CanTake("LoadAsset", path) || IsStreamedSceneAssetBundle) return null;
        if (AssetMetaMapper.Instance.GetAssetMeta(path, true) is not { } meta) {
            AssetLogger.ReleaseLogError($"[LoadAsset] LoadStep is {LoadStep} but pack info not exist, fullPath is {path}, please check! ");
            return null;
        }
        if (IsBundle) return _bundleLoaded!.Load(NameOf(meta), RuntimeUtils.ConvertLoadType(meta.LoadType));
        return meta.LoadType switch {
            LoadType.Bytes or LoadType.Lua or LoadType.PB or LoadType.BData => LoadBytesUtils.LoadByteFromByHash(meta.AssetHash),
            LoadType.Txt => LoadBytesUtils.LoadStringFromByHash(meta.AssetHash),
            LoadType.MMapFile => LoadBytesUtils.ApplyMMapPtr(meta.AssetHash) is var file && file.IsInvalid ? null : file,
            _ => null
        };
    }

    bool CanTake(string operation, string path) {
        if (LoadStep != LoaderState.ELoaderBundleLoaded)
            AssetLogger.ReleaseLogError($"[{operation}] LoadStep is {LoadStep} can not load asset, please check! ");
        else if (IsBundle && _bundleLoaded == null)
            AssetLogger.ReleaseLogError($"[LoadAsset] LoadStep is {LoadStep} but bundleLoaded is null, fullPath is {path}, please check! ");
        else return true;
        return false;
    }

    static string NameOf(AssetMeta meta) => meta.AssetHash.ToString("x", CultureInfo.InvariantCulture);

    // ---- the end ----

    /// <summary>Closes the bundle with all that was loaded out of it.</summary>
    public void Recycle() {
        Generation++;
        if (_bundleCreateRequest is { } late) CloseWhenOpen(late, BundleHash);
        Close();
        (_bundleCreateRequest, _checkIsComplete) = (null, false);
        (BundleHash, IsBundle, LoadStep, OpenFile, IsAside) = (0, false, LoaderState.ELoaderInit, null, false);
        (_downloadFailedCount, _refs) = (0, 0);
        _callBackToAssetDict.Clear();
        ReleaseDependencies();
    }

    void Close() {
        var bundle = _bundleLoaded;
        _bundleLoaded = null;
        if (bundle != null && !BundleLoaderDependency.Instance.HasOpened(BundleHash, bundle)) bundle.Unload(true);
    }

    void ReleaseDependencies() {
        if (_allDependency.Count == 0) return;
        var needed = ListPool<BundleLoader>.Pop(_allDependency.Count);
        needed.AddRange(_allDependency);
        _allDependency.Clear();
        foreach (var loader in needed) loader.RemoveRef();
        ListPool<BundleLoader>.Push(needed);
    }

    // Nobody waits for it any more, unless it was asked for anew meanwhile: then it is the new loader's.
    static void CloseWhenOpen(Operation<Bundle> request, ulong bundleHash) =>
        request.Completed += () => { if (request.Result is { } bundle && !BundleLoaderDependency.Instance.HasOpened(bundleHash, bundle)) bundle.Unload(true); };

    /// <summary>It has this one, or will have it with the next frame.</summary>
    internal bool HasOpened(Bundle bundle) => _bundleLoaded == bundle || _bundleCreateRequest?.Result == bundle;
}
