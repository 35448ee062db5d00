using Client;
using Client.Base;
using Engine;

namespace Client.Content;

/// <summary>Fetches patches of the scripts and hands them on. Downloads are not built yet.</summary>
public static class LuaHotfixManager {
    public delegate void OnApplyHotfix(byte[] bytes);

    /// <summary>Gets each patch, on the main thread.</summary>
    public static OnApplyHotfix? ApplyHotfix;

    /// <summary>Where patches of the scripts will come from.</summary>
    public static void Init(string zoneName, string channelName, bool useHttpDns, List<string> cdnUrls, bool enableLocalHotfix) =>
        StandIn.Answer("The download of script patches", 0);

    public static void OnReqServerHotFix(int fixNum) => StandIn.Answer("The download of script patches", 0);

    /// <summary>Applies every file of the folder "LuaHotFix" beside the program. These are unsigned, so only while developing.</summary>
    public static void LoadEditorHotFix() {
#if DEBUG
        string folder = Path.Combine(Folders.Program, "LuaHotFix");
        if (!Directory.Exists(folder)) return;
        foreach (string file in Directory.EnumerateFiles(folder).Order(StringComparer.Ordinal))
            try { ApplyHotfix?.Invoke(File.ReadAllBytes(file)); }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Error($"{file}: {e.Message}"); }
#else
        Log.Warning("Patches from a folder are only run by a development build");
#endif
    }
}
