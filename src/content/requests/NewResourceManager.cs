using Client.Base;
using Engine;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Content;

/// <summary>
/// The one entry to all content: starts and drives the resource runtime, loads assets, copies of templates and scenes by
/// path, and reads files. Main thread.
/// </summary>
public partial class NewResourceManager : Singleton<NewResourceManager> {
    const string TemplateEnd = ".prefab", SceneEnd = ".engine";

    /// <summary>Hears once after the start whether the bundles that everything needs are there. Set it before <see cref="Init"/>.</summary>
    public Action<bool>? OnInitRetCallback;

    /// <summary>Hear of each request by its number when it begins, and when it is done or given up.</summary>
    internal static Action<long>? RequestBegins, RequestEnds;

    /// <summary>All requests were given up together: nobody may hear of one any more.</summary>
    internal static event Action? RequestsForgotten;

    readonly Dictionary<long, ResHandle> _handleMap = new(128);
    readonly Dictionary<string, Stack<AssetElement>> preLoaded = new(StringComparer.OrdinalIgnoreCase);
    readonly PerRun<bool> isOfThisRun = new();
    bool? preloads;                                     // the bundles that everything needs are there; none as long as they are on their way
    long _nextHandleId;
    float _updatePerSecond, _updatePerHalfMinute;

    // ---- start and end ----

    public override bool Init() {
        AssetLogger.ReleaseLog("NewResourceManager.Init: " + IsInited);
        if (!isOfThisRun.Value) ForgetRun();
        PatchedCache.Instance.Init();
        AssetLoader.Instance.Init();
        SceneLoadManager.Instance.Init();
        DownloadManager.Instance.Init();
        DynamicResManager.Instance.Init();
        OnDemandResManager.Instance.Init();
        PrefabPoolManager.Instance.Init();
        if (IsInited) {                                 // only what an update has ended meanwhile was missing
            if (preloads is { } result) OnInitRetCallback.Tell(result);         // else whoever waits hears of it when they are there
            return true;
        }
        PreLoadBundles();
        return base.Init();
    }

    // Another run of the engine has begun: what the last one left has no objects any more.
    void ForgetRun() {
        isOfThisRun.Value = true;
        Uninit();
        CloseAllFile();
        foreach (var handle in _handleMap.Values) handle.Reset();
        _handleMap.Clear();
        RequestsForgotten.Tell();
    }

    void PreLoadBundles() {
        var bundles = RuntimeConst.PreLoadBundle;
        preloads = null;
        if (bundles.Count == 0 || !CommonSwitch.UseBundleMode) {
            End(true);
            return;
        }
        int completed = 0;
        bool success = true;
        foreach (ulong bundle in bundles)
            AssetLoader.Instance.PreLoadBundle(bundle, loader => {
                success &= !loader.IsError;
                if (++completed == bundles.Count) End(success);
            });

        void End(bool result) {
            preloads = result;
            OnInitRetCallback.Tell(result);
        }
    }

    /// <summary>Live handles stay as they are: before a restart, call <see cref="ClearAllHandles"/>.</summary>
    public override void Uninit() {
        if (!IsInited) return;
        PrefabPoolManager.Instance.Uninit();
        DynamicResManager.Instance.Uninit();
        OnDemandResManager.Instance.Uninit();
        DownloadManager.Instance.Uninit();
        SceneLoadManager.Instance.Uninit();
        PatchedCache.Instance.Uninit();
        AssetLoader.Instance.Uninit();
        AssetMetaMapper.Instance.Uninit();
        preLoaded.Clear();
        base.Uninit();
    }

    // ---- every frame ----

    public void PreUpdate() { }

    public void Update(float dt) {
        PrefabPoolManager.Instance.Update();
        AssetLoader.Instance.OnTick();
        SceneLoadManager.Instance.OnTick();
        TimerProxy.OnTick();
        OnDemandResManager.Instance.Update(dt);
        DownloadManager.Instance.Update();
        _updatePerSecond += dt;
        _updatePerHalfMinute += dt;
        if (_updatePerSecond >= 1) {
            _updatePerSecond = 0;
            UpdatePerSecond();
        }
        if (_updatePerHalfMinute >= 30) {
            _updatePerHalfMinute = 0;
            UpdatePerHalfMinute();
        }
    }

    public void UpdateEnd() { }

    public void UpdatePerSecond() {
        DynamicResManager.Instance.UpdatePerSecond();
        DownloadManager.Instance.UpdatePerSecond();
    }

    public void UpdatePerHalfMinute() { }

    // ---- assets ----

    /// <summary>Loads the assets before anybody needs them, and keeps them until <see cref="UnLoadAssets"/>.</summary>
    public void PreLoadAssets(List<string>? assetNames) {
        foreach (string name in assetNames ?? []) {
            if (string.IsNullOrEmpty(name)
                || AssetLoader.Instance.LoadAssetByPriority(name, LoadGroupProperty.GetPriority(LoadGroupTag.Top), null) is not { } element) continue;
            if (!preLoaded.TryGetValue(name, out var kept)) preLoaded.Add(name, kept = []);
            kept.Push(element);
        }
    }

    /// <summary>Gives back what <see cref="PreLoadAssets"/> took, and nothing else.</summary>
    public void UnLoadAssets(List<string>? assetNames) {
        foreach (string name in assetNames ?? []) {
            if (string.IsNullOrEmpty(name) || !preLoaded.TryGetValue(name, out var kept)) continue;
            kept.Pop().Dispose();
            if (kept.Count == 0) preLoaded.Remove(name);
        }
    }

    public ResHandle AsyncLoadAsset(string resName) => AsyncLoadAsset(resName, null);
    public ResHandle AsyncLoadAsset(string resName, Action<ResHandle>? callback) => AsyncLoadAsset(resName, callback, LoadGroupTag.Default);
    public ResHandle AsyncLoadAsset(string resName, LoadType loadType, Action<ResHandle>? callback) =>
        AsyncLoadAsset(resName, loadType, callback, LoadGroupTag.Default);
    public ResHandle AsyncLoadAsset(string resName, Action<ResHandle>? callback, LoadGroupTag tag) =>
        AsyncLoadAsset(resName, LoadType.SceneNode, callback, tag);

    /// <summary>
    /// Asks for a copy of a template (".prefab"), a scene (".engine") or an asset. The callback comes once, also when it
    /// failed; for an unknown name before this returns. The end of the path decides, not the load type.
    /// </summary>
    public ResHandle AsyncLoadAsset(string resName, LoadType loadType, Action<ResHandle>? callback, LoadGroupTag tag) {
        int priority = LoadGroupProperty.GetPriority(tag);
        var handle = CreateHandle();
        long id = handle.HandleId;
        (handle.Callback, handle.Owner, handle.AssetName, handle.Priority) = (callback, Calls.OwnerOf(callback), resName, priority);
        RequestBegins.Tell(id);
        if (resName.EndsWith(TemplateEnd, StringComparison.Ordinal)) {
            handle.Type = HandleType.Prefab;
            var kind = tag == LoadGroupTag.UI ? PrefabType.PT_UI : PrefabType.PT_DEFAULT;
            PrefabPoolManager.Instance.TryGetInstanceFromPool(resName, kind, priority, id, handle.OnComplete);
        } else if (resName.EndsWith(SceneEnd, StringComparison.Ordinal)) {
            handle.Type = HandleType.Scene;
            SceneLoadManager.Instance.RequestLoadScene(resName, priority, id);
        } else {
            handle.Type = HandleType.Asset;
            var element = AssetLoader.Instance.LoadAssetByPriority(resName, priority, handle.OnComplete);
            if (handle.HandleId == id) handle.Init(element);        // else the callback has disposed it
        }
        return handle;
    }

    // ---- handles ----

    /// <summary>Always a new one: whoever disposes an old one twice harms nobody.</summary>
    public ResHandle CreateHandle() {
        var handle = new ResHandle { HandleId = Interlocked.Increment(ref _nextHandleId) };
        _handleMap[handle.HandleId] = handle;
        return handle;
    }

    /// <summary>None for a handle that was disposed.</summary>
    public ResHandle? GetHandle(long handleId) => _handleMap.GetValueOrDefault(handleId);

    /// <summary>Its next user gets another number: whoever still has the old one harms nobody.</summary>
    internal long Renumber(long handleId) {
        if (!_handleMap.Remove(handleId, out var handle)) return handleId;
        handle.HandleId = Interlocked.Increment(ref _nextHandleId);
        _handleMap.Add(handle.HandleId, handle);
        return handle.HandleId;
    }

    public void DisposeHandle(long handleId) => DisposeHandle(GetHandle(handleId));

    public void DisposeHandle(ResHandle? handle) {
        if (handle == null || handle.HandleId == 0 || handle.IsLeaving) return;
        handle.IsLeaving = true;
        if (handle.Type == HandleType.Scene) SceneLoadManager.Instance.RequestUnloadScene(handle.HandleId);
        else if (handle.Type == HandleType.Prefab) PrefabPoolManager.Instance.RecycleSceneNode(handle.HandleId);
        else handle.Element?.Dispose();
        _handleMap.Remove(handle.HandleId);
        RequestEnds.Tell(handle.HandleId);
        handle.Reset();
    }

    /// <summary>What scripts have asked for goes with them, whether it is there already or on its way.</summary>
    internal void ForgetScripts() {
        foreach (var handle in _handleMap.Values.Where(static handle => handle.Owner is { HasEnded: true }).ToArray()) DisposeHandle(handle);
    }

    public int GetActiveHandleCount() => _handleMap.Count;
    public int GetDeadPoolCount() => 0;

    public void ClearAllHandles() {
        foreach (var handle in _handleMap.Values.ToArray()) DisposeHandle(handle);
        RequestsForgotten.Tell();
    }

    public void LogHandleInfo(string prefix) {
        AssetLogger.ReleaseLog($"{prefix}ResHandle Info: ActiveCount={_handleMap.Count}, DeadPoolCount={GetDeadPoolCount()}");
        foreach (var (id, handle) in _handleMap)
            AssetLogger.ReleaseLog($"  HandleId={id}, AssetPath={handle.AssetPath}, IsDone={handle.IsDone}, IsValid={handle.IsValid}");
    }
}
