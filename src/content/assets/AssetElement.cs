using System.Collections;
using Engine;
using Engine.Assets;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// One loaded asset, or one on its way, which all requests for its path share, by reference counting: some seconds after the last
/// user has let go, it is recycled. A routine may yield it to wait until it is done.
/// </summary>
public sealed class AssetElement : FastPriorityQueueNode, IDisposable, IRecycle, IEnumerator {
    static readonly Vexmoor.Runtime.Resource.ObjectPool<CallFunction> CallFunctionPool =
        new(CallFunction.Create, static c => c.Release(), static c => c.Release(), static c => c.Release(), 32, 1000);

    public ulong AssetHash;
    public string AssetPath = "";

    /// <summary>An engine asset, bytes, a text, or an open file.</summary>
    public object? Asset;

    /// <summary>Frames that it has waited for its start.</summary>
    public int LoadDelayCount;

    /// <summary>Seconds since the last user let go.</summary>
    public float RecycleTime;

    public int autoReleaseCount;
    bool _isError, _checkAssetComplete, _isSceneAssetBundleReady;
    BundleLoader? _thisLoader;
    Operation<Asset>? _assetRequest;
    List<CallFunction>? _loadCompletedList;
    int refs;

    /// <summary>There, or failed.</summary>
    public bool IsDone => Asset != null || _isSceneAssetBundleReady || _isError;

    public bool IsError => _isError;

    /// <summary>Those who have waited for it are told just now.</summary>
    internal bool IsTelling { get; private set; }

    public bool IsActive => refs > 0;
    public int Refs => refs;
    public bool ShouldLoad => !IsDone && _assetRequest == null;
    public bool CanRecycle => IsDone;

    /// <summary>Of the file that holds it; none when the program itself carries it.</summary>
    internal BundleLoader? Loader => _thisLoader;

    // ---- users ----

    public void AddRef() { if (refs++ == 0) AssetRecordProxy.OnAssetFirstLoad(AssetPath); }

    /// <summary>Callbacks that still wait when the last user lets go are never called.</summary>
    public void RemoveRef() {
        if (refs == 0 || --refs > 0) return;
        DropCallbacks();
        RecycleTime = 0;
        AssetLoader.Instance.NeedRecycle(this);
    }

    public void Dispose() => RemoveRef();

    public void DisposeCompletely() { while (refs > 0) RemoveRef(); }

    // ---- loading ----

    /// <summary>For one that isn't done yet.</summary>
    public void AddLoadCompleted(Action<AssetElement?>? callback) {
        if (callback == null) return;
        if (IsDone) {
            AssetLogger.ReleaseLogWarning($"AddLoadCompleted {AssetPath} is ready should not add callback");
            return;
        }
        var call = CallFunctionPool.Get();
        call.InitCallFunction(callback);
        (_loadCompletedList ??= ListPool<CallFunction>.Pop(16)).Add(call);
    }

    /// <summary>Binds it to the file that holds it. The load begins when its turn comes.</summary>
    public void LoadAssetAsync(string path, Action<AssetElement?>? callback, BundleLoader loader) {
        AddLoadCompleted(callback);
        (_thisLoader, AssetPath) = (loader, path);
    }

    public void LoadAssetAsyncImplement() {
        AssetLoader.Instance.AddAsyncElement(this);
        _thisLoader!.LoadBundle(BundleLoadFinish, AssetHash);
    }

    /// <summary>It has failed, and everybody was told: somebody else wants it now, when it may work.</summary>
    internal bool TryAgain() {
        if (!_isError || _thisLoader == null) return false;
        (_isError, _assetRequest, _checkAssetComplete, LoadDelayCount) = (false, null, false, 0);
        return true;
    }

    /// <summary>Before it was there another variant was chosen: whoever waits gets that. Gives the loader that it leaves, with its reference on that.</summary>
    internal BundleLoader TakeFrom(BundleLoader other) {
        var before = _thisLoader!;
        before.RemoveAssetCallback(AssetHash);
        other.AddRef();
        (_thisLoader, _assetRequest, _checkAssetComplete) = (other, null, false);
        return before;
    }

    /// <summary>It has failed for good. Gives the loader that it leaves, with its reference on that.</summary>
    internal BundleLoader? GiveUp() {
        var before = _thisLoader;
        before?.RemoveAssetCallback(AssetHash);
        _thisLoader = null;
        return before;
    }

    /// <summary>The file and all that it needs are there, or failed.</summary>
    public void BundleLoadFinish(BundleLoader loader) {
        if (loader != _thisLoader || _isError) return;      // it has ended meanwhile
        if (loader.IsError) Fail();
        else if (loader.IsStreamedSceneAssetBundle || AssetPath.EndsWith(".engine", StringComparison.Ordinal)) {
            _isSceneAssetBundleReady = true;
            DoLoadCompleted();
        } else if (!loader.IsBundle) Finish(loader.LoadAsset(AssetPath));
        else if (_assetRequest == null) {
            _assetRequest = loader.LoadAssetAsync(AssetPath);
            _checkAssetComplete = _assetRequest != null;
            if (_assetRequest == null) Finish(loader.LoadAsset(AssetPath));
        }
    }

    void Finish(object? asset) {
        Asset = asset;
        if (asset == null) Fail(); else DoLoadCompleted();
    }

    /// <summary>Ends it without an asset.</summary>
    internal void Fail() {
        _isError = true;
        AssetLogger.ReleaseLogError($"[BundleLoadFinish] asset path {AssetPath} load error! please check!");
        DoLoadCompleted();
    }

    /// <summary>Once a frame while the asset is taken out of its bundle.</summary>
    public void CheckAsyncComplete() {
        if (!_checkAssetComplete || _assetRequest is not { IsDone: true }) return;
        _checkAssetComplete = false;
        Asset = _assetRequest.Result;
        if (Asset == null) {
            _isError = true;
            AssetLogger.ReleaseLogWarning($"[OnAssetRequestCompleted] asset path {AssetPath} async load error! please check!");
        }
        DoLoadCompleted();
    }

    void DoLoadCompleted() {
        AssetLoader.Instance.RemoveAsyncElement(this);
        if (_loadCompletedList is not { } calls) return;
        _loadCompletedList = null;                      // ours alone from here on
        IsTelling = true;
        foreach (var call in calls) {
            try { call.Call(this); } catch (Exception e) { AssetLogger.ReleaseLogError($"[DoLoadCompleted] {AssetPath} callback error: {e}"); }
            CallFunctionPool.Recycle(call);
        }
        IsTelling = false;
        ListPool<CallFunction>.Push(calls);
    }

    void DropCallbacks() {
        if (_loadCompletedList is not { } calls) return;
        _loadCompletedList = null;
        foreach (var call in calls) CallFunctionPool.Recycle(call);
        ListPool<CallFunction>.Push(calls);
    }

    // ---- progress ----

    /// <summary>0 to 1 for the files. It may say 1 while the asset's own file is still on its way.</summary>
    public float GetLoadProgress() {
        if (_thisLoader == null) return 1;
        int self = _thisLoader.IsSelfDone ? 1 : 0, done = 0, all = _thisLoader.GetAllDependency().Count;
        foreach (var needed in _thisLoader.GetAllDependency()) if (needed.IsAllDone) done++;
        return all == 0 ? self : (float)(self + done) / (all + self);
    }

    public float GetProgress() => _assetRequest != null ? GetLoadProgress() * 0.9f + _assetRequest.Progress * 0.1f : IsDone ? 1 : 0;

    // ---- the end ----

    public void Recycle() {
        var loader = _thisLoader;
        _thisLoader = null;
        loader?.RemoveAssetCallback(AssetHash);
        if (Asset is MMapPtr file) LoadBytesUtils.ReleaseMMapPtr(file);
        DropCallbacks();
        IsTelling = false;
        (Asset, _assetRequest, _isError, _checkAssetComplete, _isSceneAssetBundleReady) = (null, null, false, false, false);
        (AssetPath, AssetHash, RecycleTime, refs, LoadDelayCount, Priority, autoReleaseCount) = ("", 0, 0, 0, 0, 0, 0);
        loader?.RemoveRef();
    }

    /// <summary>Nothing: bundles are closed together with their assets.</summary>
    public void UnloadBundleAndKeepObjects() { }

    bool IEnumerator.MoveNext() => !IsDone;
    object? IEnumerator.Current => null;
    void IEnumerator.Reset() { }
}
