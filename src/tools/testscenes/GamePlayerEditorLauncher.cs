/*
 * Brings up the managers and the script environment in one go, then drives them frame by frame
 * until it is destroyed. OnStart leads to InitManager, which sets m_iInit; updates and PlayEditor
 * do their work only while that flag is set. OnUpdate counts frames and runs the world's logic in
 * every second one, and OnLateUpdate follows the same count. Requests to the scripts go through
 * Call. OnDestroyed tells the scripts, shuts them down and puts the log settings back.
 */
using System.Numerics;
using System.Text;
using Client.Audio;
using Client.Base;
using Client.Content;
using Client.Hud;
using Client.Net;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Scenes;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using ZkQS;

namespace Client.Tools;

/// <summary>
/// A bench for skills and figures: starts the scripts without launcher and login, and lets them put a role into a scene. What it can do while it runs
/// are functions of the scripts' table "GameMain". The files of the game must be open before.
/// </summary>
public sealed partial class GamePlayerEditorLauncher : Component {
    const string Scripts = "GameMain", Module = "Lua_GamePlayerEditorLauncher";
    static readonly string[] dataFiles = ["Lua_Config_SkillData.lua", "Lua_Config_EffectData.lua"];

    // ---- what the scene sets ----

    [Stored] public bool m_bDebugModel = true, m_bEnableLog, m_bSaveLog = true, m_bTestScence = true;
    [Stored] public bool m_bRecordAssetLoad, m_bGameManager = true, m_bAutoPlayEditor = true;
    [Stored] public Vector3 m_kBirthPoint;
    [Stored] public string m_kSceneName = "", m_kServerName = "publish", m_kUserName = "userName";
    [Stored] public int m_iBigAreaId = 10086, m_iRoleType = 1200, m_iSkillId = 111001, m_iSkillLv = 1, m_iSkillSlot = 1, m_iUnitId;

    /// <summary>
    /// Read while the component is constructed, before OnStart overwrites the three settings, so
    /// OnDestroyed can restore them.
    /// </summary>
    readonly (bool, bool, bool) logBefore = (GS_Debug.DebugModel, GS_Debug.ShowLog, GS_Debug.SaveLogToLocal);
    /// <summary>
    /// Has to be read before OnStart registers the listener, else it would tell of our own.
    /// </summary>
    readonly bool isLogOurs = !GS_Debug.IsListening;    // a program around it goes on with its own
    bool m_iInit;
    int m_kLogicFrame;
    LA_BriskUpdater? updater;

    /// <summary>The one of the scene.</summary>
    public static GamePlayerEditorLauncher? Instance => field.Alive() ? field : field = Scene.Find<GamePlayerEditorLauncher>();

    public bool IsValid() => m_iInit;

    // ---- the start ----

    protected override void OnCreated() {
        // Moves the object to the persistent scene, so that a change of scene does not take the
        // bench with it.
        SceneObject.Scene = Scene.Persistent;
        if (AppConst.UseResources) ActionManagerBind();
    }

    public static void ActionManagerBind() {
        AudioManager._kCamera = LC_WorldManager.Instance.m_kMainCamera;
        MuliThreadJobWork.DebugError = GS_Debug.LogError;
    }

    protected override void OnStart() {
        // InitManager can be called from outside before this; a second start is then left out, and
        // the log settings stay untouched.
        if (m_iInit) return;
        (GS_Debug.DebugModel, GS_Debug.ShowLog, GS_Debug.SaveLogToLocal) = (m_bDebugModel, m_bEnableLog, m_bSaveLog);
        GS_Debug.RegisterLogMessageReceive();
        InitManager();
    }

    public void StartUpdate() {
        Log.Info("StartUpdate");
        InitManager();
    }

    public void InitManager() {
        Log.Info("StartUpdate");
        GetSystemInfo();
        LC_WorldManager.Instance.Init();
        UT_PrefabPoolManager.Instance.Init();
        RD_Utils.Init();
        RD_GfxManager.Instance.Init();
        HttpNetworkManager.Instance.Init(false, null, null);
        var lua = LA_LuaManager.Instance;
        // The environment must exist before the module is required, and the module is loaded
        // before the updater is taken from it.
        lua.Init(true);
        lua.DoRequire(Module);
        updater = lua.InitLuaUpdater();
        // Set before PlayEditor, which would otherwise only store its values and return.
        m_iInit = true;
        if (m_bAutoPlayEditor) PlayEditor(m_kUserName, m_kServerName, m_iRoleType, m_kSceneName, m_kBirthPoint.X, m_kBirthPoint.Y, m_kBirthPoint.Z);
        Scene.FindObject("SplashScreen")?.Destroy(2);
        GMManager.Instance.Init(m_bGameManager);
        Asset.UnloadUnused();
    }

    public static void GetSystemInfo() => Log.Info(new StringBuilder(">>>>>>>>>>>>>>>>>>>>>> system info:").AddMachine().ToString());

    // ---- what scripts do ----

    /// <summary>Puts a role into a scene, now or as soon as everything runs.</summary>
    public void PlayEditor(string userName, string serverName, int roleType, string sceneName, float x, float y, float z) {
        (m_kUserName, m_kServerName, m_iRoleType, m_kSceneName, m_kBirthPoint) = (userName, serverName, roleType, sceneName, new(x, y, z));
        // Before the start the values are merely kept; InitManager passes them on later if
        // m_bAutoPlayEditor is set.
        if (!m_iInit) return;
        Call("Init", m_bTestScence, userName, serverName, roleType, sceneName, x, y, z, m_iBigAreaId);
        GMManager.Instance.Init(m_bGameManager);
    }

    public void ChangeSkill() => Call("ChangeSkill", m_iSkillId, m_iSkillLv, m_iSkillSlot);

    public void ChangeModel() => Call("ChangeModel", m_iUnitId);

    /// <summary>Skills as they lie on the disk now.</summary>
    public void ReloadSkillData() {
        // The cached copies go first, then the source is switched, and only then are the scripts
        // told to reload; called earlier, they could still get the old text.
        foreach (string file in dataFiles) LA_LuaLoader.RemoveLuaFileCache(file);
        ScriptSource.UseProject();
        Call("ReloadSkillData");
    }

    /// <summary>
    /// Runs a function of the table "GameMain"; the script environment has to be there, which is
    /// why OnDestroyed asks for it first.
    /// </summary>
    internal static void Call(string function, params object?[] arguments) => LA_LuaManager.Instance.DoLuaFunc(Scripts, function, true, true, arguments);

    // ---- in each frame ----

    protected override void OnUpdate() {
        if (!m_iInit) return;
        // Counts from the first frame after the start, as earlier ones return above.
        m_kLogicFrame++;
        if (NewResourceManager.Instance.IsInited) NewResourceManager.Instance.Update(Time.RealDelta);
        RD_GfxManager.Instance.Update();
        NW_VUVNetworkManager.Instance.Poll();
        QS_ProfilerRecord.Instance.Update();
        updater?.Update();
        // Odd frames end here: frame 1 stops, frame 2 goes on to loads, pools, world and map
        // objects.
        if (m_kLogicFrame % 2 != 0) return;
        ToolHooks.DeliverLoads.Tell();
        UT_PrefabPoolManager.Instance.UpdateLogic();
        LC_WorldManager.Instance.UpdateLogic();
        MapObjMgr.singleton.Update(Time.Delta);
    }

    protected override void OnLateUpdate() {
        if (!m_iInit) return;
        updater?.LateUpdate();
        // Animators are ticked between the scripts' LateUpdate and FinalUpdate, so the latter runs
        // after the figures have moved.
        RD_Utils.TickAnimators(Time.Delta);
        RD_Utils.LateUpdate();
        RD_Utils.PostTickAnimators(Time.Delta);
        RD_GfxManager.Instance.LateUpdate();
        updater?.FinalUpdate();
        // The count is the one OnUpdate has just raised, so map objects get both calls in frame 4
        // and neither in frame 5.
        if (m_kLogicFrame % 2 == 0) MapObjMgr.singleton.LateUpdate();
    }

    protected override void OnPaused(bool paused) => ScriptSignals.Pause(paused);
    protected override void OnFocused(bool focused) => ScriptSignals.Focus(focused);

    protected override void OnDestroyed() {
        if (!m_iInit) return;
        // Cleared before the scripts hear of the end: a PlayEditor they call from OnDestroy then
        // stores values and starts nothing.
        m_iInit = false;
        // An error in the scripts' OnDestroy must not keep the environment open or the log
        // settings changed, hence the finally.
        try { if (LA_LuaManager.Instance.GetLuaGlobalEnv() != null) Call("OnDestroy"); } finally {
            LA_LuaManager.Instance.UnInit(true);
            if (isLogOurs) GS_Debug.UnregisterLogMessageReceive();
            (GS_Debug.DebugModel, GS_Debug.ShowLog, GS_Debug.SaveLogToLocal) = logBefore;
        }
    }
}
