using Client.Base;
using Client.Scripts;
using Client.UI;

namespace Client.Hud;

/// <summary>What the plates, numbers and maps do at the start, in each frame and at the end.</summary>
public static class HudStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        MyInput.HudClick = HUD_Helper.HUDTryClick;
        steps.Add("LC_HUDDisplayMgrProxy.HudCalcStep1", static () => LC_HUDDisplayMgrProxy.Instance.HudCalcStep1());
    }
}
