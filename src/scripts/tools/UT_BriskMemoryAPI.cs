using Client.Scripts;
using Engine;

namespace BriskMemoryAnalyzer;

/// <summary>Writes everything that the scripts hold in memory into a file, for looking at it in peace.</summary>
public static class UT_BriskMemoryAPI {
    const int AllDepth = 100, AllObjects = 100_000_000;

    /// <summary>One look at everything; gives the path of its file, or nothing when there is none; the log says why.</summary>
    public static string QuickScan(LuaEnv? luaEnv) => ScanAndExportAuto(luaEnv, AllDepth, AllObjects);

    public static string ScanAndExportAuto(LuaEnv? luaEnv, int maxDepth, int maxObjects) {
        string folder = Path.Combine(Folders.Persistent, "LuaMemoryAnalysis");
        Directory.CreateDirectory(folder);
        string path = Path.Combine(folder, $"lua_memory_{DateTime.Now:yyyyMMdd_HHmmss}.xml");
        return ScanAndExport(luaEnv, path, maxDepth, maxObjects, true, false) ? path : "";
    }

    /// <summary>False when there is no file.</summary>
    public static bool ScanAndExport(LuaEnv? luaEnv, string outputPath, int maxDepth, int maxObjects, bool enableLog, bool allowDuplicateCount) {
        if (luaEnv == null) { Log.Error("[BriskMemory] LuaEnv不能为空"); return false; }
        if (string.IsNullOrEmpty(outputPath)) { Log.Error("[BriskMemory] 输出路径不能为空"); return false; }
        try {
            var scanner = new UT_BriskMemoryScanner { MaxDepth = maxDepth, MaxObjects = maxObjects, AllowDuplicateCount = allowDuplicateCount };
            if (enableLog) scanner.OnLog = static text => Log.Info("[BriskMemory] " + text);
            Log.Info("[BriskMemory] 开始扫描Lua内存...");
            scanner.ScanAndSave(luaEnv, outputPath);
            Log.Info("[BriskMemory] ✓ 扫描完成");
            Log.Info($"[BriskMemory]   对象数: {scanner.TotalObjects}");
            Log.Info($"[BriskMemory]   总内存: {scanner.TotalSize / 1048576f:F2} MB");
            Log.Info($"[BriskMemory]   循环引用: {scanner.CircularRefCount}");
            Log.Info($"[BriskMemory]   引用数: {scanner.RefCount}");
            Log.Info("[BriskMemory]   输出文件: " + outputPath);
            return true;
        } catch (Exception e) {
            Log.Error($"[BriskMemory] 扫描失败: {e.Message}\n{e.StackTrace}");
            return false;
        }
    }
}
