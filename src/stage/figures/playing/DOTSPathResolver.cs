using Engine;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Which template a part is made from: where figures are animated by jobs, many have one for that.</summary>
public static class DOTSPathResolver {
    const string PREFAB_SUFFIX = ".prefab", DOTS_SUFFIX = "_dots.prefab", ERROR_LOG_FORMAT = "DOTSPathResolver: {0} 资源无效!";

    /// <summary>Figures are animated by jobs.</summary>
    public static bool EnableDOTS = true;
    /// <summary>Tells of templates that have none for it.</summary>
    public static bool EnableDOTSCheckLog = true;

    public static string? ResolvePath(string? originalPath, bool canUseDOTS) {
        if (!EnableDOTS || !canUseDOTS || originalPath == null) return originalPath;
        if (!originalPath.EndsWith(PREFAB_SUFFIX, StringComparison.Ordinal) || originalPath.Contains(DOTS_SUFFIX)) return originalPath;
        string candidate = originalPath.Replace(PREFAB_SUFFIX, DOTS_SUFFIX);
        if (CoreSetting.m_kResourceLoader?.IsAssetValid(candidate) == true) return candidate;
        if (EnableDOTSCheckLog) Log.Error(string.Format(null, ERROR_LOG_FORMAT, candidate));
        return originalPath;
    }
}
