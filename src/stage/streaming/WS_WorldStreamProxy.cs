using System.Numerics;
using Client.Base;
using Engine.Cameras;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.CustomScene.Runtime;
using Vexmoor.CustomScene.Runtime.Rendering;
using Vexmoor.GPUDrivenTerrain;
using ZkQS;

namespace Client.Stage;

/// <summary>How far a view sees each of the five layers.</summary>
public record struct ViewRange(float m_fP1, float m_fP2, float m_fP3, float m_fP4, float m_fP5);

/// <summary>
/// Sets the streaming of the world up for this device, and gives the scripts what they need of it: views, how far they see,
/// the quality, and word when everything is there.
/// </summary>
public static class WS_WorldStreamProxy {
    const float BeforeCamera = 50;                      // metres, when the camera follows nobody

    static readonly string[] _kAMDGpuTokens = ["AMD", "Radeon"];
    static readonly Dictionary<int, Stack<ViewRange>> m_kViewParamsStacks = [];
    static Vector3 StaticViewPosition;

    /// <summary>What <see cref="StreamingWorld.worldState"/> was last: 2 when the world is there, 4 when it can't come.</summary>
    public static int CurStreamWorldState;
    /// <summary>Called when everything round the views has come with a new scene, or when the scene can't stream.</summary>
    public static Action? m_kOnSceneLoadingMarkComplete;
    /// <summary>Where the player looks; none: where the camera does.</summary>
    public static Func<Vector3>? CustomTracePosition;
    /// <summary>What moves the main camera; the world is there round whom it follows.</summary>
    internal static Func<CameraBrain?>? CameraBrain;

    static WorldStreamFacade Facade => WorldStreamFacade.Instance;

    /// <summary>Takes this device for an emulator. The next world does without what those can't.</summary>
    public static bool m_bForceEnumator { get; set { field = value; Facade.CompatibleMode = value; } }

    /// <summary>Tells whether this device is only played by another one; set by whoever can tell.</summary>
    public static Func<bool> RunsOnEmulator = static () => false;

    public static bool IsEmulator() => RunsOnEmulator() || m_bForceEnumator;
    public static bool IsStreamingWorld() => Facade.World != null;

    // ---- start and end ----

    /// <summary>First of all: the streaming reads its files through this.</summary>
    public static void InitDelegate() => ResMgr.Instance.Init(new VexaResManagerImpl());

    /// <summary>Adds the main view, and prepares world and terrain for the device.</summary>
    public static void Init() {
        _overrideRawBufferUploaderForProblematicGPUs();
        GPUDrivenTerrainBase.EnableDebugBake = static () => false;
        GPUDrivenTerrainBase.EnableWholeBake = static () => Gpu.SaveWork;
        CreateView(true, TracePosition);
        var devices = QS_DevicesLevel.GetInstance();
        int level = (int)devices.GetQualityLevel();
        OnQualityChange(level);
        devices.QualityChange -= OnQualityChange;
        devices.QualityChange += OnQualityChange;
        GPUDrivenTerrainBase.CenterPositionDel = TracePosition;
        bool isEmulator = IsEmulator();
        if (isEmulator) {
            Facade.CompatibleMode = true;
            Log.Info("World streaming compatible mode is enabled");
        }
        Log.Info($"!!!!!!!!!! IsEmulator:{!isEmulator} {isEmulator}");
        GPUDrivenTerrainBase.EnableASTC = () => !isEmulator && App.Device.IsPhone && !Gpu.IsSoftware;         // desktop cards mostly unpack it again, to 190 MB
        if (isEmulator) {
            var format = Gpu.Supports(TextureFormat.Rgb565, asTarget: true) ? TextureFormat.Rgb565 : TextureFormat.Rgba8;
            GPUDrivenTerrainBase.RVTTextureFormat = () => format;
        }
        GPUDrivenTerrainBase.EnableClipmapTextureArray = static () => false;
        GPUDrivenTerrainBase.MaxLodBias = static () => 1;
        GPUDrivenTerrainBase.EnableAccurateLod = static () => true;     // each terrain chooses its compute mode: able cards select the ground themselves
        SetupQuarterViewTerrainParams(level);
        Facade.OnWorldStateChanged -= OnWorldStateChanged;
        Facade.OnWorldStateChanged += OnWorldStateChanged;
    }

    /// <summary>Leaves the world that is there.</summary>
    public static void Uninit() { if (Facade.World is { } world && world.LevelStreaming.Alive()) world.LevelStreaming.Enabled = false; }

    public static void Update() { }

    /// <summary>The scripts end: nobody looks from their views any more, and the next ones count theirs from 0.</summary>
    internal static void ForgetScripts() {
        while (Facade.NumViews > 0) RemoveView(0);
        ClearViewRangeStacks(-1);
        StaticViewPosition = default;
    }

    /// <summary>The scripts of a scene have ended, while others run on.</summary>
    internal static void DropEnded() { for (int i = Facade.NumViews - 1; i >= 0; i--) if (Facade.AllViews[i].Owner is { HasEnded: true }) RemoveView(i); }

    // Their drivers lose what the compute program uploads. Nobody has to mend anything, so it is no error.
    static void _overrideRawBufferUploaderForProblematicGPUs() {
        string name = App.Device.GraphicsName, vendor = App.Device.GraphicsVendor;
        bool isIntel = vendor.Contains("Intel", StringComparison.OrdinalIgnoreCase), isAMD = _matchesAnyGpuToken(vendor) || _matchesAnyGpuToken(name);
        if (!isIntel && !isAMD) return;
        Log.Warning($"GPU Uploader Fallback bIsIntelIntegrated {isIntel} bIsAMD {isAMD} vendor '{vendor}' name '{name}'");
        RawBufferUploader.AllowRawBufferUploader = false;
    }

    // "ATI" only as a word: "Corporation" has it too.
    internal static bool _matchesAnyGpuToken(string text) =>
        _kAMDGpuTokens.Any(token => text.Contains(token, StringComparison.OrdinalIgnoreCase))
        || text.Split(' ', ',', '.', '(', ')').Contains("ATI", StringComparer.OrdinalIgnoreCase);

    // ---- quality ----

    public static void OnQualityChange(int level) {
        if (GPUDrivenTerrainBase.EnableHorizonViewRVT is { } isHorizon) {
            if (isHorizon()) SetupHorizonViewTerrainParams(level);
            else SetupQuarterViewTerrainParams(level);
        }
        if (level <= 5) SetLOD(level <= 1 ? 0 : level <= 3 ? 1 : 2);
    }

    /// <summary>0 to 2: each level adds things to the world.</summary>
    public static void SetLOD(int level) => Facade.ChangeQuality(level);

    public static void SetupQuarterViewTerrainParams() => SetupQuarterViewTerrainParams((int)QS_DevicesLevel.GetInstance().GetQualityLevel());
    public static void SetupHorizonViewTerrainParams() => SetupHorizonViewTerrainParams((int)QS_DevicesLevel.GetInstance().GetQualityLevel());

    /// <summary>For a camera that looks down: the ground is fine near the player.</summary>
    public static void SetupQuarterViewTerrainParams(int level) {
        GPUDrivenTerrainManager.Instance?.RefreshBakeOnce();
        int density = (int)HighPrecisionScale(level) * (level is >= 0 and <= 3 ? 18 : 24);
        GPUDrivenTerrainBase.EnableHorizonViewRVT = static () => false;
        GPUDrivenTerrainBase.ClipmapBasePixelsPerMeter = () => density;
        GPUDrivenTerrainBase.ClipmapPatchSize = static () => 24;
        GPUDrivenTerrainBase.EnableDividePatch = static () => true;
        GPUDrivenTerrainBase.ClipmapScrollingPatchCount = static () => 8;
        GPUDrivenTerrainBase.ClipmapScrollingPatchLimit = static () => 1;
    }

    /// <summary>For a camera that looks over the land: the ground is there up to the horizon.</summary>
    public static void SetupHorizonViewTerrainParams(int level) {
        int density = level is >= 0 and <= 3 ? 12 : 18;
        GPUDrivenTerrainBase.EnableHorizonViewRVT = static () => true;
        GPUDrivenTerrainBase.ClipmapBasePixelsPerMeter = () => density;
        GPUDrivenTerrainBase.ClipmapPatchSize = static () => 12;
        GPUDrivenTerrainBase.ClipmapMaxLevel = static () => 4;
        GPUDrivenTerrainBase.ClipmapScrollingPatchCount = static () => 4;
        GPUDrivenTerrainBase.ClipmapScrollingPatchLimit = static () => 1;              // of each level: a frame stays short
        GPUDrivenTerrainBase.HorizonRVTPixelsPerMeter = static () => 1;
        GPUDrivenTerrainBase.HorizonRVTMaxSize = static () => 4096;
    }

    static float HighPrecisionScale(int level) => !App.Device.IsPhone ? 2 : level is >= 0 and < 3 ? 1 : 1.5f;

    // ---- views ----

    /// <summary>A place round which the world is there. Gives its number.</summary>
    public static int CreateView(bool isMainView, Func<Vector3> tracePosFunc) {
        var view = Facade.CreateView(isMainView);
        (view.ViewPositionFunc, view.Owner) = (tracePosFunc, Calls.AskerOf(tracePosFunc));
        return Facade.AllViews.IndexOf(view);
    }

    /// <summary>A view that stands still. All of these share one place, the newest.</summary>
    public static int CreateStaticPointView(float fPosX, float fPosY, float fPosZ) {
        StaticViewPosition = new(fPosX, fPosY, fPosZ);
        return CreateView(false, TraceStaticViewPosition);
    }

    /// <summary>The numbers of those after it go down by one.</summary>
    public static void RemoveView(int index) { if (Facade.GetViewByIndex(index) is { } view) Facade.DestroyView(view); }

    /// <summary>Metres for each layer, from the smallest things to the largest. Counts at once.</summary>
    public static void SetViewRange(int viewIndex, float p1, float p2, float p3, float p4, float p5) {
        if (Facade.GetViewByIndex(viewIndex) is not { } view) return;
        ReadOnlySpan<float> ranges = [p1, p2, p3, p4, p5];
        for (int i = 0; i < Math.Min(view.NumLayers, ranges.Length); i++) view.LayerSettings[i].ViewRange = ranges[i];
        Facade.LateUpdate(true, null);
    }

    /// <summary>Keeps how far a view sees now, for <see cref="PopCurViewRange"/>.</summary>
    public static void PushCurViewRange(int viewIndex) {
        if (Facade.GetViewByIndex(viewIndex) is not { } view) return;
        if (!m_kViewParamsStacks.TryGetValue(viewIndex, out var stack)) m_kViewParamsStacks.Add(viewIndex, stack = new());
        stack.Push(new(Range(0), Range(1), Range(2), Range(3), Range(4)));

        float Range(int layer) => layer < view.NumLayers ? view.LayerSettings[layer].ViewRange : 0;
    }

    public static void PopCurViewRange(int viewIndex) {
        if (!m_kViewParamsStacks.TryGetValue(viewIndex, out var stack)) Log.Error($"不存在viewIndex={viewIndex}");
        else if (!stack.TryPop(out var range)) Log.Error($"PopCurViewRange Stack{viewIndex} 已经清空，弹不出来东西了");
        else SetViewRange(viewIndex, range.m_fP1, range.m_fP2, range.m_fP3, range.m_fP4, range.m_fP5);
    }

    /// <summary>Of one view, or with -1 of all.</summary>
    public static void ClearViewRangeStacks(int viewIndex) {
        if (viewIndex == -1) m_kViewParamsStacks.Clear();
        else if (m_kViewParamsStacks.TryGetValue(viewIndex, out var stack)) stack.Clear();
    }

    // ---- where the player is ----

    public static Vector3 TracePosition() => _tracePosition();

    static Vector3 _tracePosition() {
        if (CustomTracePosition is { } custom) return custom();
        if (CameraBrain.Ask(null) is not { } brain) return default;
        return brain.Live?.Follow is { } target && target.Alive() ? target.Position : brain.Transform.Position + brain.Transform.Forward * BeforeCamera;
    }

    public static Vector3 TraceStaticViewPosition() => StaticViewPosition;

    // ---- when all is there ----

    static void OnWorldStateChanged(StreamingWorld world, StreamingWorld.EWorldState state) {
        CurStreamWorldState = (int)state;
        if (state is not (StreamingWorld.EWorldState.Initialized or StreamingWorld.EWorldState.Failed)) return;
        if (m_kOnSceneLoadingMarkComplete is not { } callback) WSDiag.Log($"mark NOT created: callback null at {state}");
        else if (state == StreamingWorld.EWorldState.Initialized) world.CreateLeveStreamingLoadingMark(callback);
        else Facade.WhileBusy(callback);                // nothing will come: nobody must wait for it
    }

    /// <summary>After a jump within the world: calls back once everything is there at the new place; at once where nothing will come.</summary>
    public static void WaitForPlace(Action callback) {
        if (Facade.World is not { worldState: <= StreamingWorld.EWorldState.Initialized } world) {
            callback.Answer();
            return;
        }
        SystemMemory.GiveBack();                        // what the last place needed; nobody sees these frames
        world.MarkNextUpdate(callback);
        Facade.LateUpdate(true, null);                  // in the next frame, if the caller has just heard that another place is there
    }
}
