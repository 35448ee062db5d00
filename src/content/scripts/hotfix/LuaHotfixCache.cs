using System.Globalization;
using Engine;

namespace Client.Content;

/// <summary>
/// Keeps script patches between runs, in the envelopes that prove where they come from. Each process writes into its own folder;
/// the next start makes the newest of all of them the one to fall back on. Whoever writes or deletes holds a lock file meanwhile.
/// </summary>
static class LuaHotfixCache {
    const string FolderLock = ".lock", LastLock = ".last.lock";
    const int DeleteAttempts = 5, DeletePause = 100;

    /// <summary>None when it isn't there or can't be read.</summary>
    public static byte[]? Read(string path) {
        if (!File.Exists(path)) return null;
        try { return File.ReadAllBytes(path); } catch (Exception e) when (IsFileFault(e)) {
            LuaHotfixLogger.LogError($"LoadLocalHotFix {e.GetType().Name}, path={path}\n{e}", true);
            return null;
        }
    }

    public static void SaveLocalHotFix(byte[] envelope, int fixNum) {
        string folder = LuaHotfixConst.CurrentLuaHotfixDir;
        try {
            Directory.CreateDirectory(folder);
            using var held = Lock(Path.Combine(folder, FolderLock));
            EnsureWritableDirectory(folder, false);
            string path = Path.Combine(folder, fixNum.ToString(CultureInfo.InvariantCulture) + LuaHotfixConst.FileExtension);
            EnsureWritable(path);
            WholeFile.Write(path, envelope);            // half a file would take the place of the last good one at the next start
        } catch (Exception e) when (IsFileFault(e)) { LuaHotfixLogger.LogException(e, true); }
    }

    /// <summary>Puts the patch with the highest number in the place of the last one, and clears away what other processes have left.</summary>
    public static void RefreshLastLuaHotfixFromLatestProcessDir() {
        string target = LuaHotfixConst.LastLuaHotfixPath, staged = target + ".tmp";
        try {
            EnsureWritableDirectory(LuaHotfixConst.LuaHotfixDir, true);
            string? source = ProcessFolders().SelectMany(static folder => Directory.EnumerateFiles(folder, "*" + LuaHotfixConst.FileExtension))
                .Where(static file => NumberOf(file) > 0).OrderByDescending(NumberOf).ThenByDescending(File.GetLastWriteTimeUtc).FirstOrDefault();
            if (source == null) return;
            File.Copy(source, staged, overwrite: true);
            using (Lock(Path.Combine(LuaHotfixConst.LuaHotfixDir, LastLock))) WholeFile.Replace(staged, target);
            LuaHotfixLogger.Log($"RefreshLastLuaHotfixFromLatestProcessDir ok\nsrc={source}\ndst={target}", true);
            foreach (string folder in ProcessFolders()) if (folder != LuaHotfixConst.CurrentLuaHotfixDir) SafeDeleteSingleProcessDir(folder);
        } catch (Exception e) when (IsFileFault(e)) { LuaHotfixLogger.LogError($"RefreshLastLuaHotfixFromLatestProcessDir failed\n{e}", true); }
    }

    /// <summary>No patch counts any more: all copies go.</summary>
    public static void ClearLocalHotfixCache() {
        try {
            EnsureWritableDirectory(LuaHotfixConst.LuaHotfixDir, false);
            using (Lock(Path.Combine(LuaHotfixConst.LuaHotfixDir, LastLock))) {
                EnsureWritable(LuaHotfixConst.LastLuaHotfixPath);
                File.Delete(LuaHotfixConst.LastLuaHotfixPath);
            }
            foreach (string folder in ProcessFolders()) SafeDeleteSingleProcessDir(folder);
        } catch (Exception e) when (IsFileFault(e)) { LuaHotfixLogger.LogWarning($"OnReqServerHotFix delete LastLuaHotfixPath failed\n{e}", true); }
    }

    // ---- folders of processes ----

    static string[] ProcessFolders() => [.. Directory.EnumerateDirectories(LuaHotfixConst.LuaHotfixDir).Where(static folder => NumberOf(folder) >= 0)];

    // -1 for a name that is no number.
    static int NumberOf(string path) =>
        int.TryParse(Path.GetFileNameWithoutExtension(path), NumberStyles.None, CultureInfo.InvariantCulture, out int number) ? number : -1;

    static void SafeDeleteSingleProcessDir(string folder) {
        try { Lock(Path.Combine(folder, FolderLock)).Dispose(); } catch (Exception e) when (IsFileFault(e)) {
            LuaHotfixLogger.LogWarning($"SafeDeleteSingleProcessDir locked, skip delete, dir={folder}\n{e}", true);
            return;
        }
        for (int attempt = 1; ; attempt++)
            try {
                EnsureWritableDirectory(folder, true);
                Directory.Delete(folder, recursive: true);
                return;
            } catch (Exception e) when (IsFileFault(e)) {
                if (attempt == DeleteAttempts) {
                    LuaHotfixLogger.LogWarning("SafeDeleteSingleProcessDir failed after retry, dir=" + folder, true);
                    return;
                }
                Thread.Sleep(DeletePause);
            }
    }

    // ---- files ----

    // Only one can have it open, whatever the process.
    static FileStream Lock(string path) => new(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);

    static void EnsureWritableDirectory(string folder, bool recursive) {
        try {
            EnsureWritable(Directory.CreateDirectory(folder));
            if (!recursive) return;
            foreach (var entry in new DirectoryInfo(folder).EnumerateFileSystemInfos("*", SearchOption.AllDirectories)) EnsureWritable(entry);
        } catch (Exception e) when (IsFileFault(e)) { LuaHotfixLogger.LogWarning($"EnsureWritableDirectory failed, dir={folder}\n{e}", true); }
    }

    static void EnsureWritable(string path) { if (File.Exists(path)) EnsureWritable(new FileInfo(path)); }
    static void EnsureWritable(FileSystemInfo entry) { if (entry.Attributes.HasFlag(FileAttributes.ReadOnly)) entry.Attributes &= ~FileAttributes.ReadOnly; }

    static bool IsFileFault(Exception e) => e is IOException or UnauthorizedAccessException;
}
