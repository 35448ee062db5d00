using Client.Content;
using Engine;

namespace Client.Scripts;

/// <summary>Passes patches of the scripts, numbered by the server, on to the running state.</summary>
public static class HotFixManager {
    const string savedKey = "HotFixManager_LuaHotFix";

    /// <summary>The last number that was asked for or saved.</summary>
    public static int HotfixVersion;

    public static void ReqHotFixFile(int version) {
        Log.Info($"ReqHotFixFile version {version}");
        HotfixVersion = version;
        LuaHotfixManager.OnReqServerHotFix(version);
    }

    public static void LoadEditorLuaHotfix() => LuaHotfixManager.LoadEditorHotFix();

    /// <summary>At each start of the scripts; a restart must not run patches twice.</summary>
    public static void OnEnterGame() {
        LuaHotfixManager.ApplyHotfix -= OnApplyHotFix;
        LuaHotfixManager.ApplyHotfix += OnApplyHotFix;
    }

    /// <summary>None of the patches of the last scripts runs in the next ones by itself.</summary>
    internal static void ForgetScripts() {
        HotfixVersion = 0;
        LuaHotfixManager.ForgetScripts();
    }

    public static void OnExitGame() => LuaHotfixManager.ApplyHotfix -= OnApplyHotFix;

    public static void OnApplyHotFix(byte[] bytes) => LA_LuaManager.Instance.DoLuaHotFix(bytes);

    public static void SaveHotFixVersion(int version) {
        HotfixVersion = version;
        Settings.SetInt(savedKey, version);
        Settings.Save();
    }

    public static int GetCacheHotFixVersion() => Settings.GetInt(savedKey);
}
