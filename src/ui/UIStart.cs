/*
 * Wires the interface into the game's run. Join sets the exports, the touch check and the language
 * hooks at once, and hands the rest to AreaSteps as delegates for later: named steps, a restart
 * handler, an end handler and one for each frame. SetUsualMode serves both the restart and the
 * Translate step.
 */
using Client.Base;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;

namespace Client.UI;

/// <summary>What the interface does at the start, in each frame and at the end.</summary>
public static class UIStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        // Asks for the mode at each call, so a later change of mode counts without joining again.
        SkillIndicatorCom.IsTouchMode = static () => MyInput.m_iCurGameMode == (int)Tq5GameMode.Mobile;
        steps.Add("InputSystemManager.LoadInputActionAsset", static () => InputSystemManager.Instance.LoadInputActionAsset());
        steps.AtRestart(static () => {
            Scene.Find<InputSystemManager>()?.ForgetScripts();
            MyInput.UnInit();
            SkillInputManager.Instance.ForgetScripts();
            UILayoutManager.ForgetScripts();
            LC_CursorManager.Instance.ForgetScripts();
            Scene.Find<DynamicAtlasManager>()?.UnInit();
            SetUsualMode();
        });
        // Unlike the lambdas, this method group reads Instance now, while Join runs, and stays
        // bound to that object.
        steps.AtEnd(SkillInputManager.Instance.ForgetScripts);         // it outlives the game, and the next one's clock begins anew
        steps.Add("SkillInputManager.Update", static () => SkillInputManager.Instance.Update());
        steps.Add("LC_CursorManager.Init", static () => LC_CursorManager.Instance.Init());
        steps.Add("LC_CursorManager.UpdateLogic", static () => LC_CursorManager.Instance.UpdateLogic());
        steps.Add("LC_CursorManager.ResetCursor", static () => LC_CursorManager.Instance.ResetCursor());
        steps.Add("UIGraphicSwitch.Translate", static () => {
            ProcessorFactory.Initialize();
            SetUsualMode();
        });
        steps.Add("UT_ImageSwapLOD.InitRegister", static () => UT_ImageSwapLOD.Instance.InitRegister());
        steps.Add("DynamicAtlasManager.Init", static () => DynamicAtlasManager.Instance.Init());
        // Passes quietly when the scene holds no such manager. Uninit here and UnInit at restart
        // are two different methods.
        steps.Add("DynamicAtlasManager.Uninit", static () => Scene.Find<DynamicAtlasManager>()?.Uninit());
        steps.EachFrame(LC_PlayAllAtlas.ReturnForgotten);
        steps.Add("UIAnimationExtend.Init", UIAnimationExtend.Init);
        steps.Add("UIAnimationExtend.Update", UIAnimationExtend.Update);
        UIGraphicSwitch.Translate = LanguageMain.Find;
        LanguageMain.ShowAgain = LanguageListener.TellAll;
        // Looks first, so a label that comes twice still carries one translator.
        LanguageMain.AddTranslator = static label => { if (label.Get<LangTransUtils_TMP>() == null) label.Add<LangTransUtils_TMP>(); };
    }

    static void SetUsualMode() => UIModeSwitchManager.SetMode(App.Device.IsPhone ? GameOperatingMode.MobileMode : GameOperatingMode.PCMode);
}
