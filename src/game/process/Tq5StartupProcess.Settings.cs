/*
 * Gives the log, rendering, quality and image modules the objects and callbacks they need from the
 * game. ModuleInitSettings sets up the log, runs the settings list, in which the private methods
 * here stand as named steps, and then listens for the end of the program. Callbacks that need
 * scripts ask Env at the time of the call, so they go on working after a restart and do nothing or
 * give 0 while no scripts run.
 */
using Client.Base;
using Client.Content;
using Client.Scripts;
using Client.Stage;
using Client.Tools;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using GlobalEvent;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using ZkAsset;
using ZkQS;

namespace Client.Game;

// Before any manager starts: modules that don't know the game get what they need of it.
public sealed partial class Tq5StartupProcess {
    /// <summary>
    /// Looks the manager up in the scene, as asking for its instance could make one; without it the
    /// stack is left empty.
    /// </summary>
    static readonly GS_Debug.LogExternalDelegate logExternal = static (type, message) =>
        GS_Debug.LogFormatLua(type, false, "Lua:{0}\n{1}", message, Scene.Find<LA_LuaManager>()?.GetLuaStackLog() ?? "");
    /// <summary>
    /// Hands the level back unchanged: 3 stays 3.
    /// </summary>
    static readonly Func<int, int> sameLevel = static level => level;

    public void ModuleInitSettings(bool m_bDebugModel, bool m_bEnableLog, bool m_bSaveLog, bool m_bEnableKCP, bool m_bEnableRedundancyMode) {
        // Holds the counted frame steps back until InitManager has come to its end again.
        m_bInitOver = false;
        // Comes before the list, so that the steps already log with the switches asked for.
        _debugSetting(m_bDebugModel, m_bEnableLog, m_bSaveLog, m_bEnableKCP, m_bEnableRedundancyMode);
        settings.Run();
        // Removing what isn't there does nothing, and after a repeated call it keeps _onActionQuit
        // from running twice, with two kill guards.
        App.Quitting -= _onActionQuit;
        App.Quitting += _onActionQuit;
    }

    /// <summary>For authoring tools, which show effects and panels without a game.</summary>
    public static void InitModuleInEditor() {
        // Made only because _renderSetting needs an object whose Env it can ask. No scripts run
        // here, so the name lists stay unfilled. The constructor still checks that every step has
        // its place.
        var process = new Tq5StartupProcess();
        _coreBaseSetting();
        process._renderSetting();
    }

    readonly OrderedSteps settings;

    static void _debugSetting(bool m_bDebugModel, bool m_bEnableLog, bool m_bSaveLog, bool m_bEnableKCP, bool m_bEnableRedundancyMode) {
        GS_Debug.m_bDebugModel = m_bDebugModel;
        GS_Debug.m_bShowLog = m_bEnableLog;
        GS_Debug.m_bShowKcpConnect = m_bEnableKCP;
        GS_Debug.m_bOnRedundancy = m_bEnableRedundancyMode;
        LuaEnv.ShowLog = m_bEnableLog;
        GS_Debug.m_bSaveLogToLocal = m_bSaveLog;
        GS_Debug.m_kDirPath = CommonConst.LogDir;
        // The folder and the switch for saving are set before messages begin to arrive.
        GS_Debug.RegisterLogMessageReceive();
        GS_Debug.LogExternal = logExternal;
    }

    void _renderSetting() {
        var world = LC_WorldManager.Instance;
        // Taken once, as it is at this moment, while the transform below is asked for anew at each
        // call.
        RD_RenderSetting._kCamera = world.m_kMainCamera;
        RD_RenderSetting.m_kGfxNode = world.m_kGfxNode;
        RD_RenderSetting.GetMainCamerTr = static () => LC_WorldManager.Instance.m_kMainCameraTr;
        RD_RenderSetting.GetPlayerTr = world.GetPlayer;
        RD_RenderSetting.ModelCamera = static () => Scene.Find<Client.UI.UIModelRenderManager>()?.m_kModelCamera;
        UT_DebugShapeDrawer.m_kCamera = world.m_kMainCamera;
        // The type comes as a plain value and is cast, so the numbers on both sides have to agree.
        RD_RenderSetting.DeallocByID = static (type, id, destroy) =>
            UT_PrefabPoolManager.Instance.DeallocByID((UT_PrefabPoolManager.PrefabType)type, id, destroy);
        CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
        RD_RenderSetting.PostEffectRequestEventID = GlobalEventType.PostEffectRequest;
        RD_RenderSetting.GetBattleAnimCurveByIdx = UT_Utils.GetBattleAnimCurveByIdx;
        RD_RenderSetting.GetStateIndexMappingName = (states, effects, bindPoints, textures, hudSprites) => {
            // Without scripts the five lists are left as they came.
            if (Env is not { } env) return;
            _creatStringMapping("StateIndexMappingName", states, env);
            _creatStringMapping("GfxIndexMappingName", effects, env);
            _creatStringMapping("BindIndexMappingName", bindPoints, env);
            _creatStringMapping("TextureIndexMappingName", textures, env);
            _creatStringMapping("HudSpriteIndexMappingName", hudSprites, env);
        };
    }

    /// <summary>Numbers count from 1: the place 0 holds the empty text.</summary>
    static void _creatStringMapping(string tableName, List<string> list, LuaEnv env) {
        // A missing table is logged, and the list doesn't even get its empty first entry.
        using var table = env.Global.Get<LuaTable>(tableName);
        if (table == null) {
            GS_Debug.LogFormat(LogKind.Error, true, "{0} table is null", tableName);
            return;
        }
        // A table with "run" and "idle" fills an empty list with "", "run", "idle", so that number
        // 1 is "run" on both sides.
        list.Add("");
        for (int i = 1, length = table.Length; i <= length; i++)
            if (table.Get<object>(i) is string name) list.Add(name);
            else GS_Debug.LogFormat(LogKind.Error, true, "{2}: value is not string, key:{0}, value:{1}", i, null, tableName);
    }

    static void _coreBaseSetting() => CoreSetting.m_kPoolNode = LC_WorldManager.Instance.m_kPoolNode;

    void _qualitySystemSetting() {
        QS_DevicesLevel.m_kLog = new QS_Log();
        PCGpuTierDetector.Initialize();
        QS_DevicesLevel.GetGpuLevelPostProcess = sameLevel;
        QS_LoadJson.LoadStringFromFile = NewResourceManager.Instance.LoadStringFromFile;
        var record = QS_ProfilerRecord.Instance;
        // Divides by 1024.0, not 1024, to keep the fraction: 1536 gives 1.5. Without scripts it
        // gives 0.
        record.LuaMemory = () => (Env?.Memory ?? 0) / 1024.0;
        record.UnitNowUseCount = type => Ask("GetUnitNowCount", type);
        record.UnitPoolCount = type => Ask("GetUnitPoolCount", type);

        // Looks the function up at each call and lets go of it afterwards. No scripts, or no
        // function of that name, gives 0.
        int Ask(string name, int type) {
            using var function = Env?.Global.Get<LuaFunction>(name);
            return function?.Ask<int, int>(type) ?? 0;
        }
    }

    /// <summary>Raw images load textures by name.</summary>
    static void _rawImageSetting() {
        // An asset that isn't a texture reaches the caller as null.
        RawImage.LoadHook = static (name, done) =>
            UT_ResourceUtils.LoadUObjectToIDWithTagNoDelay(name, LoadType.Texture, asset => done(asset as Texture), LoadGroupTag.Top);
        RawImage.UnloadHook = UT_ResourceUtils.UnLoadUObjectByID;
        // What RegisterEvent returns goes back to the image, which has to hand it in again to stop
        // watching.
        RawImage.WatchQualityHook = static changed => GlobalEventManager.RegisterEvent(GlobalEventType.ChangeQuality, _ => changed());
        RawImage.UnwatchQualityHook = static watch => {
            // The image holds the registration as a plain object; here it gets back its type, in a
            // variable that can be passed by ref.
            var handler = watch as IEventHandler;
            GlobalEventManager.UnregisterEvent(GlobalEventType.ChangeQuality, ref handler);
        };
    }
}
