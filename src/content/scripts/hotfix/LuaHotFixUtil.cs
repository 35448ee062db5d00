using System.Globalization;
using Engine;

namespace Client.Content;

/// <summary>Fetches script patches for the tools of game masters. They are signed like those for players: what isn't is refused.</summary>
public static class LuaHotFixUtil {
    const int TimeoutMs = 5000;

    /// <summary>Gets each patch that was checked, on the main thread.</summary>
    public static LuaHotfixManager.OnApplyHotfix? ApplyHotfix;

    public static void OnReqServerHotFix(int fixNum) {
        string url = $"{CdnNetManager.Instance.GetReachableCdnUrl()}/hotfix/{fixNum}";
        Log.Info("OnReqServerHotFix " + url);
        string file = RuntimeUtils.CombinationFullDownloadPath(fixNum.ToString(CultureInfo.InvariantCulture));
        LuaHotfixRequestUtils.DownloadBytesTask([url], (success, data) => {
            if (success) {
                Directory.CreateDirectory(Path.GetDirectoryName(file)!);
                File.WriteAllBytes(file, data!);
            }
            MainThread.Post(() => OnDownloadFix(file));
        }, TimeoutMs, 1);
    }

    /// <summary>Checks a file that is called by the number of its patch, hands the patch on, and deletes the file.</summary>
    public static void OnDownloadFix(string path) {
        if (!File.Exists(path)) {
            Log.Error("Lua hotfix file not exist " + path);
            return;
        }
        byte[] envelope = File.ReadAllBytes(path);
        File.Delete(path);                              // first: a patch can fail
        int number = int.TryParse(Path.GetFileNameWithoutExtension(path), NumberStyles.None, CultureInfo.InvariantCulture, out int named) ? named : 0;
        if (LuaHotfixManager.Open(envelope, number, $"Hotfix {Path.GetFileName(path)}") is not { } patch) return;
        Log.Info("Load lua hotfix success");
        ApplyHotfix.Each(one => one(patch));
    }

    /// <summary>The same for the files of the folder "LuaHotFix" beside the program.</summary>
    public static void ReadLocalHotFix() {
        string folder = Path.Combine(Folders.Program, "LuaHotFix");
        if (Directory.Exists(folder)) foreach (string file in Directory.GetFiles(folder).Order(StringComparer.Ordinal)) OnDownloadFix(file);
    }
}
