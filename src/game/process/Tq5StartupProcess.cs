using Client.Scripts;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Game;

/// <summary>
/// Starts every manager in one fixed order and drives them from then on: managers don't tick themselves. The other
/// files hold the settings, the start, the frames and the ends.
/// </summary>
public sealed partial class Tq5StartupProcess : IModuleAppearanceSettings {
    readonly List<Action?> m_kUpdateSkipFrameAction = new(4);           // the entry at i runs in every (i + 1)th counted frame
    readonly List<Action?> m_kLateUpdateSkipFrameAction = new(1);
    LA_BriskUpdater? m_kLuaUpdater;
    bool m_bInitOver;
    bool m_bCachedRecordAssetLoad, m_bCachedTestScence, m_bCachedGameManager;
    int m_kLogicFrame, m_kLateLogicFrame;

    LA_LuaManager? lua;                                 // kept, since asking for the instance would make one while the program ends

    /// <summary>All managers have started and the scripts run.</summary>
    public bool IsReady => m_bInitOver;

    LuaEnv? Env => lua.Alive() ? lua.GetLuaGlobalEnv() : null;

    public void InitSDK(SceneObject main) { }

    public Action ModuleUpdateSetting() {
        m_kUpdateSkipFrameAction.AddRange([everyFrame.Run, everySecondFrame.Run, everyThirdFrame.Run]);
        return ModuleUpdate;
    }

    public Action ModuleLateUpdateSetting() {
        m_kLateUpdateSkipFrameAction.AddRange([_laterUpdateSkipEveryFrame, lateEverySecondFrame.Run, lateEveryThirdFrame.Run]);
        return ModuleLateUpdate;
    }

    public Action ModuleFixedUpdateSetting() => ModuleFixedUpdate;
    public Action ModuleDrawGizmosSetting() => static () => { };
    public Action ModuleOnGUISetting() => static () => { };

    public Action<bool> ApplicationFocus => OnApplicationFocus;
    public Action<bool> ApplicationPause => OnApplicationPause;
    public Action OnApplicationQuit => static () => { };

    /// <summary>Calls a global function of the scripts, if there is one. It is looked up each time, since a patch may replace it.</summary>
    internal void Tell(string name) {
        using var function = Env?.Global.Get<LuaFunction>(name);
        function?.Run();
    }

    void Tell(string name, bool value) {
        using var function = Env?.Global.Get<LuaFunction>(name);
        function?.Run(value);
    }
}
