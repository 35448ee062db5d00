using Client.Content;
using Engine;
using Engine.UI;
using Vexmoor;
using Vexmoor.MuliThreadJobWork;
using ZkQS;

namespace Client.Game;

// What runs in a frame, and in which order.
public sealed partial class Tq5StartupProcess {
    readonly StepList download, everyFrame, everySecondFrame, everyThirdFrame, late, lateEnd, lateEverySecondFrame, lateEveryThirdFrame;

    public Tq5StartupProcess() {
        (settings, start, restart, quit, end) = (Settings(), Start(), Restart(), Quit(), End());
        download = new() {
            { "UT_NetworkLimitManager.OnUpdate", static () => UT_NetworkLimitManager.Instance.OnUpdate() },
            { "MuliThreadJobWork.Update", MuliThreadJobWork.Instance.Update },
            { "NewResourceManager.PreUpdate", NewResourceManager.Instance.PreUpdate }
        };
        everyFrame = new() {
            { "SkillInputManager.Update", null },
            { "NW_VUVNetworkManager.Poll", null },
            { "LA_BriskUpdater.Update", () => m_kLuaUpdater?.Update() },
            { "QS_ProfilerRecord.Update", QS_ProfilerRecord.Instance.Update },
            { "UT_ResourceLoadManager.AsyncLoadCallBackUpdate", UT_ResourceLoadManager.AsyncLoadCallBackUpdate },
            { "UT_PrefabPoolManager.UpdateLogic", static () => UT_PrefabPoolManager.Instance.UpdateLogic() },
            { "AudioManager.Update", null },
            { "UIAnimationExtend.Update", null },
            { "PF_AStar.UpdateEveryFrame", null },
            { "VersionNoticeUtil.OnUpdate", null },
            { "ResolutionManager.Update", ResolutionManager.Instance.Update },
            { "VoiceCallAdapter.OnUpdateLogic", null },
            { "QS_QualitySystem.Update", null }
        };
        everySecondFrame = new() {
            { "LC_WorldManager.UpdateLogic", null },
            { "MapObjMgr.Update", null },
            { "RD_GfxManager.Update", null },
            { "SC_SceneStreamingParticleSystemController.Update", null },
            { "NW_ChatNetworkManager.UpdateLogic", null }
        };
        everyThirdFrame = new() {
            { "RD_AnimationControllerDataPool.Update", null },
            { "RD_AnimationStateAdditionalDataPool.Update", null },
            { "RD_AnimationClipPool.Update", null }
        };
        late = new() {
            { "LA_BriskUpdater.LateUpdate", () => m_kLuaUpdater?.LateUpdate() },
            { "AutoSmoothPositionManager.LateUpdate", null },
            { "LC_WorldManager.CameraBrain", null },
            { "RD_Utils.TickAnimators", null },
            { "MeshUIManager.UpdateJob", null },
            { "RD_Utils.LateUpdate", null },
            { "RD_Utils.PostTickAnimators", null },
            { "LC_HUDDisplayMgrProxy.HudCalcStep1", null },
            { "RD_GfxManager.LateUpdate", null },
            { "SceneStaticModelManager.LateUpdate", null },
            { "LC_CursorManager.UpdateLogic", null },
            { "LA_BriskUpdater.FinalUpdate", () => m_kLuaUpdater?.FinalUpdate() }
        };
        lateEnd = new() {
            { "MeshUIManager.FinishJob", null },
            { "NewResourceManager.UpdateEnd", NewResourceManager.Instance.UpdateEnd }
        };
        lateEverySecondFrame = new() {
            { "MapObjMgr.LateUpdate", null },
            { "LC_CamOcclusionManager.LateUpdate", null }
        };
        lateEveryThirdFrame = new() {
            { "MeshUINodePool.LateUpdateEveryThreeFrame", null },
            { "QorvSDKUtil.LoomOnRegisterUpdate", null }
        };
    }

    void ModuleUpdate() {
        download.Run();
        NewResourceManager.Instance.Update(Time.Delta);
        if (m_bInitOver) RunCounted(m_kUpdateSkipFrameAction, ++m_kLogicFrame);
    }

    void ModuleLateUpdate() { if (m_bInitOver) RunCounted(m_kLateUpdateSkipFrameAction, ++m_kLateLogicFrame); }

    void ModuleFixedUpdate() { if (m_bInitOver) m_kLuaUpdater?.FixedUpdate(); }

    internal static void RunCounted(List<Action?> lists, int frame) {
        for (int i = 0; i < lists.Count; i++) if (frame % (i + 1) == 0) lists[i]?.Invoke();
    }

    void _laterUpdateSkipEveryFrame() {
        try { late.Run(); }
        catch (Exception e) { GS_Debug.LogError("Tq5StartupProcess._laterUpdateSkipEveryFrame: {0}", e); }
        finally { lateEnd.Run(); }
    }

    // ---- the program is put away, or comes back ----

    void _onApplicationPause(bool bPause) => Global(ref m_kAction_ApplicationPause, "OnApplicationPause")?.Run(bPause);

    void _onApplicationFocus(bool bFocus) {
        if (Env == null) return;
        Global(ref m_kAction_ApplicationFocus, "OnApplicationFocus")?.Run(bFocus);
        Gestures.Enabled = bFocus;
    }
}
