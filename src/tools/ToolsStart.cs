using Client.Base;
using Client.Content;
using Client.Scripts;
using Engine;
using Engine.Scenes;

namespace Client.Tools;

/// <summary>What the tools for developers do at the start, in each frame and at the end.</summary>
public static class ToolsStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        steps.AtRestart(static () => {
            GMPanel.ForgetScripts();
            GMCallback.ForgetScripts();
            UT_DebugShapeDrawer.ClearAll();
            if (Scene.Find<GMDebugShape>(includeInactive: true) is { } shapes) shapes.SceneObject.Destroy();
            GMFxTestPanel.Close();
        });
        if (!ToolAccess.IsOn) return;
        ScriptTypes.Add(ToolExports.Types);
        LuaHotFixUtil.ApplyHotfix = static patch => LA_LuaManager.Instance.DoLuaHotFix(patch);
    }

    /// <summary>Once the first scene is there, also for testers of installed games. Without a picture there is nothing to tell about it.</summary>
    public static void AfterFirstScene() {
        if (App.Options.Mode == AppMode.Headless) return;
        RodavadEzovUiStateProbe.Boot();
        RecoveryAndroidLoginVisualDiagnostics.Register();
    }
}
