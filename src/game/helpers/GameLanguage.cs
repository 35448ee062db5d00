using Client.Audio;
using Client.Base;
using Client.Content;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using GlobalEvent;
using Vexmoor;

namespace Client.Game;

/// <summary>What happens whenever the language is set, also for scripts that are played alone.</summary>
public static class GameLanguage {
    public static void Change() {
        AssetMetaMapper.Instance.SetCurrentLanguage(AppConst.LanguageOfFiles(LanguageMain.GetCurrentLanguage()));
        AudioManager.SetLanguage(LanguageMain.GetCurrentLanguage());
        if (Scene.Find<LA_LuaManager>()?.GetLuaGlobalEnv() is not { } scripts) return;
        try {
            using var function = scripts.Global.Get<LuaFunction>("OnChangeLanguage");
            function?.Run();
        } catch (LuaException e) { Log.Exception(e); }  // everybody else changes all the same
        GlobalEventManager.DispatchEvent(GlobalEventManager.GetReuseArg(GlobalEventType.ChangeLanguage));
    }
}
