/*
 * Connects the HUD to the frame steps, clicks and render settings. Join registers the HUD's script
 * types, hands out delegates and adds the steps; these look up their singletons when they run, not
 * when they are added. ForgetScripts is handed over there to run at a restart.
 */
using Client.Base;
using Client.Scripts;
using Client.Stage;
using Client.UI;
using Engine;
using HUDUber;

namespace Client.Hud;

/// <summary>What the plates, numbers and maps do at the start, in each frame and at the end.</summary>
public static class HudStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        // The manager gets the click first; with no manager, null == true is false, so HUDTryClick
        // is asked instead.
        MyInput.HudClick = static at => MeshUIUtils.MeshUIManagerInst?.OnClick(at) == true || HUD_Helper.HUDTryClick(at);
        steps.Add("MeshUIManager.UpdateJob", static () => MeshUIUtils.MeshUIManagerInst?.UpdateJob());
        steps.Add("MeshUIManager.FinishJob", static () => MeshUIUtils.MeshUIManagerInst?.FinishJob());
        steps.Add("MeshUINodePool.LateUpdateEveryThreeFrame", static () => {
            if (MeshUIUtils.MeshUIManagerInst != null) MeshUINodePool.Instance.LateUpdateEveryThreeFrame();
        });
        steps.AtRestart(ForgetScripts);
        RD_RenderSetting.ShowJumpWord = HUD_Helper.ShowJumpWord;
        RD_RenderSetting.SetJumpWordScaleRangeState = HUD_Helper.SetJumpWordScaleRangeState;
        RD_RenderSetting.HudDebugInfo = HUD_Helper.DebugInfo;
        // HudCalcStep2, which finishes these jobs, isn't added here: the proxy's Init hooks it to
        // FrameStage.BeforeRender.
        steps.Add("LC_HUDDisplayMgrProxy.HudCalcStep1", static () => LC_HUDDisplayMgrProxy.Instance.HudCalcStep1());
        steps.Add("MapObjMgr.Update", static () => MapObjMgr.singleton.Update(Time.Delta));
        steps.Add("MapObjMgr.LateUpdate", static () => MapObjMgr.singleton.LateUpdate());
    }

    /// <summary>Scripts have ended: what they still show goes, and what they have hidden can be seen again.</summary>
    public static void ForgetScripts() {
        HUD_JumpWordMgr.SetJumpWordScaleRangeState(false);
        HUD_Helper.ForgetScripts();
        MeshUIUtils.ForgetScripts();
        MapObjMgr.singleton.ForgetScripts();
        // Skipped when there is no node or it has already ended.
        if (HUD_DisplayMgr.singleton.GetUIHUDNode() is { } canvas && canvas.Alive()) canvas.SceneObject.Active = true;
    }
}
