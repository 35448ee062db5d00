using System.Diagnostics;
using Client.Base;
using Engine;
using Engine.Assets;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// Turns paths into assets. New requests start by priority, within a time budget a frame; assets that nobody uses any
/// more stay some seconds, and go within another. Main thread.
/// </summary>
public class AssetLoader : Singleton<AssetLoader> {
    const int Many = 50;                                // released assets, which had better go soon

    readonly Dictionary<ulong, AssetElement> _assetRecord = new(AssetLoaderConfig.AssetElementInitCount);
    readonly HashSet<AssetElement> aside = [];          // in another language or quality, as long as somebody holds them
    readonly List<BundleLoader> left = [];              // by what waits for another variant now
    readonly RecycleObjectPool<AssetElement> _assetPool = new(AssetLoaderConfig.AssetElementInitCount, 1000);
    readonly HashSet<AssetElement> _deferredDeleteAssetRecord = new(AssetLoaderConfig.AssetElementInitCount);
    readonly LinkedListNoGC<AssetElement> _deferredDeleteAssetList = [];
    readonly HashSet<AssetElement> _asyncElements = [];
    readonly AssetPriorityPool<AssetElement> _pendingAsset = new();
    readonly Stopwatch _sw = new();
    List<DelayedCallbackInfo> _delayedCallbacks = [], calling = [];
    int refusals;                                       // to let go now
    int choice;                                         // of the player, by which the known assets were last looked through
    int[] waitingByAge = [];                            // in frames

    readonly record struct DelayedCallbackInfo(AssetElement Element, Action<AssetElement?> Callback);

    /// <summary>Lets go of released assets at once.</summary>
    public static bool alwaysForceDeleteDeferred;

    // ---- to look at ----

    public IReadOnlyCollection<AssetElement> Elements => [.. _assetRecord.Values, .. aside];
    public int PendingCount => _pendingAsset.Count;
    public int LoadingCount => _asyncElements.Count;
    public int ReleasedCount => _deferredDeleteAssetList.Count;

    /// <summary>Milliseconds that the last frame spent on starting loads, and how many it started.</summary>
    public (double Milliseconds, int Count) LastStart { get; private set; }

    public override bool Init() {
        if (IsInited) {
            AssetMetaMapper.Instance.Load(false);       // an update has ended it
            return true;
        }
        AssetMetaMapper.Instance.Load(true);
        AssetPathMapper.Instance.Load(true);
        BundleLoaderDependency.Instance.Init();
        return base.Init();
    }

    // ---- requests ----

    /// <summary>
    /// The element of a path, with one more user; none, after a callback without one, when the path is unknown. A smaller
    /// priority starts earlier. For an asset that is there, the callback comes with the next frame.
    /// What has failed is fetched anew, whoever still holds it.
    /// </summary>
    public AssetElement? LoadAssetByPriority(string assetPath, int priority, Action<AssetElement?>? callback) {
        ChooseVariants();
        ulong key = MurmurHash.GetLowerHashCode(assetPath);
        _assetRecord.TryGetValue(key, out var known);
        bool isGone = known?.Asset is EngineObject asset && !asset.Alive();         // somebody has destroyed it: it comes anew
        if (known != null && (isGone || known.IsError && (known.IsTelling || known.Loader == null))) {
            SetAside(known);                            // whoever has it keeps it, and others may still have to hear that it has failed
            known = null;
        }
        if (known != null) {
            known.AddRef();
            if (known.TryAgain()) _pendingAsset.Enqueue(known, priority);
            if (!known.IsDone) known.AddLoadCompleted(callback);
            else if (callback != null) _delayedCallbacks.Add(new(known, callback));
            return known;
        }
        if (FindCarried(assetPath) is { } carried) return AddCarried(assetPath, key, carried, callback);
        if (AssetMetaMapper.Instance.GetAssetMeta(assetPath, true) is not StoredFileMeta meta) {
            Calls.Answer(() => Call(callback, null));
            return null;
        }
        var loader = BundleLoaderDependency.Instance.GetCorrectLoader(meta.FileNameHash, meta.IsBundle);
        var element = _assetPool.Get();
        (element.AssetPath, element.AssetHash, element.Priority) = (assetPath, key, priority);
        element.AddRef();
        _assetRecord.Add(key, element);
        loader.AddRef();
        element.LoadAssetAsync(assetPath, callback, loader);
        _pendingAsset.Enqueue(element, priority);
        return element;
    }

    // The one place that says which variants count: whoever looks something up comes by here first. Another language or quality has other files, also for
    // what an asset needs. Who holds one keeps it; who asks now, or still waits, gets the other.
    void ChooseVariants() {
        if (AssetMetaMapper.Instance.Choice is var now && now == choice) return;
        choice = now;
        BundleLoaderDependency.Instance.ChooseAnew();
        AssetElement[] all = [.. _assetRecord.Values, .. aside];
        _assetRecord.Clear();
        aside.Clear();
        foreach (var element in all) {
            bool isRight = true;
            if (element.Loader is { } loader && AssetMetaMapper.Instance.GetAssetMeta(element.AssetPath, false) is StoredFileMeta meta
                && (loader.IsAside || loader.BundleHash != meta.FileNameHash)) {
                if (element.IsDone) isRight = false; else StartAnew(element, meta);
            }
            if (!isRight || !_assetRecord.TryAdd(element.AssetHash, element)) aside.Add(element);
        }
    }

    // The loader that it leaves may be in the middle of something, and stays until the next frame.
    void StartAnew(AssetElement element, StoredFileMeta meta) {
        left.Add(element.TakeFrom(BundleLoaderDependency.Instance.GetCorrectLoader(meta.FileNameHash, meta.IsBundle)));
        _asyncElements.Remove(element);
        if (!_pendingAsset.Contains(element)) _pendingAsset.Enqueue(element, element.Priority);
    }

    void SetAside(AssetElement failed) {
        if (failed.GiveUp() is { } loader) left.Add(loader);
        _assetRecord.Remove(failed.AssetHash);
        aside.Add(failed);
    }

    void LeaveLoaders() {
        foreach (var loader in left) loader.RemoveRef();
        left.Clear();
    }

    /// <summary>Whoever asks for its path now gets this one. Else it is in another language or quality, or needs something that is.</summary>
    internal bool Counts(AssetElement element) {
        ChooseVariants();
        return _assetRecord.GetValueOrDefault(element.AssetHash) == element;
    }

    // Parts of the user interface that the program itself carries go before the shipped ones, and patched ones before both.
    static Asset? FindCarried(string assetPath) {
        if (RodavadEzovEditorUiSources.Find(assetPath) is not { } source) return null;
        if (AssetMetaMapper.Instance.GetAssetMeta(assetPath, false) is { } meta && PatchedCache.Instance.IsFilePatched(meta.FileName)) {
            AssetLogger.ReleaseLog("[AndroidCdnUpdate] using patched bootstrap UI: " + assetPath);
            return null;
        }
        return RodavadEzovEditorCompatibility.TryLoadSource(source, out Asset? asset) ? asset : null;
    }

    AssetElement AddCarried(string assetPath, ulong key, Asset carried, Action<AssetElement?>? callback) {
        var element = _assetPool.Get();
        (element.AssetPath, element.AssetHash, element.Asset) = (assetPath, key, carried);
        element.AddRef();
        _assetRecord.Add(key, element);
        if (callback != null) _delayedCallbacks.Add(new(element, callback));
        return element;
    }

    /// <summary>Loads a bundle, which then stays as long as the program runs.</summary>
    public void PreLoadBundle(ulong bundleHash, Action<BundleLoader> onLoadFinish) {
        var loader = BundleLoaderDependency.Instance.GetCorrectLoader(bundleHash, true);
        loader.AddRef();
        loader.LoadBundle(onLoadFinish, bundleHash);
    }

    public AssetElement? GetAssetElementByPath(string assetPath) {
        ChooseVariants();
        return _assetRecord.GetValueOrDefault(MurmurHash.GetLowerHashCode(assetPath));
    }

    public AssetElement? GetAssetElementByHash(ulong hash) {
        if (_assetRecord.TryGetValue(hash, out var element)) return element;
        AssetLogger.ReleaseLogError($"[GetAssetElementByHash] Failed to find AssetElement:{hash}");
        return null;
    }

    public void AddAsyncElement(AssetElement element) => _asyncElements.Add(element);
    public void RemoveAsyncElement(AssetElement element) => _asyncElements.Remove(element);

    public void ReportDownloadError(string fileName) => BundleLoaderDependency.Instance.DownloadFailed.Tell(fileName);

    /// <summary>The launcher has ended; nothing here depends on that.</summary>
    public void OnPatchEnd() { }

    // ---- every frame ----

    public void OnTick() {
        ChooseVariants();
        LeaveLoaders();
        ProcessPendingLoad();
        CheckAsyncElements();
        HandleDeferredDelete(false);
        BundleLoaderDependency.Instance.CheckLoadList();
    }

    void ProcessPendingLoad() {
        RunDelayedCallbacks();
        _sw.Restart();
        int started = _pendingAsset.Count;
        if (AssetLoaderConfig.ForceLoadAssetBundle) while (_pendingAsset.First is { } next) StartFirst(next);
        else if (_pendingAsset.Count > 0) StartSome();
        started -= _pendingAsset.Count;
        LastStart = (_sw.Elapsed.TotalMilliseconds, started);
    }

    void RunDelayedCallbacks() {
        if (_delayedCallbacks.Count == 0) return;
        (calling, _delayedCallbacks) = (_delayedCallbacks, calling);
        foreach (var (element, callback) in calling) Call(callback, element);
        calling.Clear();
    }

    static void Call(Action<AssetElement?>? callback, AssetElement? element) {
        try { callback?.Invoke(element); } catch (Exception e) { AssetLogger.ReleaseLogError($"DelayedCallback error: {e.Message}\ntrace: {e.StackTrace}"); }
    }

    // Whoever has waited long enough; then a tenth of the others, and what keeps a crowd from getting old together; then
    // as many as the time allows.
    void StartSome() {
        int longest = Math.Max(1, (int)(AssetLoaderConfig.LoadAssetBundleMaxFrameCount / LoadTime.Frames));
        if (waitingByAge.Length != longest) waitingByAge = new int[longest];
        Array.Clear(waitingByAge);
        var aged = ListPool<AssetElement>.Pop();
        foreach (var element in _pendingAsset) if (++element.LoadDelayCount >= longest) aged.Add(element); else waitingByAge[element.LoadDelayCount]++;
        foreach (var element in aged) StartFirst(element);
        ListPool<AssetElement>.Push(aged);

        long budget = Ticks(AssetLoaderConfig.LoadAssetBundleBudget * LoadTime.Frames);
        int least = (int)MathF.Ceiling((float)_pendingAsset.Count / longest);
        for (int age = longest - 1, due = 0; age > 0; age--) {
            due += waitingByAge[age];
            int frames = longest - age + 1;             // in which they must all start
            least = Math.Max(least, (due + frames - 1) / frames);
        }
        while (_pendingAsset.First is { } next && (least-- > 0 || _sw.ElapsedTicks < budget)) StartFirst(next);
    }

    // Out of the queue first: one that throws must not come again. What isn't in there any more was given up since, and is somebody else's by now.
    void StartFirst(AssetElement element) {
        if (!_pendingAsset.Contains(element)) return;
        _pendingAsset.Remove(element);
        if (!element.ShouldLoad) return;
        try { element.LoadAssetAsyncImplement(); } catch (Exception e) {
            AssetLogger.ReleaseLogError($"LoadAssetAsyncImplement error, exception: {e.Message}\ntrace: {e.StackTrace}");
            element.Fail();
        }
    }

    static long Ticks(float milliseconds) => (long)MathF.Floor(milliseconds / 1000 * Stopwatch.Frequency);

    void CheckAsyncElements() {
        if (_asyncElements.Count == 0) return;
        var all = ListPool<AssetElement>.Pop(_asyncElements.Count);
        all.AddRange(_asyncElements);
        foreach (var element in all) element.CheckAsyncComplete();
        ListPool<AssetElement>.Push(all);
    }

    // ---- letting go ----

    /// <summary>The last user of an asset has gone.</summary>
    public void NeedRecycle(AssetElement element) { if (_deferredDeleteAssetRecord.Add(element)) _deferredDeleteAssetList.AddLast(element); }

    public void HandleDeferredDelete(bool force) {
        if (_deferredDeleteAssetList.Count == 0) return;
        force |= alwaysForceDeleteDeferred;
        if (!force) _sw.Restart();
        long budget = Ticks(AssetLoaderConfig.UnloadAssetBundleBudget);
        for (var node = _deferredDeleteAssetList.First; node != null;) {
            var element = node.Value;
            if (element.Refs >= 1) {
                node = DeleteCurrent(node, false);
                continue;
            }
            element.RecycleTime += Time.RealDelta;          // also in a pause
            bool isDue = force || _sw.ElapsedTicks < budget && (element.IsError || element.RecycleTime >= AssetLoaderConfig.UnloadAssetDeferredTime);
            if (isDue && (element.CanRecycle || force && _pendingAsset.Contains(element))) {
                if (force || _deferredDeleteAssetList.Count > Many || LoadTime.MayBegin(ref refusals)) {
                    long begin = Stopwatch.GetTimestamp();
                    node = DeleteCurrent(node, true);
                    LoadTime.Note(begin);
                    continue;
                }
                budget = 0;                             // the others wait, too
            } else if (isDue) element.RecycleTime = 0;  // still loading: the whole time again once it is there
            node = node.Next;
        }
    }

    LinkedListNode<AssetElement>? DeleteCurrent(LinkedListNode<AssetElement> node, bool needRecycle) {
        var element = node.Value;
        _deferredDeleteAssetRecord.Remove(element);
        if (needRecycle) {
            if (!aside.Remove(element)) _assetRecord.Remove(element.AssetHash);
            _pendingAsset.Remove(element);
            _assetPool.Recycle(element);
        }
        var next = node.Next;
        _deferredDeleteAssetList.Remove(node);
        return next;
    }

    /// <summary>Takes all assets from their users. What was on its way is given up: the next start asks for it anew.</summary>
    public override void Uninit() {
        if (!IsInited) return;
        _delayedCallbacks.Clear();
        foreach (var element in Elements) element.DisposeCompletely();
        HandleDeferredDelete(true);
        for (var node = _deferredDeleteAssetList.First; node != null;) node = DeleteCurrent(node, true);
        _assetRecord.Clear();
        aside.Clear();
        _asyncElements.Clear();
        LeaveLoaders();
        BundleLoaderDependency.Instance.GiveUpUnfinished();
        base.Uninit();
    }
}
