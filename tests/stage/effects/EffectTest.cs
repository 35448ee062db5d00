/*
 * Gives tests of effects a running pool and effect manager without any asset files. Template
 * builds an inactive effect and keeps it under a name; Take asks for that name through RD_Utils,
 * and Shelf, the loader set here, supplies a copy. Callbacks of the loader wait until Deliver,
 * which Run calls after each frame. The constructor joins static settings and singletons together
 * and Dispose clears them, so a derived class with its own Dispose must call this one.
 */
using System.Collections;
using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.Base;

namespace Stage.Tests.Effects;

/// <summary>Effects with their pool, whose templates are made here.</summary>
public abstract class EffectTest : EngineTest {
    /// <summary>
    /// Loads copies of the test's templates. Loading for the pool, lookup by id, unloading and
    /// IsAssetValid work; the other members of the interface answer with nothing.
    /// </summary>
    sealed class Shelf(EffectTest test) : IResourceLoad {
        readonly Dictionary<long, SceneObject> objects = [];
        readonly List<(long Id, Action<long>? Call)> asked = [];
        long last;

        public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) {
            // An unknown name gives 0 and no callback. Ids start at 1, so 0 can't be mistaken for
            // an object.
            if (!test.templates.TryGetValue(assetName, out var template)) return 0;
            objects[++last] = template.CopyForReuse();
            objects[last].Active = defaultActiveValue;
            asked.Add((last, callBack));
            return last;
        }

        public void Deliver() {
            // A callback may ask for more and so change the list, which would break a loop over
            // it. The list is copied and emptied first, and new requests wait for the next call.
            var all = asked.ToArray();
            asked.Clear();
            foreach (var (id, call) in all) call?.Invoke(id);
        }

        public EngineObject? GetIDObject(long id) => objects.GetValueOrDefault(id);
        public T? GetIDObjectByType<T>(long id) where T : class => objects.GetValueOrDefault(id)?.Get<T>();
        /// <summary>
        /// Taking the id out before destroying makes a second unload do nothing.
        /// </summary>
        public void UnLoadUObjectByID(long id) { if (objects.Remove(id, out var instance)) instance.DestroyNow(); }
        public object? GetDataObjById(long id) => null;
        public IEnumerator LoadSceneResAsync(string sceneName, int sceneMode, Action<float>? state, Action<object>? callback) { yield break; }
        public byte[]? LoadUserData(string name) => null;
        public long LoadUObjectToID(string assetName, Action<long>? callback) => 0;
        public long LoadUObjectToID(string assetName, int type, Action<long>? callback) => 0;
        public long LoadUObjectAsync(string assetName, Action<EngineObject?>? callback) => 0;
        public long AsyncLoadAsset<T>(string resName, Action<T>? action) => 0;
        public void ReleaseAsset(long handlerId) { }
        public void OnLoadCdnFile(string fileName, Action<int>? onProgress, Action<string>? onComplete, string md5) { }
        public void OnLoadCdnFileToPath(string fileName, string savePath, Action<int>? onProgress, Action<string>? onComplete, string md5) { }
        public bool IsFileExist(string fileName) => false;
        public bool IsAssetValid(string fileName) => test.templates.ContainsKey(fileName);
    }

    readonly Dictionary<string, SceneObject> templates = [];
    readonly Shelf shelf;
    readonly RD_GfxAssetConfig names = new();

    protected static RD_GfxManager Manager => RD_GfxManager.Instance;
    protected UT_PrefabPoolManager Pool { get; }

    protected EffectTest() {
        shelf = new(this);
        // Two statics hold a loader. Both get the same shelf, so an id means the same object
        // through either of them.
        CoreSetting.m_kResourceLoader = RD_RenderSetting.m_kResourceLoder = shelf;
        CoreSetting.m_kPoolNode = new SceneObject("Idle").Transform;
        new SceneObject("Clock").Add<UT_TimeManager>();
        (Pool = UT_PrefabPoolManager.Instance).Init();
        Pool.rdGfxConfig = names;
        RD_RenderSetting.DeallocByID = (type, id, destroy) => Pool.DeallocByID((UT_PrefabPoolManager.PrefabType)type, id, destroy);
        Manager.Init();
    }

    /// <summary>
    /// Statics and singletons outlive the test object, so they are cleared for the next test. The
    /// manager goes before the pool, while effects can still be given back.
    /// </summary>
    public override void Dispose() {
        RD_GfxLodManager.Instance.Stop();
        (RD_GfxLodManager.Instance.config, RD_GfxLodManager.Instance.overrideTable) = (null, null);
        Manager.Uninit();
        RD_Utils.UnInit();
        Pool.UnInit();
        (CoreSetting.m_kResourceLoader, CoreSetting.m_kPoolNode, RD_RenderSetting.m_kResourceLoder, RD_RenderSetting.DeallocByID) = (null, null, null, null);
        base.Dispose();
    }

    /// <summary>A template with one layer of particles that live for a second. One whose name ends as those of files has no grades.</summary>
    protected RD_Gfx Template(string name, int particles = 10, bool loops = false) {
        // Inactive, so that the template itself doesn't begin to play; the loader sets the state
        // of a copy.
        var gfx = new SceneObject(name) { Active = false }.Add<RD_Gfx>();
        var part = new SceneObject("Part", gfx.Transform);
        var emitter = part.Add<ParticleEmitter>();
        (emitter.Duration, emitter.Lifetime, emitter.MaxParticles, emitter.Loops) = (1, new(1), particles, loops);
        part.Add<ParticleRenderer>().Material = new(null) { Name = "Spark" };
        part.Add<RD_GfxLayer_Particle>();
        templates[name] = gfx.SceneObject;
        if (!name.EndsWith(".prefab", StringComparison.Ordinal))
            names.items.Add(new() { Key = name, LevelInfo = [new() { Level = GfxLevel.High, Name = name }] });
        return gfx;
    }

    /// <summary>An effect out of the pool, as a script gets it.</summary>
    protected RD_Gfx Take(string name) {
        RD_Gfx? got = null;
        RD_Utils.AllocGfx(name, (gfx, _) => got = gfx, 3);
        Deliver();
        return got!;
    }

    protected void Deliver() {
        // The pool takes its step second, so it can deal with freshly loaded objects in the same
        // call.
        shelf.Deliver();
        Pool.UpdateLogic();
    }

    /// <summary>The game's frames, with what the start sequence runs in each.</summary>
    protected void Run(float seconds, float frame = 0.05f) {
        // Rounded, because 0.3 / 0.05 may come out just under 6 and a plain cast would then lose a
        // frame. Less than half a frame runs nothing.
        for (int i = (int)MathF.Round(seconds / frame); i > 0; i--) {
            // This moves only the engine; the manager has to be stepped by hand after it.
            App.RunFrames(1, frame);
            Manager.Update();
            Manager.LateUpdate();
            Deliver();
        }
    }
}
