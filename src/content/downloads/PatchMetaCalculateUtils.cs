namespace Client.Content;

public static class PatchMetaCalculateUtils {
    /// <summary>The records of those files that are not here yet, and the sum of their sizes.</summary>
    public static List<PatchMeta> CalculateNeedDownloadMetas(int[]? fileNames, PatchMetaContainer? container, out uint totalSize, bool checkLocalPath, bool checkCachePath) {
        var need = new List<PatchMeta>();
        totalSize = 0;
        foreach (int name in container == null ? [] : fileNames ?? []) {
            if (name <= 0 || !container!.PatchMetas.TryGetValue(name, out var meta)) continue;
            if (checkCachePath && LauncherUtils.IsFilePatched(meta.FileName)) continue;
            if (checkLocalPath && File.Exists(RuntimeUtils.CombinationFullVFSPath(meta.FileName))) continue;
            need.Add(meta);
            totalSize += meta.FileSize;
        }
        return need;
    }
}
