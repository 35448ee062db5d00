/*
 * Starts the managers and then the scripts. InitManager keeps its switches in fields, because
 * steps take no arguments, and works through the start list; the step LA_LuaManager.Init there
 * calls _initGameLogicModule, which RestartGame also calls by itself to begin the scripts again.
 * Join, called by the constructor, only registers steps under names, and the lists decide when
 * they run.
 */
using System.Text;
using Client.Audio;
using Client.Base;
using Client.Content;
using Client.Scripts;
using Client.Stage;
using Client.Tools;
using Engine;
using Engine.Graphics;
using GlobalEvent;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using ZkAsset;
using ZkQS;

namespace Client.Game;

// The start of all managers, then of the scripts.
public sealed partial class Tq5StartupProcess {
    readonly OrderedSteps start;

    /// <summary>The last scripts have ended, and the next ones are about to start.</summary>
    public Action? ScriptsBegin;

    /// <summary>The steps that need what the start sequence itself holds.</summary>
    void Join(AreaSteps steps) {
        steps.Add("RD_RenderSetting", _renderSetting);
        steps.Add("CoreSetting", _coreBaseSetting);
        steps.Add("QS_DevicesLevel", _qualitySystemSetting);
        steps.Add("RawImage", _rawImageSetting);

        // The switch is read when the step runs. At the time of joining, InitManager has not yet
        // set it.
        steps.Add("Loader.BeginRecord", () => { if (m_bCachedRecordAssetLoad) new Loader("Record").BeginRecord(false); });
        // Needs both the caller's switch and ToolAccess; either one alone leaves it off.
        steps.Add("GMManager.m_bEnabled", () => GMManager.Instance.m_bEnabled = m_bCachedGameManager && ToolAccess.IsOn);
        steps.Add("LanguageMain.Init", static () => LanguageMain.Init(GameLanguage.Change));
        steps.AtRestart(static () => LanguageMain.Init(GameLanguage.Change));           // scripts can take it away
        steps.Add("LA_LuaManager.Init", () => _initGameLogicModule(m_bCachedTestScence, true, null));

        // The field is read at each call, since every start of the scripts puts a new updater
        // there and their end sets it to null.
        steps.Add("LA_BriskUpdater.Update", () => m_kLuaUpdater?.Update());
        steps.Add("LA_BriskUpdater.LateUpdate", () => m_kLuaUpdater?.LateUpdate());
        steps.Add("LA_BriskUpdater.FinalUpdate", () => m_kLuaUpdater?.FinalUpdate());

        // The same routine as at a restart, so the scripts get their GameMain.OnDestroy on
        // quitting too.
        steps.Add("LA_LuaManager.Quit", _clearLuaEvn);
        steps.Add("LA_LuaManager.UnInit", () => lua?.UnInit(true));         // for an end without a quit
    }

    /// <summary>Throws when a step fails, a script for example. Called again, it goes on with that step.</summary>
    public void InitManager(bool m_bRecordAssetLoad, bool m_bTestScence, bool m_bGameManager) {
        Log.Info($"start init manager {Time.Real:0.00}");
        (m_bCachedRecordAssetLoad, m_bCachedTestScence, m_bCachedGameManager) = (m_bRecordAssetLoad, m_bTestScence, m_bGameManager);
        // Stands outside the start list, so it is called again when InitManager is repeated after
        // an error.
        NewResourceManager.Instance.Init();
        // Scripts may ask at once.
        LuaHotfixManager.Init(LauncherConfig.ZoneName, LauncherConfig.ChannelName, LauncherConfig.UseHttpDns,
            CdnUrlManager.Instance.GetCdnUrls(), LauncherConfig.EnableLocalLuaHotfix);
        // If a step throws, m_bInitOver isn't set and the counted frame steps stay off until a
        // later call gets through.
        start.RunOnce();
        m_bInitOver = true;
        ToolsStart.AfterFirstScene();
        _showSystemInfoLog();
        Log.Info($"end load init Manager {Time.Real:0.00}");
    }

    public void InitDownloadManager() {
        RS_JobFileWorker.InitJobSystem();
        MemoryBufferFactory.Instance.Init();
        CdnNetManager.Instance.Init();
    }

    /// <summary>
    /// The first start passes true and no translator; a restart passes false and the translator
    /// taken from the old environment before it ended.
    /// </summary>
    void _initGameLogicModule(bool m_bTestScence, bool bFirst, ObjectTranslator? objectTranslator) {
        // Has to come first, as Env is read through this field.
        lua = LA_LuaManager.Instance;
        if (Env != null) EndScripts();                  // what a failed start has left
        ScriptsBegin.Tell();
        lua.Init(bFirst, objectTranslator);
        lua.DoRequire("launch");
        // A test scene is told by true, any other by null rather than false.
        lua.DoLuaFunc("Launch", "Init", true, true, m_bTestScence ? true : null);
        // Set only now: launch and Launch.Init run before this value is there, the hotfix after
        // it.
        Env!.Global.Set("ResVersion", VersionManager.Instance.GetResVersion());
        HotFixManager.OnEnterGame();
        lua.TryLoadHotFix();
        m_kLuaUpdater = lua.InitLuaUpdater();           // not before: the scripts have only now defined what it calls
        _TQ5MLModel(Environment.GetCommandLineArgs());
    }

    /// <summary>Switches for test farms.</summary>
    void _TQ5MLModel(string[] arguments) {
        // One try around the whole loop: an argument that fails is logged, those behind it are not
        // read, and the start goes on.
        try {
            foreach (string argument in arguments) {
                Log.Info(argument);
                // An argument that contains both words counts as this one only.
                if (argument.Contains("tq5ml")) {
                    GS_Debug.LogFormat(LogKind.Info, true, "tq5ml mode is enabled");
                    App.FrameRate = 30;
                    using var level = lua!.NewArrayTable(0, 1);
                    lua.DoLuaFunc("gmglobalmock", "SetQualityLevel", false, true, level);
                } else if (argument.Contains("customacc")) {
                    // Takes what lies between the first and second equals sign: "customacc= bob "
                    // gives "bob", and "customacc=a=b" gives "a".
                    string account = argument.Split('=')[1].Trim();
                    // An empty name leaves the global unset, and the next argument is looked at.
                    if (account.Length == 0) continue;
                    Env!.Global.Set("CustomAcc", account);
                    GS_Debug.LogFormat(LogKind.Info, true, "tq5ml mode acc is {0}", account);
                }
            }
        } catch (Exception e) { GS_Debug.LogError("Tq5StartupProcess._TQ5MLModel: {0}", e); }
    }

    static void _showSystemInfoLog() {
        var text = new StringBuilder(">>>>>>>>>>>>>>>>>>>>>> system info:\n", 512).AddMachine();
        text.Append("hardware grade:").Append(QS_DevicesLevel.GetInstance().GetQualityLevel()).Append('\n');
        GS_Debug.LogFormat(LogKind.Info, true, text.ToString());
    }
}
