using System.Numerics;
using Client.Base;
using Engine;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// Hands out copies of object templates by number. The number comes at once, the copy with the callback, of which only so
/// many run a frame. Copies that come back serve the next request for their name, as new and by another number.
/// </summary>
public sealed class UT_PrefabPoolManager : SingletonBehaviour<UT_PrefabPoolManager> {
    const int MaxPerFrameRelease = 8, MinPoolTypeCheckCount = 10, MaxIdleFrames = 600, MostCallbacks = 30;
    const float CheckPoolInterval = 0.5f;

    public enum PrefabType {
        PT_NONE, PT_LOGIC, PT_UI, PT_MODEL, PT_GFX, PT_PROJECTILE, PT_CUTSCENE,
        PT_UI_IMAGE = 101, PT_TEXTURE, PT_AUDIO, PT_XML, PT_TIMELINE, PT_BYTES, PT_SCENE,
        PT_MAX_COUNT = 1000
    }

    static readonly Dictionary<PrefabType, Func<UT_PooledSceneNode>> CreateFactories = new() {
        [PrefabType.PT_GFX] = UT_PooledGFX.GetPooledObject,
        [PrefabType.PT_MODEL] = UT_PooledGFX.GetPooledObject,
        [PrefabType.PT_SCENE] = UT_PooledStream.GetPooledObject
    };
    static int iErrorCount = -1;                        // the number of the next request that fails

    readonly record struct CallBackData(Action<long>? callback, UT_PooledSceneNode pooledSceneNode);

    /// <summary>Which effects stand for which names; the launcher sets it.</summary>
    public RD_GfxAssetConfig? rdGfxConfig;

    readonly Dictionary<long, UT_PooledSceneNode> m_kAllSceneNodes = new(256), m_preAllocSceneNodes = new(128);
    readonly Dictionary<string, Queue<long>> m_kPooledSceneNodeMap = new(128);
    readonly List<string> m_kPooledSNKeyList = new(128), waitRemoveArray = new(16);
    readonly Queue<long> m_callbackResGfxId = new(128), m_callbackResId = new(128);
    readonly Dictionary<long, CallBackData> m_kCallbackDataDic = new(128);
    readonly Queue<Action<long>?> m_kErrorCall = new(16);
    int m_CallBackGfxMax = MostCallbacks, m_CallBackMax = MostCallbacks, m_poolCheckIndex;
    IResourceLoad? m_kResourceLoader;
    UT_PooledSceneNode? coming;                         // its record is in use, whatever its components do as they come alive
    readonly HashSet<long> letGo = [];                  // with everything else: whoever ends later may still give them back
    readonly HashSet<long> destroyed = [];              // in use, in place of being given back: that may still come
    bool m_bInited;
    float updateCheck;

    /// <summary>How much of what waits is handed out in a frame, unless somebody is in a hurry.</summary>
    public const float UsualPart = 0.2f;

    /// <summary>How much of it is handed out now, from 0 to 1.</summary>
    public float PartPerFrame { get; set; } = UsualPart;

    /// <summary>Copies that wait for the next request, and all that there are.</summary>
    public (int Idle, int All) Counts => (m_kPooledSceneNodeMap.Values.Sum(static idle => idle.Count), m_kAllSceneNodes.Count);

    /// <summary>Takes the resource loader of the core settings. Only the first call counts.</summary>
    public override void Init() {
        if (m_bInited) return;
        m_kResourceLoader = CoreSetting.m_kResourceLoader;
        m_bInited = true;
        UT_PooledSceneNode.InitializePool(128);
        UT_PooledGFX.InitializePool(128);
    }

    public void OnQualityLevelChange(int n) => (m_CallBackGfxMax, m_CallBackMax) = (n, 3 * n);

    // ---- getting one ----

    /// <summary>The callback gets the number, or -1 when there is no copy. A failure that is known at once gives a number below 0.</summary>
    public long AllocAsyncToID(PrefabType type, string? resName, Action<long>? callback, Transform? parent = null, bool autoActive = true) =>
        Alloc(type, resName, callback, parent, Vector3.Zero, Quaternion.Identity);

    /// <summary>The callback gets the copy and its number; no copy when it failed.</summary>
    public long AllocAsyncToSceneNode(
        PrefabType type, string? resName, Action<SceneObject?, long>? callback, Transform? parent = null, bool autoActive = true) =>
        AllocAsyncToID(type, resName, callback == null ? null : Calls.For<long>(
            callback, id => callback(id > 0 ? m_kResourceLoader!.GetIDObject(id) as SceneObject : null, id)), parent, autoActive);

    long Alloc(PrefabType type, string? resName, Action<long>? callback, Transform? parent, Vector3 position, Quaternion rotation) {
        if (string.IsNullOrEmpty(resName)) GS_Debug.LogError("UT_PrefabPoolManager Try Alloc SceneNode But ResName IsNullOrEmpty ");
        else if (TakeIdle(resName) is { } idle) {
            Renumber(idle);
            idle.PreSetParent(parent, position, rotation);
            idle.Owner = Calls.OwnerOf(callback);
            m_kCallbackDataDic[idle.m_resId] = new(callback, idle);
            QueueCallback(idle);
            return idle.m_resId;
        } else if (Load(type, resName, callback, parent, position, rotation) is > 0 and var id) return id;
        m_kErrorCall.Enqueue(callback);
        return iErrorCount--;
    }

    /// <summary>What a maker is told whose scene is played alone.</summary>
    internal static string NoGameFor(string name) =>
        $"{name} comes out of the game, and none is around this scene: write \"GameScripts\" in place of \"SceneScripts\"";

    // Gives 0 when there is no such template. A method of its own, since what its callback keeps costs memory.
    long Load(PrefabType type, string resName, Action<long>? callback, Transform? parent, Vector3 position, Quaternion rotation) {
        if (m_kResourceLoader == null) throw new InvalidOperationException(NoGameFor(resName));
        letGo.Clear();                                  // numbers may begin anew
        var node = CreateFactories.TryGetValue(type, out var create) ? create() : UT_PooledSceneNode.GetPooledObject();
        node.PreInitialize((int)type, resName);
        node.PreSetParent(parent, position, rotation);
        node.Owner = Calls.OwnerOf(callback);
        // A copy that is at hand may be reported before the number is known here.
        bool isKnown = false, isDone = false;
        long id = m_kResourceLoader.PoolLoadUObjectAsync(resName, loaded => {
            if (isKnown) OnLoadObjectAsync(loaded);
            else isDone = true;
        }, defaultActiveValue: false);                  // it wakes where it belongs, as it is handed out
        isKnown = true;
        if (id > 0) {
            node.SetResId(id);
            m_preAllocSceneNodes[id] = node;
            m_kCallbackDataDic[id] = new(callback, node);
            if (isDone) OnLoadObjectAsync(id);
            return id;
        }
        node.Release();
        return 0;
    }

    UT_PooledSceneNode? TakeIdle(string resName) {
        if (!m_kPooledSceneNodeMap.TryGetValue(resName, out var idle)) return null;
        while (idle.TryDequeue(out long id)) {
            if (!m_kAllSceneNodes.TryGetValue(id, out var node)) continue;
            if (m_kResourceLoader!.GetIDObject(id).Alive() && node.m_go!.CanRenew && m_kResourceLoader.IsCurrent(id)) return node;
            DestroySceneNodeById(id);                   // it went with its parent, somebody has destroyed a part of it, or it is in another language
        }
        return null;
    }

    // Whoever has had it may still know its number.
    void Renumber(UT_PooledSceneNode node) {
        m_kAllSceneNodes.Remove(node.m_resId);
        node.SetResId(m_kResourceLoader!.Renumber(node.m_resId));
        m_kAllSceneNodes[node.m_resId] = node;
    }

    void QueueCallback(UT_PooledSceneNode node) {
        node.ResetLastUseFrame();
        (node.loadType == (int)PrefabType.PT_GFX ? m_callbackResGfxId : m_callbackResId).Enqueue(node.m_resId);
        m_preAllocSceneNodes.Remove(node.m_resId);
    }

    void OnLoadObjectAsync(long id) {
        if (!m_kCallbackDataDic.TryGetValue(id, out var data)) return;
        var node = data.pooledSceneNode;
        if (m_kResourceLoader!.GetIDObject(id) is not { } instance) {
            Log.Error($"OnLoadObjectAsync {id} is failed");
            Forget(id, node);
            data.callback.Tell(-1);
            return;
        }
        node.OnInstanceInit(instance, id);
        node.ReParentToPool();
        m_kAllSceneNodes[id] = node;
        QueueCallback(node);
    }

    // The request ends here; nothing remembers it, so nothing gives the record back twice.
    void Forget(long id, UT_PooledSceneNode node) {
        m_kCallbackDataDic.Remove(id);
        m_preAllocSceneNodes.Remove(id);
        m_kAllSceneNodes.Remove(id);
        if (node != coming) node.Release();
        m_kResourceLoader!.UnLoadUObjectByID(id);
    }

    // ---- every frame ----

    public void UpdateLogic() {
        int effects = m_callbackResGfxId.Count, others = m_callbackResId.Count;
        Deliver(m_callbackResGfxId, Math.Min(effects, Math.Max(PartOf(effects), m_CallBackGfxMax)));
        Deliver(m_callbackResId, Math.Min(others, Math.Min(Math.Max(PartOf(others), 1), m_CallBackMax)));
        for (int failed = m_kErrorCall.Count; failed > 0; failed--) m_kErrorCall.Dequeue().Tell(-1);
        updateCheck += Time.Delta;
        if (updateCheck <= CheckPoolInterval) return;
        updateCheck = 0;
        ReleaseByTimeNew();
    }

    int PartOf(int count) => (int)MathF.Ceiling(PartPerFrame * count);

    void Deliver(Queue<long> ids, int count) {
        for (; count > 0 && ids.TryDequeue(out long id); count--) {
            if (!m_kCallbackDataDic.TryGetValue(id, out var data)) continue;
            if (m_kResourceLoader!.GetIDObject(id).Alive()) {
                coming = data.pooledSceneNode;
                try { coming.OnGet(); } catch (Exception e) { Log.Exception(e); }       // whoever waits must hear of it all the same
                coming = null;
                if (!m_kCallbackDataDic.Remove(id)) {   // given up as it came alive
                    data.pooledSceneNode.Release();
                    continue;
                }
                // Its scripts have ended: nobody else gives it back.
                if (Calls.HasEnded(data.callback)) DeallocByID((PrefabType)data.pooledSceneNode.loadType, id, false);
                else data.callback.Tell(id);
            } else {
                Forget(id, data.pooledSceneNode);
                data.callback.Tell(-1);
            }
        }
    }

    // Only some names a time, and of them what has been idle for long.
    void ReleaseByTimeNew() {
        int names = m_kPooledSNKeyList.Count, quota = Math.Max(names / 7, MinPoolTypeCheckCount), released = 0;
        if (names == 0) return;
        if (m_poolCheckIndex >= names) m_poolCheckIndex = 0;
        for (; m_poolCheckIndex < m_kPooledSNKeyList.Count && quota > 0 && released < MaxPerFrameRelease; m_poolCheckIndex++) {
            string name = m_kPooledSNKeyList[m_poolCheckIndex];
            var idle = m_kPooledSceneNodeMap[name];
            if (idle.Count == 0) continue;
            quota--;
            while (released < MaxPerFrameRelease && idle.TryDequeue(out long id)) {
                if (!m_kAllSceneNodes.TryGetValue(id, out var node)) continue;
                if (!node.ReleaseByTime(Time.Frame, MaxIdleFrames)) {
                    idle.Enqueue(id);
                    break;
                }
                DestroySceneNodeById(id);
                released++;
            }
            if (idle.Count == 0) waitRemoveArray.Add(name);
        }
        if (m_poolCheckIndex >= names) m_poolCheckIndex = 0;
        if (waitRemoveArray.Count == 0) return;
        foreach (string name in waitRemoveArray) {
            if (m_kPooledSceneNodeMap.GetValueOrDefault(name) is not { Count: 0 }) continue;         // what went has given others back
            m_kPooledSceneNodeMap.Remove(name);
            m_kPooledSNKeyList.Remove(name);
        }
        waitRemoveArray.Clear();
        updateCheck = CheckPoolInterval / 2;
    }

    // ---- giving it back ----

    /// <summary>Keeps the copy for the next request, or lets go of it. A request that still waits is cancelled without a callback.</summary>
    public void DeallocByID(PrefabType type, long id, bool destroy) {
        if (m_kCallbackDataDic.TryGetValue(id, out var waiting)) {
            Forget(id, waiting.pooledSceneNode);
            return;
        }
        if (destroy && DestroySceneNodeById(id) || id < 1) return;
        if (!m_kAllSceneNodes.TryGetValue(id, out var node)) {
            if (!destroyed.Remove(id) && !letGo.Remove(id)) GS_Debug.LogError("can not find pooled sceneNode {0}", id);
            return;
        }
        if (!node.m_inUse) return;
        try { node.OnRecycle(); } catch (Exception e) { Log.Exception(e); }         // it is idle all the same
        if (m_kAllSceneNodes.GetValueOrDefault(id) != node) return;        // it has let go of itself on the way
        if (node.m_go.Alive()) node.m_go.DropAdded();
        node.ReParentToPool();
        if (!m_kPooledSceneNodeMap.TryGetValue(node.m_resName!, out var idle)) {
            m_kPooledSceneNodeMap.Add(node.m_resName!, idle = new());
            m_kPooledSNKeyList.Add(node.m_resName!);
        }
        idle.Enqueue(id);
    }

    /// <summary>Lets go of a loaded copy; false when there is none of that number.</summary>
    public bool DestroySceneNodeById(long id) {
        if (!m_kAllSceneNodes.Remove(id, out var node)) return false;
        if (node.m_inUse && !m_kResourceLoader!.GetIDObject(id).Alive()) destroyed.Add(id);
        node.Release();
        m_kResourceLoader!.UnLoadUObjectByID(id);
        return true;
    }

    /// <summary>
    /// After the scripts have ended: what they had, or have asked for, comes back. Copies that were destroyed in place of that leave their records.
    /// </summary>
    internal void ForgetScripts() {
        (m_CallBackGfxMax, m_CallBackMax, PartPerFrame) = (MostCallbacks, MostCallbacks, UsualPart);
        TakeBack();
    }

    /// <summary>The same after those of a scene, while others run on.</summary>
    internal void TakeBack() {
        var gone = m_kAllSceneNodes.Where(node => node.Value.m_inUse && !m_kResourceLoader!.GetIDObject(node.Key).Alive()).Select(static node => node.Key);
        foreach (long id in gone.ToArray()) DestroySceneNodeById(id);
        var left = m_kAllSceneNodes.Concat(m_preAllocSceneNodes)
            .Where(static node => node.Value.Owner is { HasEnded: true }).DistinctBy(static node => node.Key);
        foreach (var (id, node) in left.ToArray()) DeallocByID((PrefabType)node.loadType, id, false);
    }

    /// <summary>Lets go of all idle copies.</summary>
    public void ClearPoolSceneNode(bool clearAll) {
        // What goes may give others back.
        while (m_kPooledSceneNodeMap.Values.FirstOrDefault(static idle => idle.Count > 0) is { } idle) DestroySceneNodeById(idle.Dequeue());
        if (!clearAll) return;
        m_kPooledSceneNodeMap.Clear();
        m_kPooledSNKeyList.Clear();
    }

    /// <summary>Only for <see cref="PrefabType.PT_SCENE"/>: drops the kept records of scenery.</summary>
    public void ClearPoolSceneNodeByType(PrefabType type) {
        if (type == PrefabType.PT_SCENE) while (UT_PooledStream.GetNextPooledObject() is { } node) DestroySceneNodeById(node.m_resId);
    }

    /// <summary>Lets go of all idle copies of one name.</summary>
    public void DestroyPooledSceneNodeList(string? resName) {
        if (string.IsNullOrEmpty(resName) || !m_kPooledSceneNodeMap.Remove(resName, out var idle)) return;
        m_kPooledSNKeyList.Remove(resName);
        foreach (long id in idle) DestroySceneNodeById(id);
    }

    public void ReParentPoolNode(UT_PooledSceneNode? node) => node?.ReParentToPool();

    public void LoadSceneAsync(string sceneName, int mode, Action<float>? state, Action<object>? callback) =>
        StartRoutine(m_kResourceLoader!.LoadSceneResAsync(sceneName + ".engine", mode, state, callback));

    /// <summary>For scripts that try out the way back.</summary>
    public void TestAction(int n, Action<int>? callback) => callback.Tell(n + 1);

    /// <summary>Lets go of everything. It goes on serving with the loader that it has.</summary>
    public void UnInit() {
        m_kErrorCall.Clear();
        if (!m_bInited) return;
        letGo.UnionWith(m_kAllSceneNodes.Keys);
        letGo.UnionWith(m_kCallbackDataDic.Keys);       // those on their way
        foreach (long id in m_kAllSceneNodes.Keys.ToArray()) DeallocByID(PrefabType.PT_NONE, id, true);
        foreach (var (id, waiting) in m_kCallbackDataDic.ToArray()) Forget(id, waiting.pooledSceneNode);
        m_kAllSceneNodes.Clear();
        m_kPooledSceneNodeMap.Clear();
        m_kPooledSNKeyList.Clear();
        m_preAllocSceneNodes.Clear();
        m_kCallbackDataDic.Clear();
    }

    public override void Uninit() => UnInit();
}
