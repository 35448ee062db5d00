using Client.Base;
using Client.Content;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;
using GlobalEvent;
using Vexmoor;

namespace Client.Game;

/// <summary>Stands on the root of the main scene. Everything that the engine tells the game comes in here, and goes on to the sequencer.</summary>
public sealed partial class GameMain : Component {
    // New objects are looked through when so many bytes have come that may stay, which takes a millisecond;
    // all at once, when there is no more room, it takes twenty.
    // Of what comes while something is loaded most stays; of what a quiet frame makes nearly nothing does,
    // so a tenth of it counts: minutes pass until the next time.
    const int NewObjects = 400_000, QuietFrame = 8_000, OldObjects = 16 << 20;

    static GameMain? _instance;

    bool m_bIsNeedRestartGame, m_bIsDeepClear;
    [Stored] public bool m_bDebugModel;
    /// <summary>Lets plain messages into the log, and what scripts print.</summary>
    [Stored] public bool m_bEnableLog;
    [Stored] public bool m_bEnableKCP;
    [Stored] public bool m_bEnableRedundancyMode;
    public bool m_bUseLuaTableReadOnly = true;
    [Stored] public bool m_bSaveLog;
    /// <summary>Scripts start in their test scene.</summary>
    [Stored] public bool m_bTestScence;
    [Stored] public bool m_bRecordAssetLoad;
    public bool m_bGameManager = true;
    public bool m_bLogResEnable = true;
    [Stored] public bool m_bUseTqSpace;
    [Stored] public AssetLoadingSetting? m_AssetSetting;
    [Stored] public bool m_bEnableDOTS;
    public bool m_bEnableStreamLog = true;
    /// <summary>0 all, 1 warnings, 2 errors.</summary>
    public int StreamLogLevel = 2;
    /// <summary>Covers the screen until the game is ready.</summary>
    public SceneObject? SplashScreen;
    [Stored] public SceneObject? TestObject;

    readonly Tq5StartupProcess m_kTq5StartUpProcess = new();
    Action? m_kUpdateAction, m_kLateUpdateAction, m_kFixedUpdateAction;
    IEventHandler? _loginReateEvent;
    long made, own, mayStay, leastKept = long.MaxValue;

    /// <summary>None before the main scene is loaded.</summary>
    public static GameMain? Instance => _instance;

    /// <summary>All managers have started and the scripts run.</summary>
    public bool IsReady => m_kTq5StartUpProcess.IsReady && startError == null;

    // ---- start ----

    protected override void OnCreated() {
        if (_instance.Alive()) {                        // the main scene was loaded again: the game that runs begins anew
            _instance.RestartGame(false);
            Enabled = false;
            SceneObject.Destroy();
            return;
        }
        SceneObject.Scene = Scene.Persistent;
        _instance = this;
        App.RunInBackground = true;
        App.MemoryLow += OnLowMemory;
        var setting = m_AssetSetting?.GetPlatformSetting() ?? new();
        AppConst.Init(setting.UseLocalCode, setting.UseResources);
        AppConst.LogResEnable = m_bLogResEnable;
        m_bSaveLog = true;
        m_bEnableKCP = LA_Utils.USE_KCP;
        m_kTq5StartUpProcess.ModuleInitSettings(m_bDebugModel, m_bEnableLog, m_bSaveLog, m_bEnableKCP, m_bEnableRedundancyMode);
        m_kUpdateAction = m_kTq5StartUpProcess.ModuleUpdateSetting();
        m_kLateUpdateAction = m_kTq5StartUpProcess.ModuleLateUpdateSetting();
        m_kFixedUpdateAction = m_kTq5StartUpProcess.ModuleFixedUpdateSetting();
        DOTSPathResolver.EnableDOTS = LA_Utils.ENABLE_DOTS;
        GlobalEventManager.Init(8);
        GlobalEventManager.SetTypeMapping(GlobalEventType.Arguments());
        (StreamingLog.IsEnableLog, StreamingLog.MinLogLevel) = (m_bEnableStreamLog, (LogLevel)StreamLogLevel);
    }

    protected override void OnStart() {
        m_kTq5StartUpProcess.InitSDK(SceneObject);
        GlobalEventManager.RegisterEvent(GlobalEventType.InitFinish, OnShown);
        _loginReateEvent = GlobalEventManager.RegisterEvent(GlobalEventType.InitFinish, OnEnterLoginPanel);
        StartGame();
    }

    /// <summary>The game can be seen: the splash screen goes.</summary>
    public void OnEnterLoginPanel(GlobalEventArgBase? arg) {
        Hurry(false);
        if (Splash is { } splash) splash.Active = false;
        if (_loginReateEvent != null) GlobalEventManager.UnregisterEvent(GlobalEventType.InitFinish, ref _loginReateEvent);
    }

    // ---- every frame ----

    protected override void OnUpdate() {
        if (IsShown) LookThroughNewObjects();
        else {
            bool loads = !IsReady || Operation.AnyGoesOn || AssetLoader.Instance is { PendingCount: > 0 } or { LoadingCount: > 0 };
            idle = loads ? 0 : idle + Math.Min(Time.RealDelta, LongestFrame);
            TellWait();
        }
        if (m_bIsNeedRestartGame) {
            m_bIsNeedRestartGame = false;
            StartGame();
        } else m_kUpdateAction.Tell();
    }

    void LookThroughNewObjects() {
        long made = GC.GetTotalAllocatedBytes(), own = GC.GetAllocatedBytesForCurrentThread();
        mayStay += (made - this.made) / 10 + (own - this.own > QuietFrame ? own - this.own : 0);
        (this.made, this.own) = (made, own);
        if (mayStay < NewObjects) return;
        mayStay = 0;
        long kept = GC.GetTotalMemory(false);
        leastKept = Math.Min(leastKept, kept);
        // With those that stayed the last time: left to gather, they take ten milliseconds at once.
        int depth = kept > leastKept + OldObjects ? GC.MaxGeneration : 1;
        if (depth > 1) leastKept = kept;
        Collector.Ask(depth);                           // all of them beside the frames: waited for, they take a tenth of a second
    }

    protected override void OnLateUpdate() => m_kLateUpdateAction.Tell();
    protected override void OnFixedStep() => m_kFixedUpdateAction.Tell();

    // ---- what the scripts ask for ----

    /// <summary>Starts the scripts anew with the next frame.</summary>
    public void RestartGame(bool isDeepClear) => (m_bIsNeedRestartGame, m_bIsDeepClear) = (true, isDeepClear);

    /// <summary>Ends the scripts, as another scene takes the place of theirs. They begin anew when the main scene is loaded again.</summary>
    public void EndGame() {
        (m_bIsNeedRestartGame, startError, IsShown, hasToldWait) = (false, null, false, true);
        if (Splash is { } splash) splash.Active = false;         // it would lie over the scene that comes
        Log.Written -= OnLogged;
        m_kTq5StartUpProcess.EndGame();
    }

    /// <summary>Characters move by jobs.</summary>
    public void OpenDotsAnimation(bool isOpen) => m_bEnableDOTS = DOTSPathResolver.EnableDOTS = isOpen;

    public void SetStreamLogEnable(bool isEnable) => m_bEnableStreamLog = StreamingLog.IsEnableLog = isEnable;
    public void SetStreamLogLevel(int logLevel) => StreamingLog.MinLogLevel = (LogLevel)(StreamLogLevel = Math.Clamp(logLevel, 0, 2));
    public SceneObject? GetTestObject() => TestObject;
    public List<int>? GetDisabledLogMessageId() => null;

    /// <summary>Texts that are sent from outside arrive at its receiver, which refuses them.</summary>
    public void SetLuaRemoteDebugger() => SceneObject.Add<LuaRemoteCommand>();

    // ---- what the system reports ----

    protected override void OnPaused(bool paused) => m_kTq5StartUpProcess.ApplicationPause(paused);
    protected override void OnFocused(bool focused) => m_kTq5StartUpProcess.ApplicationFocus(focused);
    protected override void OnQuit() => m_kTq5StartUpProcess.OnApplicationQuit();

    void OnLowMemory() => m_kTq5StartUpProcess.Tell("OnApplicationLowMemory");

    protected override void OnDestroyed() {
        if (_instance != this) return;
        App.MemoryLow -= OnLowMemory;
        Log.Written -= OnLogged;
        m_kTq5StartUpProcess.UnInit();
        _instance = null;
    }
}
