/*
 * Runs a queue of scenes through a timed flight and saves where frames were slow. After the start
 * routine has hooked the scene events and read the names, OnUpdate gives one scene its turn and
 * SwitchTestScene begins the load. The loaded event then measures the scene and plans strips, and
 * OnLateUpdate moves the target along them until the time is up, saves, and frees the turn.
 * isTesting marks a turn as taken, from load to end; bRunProfiler is true only for the flight
 * within it.
 */
using System.Collections;
using System.Numerics;
using Client.Base;
using Client.Content;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Cameras;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;
using ZkQS;

namespace Client.Tools;

/// <summary>
/// Flies over one scene after another, in strips, once from far and once from near, and writes down where it was slow. The names stand in "UwaTestScene.txt",
/// with commas between them; one can also be typed. It is the root of a scene of its own, which runs without the game.
/// </summary>
public sealed partial class CP_SceneProfilerTools : Component {
    const string m_kTestSceneConfig = "UwaTestScene", SceneEnd = ".engine";
    /// <summary>
    /// The far distance is used for the first flight over a scene, the near one for the second.
    /// </summary>
    const int m_iVcMinDistance = 30, m_iVcMaxDistance = 55;
    /// <summary>
    /// Strips lie 20 units apart and are flown at 20 units a second, so one 200 long takes 10
    /// seconds. The load limit is in seconds of real time.
    /// </summary>
    const float Strip = 20, Speed = 20, LongestLoad = 60;

    [Stored] public InputField? m_kMapName;
    [Stored] public Transform? m_kTarget;
    [Stored] public Camera? m_camera;
    [Stored] public Label? resVer;
    /// <summary>Keeps the distance of the virtual camera; without it the distance stays.</summary>
    [Stored] public FramingBody? m_kCameraBody;
    public VirtualCamera? m_kVirtualCamera;
    public LevelStreaming? m_kLevelStreaming;

    /// <summary>Hears that the letters of a font were drawn anew.</summary>
    public static event Action<Font>? FontRebuiltEvent;

    readonly Queue<string> m_testSceneQueue = new();
    /// <summary>
    /// Goes with kBeginCell: entry i is the second of the flight at which strip i begins. Both are
    /// used up from the front, and must be added to and removed from together.
    /// </summary>
    readonly List<float> kTimeCell = [];
    readonly List<Vector4> kBeginCell = [];
    readonly SlowPlaces slow = new();
    string m_nowTestScene = "", m_kCurSceneName = "";
    Vector2 kMaxPos, kMinPos;                           // x and z of the corners
    /// <summary>
    /// X and Y are the x and z where the strip begins, Z and W the x and z where it ends.
    /// </summary>
    Vector4 kNowPath;
    /// <summary>
    /// fProfilerTime counts from the start of the flight, kNowPathProcress from the start of the
    /// current strip.
    /// </summary>
    float fOneWayTime, fProfilerTime, fProfilerTotalTime, kNowPathProcress;
    /// <summary>
    /// The loader's number for the scene that was asked for; -1 means there is nothing to unload.
    /// </summary>
    long iMapInstanceId = -1;
    /// <summary>
    /// Near flights still to come for the current scene: 1 during the far flight, 0 during the near
    /// one.
    /// </summary>
    int repeatTimes;
    bool bRunProfiler, isTesting;
    double loadedBy;                                    // when a scene that doesn't come is given up
    GuiStyle? m_kFontStyle;
    StreamingWorldView? view;                           // of the target

    /// <summary>The main component of the game, where one runs.</summary>
    public static Component? Instance => field.Alive() ? field : field = Scene.FindAll<Component>().Find(static c => c.GetType().Name == "GameMain");

    /// <summary>
    /// Strips that have begun are gone from this list, so it is whole only before the flight.
    /// </summary>
    internal IReadOnlyList<Vector4> Strips => kBeginCell;
    internal float TotalTime => fProfilerTotalTime;
    internal bool IsFlying => bRunProfiler;

    // ---- the start ----

    protected override void OnCreated() {
        SceneObject.Scene = Scene.Persistent;
        App.RunInBackground = true;
        App.MemoryLow += OnMemoryLow;
        InitWorldStream();
    }

    protected override void OnStart() => StartRoutine(StartSceneTest());

    /// <summary>
    /// The scene events are hooked before the names are read, so that the first load finds its
    /// handler in place.
    /// </summary>
    IEnumerator StartSceneTest() {
        Log.Info("Start scene test");
        if (Scene.FindObject("Canvas") is { } canvas) canvas.Active = false;
        InitSceneProfiler();
        ProcessVirtualCamera();
        yield return Wait.Seconds(5);
        UpdateReady();
        yield return null;
    }

    void InitSceneProfiler() {
        // Taking the handler off first keeps it from being hooked twice if this runs again;
        // removing one that isn't there does nothing.
        Scene.Loaded -= SceneManager_sceneLoaded;
        Scene.Loaded += SceneManager_sceneLoaded;
        Scene.ActiveChanged -= OnActiveChanged;
        Scene.ActiveChanged += OnActiveChanged;
        m_kMapName?.Ended.Add(SwitchTestScene);
    }

    void ProcessVirtualCamera() {
        if (!m_kTarget.Alive()) return;
        m_kVirtualCamera = m_kTarget.SceneObject.GetBelow<VirtualCamera>(true);
        if (m_kVirtualCamera is { } eye) {
            eye.FieldOfView = 25;
            eye.Transform.SetLocalPose(new(0, 0, -m_iVcMaxDistance), Quaternion.Identity);
            // A body that was already set is kept; otherwise the camera's own is taken if it is of
            // this type. Without either, SetVcDistance does nothing.
            m_kCameraBody ??= eye.Body as FramingBody;
        }
        m_kTarget.LocalEulerAngles = new(60, 0, 0);
        var cube = new SceneObject("Target", m_kTarget).Add<MeshRenderer>();
        (cube.Mesh, cube.Material) = (Asset.BuiltIn<Mesh>("Cube"), Asset.BuiltIn<Material>("Standard"));
        cube.OwnMaterial()!.SetColour("_Color", Engine.Maths.Colour.Parse("#FFB45A"));        // a mark of the tool, not a hole in the picture
    }

    void UpdateReady() {
        Log.Info("UpdateReady");
        if (m_camera.Alive()) m_camera.Enabled = true;
        if (resVer.Alive()) resVer.Text = VersionManager.Instance.GetResVersion();
        LoadSceneConfig();
    }

    void LoadSceneConfig() {
        Log.Info("Start Load File");
        if (Asset.BuiltIn<TextAsset>(m_kTestSceneConfig)?.Text.Trim() is { } text) {
            // The names go in as they are. From "sc01, sc02" the second keeps its space until
            // SwitchTestScene trims it, and an empty name between two commas ends its turn there.
            foreach (string name in text.Split(',')) m_testSceneQueue.Enqueue(name);
            Log.Info("UwaTest Message: Loaded UwaTestScene.txt Success: " + text);
        } else Log.Error("UwaTest Message: Load UwaTestScene.txt Error: there is no such file in the content");
    }

    /// <summary>One more scene to fly over.</summary>
    public void AddScene(string sceneName) => m_testSceneQueue.Enqueue(sceneName);

    /// <summary>The world is there where the target is.</summary>
    void StartWorldStream() => WS_WorldStreamProxy.CustomTracePosition = () => m_kTarget?.Position ?? default;

    void InitWorldStream() {
        WS_WorldStreamProxy.InitDelegate();
        WS_WorldStreamProxy.Init();
        // Init has to come first, since the last view in the list is taken here, and an empty list
        // would throw. OnDestroyed gives it back.
        view = WorldStreamFacade.Instance.AllViews[^1];
    }

    void SetVcDistance(int distance) { if (m_kCameraBody != null) m_kCameraBody.Distance = distance; }

    // ---- one scene after another ----

    protected override void OnUpdate() {
        // At most one step is taken per frame: wait for the running turn, else start the near
        // flight, else take the next name.
        if (isTesting) {
            if (!bRunProfiler && Time.Real > loadedBy) {
                Log.Warning($"{m_nowTestScene} didn't come, or has nothing to fly over: the next one");
                isTesting = false;
            }
        } else if (repeatTimes >= 1) {
            // Has to be set before the switch, which clears it again when the name is blank or no
            // load could be started.
            isTesting = true;
            SetVcDistance(m_iVcMinDistance);
            SwitchTestScene(m_nowTestScene);
            // Counted down already when the near flight starts, because the file name at its end
            // is chosen by this number.
            repeatTimes--;
        } else if (m_testSceneQueue.TryDequeue(out string? name)) {
            isTesting = true;
            Log.Info("Find test scene " + name);
            SetVcDistance(m_iVcMaxDistance);
            SwitchTestScene(name);
            // A blank name leaves m_nowTestScene as it was, so a near flight after it would go
            // over the previous scene once more.
            repeatTimes = string.IsNullOrWhiteSpace(name) ? 0 : 1;
        }
    }

    /// <summary>Loads a scene, and flies over it when it is there.</summary>
    public void SwitchTestScene(string sceneName) {
        bRunProfiler = false;                           // what is left of the last flight would end this one's turn
        if (iMapInstanceId != -1) {
            CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(iMapInstanceId);
            iMapInstanceId = -1;
        }
        // " SC01 " becomes "sc01", and sc01.engine is asked for. The handler of the loaded event
        // compares without regard to case, so the scene's own spelling doesn't matter.
        sceneName = sceneName.Trim().ToLowerInvariant();
        if (sceneName.Length == 0) {
            isTesting = false;
            return;
        }
        m_nowTestScene = sceneName;
        loadedBy = Time.Real + LongestLoad;
        Log.Info("SceneTest StartLoadScene " + sceneName);
        // The callback only logs; the flight is started by the loaded event. Without a loader the
        // number is -1, and the turn is given back at once.
        iMapInstanceId = CoreSetting.m_kResourceLoader?.LoadUObjectAsync(sceneName + SceneEnd,
            found => Log.Info($"SceneTest EndLoadScene {sceneName} {found}")) ?? -1;
        if (iMapInstanceId == -1) isTesting = false;
    }

    void SceneManager_sceneLoaded(Scene scene, SceneMode mode) {
        Log.Info($"CP_SceneProfilerTools.SceneManager_sceneLoaded  {scene.Name} {mode}");
        // Scenes with other names may arrive during a flight and must not wipe its plan. When
        // nothing is flying, a scene of any name passes.
        if (bRunProfiler && !scene.Name.Equals(m_nowTestScene, StringComparison.OrdinalIgnoreCase)) return;      // the flight goes on
        Scene.Active = scene;
        // Has to run before the size is measured, which looks at the level found here first.
        RefreshLevelStreaming(scene);
        StartWorldStream();
        // Plan only adds to the lists, and the tiles only raise the maximum, so what the last
        // scene left must go first.
        kTimeCell.Clear();
        kBeginCell.Clear();
        kMaxPos = kMinPos = default;
        // A scene whose name doesn't begin with "sc" becomes active but isn't flown over; a turn
        // that waits for it runs out at loadedBy.
        if (!scene.Name.StartsWith("sc", StringComparison.OrdinalIgnoreCase)) return;
        CalculateSceneSize(scene);
        Log.Info($"SceneMax: {kMaxPos} Min: {kMinPos}");
        CalculateProfilerTime(scene);
    }

    static void OnActiveChanged(Scene before, Scene now) {
        Asset.UnloadUnused();
        Log.Info(before.Name);
    }

    // ---- how large it is ----

    void RefreshLevelStreaming(Scene scene) =>
        m_kLevelStreaming = Roots(scene).Select(static root => root.Get<LevelStreaming>()).FirstOrDefault(static level => level != null);

    static IEnumerable<SceneObject> Roots(Scene scene) { for (int i = 0; i < scene.RootCount; i++) yield return scene.Root(i); }

    void CalculateSceneSize(Scene scene) {
        // There are three sources, the first that serves wins: the bounds of the level, the ground
        // tiles, then the boxes of all mesh renderers in the scene.
        if (m_kLevelStreaming.Alive()) {
            Take(m_kLevelStreaming.customData.SceneBounds);
            return;
        }
        if (Roots(scene).Select(static root => root.Transform.Find("_Ground")).FirstOrDefault(static ground => ground != null) is { } tiles)
            for (int i = 0; i < tiles.ChildCount; i++) {
                var tile = tiles.Child(i);
                if (tile.SceneObject.Layer != UT_Layer.ID_GROUND || tile.SceneObject.Get<MeshRenderer>()?.Mesh is not { } mesh) continue;
                var end = tile.Position + mesh.Bounds.Max;
                // Tiles only push the maximum; the minimum stays at 0, 0. One at x 100 whose mesh
                // reaches 10 further gives 110.
                kMaxPos = Vector2.Max(kMaxPos, new(end.X, end.Z));
            }
        // Zero means that no tile reached beyond x 0, and the renderers are measured instead.
        if (kMaxPos.X != 0) return;
        var renderers = Scene.FindAll<MeshRenderer>().FindAll(renderer => renderer.SceneObject.Scene == scene);
        if (renderers.Count == 0) return;
        // Starting with a real box, and not an empty one, keeps the origin out of the result when
        // the scene lies far from it.
        var whole = renderers[0].Bounds;
        foreach (var renderer in renderers) whole.Include(renderer.Bounds);
        Take(whole);

        // The height is dropped, so the Y of both corners is the world's z.
        void Take(Bounds bounds) => (kMinPos, kMaxPos) = (new(bounds.Min.X, bounds.Min.Z), new(bounds.Max.X, bounds.Max.Z));
    }

    internal void CalculateProfilerTime(Scene scene) {
        (m_kCurSceneName, bRunProfiler, fProfilerTime) = (scene.Name, true, 0);
        if (m_kTarget.Alive())      // where it stays without a strip
            kNowPath = new(m_kTarget.Position.X, m_kTarget.Position.Z, m_kTarget.Position.X, m_kTarget.Position.Z);
        // Needs the corners measured and both lists empty. bRunProfiler is already true by now, so
        // the next OnLateUpdate begins to fly.
        Plan(kMinPos, kMaxPos);
        slow.Clear();
        Log.Info($"SceneName: {m_nowTestScene}, ProfilerTime: {fProfilerTotalTime}");
    }

    /// <summary>Strips along z, one after the other.</summary>
    internal void Plan(Vector2 min, Vector2 max) {
        // For x from 0 to 100 and z from 0 to 200, one way takes 10 seconds and n is 5. The strips
        // lie at x 20, 40, 60 and 80 and begin at 0, 10, 20 and 30 seconds; the total is 50.
        fOneWayTime = (max.Y - min.Y) / Speed;
        float n = MathF.Ceiling((max.X - min.X) / Strip);
        // The count starts at 1, so no strip lies on the edge itself. A scene 20 wide or less gets
        // none, and the target stays where it is.
        for (int b = 1; b < n; b++) {
            kTimeCell.Add(fOneWayTime * (b - 1));
            kBeginCell.Add(new(min.X + Strip * b, min.Y, min.X + Strip * b, max.Y));
        }
        fProfilerTotalTime = n * fOneWayTime;
    }

    // ---- the flight ----

    protected override void OnLateUpdate() {
        if (!bRunProfiler || !m_kTarget.Alive()) return;
        bool isFirst = fProfilerTime == 0;              // this frame has loaded the scene
        fProfilerTime += Time.Delta;
        kNowPathProcress += Time.Delta;
        // The first strip begins at 0 and is taken in the first frame. One strip at most is taken
        // per frame.
        if (kTimeCell.Count > 0 && kTimeCell[0] <= fProfilerTime) {
            kNowPath = kBeginCell[0];
            kTimeCell.RemoveAt(0);
            kBeginCell.RemoveAt(0);
            kNowPathProcress = 0;
        }
        // The clamp holds the target at the end of its strip until the next begins. A scene
        // without length would divide by zero, so it counts as arrived.
        float t = fOneWayTime > 0 ? Math.Clamp(kNowPathProcress / fOneWayTime, 0, 1) : 1;
        m_kTarget.Position = new(float.Lerp(kNowPath.X, kNowPath.Z, t), m_kTarget.Position.Y, float.Lerp(kNowPath.Y, kNowPath.W, t));
        // The frame's real duration is noted at the place reached; the first is left out, as the
        // load would make it look slow.
        if (!isFirst) slow.Add(m_kTarget.Position, Time.RealDelta);
        if (fProfilerTime >= fProfilerTotalTime) {
            bRunProfiler = false;
            Log.Info("Scene test end " + m_nowTestScene);
            // The distance in the name keeps the two flights apart: sc01_55 for the far one, then
            // sc01_30.
            try { slow.Save($"{m_nowTestScene}_{(repeatTimes > 0 ? m_iVcMaxDistance : m_iVcMinDistance)}"); }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Log.Warning($"The slow places of {m_nowTestScene} can't be written down: {e.Message}");
            }
            // Comes after the catch, so a file that can't be written doesn't hold up the next
            // scene.
            isTesting = false;
        }
        // Cast from 200 above the target and 1000 long, so it finds ground up to 800 below it.
        // Only the height is changed, and without a hit it stays.
        var down = new Ray(m_kTarget.Position + new Vector3(0, 200, 0), -Vector3.UnitY);
        if (Physics.RayCast(down, out var hit, 1000, UT_Layer.MASK_GROUND)) m_kTarget.Position = m_kTarget.Position with { Y = hit.Point.Y };
    }

    protected override void OnGui() {
        // Made at the first drawing and kept, so that not every call builds a new style.
        m_kFontStyle ??= new(GuiStyle.Label) { FontSize = 48 };
        if (m_kCurSceneName.Length > 0) Gui.Label(new Rect(0, Screen.Height - 100, 1000, 100), m_kCurSceneName, m_kFontStyle);
    }

    // ---- what a game would do ----

    protected override void OnPaused(bool paused) => ScriptSignals.Pause(paused);
    protected override void OnFocused(bool focused) => ScriptSignals.Focus(focused);

    /// <summary>The managers that a scene with scripts needs, for whoever makes one.</summary>
    public static void InitCoreModule() {
        NewResourceManager.Instance.Init();
        LC_WorldManager.Instance.Init();
        Client.UI.InputSystemManager.Instance.LoadInputActionAsset();
        UT_PrefabPoolManager.Instance.Init();
    }

    public static void CoreBaseSetting() {
        // SwitchTestScene loads and unloads through this loader, and gives its turn back if there
        // is none.
        CoreSetting.m_kResourceLoader = ToolHooks.ResourceLoader.Ask(null);
        // Without a world manager in the scene, the pool node keeps what it had.
        if (Scene.Find<LC_WorldManager>() is { } world) CoreSetting.m_kPoolNode = world.m_kPoolNode;
    }

    public void InitSDK() { }
    public void SetLanguage() { }
    static void OnMemoryLow() { }
    public static void FontRebuiltCallback(Font font) => FontRebuiltEvent.Tell(font);

    // ---- the end ----

    static void OnPreDestroy() {
        // Can run twice, from OnQuit and again from OnDestroyed, so whatever is added here must
        // bear that.
        QS_ProfilerRecord.Instance.Clear();
        App.MemoryLow -= OnMemoryLow;
    }

    protected override void OnQuit() => OnPreDestroy();

    protected override void OnDestroyed() {
        OnPreDestroy();
        // The scene events outlive this component, and would go on calling it if the handlers
        // stayed.
        Scene.Loaded -= SceneManager_sceneLoaded;
        Scene.ActiveChanged -= OnActiveChanged;
        // The function set by StartWorldStream holds this component, so it is taken out before the
        // streaming is shut down.
        WS_WorldStreamProxy.CustomTracePosition = null;
        if (view != null) WorldStreamFacade.Instance.DestroyView(view);
        WS_WorldStreamProxy.Uninit();                   // it gives back what it has while there are files
        if (iMapInstanceId != -1) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(iMapInstanceId);
    }
}
