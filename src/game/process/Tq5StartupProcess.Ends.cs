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
    /// <summary>How long quitting may take before the program is ended by force. Tests wait longer, since they share their machine.</summary>
    internal static int QuitTimeoutMs { get; set; } = 5000;

    readonly OrderedSteps end, restart, quit;

    /// <summary>Ends the scripts and lets them begin again. What the engine and the managers hold stays.</summary>
    public void RestartGame(bool isDeepClear) {
        AppConst.LogLoad = true;
        var translator = Env?.Translator;
        if (Env != null) Env.BeginsAnew = true;
        EndScripts();
        _initGameLogicModule(false, false, translator);
    }

    /// <summary>The managers go on without them. Once they have ended, scripts that run are those of a scene, which ends them itself.</summary>
    public void EndGame() {
        if (lua == null) return;
        EndScripts();
        lua = null;
    }

    void EndScripts() {
        _clearLuaEvn();
        restart.Run();
    }

    void _clearLuaEvn() {
        try {
            using var main = Env?.Global.Get<LuaTable>("GameMain");
            using var farewell = main?.Get<LuaFunction>("OnDestroy");
            farewell?.Run();
        } catch (LuaException e) { Log.Error($"GameMain.OnDestroy: {e.Message}\n{e.StackTrace}"); }     // they end all the same, and new ones may start
        m_kLuaUpdater = null;
        LanguageMain.ForgetScripts();
        UT_SceneObjectManagerHelper.ForgetScripts();
        if (lua.Alive()) lua.UnInit(true);
    }

    // ---- quitting ----

    /// <summary>Everybody has agreed, and the program ends.</summary>
    void _onActionQuit() {
        Settings.Save();                                // a script that never returns takes nothing along
        _armForceKillTimer(QuitTimeoutMs);
        GS_Debug.LogFormat(LogKind.Info, true, "OnApplicationQuitDoubleCheck: 确认退出游戏");
        quit.RunAll(static (step, e) => GS_Debug.LogError("OnApplicationQuitDoubleCheck: {0}: {1}", step, e));
    }

    /// <summary>
    /// A program that hangs while it quits is ended, but not one that writes a file, or that a busy machine lets wait. The guard goes with the run of the
    /// engine that it was made in.
    /// </summary>
    static void _armForceKillTimer(int iTimeoutMs) {
        var run = Scene.Persistent;                     // each run has its own, and none near its end
        new Thread(() => {
            for (long start = OwnTime(); WholeFile.IsWriting || OwnTime() - start < iTimeoutMs; Thread.Sleep(20))
                if (!App.IsStarted || Scene.Persistent is { } now && now != run) return;
            Process.GetCurrentProcess().Kill();
        }) { Name = "ForceQuitGuard", IsBackground = true }.Start();
    }

    // Milliseconds, without those for which the main thread could go on and had no core. Linux counts these as the second number, in nanoseconds.
    static long OwnTime() {
        const string turns = "/proc/self/schedstat";
        long now = Environment.TickCount64;
        return File.Exists(turns) && long.TryParse(File.ReadAllText(turns).Split(' ').ElementAtOrDefault(1), out long waited) ? now - waited / 1_000_000 : now;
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
