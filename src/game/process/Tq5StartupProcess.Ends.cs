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

    readonly OrderedSteps end, restart, quit;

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
