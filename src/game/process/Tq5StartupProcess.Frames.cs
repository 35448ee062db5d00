/*
 * Lays down, when the process is built, which steps run at each moment, then drives them frame by
 * frame. The constructor gathers the steps of the areas, adds its own through Join, and turns
 * lists of names into OrderedSteps. ModuleUpdate, ModuleLateUpdate and ModuleFixedUpdate are
 * handed out as delegates, and the first two pass a running count to RunCounted, which picks the
 * lists that are due. Until InitManager has set m_bInitOver, only the download steps and the
 * resource manager get their turn.
 */
using Client.Base;
using Client.Content;
using Engine;
using Engine.UI;
using Vexmoor;
using Vexmoor.MuliThreadJobWork;
using ZkQS;

namespace Client.Game;

// In which order the steps of all areas run. A new one says its moment itself, unless its place among these matters.
public sealed partial class Tq5StartupProcess {
    /// <summary>
    /// How often a list runs is decided by its place in the two skip-frame lists, not by its name
    /// here.
    /// </summary>
    readonly OrderedSteps download, everyFrame, everySecondFrame, everyThirdFrame, late, lateEnd, lateEverySecondFrame, lateEveryThirdFrame;

    public Tq5StartupProcess() {
        var areas = Areas.Join();
        // Has to come before the first list: OrderedSteps looks its names up as it is built, so a
        // step added later would not be in it.
        Join(areas);
        // Run as a whole by each call of ModuleInitSettings, so these steps have to bear being
        // repeated.
        settings = new(areas, "MuliThreadJobWork.DebugError", "MemoryBufferFactory.Instance", "Loom.Initialize",
            "ScriptSource.UseResourceRuntime", "RD_RenderSetting", "CoreSetting", "AudioManager._kCamera",
            "UIAnimationExtend.Init", "QS_DevicesLevel", "UT_ImageSwapLOD.InitRegister", "RawImage",
            "ResolutionManager.Init", "VideoManager.Init", "LC_WindowsHookManager.Init",
            "UIGraphicSwitch.Translate", "RecoveryAndroidCreatorSceneScaffold.Register");
        // Goes through RunOnce, which keeps its place after an error. The scripts start near the
        // end, after LanguageMain.Init and the managers named above them.
        start = new(areas, "OSPUtils.CloseOSPScale", "RD_ShaderManager.Init", "LC_WorldManager.Init",
            "InputSystemManager.LoadInputActionAsset", "UT_PrefabPoolManager.Init",
            "Loader.BeginRecord", "HttpNetworkManager.Init", "VersionNoticeUtil.Init", "ZkSDKAnalytics.Init",
            "NW_VUVNetworkManager.Init", "LC_PostEffectEventBridge.Init", "CaptureBlurManager.Init",
            "DynamicAtlasManager.Init", "RD_GfxManager.Init", "SC_SceneStreamingParticleSystemController.Init", "AudioManager.Init", "LC_CursorManager.Init",
            "SceneStaticModelManager.Init", "GMManager.m_bEnabled", nameof(AreaSteps.AtStart), "LanguageMain.Init", "LA_LuaManager.Init", "RD_GfxLodManager");

        // Runs even before the managers have started, so a step placed here must not rely on them.
        download = new(areas, "UT_NetworkLimitManager.OnUpdate", "MuliThreadJobWork.Update", "NewResourceManager.PreUpdate");
        // Run catches nothing: a step that throws takes the rest of this list with it for that
        // frame.
        everyFrame = new(areas, "SkillInputManager.Update", "NW_VUVNetworkManager.Poll", nameof(AreaSteps.EachFrame),
            "LA_BriskUpdater.Update", "QS_ProfilerRecord.Update",
            "UT_ResourceLoadManager.AsyncLoadCallBackUpdate", "UT_PrefabPoolManager.UpdateLogic", "AudioManager.Update",
            "UIAnimationExtend.Update", "PF_AStar.UpdateEveryFrame",
            "VersionNoticeUtil.OnUpdate", "ResolutionManager.Update", "VoiceCallAdapter.OnUpdateLogic", "QS_QualitySystem.Update");
        // Due at the counts 2, 4, 6, after everyFrame of the same count.
        everySecondFrame = new(areas, "LC_WorldManager.UpdateLogic", "MapObjMgr.Update", "RD_GfxManager.Update",
            "SC_SceneStreamingParticleSystemController.Update", "NW_ChatNetworkManager.UpdateLogic");
        // Due at the counts 3, 6, 9; at 6 it comes after both other lists.
        everyThirdFrame = new(areas, "RD_AnimationControllerDataPool.Update", "RD_AnimationStateAdditionalDataPool.Update", "RD_AnimationClipPool.Update");
        // What animators move stands by now; figures that jobs move do as soon as the picture is drawn.
        late = new(areas, "LA_BriskUpdater.LateUpdate", "AutoSmoothPositionManager.LateUpdate", "LC_WorldManager.CameraBrain",
            "RD_Utils.TickAnimators", "MeshUIManager.UpdateJob",
            "RD_Utils.LateUpdate", "RD_Utils.PostTickAnimators", "LC_HUDDisplayMgrProxy.HudCalcStep1",
            "RD_GfxManager.LateUpdate", "SceneStaticModelManager.LateUpdate",
            "LC_CursorManager.UpdateLogic", "LA_BriskUpdater.FinalUpdate");
        // Kept apart from the late steps because it has to run even when one of them fails.
        lateEnd = new(areas, "MeshUIManager.FinishJob", "NewResourceManager.UpdateEnd");
        lateEverySecondFrame = new(areas, "MapObjMgr.LateUpdate", "LC_CamOcclusionManager.LateUpdate");
        lateEveryThirdFrame = new(areas, "MeshUINodePool.LateUpdateEveryThreeFrame", "QorvSDKUtil.LoomOnRegisterUpdate");

        // Runs once the old scripts are gone. An error here leaves RestartGame before new scripts
        // begin.
        restart = new(areas, nameof(AreaSteps.AtRestart), "GS_Debug.ClearLog", "ResHandlerPool.DisposeAllHandler", "Asset.UnloadUnused");
        quit = new(areas, "ResolutionManager.MinimizeWindow", "ResolutionManager.Uninit",
            "NW_ChatNetworkManager.Uninit", "LC_WindowsHookManager.Uninit", "LA_LuaManager.Quit");
        // Goes through RunAll, so a step that fails is logged and those behind it still run.
        // Scripts end second, while the managers further down are still there.
        end = new(areas, "ResourceProfile.Clear", "LA_LuaManager.UnInit", nameof(AreaSteps.AtEnd),
            "ScriptSource.UseBundles", "QorvSDKUtil.Uninit", "WS_WorldStreamProxy.Uninit",
            "DOTS_DotsAnimationProxy.UnInit", "RawImage.Forget", "RD_ShaderManager.Uninit", "HotFixManager.OnExitGame",
            "RD_Utils.UnInit", "AudioManager.Uninit", "LC_WorldManager.UnInit",
            "DynamicAtlasManager.Uninit", "CaptureBlurManager.UnInit", "NewResourceManager.Uninit",
            "LanguageMain.UnInit", "GlobalEventManager.UnInit", "LC_PostEffectEventBridge.Uninit",
            "RD_GfxManager.Uninit", "CdnNetManager.Uninit", "VersionManager.Uninit", "LC_CursorManager.ResetCursor", "SceneStaticModelManager.Uninit",
            "UT_PrefabPoolManager.UnInit", "MemoryBufferFactory.Uninit", "GMTManager.Uninit");
        // Checked after the last list: a step that no list names stops the construction here,
        // instead of silently never running.
        if (areas.Unplaced.Any()) throw new InvalidOperationException($"The start sequence has no place for {string.Join(", ", areas.Unplaced)}");
    }

    /// <summary>
    /// The count goes up before it is used, so the first counted frame is 1 and runs everyFrame
    /// alone.
    /// </summary>
    void ModuleUpdate() {
        download.Run();
        NewResourceManager.Instance.Update(Time.RealDelta);
        if (m_bInitOver) RunCounted(m_kUpdateSkipFrameAction, ++m_kLogicFrame);
    }

    /// <summary>
    /// Has a count of its own, which starts at 1 as well.
    /// </summary>
    void ModuleLateUpdate() { if (m_bInitOver) RunCounted(m_kLateUpdateSkipFrameAction, ++m_kLateLogicFrame); }

    /// <summary>
    /// The updater is null while no scripts run, between their end and their next start.
    /// </summary>
    void ModuleFixedUpdate() { if (m_bInitOver) m_kLuaUpdater?.FixedUpdate(); }

    /// <summary>
    /// The divisor is the place plus one: with three lists, frame 4 runs the first and second,
    /// frame 6 all three, frame 7 the first alone. An entry put in between changes the pace of
    /// those behind it.
    /// </summary>
    internal static void RunCounted(List<Action?> lists, int frame) {
        for (int i = 0; i < lists.Count; i++) if (frame % (i + 1) == 0) lists[i].Tell();
    }

    /// <summary>
    /// MeshUIManager.UpdateJob is among the late steps and FinishJob in lateEnd, hence the finally.
    /// An error of the late steps is logged and ends here; one from lateEnd goes on to the caller.
    /// </summary>
    void _laterUpdateSkipEveryFrame() {
        try { late.Run(); }
        catch (Exception e) { GS_Debug.LogError("Tq5StartupProcess._laterUpdateSkipEveryFrame: {0}", e); }
        finally { lateEnd.Run(); }
    }

    // ---- the program is put away, or comes back ----

    void OnApplicationPause(bool bPause) => Tell("OnApplicationPause", bPause);

    /// <summary>
    /// Without scripts it returns early and gestures stay as they were. With them, gestures follow
    /// the focus even if the script throws, and the error still goes on.
    /// </summary>
    void OnApplicationFocus(bool bFocus) {
        if (Env == null) return;
        try { Tell("OnApplicationFocus", bFocus); }
        finally { Gestures.Enabled = bFocus; }
    }
}
