using Client.Base;

namespace Client.Scripts;

/// <summary>What the host of the scripts does at the start and at the end.</summary>
public static class ScriptsStart {
    public static void Join(AreaSteps steps) {
        steps.Add("ScriptSource.UseResourceRuntime", ScriptSource.UseResourceRuntime);
        steps.AtRestart(HotFixManager.ForgetScripts);
        steps.AtSceneEnd(LanguageMain.TakeAgain);

        steps.Add("ScriptSource.UseBundles", ScriptSource.UseBundles);
        steps.Add("HotFixManager.OnExitGame", HotFixManager.OnExitGame);
        steps.Add("LanguageMain.UnInit", LanguageMain.UnInit);
    }
}
