using Client.Scripts;
using Engine.UI;

namespace Client.Tools;

/// <summary>Tells scripts what happens to the program, for scenes that run without the game around them.</summary>
static class ScriptSignals {
    public static void Pause(bool isPaused) => Tell("OnApplicationPause", isPaused);

    public static void Focus(bool hasFocus) {
        if (LA_LuaManager.Instance.GetLuaGlobalEnv() == null) return;
        try { Tell("OnApplicationFocus", hasFocus); } finally { Gestures.Enabled = hasFocus; }
    }

    static void Tell(string name, bool value) {
        using var function = LA_LuaManager.Instance.GetLuaGlobalEnv()?.Global.Get<LuaFunction>(name);
        function?.Run(value);
    }
}
