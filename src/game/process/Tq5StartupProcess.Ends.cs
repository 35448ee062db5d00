using System.Diagnostics;
using Client.Content;
using Client.Scripts;
using Client.Sdk;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Game;

// Restart of the scripts, the player's wish to quit, and the tear-down.
public sealed partial class Tq5StartupProcess {
    const int QuitTimeoutMs = 5000;

    readonly StepList end, restart, quit;

    StepList Restart() => new() {
        { "GS_Debug.ClearLog", GS_Debug.ClearLog },
        { "ResHandlerPool.DisposeAllHandler", null },
        { "Asset.UnloadUnused", static () => Asset.UnloadUnused() }
    };

    StepList Quit() => new() {
        { "ResolutionManager.MinimizeWindow", ResolutionManager.Instance.MinimizeWindow },
        { "ResolutionManager.Uninit", ResolutionManager.Instance.Uninit },
        { "NW_ChatNetworkManager.Uninit", null },
        { "LC_WindowsHookManager.Uninit", LC_WindowsHookManager.Instance.Uninit },
        { "VideoManager.Uninit", null },
        { "LA_LuaManager.UnInit", _clearLuaEvn }
    };

    StepList End() => new() {
        { "ResourceProfile.Clear", null },
        { "QS_ProfilerRecord.Clear", null },
        { "LA_LuaManager.UnInit", () => lua?.UnInit(true) },        // for an end without a quit
        { "ScriptSource", ScriptSource.UseBundles },
        { "QorvSDKUtil.Uninit", QorvSDKUtil.Uninit },
        { "WS_WorldStreamProxy.Uninit", null },
        { "DOTS_DotsAnimationProxy.UnInit", DOTS_DotsAnimationProxy.UnInit },
        { "RawImage", static () => (RawImage.LoadHook, RawImage.UnloadHook, RawImage.SetHook) = (null, null, null) },
        { "RD_ShaderManager.Uninit", null },
        { "HotFixManager.OnExitGame", HotFixManager.OnExitGame },
        { "RD_Utils.UnInit", null },
        { "AudioManager.Uninit", null },
        { "LC_WorldManager.UnInit", static () => Scene.Find<LC_WorldManager>(true)?.UnInit() },
        { "DynamicAtlasManager.Uninit", null },
        { "CaptureBlurManager.UnInit", null },
        { "NewResourceManager.Uninit", NewResourceManager.Instance.Uninit },
        { "LanguageMain.UnInit", LanguageMain.UnInit },
        { "GlobalEventManager.UnInit", GlobalEventManager.UnInit },
        { "LC_PostEffectEventBridge.Uninit", null },
        { "RD_GfxManager.Uninit", null },
        { "CdnNetManager.Uninit", CdnNetManager.Instance.Uninit },
        { "VersionManager.Uninit", VersionManager.Instance.Uninit },
        { "LC_CursorManager.ResetCursor", null },
        { "SceneStaticModelManager.Uninit", null },
        { "Language callback", () => m_kAction_ChangeLanguage = null },
        { "UT_PrefabPoolManager.UnInit", static () => Scene.Find<UT_PrefabPoolManager>(true)?.UnInit() },
        { "MemoryBufferFactory.Uninit", static () => Scene.Find<MemoryBufferFactory>(true)?.Uninit() },
        { "GMTManager.Uninit", null }
    };

    /// <summary>Ends the scripts and lets them begin again. What the engine and the managers hold stays.</summary>
    public void RestartGame(bool isDeepClear) {
        AppConst.LogLoad = true;
        var translator = Env?.Translator;
        _clearLuaEvn();
        restart.Run();
        _initGameLogicModule(false, false, translator);
    }

    void _clearLuaEvn() {
        try { if (Env != null) lua!.DoLuaFunc("GameMain", "OnDestroy", true, true); }
        catch (LuaException e) { Log.Exception(e); }    // they end all the same
        m_kAction_ApplicationPause = m_kAction_ApplicationFocus = m_kAction_ChangeLanguage = null;
        m_kLuaUpdater = null;
        GameMain.Instance?.ForgetScripts();
        LanguageMain.ForgetScripts();
        UT_SceneObjectManagerHelper.ForgetScripts();
        UT_ResourceLoadManager.ForgetScripts();
        if (lua.Alive()) lua.UnInit(true);
    }

    // ---- quitting ----

    bool _Application_wantsToQuit() {
        if (!m_bSureQuit) _onActionQuit();
        return true;
    }

    void _onActionQuit() {
        m_bSureQuit = true;
        try {
            GS_Debug.LogFormat(LogKind.Info, true, "OnApplicationQuitDoubleCheck: 确认退出游戏");
            quit.Run();
            App.QuitRequested -= _Application_wantsToQuit;
        } catch (Exception e) { GS_Debug.LogError("OnApplicationQuitDoubleCheck: {0}", e); }
        _armForceKillTimer(QuitTimeoutMs);
    }

    /// <summary>A program that hangs while it quits is ended. Nothing happens once this run of the engine is over.</summary>
    static void _armForceKillTimer(int iTimeoutMs) {
        var run = App.Options;
        new Thread(() => {
            Thread.Sleep(iTimeoutMs);
            if (App.IsStarted && ReferenceEquals(run, App.Options)) Process.GetCurrentProcess().Kill();
        }) { Name = "ForceQuitGuard", IsBackground = true }.Start();
    }

    // ---- tear-down ----

    public void UnInit() {
        m_bInitOver = false;
        GS_Debug.LogFormat(LogKind.Info, true, "UnInit: 开始删除");
        end.RunAll(static (step, e) => GS_Debug.LogError("UnInit: {0}: {1}", step, e));
        GS_Debug.LogFormat(LogKind.Info, true, "卸载完成");
        GS_Debug.UnregisterLogMessageReceive();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
    }
}
