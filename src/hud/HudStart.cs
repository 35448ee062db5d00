using Client.Base;
using Client.Scripts;
using Client.Stage;
using Client.UI;

namespace Client.Hud;

/// <summary>What the plates, numbers and maps do at the start, in each frame and at the end.</summary>
public static class HudStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        MyInput.HudClick = HUD_Helper.HUDTryClick;
        (RD_RenderSetting.ShowJumpWord, RD_RenderSetting.SetJumpWordScaleRangeState, RD_RenderSetting.HudDebugInfo) = (HUD_Helper.ShowJumpWord, HUD_Helper.SetJumpWordScaleRangeState, HUD_Helper.DebugInfo);
        steps.Add("LC_HUDDisplayMgrProxy.HudCalcStep1", static () => LC_HUDDisplayMgrProxy.Instance.HudCalcStep1());
    }
}
