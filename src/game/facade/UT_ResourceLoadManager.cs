/*
 * Starts loads at the resource manager and passes their completion on to script callbacks, which
 * wait in maps under the number of the load. Loads by LoadUObjectToID and LoadUObjectAsync take
 * the delayed way: completion only queues the number, and AsyncLoadCallBackUpdate, which must be
 * called again and again, drains the queue. Pool, no-delay and scene loads tell their callbacks at
 * completion. UnLoadUObjectByID ends a single load, TakeBack drops callbacks whose scripts have
 * ended, and ForgetAll empties the maps when the resource manager raises RequestsForgotten.
 */
using System.Collections;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Vexmoor;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Game;

/// <summary>
/// How scripts load assets, copies of templates, scenes and raw files, and later find and release them: by a number
/// that never comes again. What was loaded belongs to the resource manager; here only callbacks wait.
/// </summary>
public partial class UT_ResourceLoadManager : IResourceLoad {
    const string SceneExtension = ".engine";
    const int MostCallbacks = 40;

    static readonly object balanceLock = new();
    static readonly Queue<long> m_kResCallbackID = [];
    static readonly Dictionary<long, Action<EngineObject?>?> m_kObjCallback = new(24);
    static readonly Dictionary<long, Action<long>?> m_kIntCallBack = new(24);
    static readonly List<string> preLoaded = [];
    static int m_kResMaxCallback = MostCallbacks;
    static UT_ResourceLoadManager? instance;

    readonly Dictionary<long, Action<long>?> m_kUObjcetIDCallBacks = new(128);

    static UT_ResourceLoadManager() => NewResourceManager.RequestsForgotten += ForgetAll;

    public static UT_ResourceLoadManager Instance => instance ??= new();

    static NewResourceManager Resources => NewResourceManager.Instance;

    static ResHandle Request(string name, LoadType type, Action<ResHandle>? callback, LoadGroupTag tag) {
        if (!Resources.IsInited) Log.Warning(UT_PrefabPoolManager.NoGameFor(name));         // the callback would never come, and nobody would know why
        return Resources.AsyncLoadAsset(name, type, callback, tag);
    }

    // ---- loads that are delivered by the frame loop, so many a frame ----

    public long LoadUObjectToID(string assetName, Action<long>? callback) => LoadUObjectToID(assetName, (int)LoadType.Unknown, callback);

    public long LoadUObjectToID(string assetName, int type, Action<long>? callback) => LoadToID(assetName, (LoadType)type, callback, LoadGroupTag.Default);

    public long LoadUObjectToIDWithTag(string assetName, Action<long>? callback, LoadGroupTag tag) => LoadToID(assetName, LoadType.Unknown, callback, tag);

    public long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback) => LoadObjectTypeAsync(assetName, (int)LoadType.Unknown, callback);

    public long LoadObjectTypeAsync(string assetName, int type, Action<EngineObject?>? callback) {
        long id = Request(assetName, (LoadType)type, Calls.For<ResHandle>(callback, _AsyncLoadAssetCallback), LoadGroupTag.Default).HandleId;
        // The number exists only after the request, so the callback is stored afterwards. This
        // works even for a load that completes within Request, because completion merely queues
        // the number and a later drain looks the callback up.
        m_kObjCallback[id] = callback;
        return id;
    }

    /// <summary>Hands loads that are complete to their callbacks, the oldest first.</summary>
    public static void AsyncLoadCallBackUpdate() {
        // The count is tested before TryDequeue, so no number is taken out and lost at the limit.
        // With 40 a call and 100 waiting, three calls take 40, 40 and 20; a number whose callback
        // is gone uses up a turn too.
        lock (balanceLock)
            for (int i = 0; i < m_kResMaxCallback && m_kResCallbackID.TryDequeue(out long id); i++) {
                // The callback stays in its map here, and is told only once the number has been
                // queued again.
                if (Resources.GetHandle(id)?.ComesAnew(_AsyncLoadAssetCallback) == true) continue;
                // Removed before it is told, so it is told once at most, even if the number is
                // queued twice.
                if (m_kObjCallback.Remove(id, out var forObject)) forObject.Tell(Instance.GetIDObject(id));
                else if (m_kIntCallBack.Remove(id, out var forId)) forId.Tell(id);
            }
    }

    /// <summary>
    /// 0 or less holds back all deliveries of the drain; ForgetScripts restores 40.
    /// </summary>
    public void SetResMaxCallback(int max) => m_kResMaxCallback = max;

    static long LoadToID(string assetName, LoadType type, Action<long>? callback, LoadGroupTag tag) {
        long id = Request(assetName, type, Calls.For<ResHandle>(callback, _AsyncLoadAssetCallback), tag).HandleId;
        m_kIntCallBack[id] = callback;
        return id;
    }

    /// <summary>They have ended: what they have loaded goes with them.</summary>
    internal void ForgetScripts() {
        TakeBack();
        // Passes a copy, because UnLoadAssets removes names from preLoaded while it walks through
        // its argument; the list itself would make that loop throw.
        UnLoadAssets([.. preLoaded]);
        m_kResMaxCallback = MostCallbacks;
    }

    /// <summary>The same after those of a scene, while others run on.</summary>
    internal void TakeBack() {
        // Comes first, as Forget below asks which handles are still there and must see them as
        // this call leaves them.
        Resources.ForgetScripts();
        Forget(m_kObjCallback);
        Forget(m_kIntCallBack);
        Forget(m_kUObjcetIDCallBacks);

        // An entry with a callback goes when Calls.HasEnded says so, one without a callback when
        // its handle is gone.
        static void Forget<T>(Dictionary<long, T?> waiting) where T : Delegate {
            foreach (var (id, callback) in waiting)
                if (callback == null ? Resources.GetHandle(id) == null : Calls.HasEnded(callback)) waiting.Remove(id);
        }
    }

    // Callbacks that still wait belong to what has ended: its loads have no objects any more.
    static void ForgetAll() {
        lock (balanceLock) m_kResCallbackID.Clear();
        m_kObjCallback.Clear();
        m_kIntCallBack.Clear();
        preLoaded.Clear();
        // No instance is made just to be emptied: the event can come before anyone has asked for
        // one.
        instance?.m_kUObjcetIDCallBacks.Clear();
    }

    static void _AsyncLoadAssetCallback(ResHandle handle) => m_kResCallbackID.Enqueue(handle.HandleId);

    // ---- loads that call back as soon as they are complete ----

    public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) {
        // Request may complete the load before it returns, when neither the number nor a stored
        // callback exists yet. The handler then only sets isDone; once isKnown is set, it goes
        // straight to _AsyncLoadAssetIntCallback, which finds the callback in the map.
        bool isKnown = false, isDone = false;
        var handle = Request(assetName, LoadType.Unknown, Calls.For<ResHandle>(callBack, done => {
            if (isKnown) _AsyncLoadAssetIntCallback(done);
            else isDone = true;
        }), LoadGroupTag.Default);
        handle.DefaultActiveValue = defaultActiveValue;
        long id = handle.HandleId;
        isKnown = true;
        if (isDone) {                                   // a missing name is complete before anybody knows its number: its callback comes with the next drain
            m_kIntCallBack[id] = callBack;
            m_kResCallbackID.Enqueue(id);
        } else if (!m_kUObjcetIDCallBacks.TryAdd(id, callBack) && id >= 1)
            GS_Debug.LogExternal.Each(one => one(LogKind.Error, $"PoolLoadUObjectAsync {assetName} id is already in map {id}"));
        return id;
    }

    /// <summary>
    /// Needs no map, as the closure holds the callback, which may therefore run before the caller
    /// has the number. An asset that is no EngineObject arrives as null.
    /// </summary>
    public long LoadUObjectToIDWithTagNoDelay(string assetName, LoadType loadType, Action<EngineObject?>? callback, LoadGroupTag tag) =>
        Request(assetName, loadType, Calls.For<ResHandle>(callback, handle => callback.Tell(handle.Asset as EngineObject)), tag).HandleId;

    void _AsyncLoadAssetIntCallback(ResHandle handle) {
        if (m_kUObjcetIDCallBacks.Remove(handle.HandleId, out var callback)) callback.Tell(handle.HandleId);
        else Log.Error($"_AsyncLoadAssetIntCallback:{handle.HandleId}, asset:{handle.AssetPath}, callback not found in m_kUObjcetIDCallBacks");
    }

    public long AsyncLoadAsset<T>(string resName, Action<T>? action) => throw new NotImplementedException("Load by number instead");

    // ---- what lies behind a number ----

    public EngineObject? GetIDObject(long id) => GetDataObjById(id) as EngineObject;

    public object? GetDataObjById(long id) => id <= 0 ? null : Resources.GetHandle(id)?.Asset;

    public T? GetIDObjectByType<T>(long id) where T : class => Resources.GetHandle(id)?.GetAsset<T>();

    public ResHandle? GetIDHandler(long id) => Resources.GetHandle(id);

    public void UnLoadUObjectByID(long id) {
        if (!Resources.IsInited) return;
        // The number may still be in the queue; with its callback gone from the maps, the drain
        // finds nobody to tell.
        m_kObjCallback.Remove(id);
        m_kIntCallBack.Remove(id);
        m_kUObjcetIDCallBacks.Remove(id);
        ReleaseAsset(id);
    }

    public long Renumber(long id) => Resources.Renumber(id);

    bool IResourceLoad.IsCurrent(long id) => Resources.GetHandle(id) is { IsCurrent: true };

    public void ReleaseAsset(long handlerId) => Resources.DisposeHandle(handlerId);

    public void PreLoadAssets(List<string> assetNames) {
        Resources.PreLoadAssets(assetNames);
        preLoaded.AddRange(assetNames);
    }

    public void UnLoadAssets(List<string> assetNames) {
        Resources.UnLoadAssets(assetNames);
        // Takes out one occurrence for each name given, so a name that was preloaded twice stays
        // listed until its second unload.
        foreach (string name in assetNames) preLoaded.Remove(name);
    }

    // ---- scenes ----

    /// <summary>Loads a scene; releasing the number unloads it.</summary>
    public long LoadSceneToID(string sceneName, int sceneMode, Action<float>? state, Action<long, bool>? callback) {
        GS_Debug.LogFormat(LogKind.Info, true, "{0} LoadSceneResAsync Start ", sceneName);
        // The extension is added here, while LoadSceneResAsync uses the name as given.
        return Request(sceneName + SceneExtension, LoadType.SceneNode, Calls.For<ResHandle>(callback, handle => {
            state.Tell(1);
            if (handle.HandleId != 0) callback.Tell(handle.HandleId, handle.IsError);       // else it was given back just now
            callback = null;
            GS_Debug.LogFormat(LogKind.Info, true, "{0} LoadSceneAsync End ", sceneName);
        }), LoadGroupTag.Default).HandleId;
    }

    /// <summary>
    /// As an iterator it does nothing until it is first advanced, so calling it alone neither logs
    /// nor requests the scene.
    /// </summary>
    public IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback) {
        GS_Debug.LogFormat(LogKind.Info, true, "{0} LoadSceneResAsync Start ", sceneName);
        bool isLoaded = false;
        var owner = Calls.OwnerOf(callback);
        var handle = Request(sceneName, LoadType.SceneNode, Calls.For<ResHandle>(callback, done => {
            state.Tell(1);
            callback.Tell(done);
            callback = null;
            isLoaded = true;
            GS_Debug.LogFormat(LogKind.Info, true, "{0} LoadSceneAsync End ", sceneName);
        }), LoadGroupTag.Scene);
        // The owner is tested too, because a callback whose owner has ended may never set isLoaded
        // and the loop would go on for good. Without an owner, only completion ends it.
        while (!isLoaded && owner is not { HasEnded: true }) {
            state.Tell(handle.IsValid ? handle.GetProgress() : 0);       // its turn comes later
            yield return null;
        }
    }

    public void LoadEmptyScene() => Scene.Load(AppConst.EmptySceneName, SceneMode.Add);
}
