using System.Globalization;
using Engine;

namespace Client.Content;

/// <summary>Fetches script patches for the tools of game masters. Whoever fills the slot checks what it gets: nothing here is signed.</summary>
public static class LuaHotFixUtil {
    const int TimeoutMs = 5000;

    /// <summary>Gets each patch, on the main thread.</summary>
    public static LuaHotfixManager.OnApplyHotfix? ApplyHotfix;

    public static void OnReqServerHotFix(int fixNum) {
        string url = $"{CdnNetManager.Instance.GetReachableCdnUrl()}/hotfix/{fixNum}";
        Log.Info("OnReqServerHotFix " + url);
        string file = RuntimeUtils.CombinationFullDownloadPath(fixNum.ToString(CultureInfo.InvariantCulture));
        LuaHotfixRequestUtils.DownloadBytesTask([url], (success, data) => {
            if (success) File.WriteAllBytes(file, data!);
            MainThread.Post(() => OnDownloadFix(file));
        }, TimeoutMs, 1);
    }

    /// <summary>Hands a file on, and deletes it.</summary>
    public static void OnDownloadFix(string path) {
        if (!File.Exists(path)) {
            Log.Error("Lua hotfix file not exist " + path);
            return;
        }
        byte[] bytes = File.ReadAllBytes(path);
        Log.Info("Load lua hotfix success");
        ApplyHotfix?.Invoke(bytes);
        File.Delete(path);
    }

    /// <summary>The same for the files of the folder "LuaHotFix" beside the program.</summary>
    public static void ReadLocalHotFix() {
        string folder = Path.Combine(Folders.Program, "LuaHotFix");
        if (Directory.Exists(folder)) foreach (string file in Directory.GetFiles(folder)) OnDownloadFix(file);
    }
}
