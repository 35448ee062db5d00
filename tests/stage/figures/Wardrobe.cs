/*
 * Stands in for the game's resource loader and drives the frames, so that a test decides what
 * exists, when it arrives and what has been given back. A load hands out a number at once and
 * joins a queue; Step delivers the queue, calls the callbacks and then ticks the pool and the
 * animators. Dress and Ask use this to build a figure out of the pool. The loader is put into
 * static settings, so one Wardrobe at a time can be in use, and Dispose has to take it out again.
 */
using System.Collections;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using MemoryPack;
using Vexmoor.Base;

namespace Stage.Tests.Figures;

/// <summary>A loader that has what a test gives it, and hands it out when the test says so.</summary>
sealed class Wardrobe : IResourceLoad, IDisposable {
    /// <summary>
    /// Factories by asset name. One is called for each delivery, so a test may replace it until the
    /// frame in which the asset arrives.
    /// </summary>
    public readonly Dictionary<string, Func<EngineObject?>> Things = [];
    /// <summary>
    /// User data by file name, given out at once and without the queue.
    /// </summary>
    public readonly Dictionary<string, byte[]> Files = [];
    /// <summary>What doesn't come yet.</summary>
    public readonly HashSet<string> Late = [];
    /// <summary>
    /// A number is in here from the request until it is given back. Its value is null while the
    /// asset is on its way, and stays null if the factory makes nothing.
    /// </summary>
    readonly Dictionary<long, EngineObject?> held = [];
    readonly Queue<(long Id, string Name, Action<long>? Done)> waiting = new();
    /// <summary>
    /// Raised before use, so the first number is 1 and 0 is never handed out.
    /// </summary>
    long last;

    /// <summary>What somebody has loaded and not given back.</summary>
    public IEnumerable<EngineObject?> Held => held.Values;

    public Wardrobe() {
        // Set before the pool manager starts, so that the pool finds this loader from its first
        // call on.
        RD_RenderSetting.m_kResourceLoder = CoreSetting.m_kResourceLoader = this;
        UT_PrefabPoolManager.Instance.Init();
        Things["body.mesh"] = Mesh;
        Things["idle.anim"] = () => Clip(1);
        Files["human.bytes"] = States(("Idle", "idle.anim", 1));
        Files["more.bytes"] = MemoryPackSerializer.Serialize(new RD_AnimationStateAdditionalDataMap());
        Things["human.prefab"] = () => Figure("human", false);
        Add("head");
    }

    public static Mesh Mesh() => new() { Positions = [default, new(0, 1, 0), new(1, 0, 0)], Indices = [0, 1, 2] };
    /// <summary>
    /// The curve moves "Shown", the child that Figure creates, and rests at zero from the first to
    /// the last key. Clip(3) has its keys at 0 and 3.
    /// </summary>
    public static MotionClip Clip(float seconds) => Asset.Parse<MotionClip>($$"""
        { "duration": {{seconds}}, "curves": { "Shown": { "position": [[0, 0, 0, 0], [{{seconds}}, 0, 0, 0]] } } }
        """);
    /// <summary>
    /// The length is taken as given and not compared with the clip, so the two have to be kept
    /// equal by hand. A name that occurs twice throws.
    /// </summary>
    public static byte[] States(params (string Name, string Clip, float Length)[] states) =>
        MemoryPackSerializer.Serialize(new RD_AnimationControllerData {
            m_kStateDataMap = states.ToDictionary(s => s.Name, s => (RD_AnimationStateData?)new() {
                m_iStateNameHash = Animator.IdOf(s.Name), m_kClipPath = s.Clip, m_kClipLength = s.Length,
            }),
        });

    /// <summary>A part with a mesh of its own.</summary>
    public void Add(string name, bool hasMesh = true) {
        // Without a mesh the name still exists and its load still ends, but with null.
        Things[name + ".mesh"] = hasMesh ? Mesh : () => null;
        Things[name + ".prefab"] = () => {
            var part = new SceneObject(name);
            Draw(part, name);
            return part;
        };
    }

    static RD_Renderer Draw(SceneObject node, string name) {
        var part = node.Add<RD_Renderer>();
        part.m_kRenderer = node.Add<MeshRenderer>();
        // Four paths for the levels of detail. The first two are empty; tests that need the finest
        // one fill it in.
        part.m_kData = new() { meshLODPath = ["", "", name + ".mesh", name + ".mesh"], sharedMaterials = [new(Shader.Find("Standard"))] };
        return part;
    }

    public SceneObject Figure(string name, bool isMount) {
        // Inactive from the start, so that the components can be added and filled before the
        // figure is switched on.
        var node = new SceneObject(name) { Active = false };
        var (visual, animator) = (node.Add<RD_Visible_UniversalAnimator>(), node.Add<Animator>());
        (visual.m_kRenderer, visual.m_kAnimatorComponent, visual.m_bEnable2DSimulation) = (Draw(new("Shown", node.Transform), "body"), animator, false);
        (visual.m_kControllerDataPath, visual.m_kAnimationStateAdditionalDataPath) = (name + ".bytes", "more.bytes");
        if (isMount) {
            // The seat is 1 above the root, which the riding test relies on for its height. It is
            // listed as a bone so that the figure can find it.
            var seat = new SceneObject(RD_VisibleBase.DSeat, node.Transform) { Transform = { LocalPosition = new(0, 1, 0) } };
            visual.m_kBoneTransList = [seat.Transform];
        }
        return node;
    }

    /// <summary>A figure out of the pool that wears all this, whole or not.</summary>
    public RD_Visible_UniversalAnimator Dress(params string[] parts) {
        Handle = Ask(parts);
        // Enough frames for the chain of figure, parts and meshes, each of which can be asked for
        // when the one before has come.
        Step(10);
        // The pool's number is looked up among this loader's own, so the two must be the same.
        return GetIDObjectByType<RD_Visible_UniversalAnimator>(Handle)!;
    }

    /// <summary>The same, by its number, before it is there.</summary>
    public long Ask(params string[] parts) => UT_PrefabPoolManager.Instance.AllocAsyncToID(UT_PrefabPoolManager.PrefabType.PT_MODEL, "human.prefab", id => {
        var visual = GetIDObjectByType<RD_Visible_UniversalAnimator>(id)!;
        visual.LoadController();
        visual.LoadPart((int)RoleModelPartType.Body, "", 1, 0);
        // Names fill the slots from 1 upwards: Dress("head", "hair") puts the head in 1 and the
        // hair in 2. The body has its own call above.
        for (int i = 0; i < parts.Length; i++) visual.LoadPart(i + 1, parts[i] + ".prefab", 1, 0);
        visual.Init();
        visual.RegisterAllAssetsLoadedCallback(null);
    }, new SceneObject("Unit").Transform, false);

    /// <summary>
    /// The number of the figure dressed last. Ask doesn't set it.
    /// </summary>
    public long Handle { get; private set; }

    public void GiveBack(long handle) => UT_PrefabPoolManager.Instance.DeallocByID(UT_PrefabPoolManager.PrefabType.PT_MODEL, handle, false);

    /// <summary>So many frames of a tenth of a second.</summary>
    public void Step(int frames = 1) {
        for (; frames > 0; frames--) {
            // The count is taken before the loop. What a callback asks for waits for the next
            // frame, and late things that are queued again don't keep the loop running for ever.
            for (int count = waiting.Count; count > 0; count--) {
                var (id, name, done) = waiting.Dequeue();
                // Given back before it came: it is dropped, and its callback isn't called.
                if (!held.ContainsKey(id)) continue;
                if (Late.Contains(name)) {
                    waiting.Enqueue((id, name, done));
                    continue;
                }
                // Stored before the callback runs, because the callback gets just the number and
                // looks the object up by it. A name without a factory throws here, so askers have
                // to try IsAssetValid first.
                held[id] = Things[name]();
                done?.Invoke(id);
            }
            UT_PrefabPoolManager.Instance.UpdateLogic();
            RD_Utils.TickAnimators(0.1f);
            RD_Utils.LateUpdate();
            RD_Utils.PostTickAnimators(0.1f);
        }
    }

    public void Dispose() {
        // Done while the loader is still in the settings, so that whatever is released here can
        // still reach it.
        RD_Utils.UnInit();
        (RD_RenderSetting.m_kResourceLoder, CoreSetting.m_kResourceLoader) = (null, null);
    }

    long Load(string name, Action<long>? done) {
        // Never calls back from within the request, so the asker has its number before the asset
        // arrives.
        held.Add(++last, null);
        waiting.Enqueue((last, name, done));
        return last;
    }

    public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) => Load(assetName, callBack);
    /// <summary>
    /// Null for an unknown number as well as for one whose asset is still on its way.
    /// </summary>
    public EngineObject? GetIDObject(long id) => held.GetValueOrDefault(id);
    public object? GetDataObjById(long id) => GetIDObject(id);
    public T? GetIDObjectByType<T>(long id) where T : class => (GetIDObject(id) as SceneObject)?.Get<T>();
    /// <summary>
    /// Also withdraws a request that is still waiting, since Step skips numbers that aren't held.
    /// The object is forgotten here, not destroyed.
    /// </summary>
    public void UnLoadUObjectByID(long id) => held.Remove(id);
    public byte[]? LoadUserData(string name) => Files.GetValueOrDefault(name);
    public long LoadUObjectToID(string assetName, Action<long>? callback) => Load(assetName, callback);
    public long LoadUObjectToID(string assetName, int type, Action<long>? callback) => Load(assetName, callback);
    public long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback) => Load(assetName, id => callback?.Invoke(GetIDObject(id)));
    /// <summary>
    /// Says that a factory exists, not that it yields anything: a name whose factory returns null
    /// is valid too.
    /// </summary>
    public bool IsAssetValid(string fileName) => Things.ContainsKey(fileName);
    public bool IsFileExist(string fileName) => Files.ContainsKey(fileName);
    public IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback) => throw new NotSupportedException();
    public long AsyncLoadAsset<T>(string resName, Action<T>? action) => throw new NotSupportedException();
    public void ReleaseAsset(long handlerId) => UnLoadUObjectByID(handlerId);
    public void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5) => throw new NotSupportedException();
    public void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5) =>
        throw new NotSupportedException();
}
