/*
 * Measures effects in three settings: 300 live particle effects drawn through the pool and its
 * manager, 10,000 baked players run by their job system, and the shadows of 256 figures. Run opens
 * the pool with a loader that builds its objects in memory, fills the scene, times whole frames
 * and single effects, and then hands over to Baked. Shadows draws three pictures, each with an
 * engine of its own, and subtracts the empty one from the others. Those two entry points share no
 * state, and both stop the engine even on failure.
 */
using System.Collections;
using System.Numerics;
using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor.Base;

namespace Bench.Stage;

/// <summary>Effects of a whole fight, particles that were baked, and the shadows of a crowd.</summary>
public static class EffectsBench {
    /// <summary>
    /// 300 effects with 67 particles each are 20,100, the 20,000 of the title.
    /// </summary>
    const int Effects = 300, Particles = 67, Players = 10000;

    [Bench("stage/effects", "300 effects with 20,000 particles; one that begins and ends; 10,000 baked players beside a plain loop")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 640, Height = 360 });
        try {
            var pool = Open();
            RD_Gfx? last = null;
            // Made once and reused, so that no delegate for the callback is counted among the
            // allocations of an effect.
            Action<RD_Gfx?, long> take = (gfx, _) => last = gfx;
            void Begin() {
                RD_Utils.AllocGfxHandle("spark", take);
                // The pool's update follows at once, because BeginAndEnd reads the last effect
                // directly after Begin and so needs the callback to have run.
                pool.UpdateLogic();
            }
            for (int i = 0; i < Effects; i++) Begin();
            new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>().Transform.Position = new(0, 0, -10);
            // Two seconds pass, enough for each emitter to fill up to its limit before anything is
            // counted or timed.
            App.RunFrames(120, 1 / 60f);
            report.Line($"{RD_GfxManager.Instance.GetGfxCount()} effects, {Count()} particles");
            void Frame() {
                App.RunFrames(1, 1 / 60f);
                RD_GfxManager.Instance.Update();
                RD_GfxManager.Instance.LateUpdate();
            }
            report.Time("a frame with all of them", Frame);
            // Calls the late update alone, without an engine frame, to show its share of the
            // figure above.
            report.Time("what the effects themselves take of it", RD_GfxManager.Instance.LateUpdate);
            report.Allocated("a frame", Frame, 20);
            // Leaves the number of live effects as it was, so it can be repeated as often as the
            // timing needs. The effect given back is the one that Begin has just received.
            void BeginAndEnd() {
                Begin();
                RD_Utils.DeallocGfxHandle(last!.m_kResHandle);
            }
            report.Time("one that comes out of the pool, begins, ends and goes back", BeginAndEnd);
            report.Allocated("one", BeginAndEnd);
            // The effects are shut down first, so that the manager no longer holds them while the
            // baked players are measured.
            RD_GfxManager.Instance.Uninit();
            Baked(report);
        } finally { App.Stop(); }
    }

    static int Count() {
        int count = 0;
        foreach (var emitter in Scene.FindAll<ParticleEmitter>()) count += emitter.Count;
        return count;
    }

    static UT_PrefabPoolManager Open() {
        // Pool and effects read their loader from different settings, so both get the same one.
        // Loader, idle node and clock are all in place before the two managers start.
        CoreSetting.m_kResourceLoader = RD_RenderSetting.m_kResourceLoder = new Templates();
        CoreSetting.m_kPoolNode = new SceneObject("Idle").Transform;
        new SceneObject("Clock").Add<UT_TimeManager>();
        UT_PrefabPoolManager.Instance.Init();
        RD_GfxManager.Instance.Init();
        return UT_PrefabPoolManager.Instance;
    }

    // Each is there at once.
    sealed class Templates : IResourceLoad {
        readonly Dictionary<long, SceneObject> objects = [];
        readonly Material material = new(Asset.BuiltIn<Shader>("Standard"));

        /// <summary>
        /// The object is complete and entered under its id before the callback runs, so the
        /// callback can look it up. It gets the same id that is returned, and it runs before the
        /// return. The first object has id 1.
        /// </summary>
        public long PoolLoadUObjectAsync(string assetName, Action<long>? callBack, bool defaultActiveValue) {
            var gfx = new SceneObject(assetName) { Active = false }.Add<RD_Gfx>();
            var part = new SceneObject("Part", gfx.Transform);
            var emitter = part.Add<ParticleEmitter>();
            (emitter.Rate, emitter.Lifetime, emitter.MaxParticles) = (10 * Particles, new(1), Particles);
            part.Add<ParticleRenderer>().Material = material;
            part.Add<RD_GfxLayer_Particle>();
            objects[objects.Count + 1] = gfx.SceneObject;
            callBack?.Invoke(objects.Count);
            return objects.Count;
        }

        /// <summary>
        /// An unknown or unloaded id gives null, not an exception.
        /// </summary>
        public EngineObject? GetIDObject(long id) => objects.GetValueOrDefault(id);
        public T? GetIDObjectByType<T>(long id) where T : class => objects.GetValueOrDefault(id)?.Get<T>();
        public void UnLoadUObjectByID(long id) => objects.Remove(id);
        /// <summary>
        /// From here on the loader answers with null, 0, false or an empty sequence and invokes no
        /// callback. A bench that waited for one of these would wait for ever.
        /// </summary>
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
        public bool IsAssetValid(string fileName) => false;
    }

    static void Baked(BenchReport report) {
        var system = EffectPlayerJobSystem.Instance;
        for (int i = 0; i < Players; i++) {
            var player = new SceneObject("Baked").Add<StaticMeshParticlePlayer>();
            (player.frameCount, player.Looping, player.switchInterval) = (30, true, 0.05f);
        }
        // One array for each value, which is a layout that a plain loop can run through quickly.
        var speed = new float[Players];
        var passed = new float[Players];
        var interval = new float[Players];
        var frame = new int[Players];
        var count = new int[Players];
        var from = new int[Players];
        var plays = new bool[Players];
        // The same values as the players above have, with from left at 0, so both sides do the
        // same steps.
        for (int i = 0; i < Players; i++) (speed[i], interval[i], count[i], plays[i]) = (1, 0.05f, 30, true);
        var ours = report.Time("10,000 baked players in one go", () => system.Run(1 / 60f));
        var loop = report.Time("a plain loop over arrays", () => {
            for (int i = 0; i < passed.Length; i++) {
                // A stopped player gathers no time, as the first test ends the condition. With
                // 1/60 of a second a round and an interval of 0.05, the rest of the loop is
                // reached about every third round.
                if (!plays[i] || (passed[i] += speed[i] / 60) < interval[i]) continue;
                int steps = (int)(passed[i] / interval[i]);
                // Only whole steps are taken off; the remainder is carried on, so the pace stays
                // right when the interval is no multiple of the frame.
                passed[i] -= steps * interval[i];
                // Past the end it wraps to the first frame and keeps the surplus: 31 of 30 becomes
                // 1. The remainder also covers a jump of several lengths. It needs count above
                // from, or it would divide by zero.
                if ((frame[i] += steps) >= count[i]) frame[i] = from[i] + (frame[i] - count[i]) % (count[i] - from[i]);
            }
        });
        // With 8 cores, a loop of 40 µs gives a bound of 5 µs, and a run of 10 µs is reported as
        // 2.0.
        report.Line($"{ours.Best / (loop.Best / Environment.ProcessorCount):0.0} times as long as the loop divided by the cores, a bound that nobody reaches");
    }

    const int Figures = 256;

    [Bench("stage/shadows", "soft shadows of 256 figures beside as many plain quads: what a picture costs more than an empty one")]
    public static void Shadows(BenchReport report) {
        // The engine, the camera and the moving of the figures cost time in all three pictures.
        // Subtracting this one leaves what the shadows or quads add.
        var (empty, _) = Picture(report, static _ => { });
        var (shadows, draws) = Picture(report, static places => {
            var feature = new RoleShadowRenderFeature { instancedMaterial = new(Asset.BuiltIn<Shader>("Standard")) };
            // Shadows are drawn by a feature of the pipeline, so the pipeline is replaced before
            // the figures are registered.
            RenderPipeline.Current = new() { Paths = [new() { Features = [feature] }] };
            foreach (var place in places) RoleShadowManager.AddTransform(new Somebody(place));
        });
        var (quads, _) = Picture(report, static places => {
            // All quads share one mesh and one material, and they cast no shadows of their own, so
            // that nothing but the quads is compared.
            var (mesh, material) = (Asset.BuiltIn<Mesh>("Quad"), new Material(Asset.BuiltIn<Shader>("Standard")));
            foreach (var place in places) {
                var quad = place.SceneObject.Add<MeshRenderer>();
                (quad.Mesh, quad.Material, quad.Shadows) = (mesh, material, ShadowMode.Off);
            }
        });
        report.Line($"shadows {BenchReport.Text(shadows - empty)} in {draws} draw, quads {BenchReport.Text(quads - empty)}: "
            + $"{(shadows - empty) / (quads - empty):0.00} times as long");
    }

    // All of them walk.
    static (double Time, int Draws) Picture(BenchReport report, Action<List<Transform>> build) {
        App.Start(new AppOptions { Mode = AppMode.OffScreen, Width = 640, Height = 360 });
        try {
            var places = new List<Transform>();
            // 16 rows of 16, with x from -8 to 7 and z from 20 to 35: number 37 stands at x = -3,
            // z = 22.
            for (int i = 0; i < Figures; i++) places.Add(new SceneObject("Somebody") { Transform = { Position = new(i % 16 - 8, 0, 20 + i / 16) } }.Transform);
            new SceneObject("Eye") { Tag = "MainCamera" }.Add<Camera>().Clear = CameraClear.Colour;
            // Runs only now, because building needs a started engine for its built-in assets and
            // its pipeline.
            build(places);
            int frame = 0;
            double time = report.Time(() => {
                // Steps go back and forth by 0.01, so each transform changes in every frame but no
                // figure drifts out of the picture, however many rounds are timed.
                float step = (++frame & 1) == 0 ? 0.01f : -0.01f;
                foreach (var place in places) place.LocalPosition += new Vector3(step, 0, 0);
                App.RunFrames(1, 1 / 60f);
            });
            // The draws are those of the last frame and are read before the engine stops.
            return (time, Gpu.LastFrame.Draws);
        } finally { App.Stop(); }
    }

    sealed class Somebody(Transform place) : IRoleShadowObject {
        /// <summary>
        /// Read from the transform at each call, so the shadow follows the figure as it walks. The
        /// other values are constant.
        /// </summary>
        public Vector3 ShadowPosition() => place.Position;
        public Vector3 ShadowScale() => Vector3.One;
        public Vector3 ShadowEularAngles() => default;
        public Quaternion ShadowRotation() => Quaternion.Identity;
        public float ShadowAlpha() => 1;
        public Transform GetShadowTransform() => place;
        public void SetShadowIndex(int index) { }
    }
}
