/*
 * Serves requests for copies of templates from idle copies or by making new ones, and takes copies
 * back when their handles are disposed. TryGetInstanceFromPool either queues an idle copy for a
 * callback or loads the template, for which OnTemplate queues a task. Update then runs the
 * callbacks, makes copies, destroys doomed ones and dooms those idle for too long. Requests are
 * known by handle number and looked up again in NewResourceManager at each step, as the handle may
 * be gone by then. Init must come first, and Uninit while AssetLoader still works, since clearing
 * the pools gives references back.
 */
using System.Diagnostics;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// Makes copies of object templates, and keeps those that come back for the next who asks. How many are made and
/// destroyed a frame is limited for each kind. Every copy, used or idle, holds one reference on its template.
/// </summary>
public class PrefabPoolManager : Singleton<PrefabPoolManager> {
    static readonly PrefabType[] _allTypes = Enum.GetValues<PrefabType>();

    /// <summary>
    /// Keyed by the loaded template, not by its path, so that copies of a template that no longer
    /// counts stay apart from those of its successor.
    /// </summary>
    readonly Dictionary<PrefabType, Dictionary<AssetElement, List<PooledObjectInfo>>> _pools = new(_allTypes.Length);
    readonly Dictionary<PrefabType, Queue<InstantiateTask>> _instantiateQueues = new(_allTypes.Length);
    readonly Dictionary<PrefabType, List<PooledObjectInfo>> _delayDestroyLists = new(_allTypes.Length);
    readonly Dictionary<PrefabType, float> _autoCleanTimers = [];
    /// <summary>
    /// Indexed by the number of the kind, so the values of PrefabType must run from 0 without gaps.
    /// </summary>
    readonly int[] refusals = new int[_allTypes.Length];
    /// <summary>
    /// RunDelayedCallbacks swaps the two, so that a callback can add to one while the other is
    /// walked.
    /// </summary>
    List<DelayedCallbackTask> _delayedCallbacks = [], calling = [];
    PrefabPoolConfig _config = new();
    Transform? _poolRoot;

    public override bool Init() {
        if (IsInited) return true;
        ConfigureObjectPools();
        _config = PrefabPoolConfig.CreateDefault();
        foreach (var type in _allTypes) {
            _pools[type] = new(64);
            _instantiateQueues[type] = new(64);
            _delayDestroyLists[type] = new(64);
            _autoCleanTimers[type] = 0;
        }
        _poolRoot = new SceneObject(UT_PooledSceneNode.PrefabPool) { Scene = Scene.Persistent, Active = false }.Transform;
        return base.Init();
    }

    public void ConfigureObjectPools() {
        HObjectPool<InstantiateTask>.ConfigureShrink(128, 5, 0.1f);
        HObjectPool<PooledObjectInfo>.ConfigureShrink(128, 5, 0.1f);
        HObjectPool<DelayedCallbackTask>.ConfigureShrink(128, 5, 0.1f);
    }

    // ---- requests ----

    /// <summary>Calls back once, never before this returns when a copy is at hand. For a handle that is gone, not at all.</summary>
    internal void TryGetInstanceFromPool(string assetName, PrefabType prefabType, int priority, long handleId, InstanceCallback? callback) {
        if (!IsInited) {
            AssetLogger.ReleaseLogError("PrefabPoolManager is not initialized.");
            callback.Each(one => one(handleId, 0, null));
            return;
        }
        // An idle copy brings its own reference on the template along. Without one, the load below
        // gets the reference that the new copy will hold.
        if (AssetLoader.Instance.GetAssetElementByPath(assetName) is not { } template || TakeIdle(prefabType, template) is not { } instance) {
            AssetLoader.Instance.LoadAssetByPriority(assetName, priority, element => OnTemplate(element, assetName, prefabType, handleId, callback));
            return;
        }
        if (callback == null) {
            HandOut(instance, NewResourceManager.Instance.GetHandle(handleId) is { DefaultActiveValue: true });
            return;
        }
        // The copy is in no pool from here on; the task alone holds it until the next Update binds
        // it to the handle or puts it back.
        var task = HObjectPool<DelayedCallbackTask>.Pop();
        (task.SceneNode, task.Template, task.Callback, task.HandleId, task.PrefabType) = (instance, template, callback, handleId, prefabType);
        _delayedCallbacks.Add(task);
    }

    // The one that came back last, else one that was about to be destroyed. Those that others destroyed are passed over.
    SceneObject? TakeIdle(PrefabType type, AssetElement template) {
        // TakeOut removes the entry even when the copy is unusable, so the loop ends. A list
        // emptied here stays in the pool until CleanIdle removes it.
        if (_pools[type].TryGetValue(template, out var idle))
            while (idle.Count > 0) if (TakeOut(idle, idle.Count - 1) is { } instance) return instance;
        var doomed = _delayDestroyLists[type];
        // Walks backwards because TakeOut removes at i: what moves up has been looked at already.
        for (int i = doomed.Count - 1; i >= 0; i--) if (doomed[i].Template == template && TakeOut(doomed, i) is { } instance) return instance;
        return null;
    }

    SceneObject? TakeOut(List<PooledObjectInfo> list, int at) {
        var info = list[at];
        list.RemoveAt(at);
        // Taking the copy out empties the record, so that the Push below has nothing to destroy.
        // Otherwise Push destroys what is left and gives back the reference.
        var instance = info.SceneNode.Stays() && info.SceneNode.CanRenew ? info.TakeOut() : null;
        HObjectPool<PooledObjectInfo>.Push(info);       // lets go of one that is gone, or of which a part is
        return instance;
    }

    void OnTemplate(AssetElement? element, string assetName, PrefabType type, long handleId, InstanceCallback? callback) {
        try {
            // The request was given up while the template loaded: its reference goes back, and
            // nobody is told.
            if (NewResourceManager.Instance.GetHandle(handleId) is not { } handle) {
                element?.Dispose();
                return;
            }
            if (element?.Asset is not ObjectTemplate template) {
                AssetLogger.ReleaseLogError((element?.Asset == null ? "LoadAssetByPriority failed for asset: " : "Asset is not a SceneNode: ") + assetName);
                element?.Dispose();
                callback.Each(one => one(handleId, 0, null));
                return;
            }
            // Bound before the copy exists, because ResHandle.OnComplete ignores a result whose
            // key differs from the handle's. The failure above passes key 0, which fits a handle
            // without an asset.
            handle.BindAsset(element);
            var task = HObjectPool<InstantiateTask>.Pop();
            (task.Prefab, task.Template, task.Callback, task.HandleId) = (template, element, callback, handleId);
            _instantiateQueues[type].Enqueue(task);
        } catch (Exception e) { AssetLogger.ReleaseLogError("LoadAssetByPriority callback error: " + e.Message); }
    }

    // ---- every frame ----

    public void Update() {
        if (!IsInited) return;
        RunDelayedCallbacks();
        // Destroying comes before cleaning, so what CleanIdle dooms in this frame survives until
        // the next at least, and TakeIdle can still rescue it.
        foreach (var type in _allTypes) {
            var config = _config.GetTypeConfig(type);
            Instantiate(type, config);
            DestroySome(type, config);
            CleanIdle(type, config);
        }
        TryShrink();
    }

    public void TryShrink() {
        HObjectPool<InstantiateTask>.TryShrink();
        HObjectPool<PooledObjectInfo>.TryShrink();
        HObjectPool<DelayedCallbackTask>.TryShrink();
    }

    // What the callbacks ask for is served with the next frame.
    void RunDelayedCallbacks() {
        if (_delayedCallbacks.Count == 0) return;
        (calling, _delayedCallbacks) = (_delayedCallbacks, calling);
        foreach (var task in calling) {
            try {
                if (NewResourceManager.Instance.GetHandle(task.HandleId) is { } handle) {
                    if (task.SceneNode.Stays() && AssetLoader.Instance.Counts(task.Template!)) {
                        // Both bindings come before the callback, which compares the key and may
                        // use the copy through the handle.
                        handle.BindAsset(task.Template);
                        handle.BindSceneNodeInstance(task.SceneNode, task.PrefabType);
                        HandOut(task.SceneNode, handle.DefaultActiveValue);
                        task.Callback?.Invoke(task.HandleId, handle.AssetHash, task.SceneNode);
                    } else {                            // destroyed meanwhile, or in another language than now: another one takes its place
                        // Asks anew before the old copy gives back its reference. If another idle
                        // copy is found, its task lands in the other list and waits for the next
                        // frame.
                        TryGetInstanceFromPool(handle.AssetName, task.PrefabType, handle.Priority, task.HandleId, task.Callback);
                        DestroyInstance(task.Template, task.SceneNode);
                    }
                } else Keep(task.PrefabType, task.Template!, task.SceneNode);
            } catch (Exception e) { AssetLogger.ReleaseLogError($"[PrefabPoolManager] DelayedCallback error: {e.Message}\n{e.StackTrace}"); }
            // Outside the try, so that the task is given back even when its callback threw.
            HObjectPool<DelayedCallbackTask>.Push(task);
        }
        calling.Clear();
    }

    // Where a new one would be.
    static void HandOut(SceneObject instance, bool active) {
        // Leaves the pool's root and the persistent scene and is renewed first; it is activated
        // last, when all of that is in place.
        instance.Transform.SetParent(null, false);
        instance.Scene = Scene.Active;
        instance.Renew();
        instance.Active = active;
    }

    void Instantiate(PrefabType type, PrefabTypePoolConfig config) {
        var queue = _instantiateQueues[type];
        // An empty queue returns before LoadTime is asked. PT_UI goes on even when refused; the
        // other kinds wait for a later frame.
        if (queue.Count == 0 || !LoadTime.MayBegin(ref refusals[(int)type]) && type != PrefabType.PT_UI) return;
        long begin = Stopwatch.GetTimestamp();
        // The limit is checked before the dequeue, so no task is lost at the limit. Tasks that are
        // given up count too, which also bounds those that GiveUp queues again.
        for (int made = 0; made < config.MaxInstantiatePerFrame && queue.TryDequeue(out var task); made++) {
            SceneObject? instance = null;
            try {
                if (NewResourceManager.Instance.GetHandle(task.HandleId) is { } handle && AssetLoader.Instance.Counts(task.Template!)) {
                    instance = task.Prefab!.Root.CopyForReuse(startInactive: !handle.DefaultActiveValue);
                    // Making the copy may run code that disposes the handle, which sets its number
                    // to 0. The object found before is then no longer this request's.
                    if (handle.HandleId == task.HandleId) {
                        handle.BindSceneNodeInstance(instance, type);
                        task.Callback.Each(one => one(task.HandleId, handle.AssetHash, instance));
                    } else Keep(type, task.Template!, instance);        // given up as the copy came alive
                }
            } catch (Exception e) { AssetLogger.ReleaseLogError(e.Message); }
            // No copy means that the handle was gone, the template no longer counts or the copying
            // threw. If only the callback threw, the copy exists and keeps its reference.
            if (instance == null) GiveUp(task, type);
            HObjectPool<InstantiateTask>.Push(task);
        }
        LoadTime.Note(begin);
    }

    // Nobody waits any more, another language was chosen meanwhile, or the template can't be copied.
    void GiveUp(InstantiateTask task, PrefabType type) {
        // Asked while the task still holds its reference, which the next line gives back.
        bool isRight = AssetLoader.Instance.Counts(task.Template!);
        task.Template!.Dispose();
        if (NewResourceManager.Instance.GetHandle(task.HandleId) is not { } handle) return;
        // Sets the handle's key to 0, so that it accepts the failure reported with key 0 and does
        // not keep a template whose reference is gone.
        handle.BindAsset(null);
        if (isRight) task.Callback.Each(one => one(task.HandleId, 0, null));
        else TryGetInstanceFromPool(handle.AssetName, type, handle.Priority, task.HandleId, task.Callback);
    }

    /// <summary>
    /// Spreads the cost over frames: with the default limit of 20, 50 doomed copies take three
    /// frames, 20, 20 and 10. Each record leaves the list before Push destroys its copy.
    /// </summary>
    void DestroySome(PrefabType type, PrefabTypePoolConfig config) {
        var doomed = _delayDestroyLists[type];
        for (int gone = 0; gone < config.MaxDestroyPerFrame && doomed.Count > 0; gone++) {
            var info = doomed[^1];
            doomed.RemoveAt(doomed.Count - 1);
            HObjectPool<PooledObjectInfo>.Push(info);
        }
    }

    /// <summary>
    /// Checks once per interval, so a copy can outlive its idle time. With an interval of 5 seconds
    /// and a limit of 10, one that came back a second after a check is about 4, 9 and 14 seconds
    /// old at the next three, and goes at the third.
    /// </summary>
    void CleanIdle(PrefabType type, PrefabTypePoolConfig config) {
        if (!config.EnableAutoClean) return;
        float passed = _autoCleanTimers[type] + Time.Delta;
        _autoCleanTimers[type] = passed >= config.AutoCleanInterval ? 0 : passed;
        var pools = _pools[type];
        if (passed < config.AutoCleanInterval || pools.Count == 0) return;
        foreach (var (template, idle) in pools) {
            bool mayServe = AssetLoader.Instance.Counts(template);
            for (int i = idle.Count - 1; i >= 0; i--) {
                // Copies of a template that no longer counts go whatever their age, as Keep would
                // not take them either.
                if (mayServe && Time.Game - idle[i].RecycleTime < config.MaxIdleTime) continue;
                _delayDestroyLists[type].Add(idle[i]);
                idle.RemoveAt(i);
            }
            // Removing from a dictionary while walking it is allowed in current .NET; adding would
            // break the walk.
            if (idle.Count == 0) pools.Remove(template);
        }
    }

    // ---- coming back ----

    /// <summary>Takes the copy of a handle that is being disposed.</summary>
    public void RecycleSceneNode(long handleId) {
        if (!IsInited) {
            AssetLogger.ReleaseLogError("PrefabPoolManager is not initialized.");
            return;
        }
        // The handle must still be in the map, which is why DisposeHandle calls this before it
        // removes the handle.
        if (NewResourceManager.Instance.GetHandle(handleId) is not { } handle) {
            AssetLogger.ReleaseLogError($"RecycleSceneNode error, handle is null: {handleId}");
            return;
        }
        // Without a copy, the request is still on its way, and its task sees to the template.
        if (handle.AssetHash != 0 && handle.SceneNodeInstance is { } instance) Keep(handle.PrefabType, handle.Element!, instance);
    }

    /// <summary>
    /// Takes over the caller's reference on the template: it either stays with the pooled copy or
    /// is given back here.
    /// </summary>
    void Keep(PrefabType type, AssetElement template, SceneObject? instance) {
        if (instance.Stays()) instance.Active = false;              // as it goes it may do anything, also to the pools
        // Asked again, because deactivating may have run code that destroyed the copy.
        if (!instance.Stays()) {
            template.Dispose();
            return;
        }
        var config = _config.GetTypeConfig(type);
        if (!_pools[type].TryGetValue(template, out var idle)) _pools[type].Add(template, idle = new(16));
        // Either limit is enough to refuse. For PT_CUTSCENE, with 10 per asset and 50 in total,
        // five assets with 10 idle copies each fill the kind, and a copy of a sixth is destroyed
        // at once.
        if (idle.Count >= config.MaxPoolSizePerAsset || GetTotalPoolSize(type) >= config.MaxTotalPoolSize || !AssetLoader.Instance.Counts(template)) {
            DestroyInstance(template, instance);
            return;
        }
        var info = HObjectPool<PooledObjectInfo>.Pop();
        (info.SceneNode, info.Template, info.RecycleTime) = (instance, template, Time.Game);
        instance.DropAdded();
        instance.Transform.SetParent(_poolRoot, false);
        // Added last, when the copy is already parked under the inactive root, so that TakeIdle
        // can't find it half put away.
        idle.Add(info);
    }

    /// <summary>Idle copies of a kind, without those about to be destroyed.</summary>
    public int GetTotalPoolSize(PrefabType prefabType) {
        int count = 0;
        if (_pools.TryGetValue(prefabType, out var pools)) foreach (var idle in pools.Values) count += idle.Count;
        return count;
    }

    /// <summary>Destroys a copy, if it is still there, and gives back its reference on the template.</summary>
    public void DestroyInstance(ulong assetHash, SceneObject? instance) => DestroyInstance(AssetLoader.Instance.GetAssetElementByHash(assetHash), instance);

    /// <summary>
    /// The reference goes back even when the copy was destroyed elsewhere, since it was counted for
    /// that copy.
    /// </summary>
    internal static void DestroyInstance(AssetElement? template, SceneObject? instance) {
        if (instance.Alive()) instance.Destroy();
        template?.Dispose();
    }

    /// <summary>Destroys the idle copies of one asset, or of the whole kind when no name is given.</summary>
    public void ClearPool(PrefabType prefabType, string? assetName = null) {
        if (!IsInited) return;
        var pools = _pools[prefabType];
        // Key 0 stands for the whole kind. The hash is of the lower-case name, so the case of the
        // given name does not matter.
        ulong key = string.IsNullOrEmpty(assetName) ? 0 : MurmurHash.GetLowerHashCode(assetName);
        foreach (var (template, idle) in pools) {
            if (key != 0 && template.AssetHash != key) continue;
            // Giving the record back destroys its copy at once, without the limit per frame.
            // Records already in the list of doomed ones are not touched.
            foreach (var info in idle) HObjectPool<PooledObjectInfo>.Push(info);
            pools.Remove(template);
        }
    }

    public void ClearAllPools() { foreach (var type in _allTypes) ClearPool(type); }

    /// <summary>Destroys all idle copies. Requests that wait are dropped without a callback.</summary>
    public override void Uninit() {
        if (!IsInited) return;
        // Must come before the tables are cleared and before base.Uninit, as ClearPool looks up
        // each kind in _pools and does nothing once this is no longer inited.
        ClearAllPools();
        _pools.Clear();
        _instantiateQueues.Clear();
        _delayDestroyLists.Clear();
        _autoCleanTimers.Clear();
        // These copies were taken out of their pools already, so ClearAllPools did not reach them.
        foreach (var task in _delayedCallbacks) task.SceneNode.Destroy();
        _delayedCallbacks.Clear();
        _poolRoot?.SceneObject.Destroy();
        _poolRoot = null;
        base.Uninit();
    }
}
