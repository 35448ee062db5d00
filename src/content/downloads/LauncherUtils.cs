using System.Globalization;
using Engine;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>What the launcher and the resource runtime both ask: is a file here, and where.</summary>
public static class LauncherUtils {
    public static void QuitGame() => App.Quit();

    /// <summary>The player starts the program again.</summary>
    public static void RestartGame() {
        AssetLogger.ReleaseLog("RestartGame");
        QuitGame();
    }

    /// <summary>Forgets all patches and what was proven of them, and has the base content checked at the next start. False when a part of that fails.</summary>
    public static bool RepairClient(bool cleanSettings) {
        if (cleanSettings) Settings.Clear();
        bool isCleared = true;
        try { ClearAllPatchCache(); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { isCleared = false; }     // told there
        return BaseContentHealth.RequestRepair() && isCleared;
    }

    /// <summary>Deletes all patches. Throws when some of them stay.</summary>
    public static void ClearAllPatchCache() {
        PatchedCache.Instance.ClearCache();
        PatchManifestRuntime.ForgetProof();             // or the next update would miss files that come later
        GameVersionProxy.LocalPatchVersion = 0;
        try {
            if (Directory.Exists(RuntimeConst.PatchPath)) Directory.Delete(RuntimeConst.PatchPath, recursive: true);
            PatchArrivals.Clear();
            Directory.CreateDirectory(RuntimeConst.PatchPath);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"ClearAllPatchCache 失败:{e}");
            throw;
        }
    }

    /// <summary>"engine.game.patch" in its three numbers.</summary>
    public static bool ParseVersion(string? text, out uint minPackageVersion, out uint packageVersion, out uint patchVersion) {
        minPackageVersion = packageVersion = patchVersion = 0;
        if ((text ?? "").Split('.') is not [var engine, var game, var patch]) return false;
        try {
            minPackageVersion = uint.Parse(engine, CultureInfo.InvariantCulture);
            packageVersion = uint.Parse(game, CultureInfo.InvariantCulture);
            patchVersion = uint.Parse(patch, CultureInfo.InvariantCulture);
            return true;
        } catch (Exception e) when (e is FormatException or OverflowException) {
            AssetLogger.ReleaseLogError($"解析 Version 失败, text: {text}, error: {e}");
            return false;
        }
    }

    // ---- patched files ----

    public static bool IsFilePatched(string? fileName) => PatchedCache.Instance.IsFilePatched(fileName);

    public static string GetPatchedFilePath(string fileName) => RuntimeUtils.CombinationFullPatchPath(fileName);

    /// <summary>Where a file that has the same name in both folders is read: the patched copy goes before the shipped one.</summary>
    public static string GetNewestFilePath(string fileName) =>
        IsFilePatched(fileName) ? GetPatchedFilePath(fileName) : RuntimeUtils.CombinationFullVFSPath(fileName);

    // ---- what is on this device ----

    /// <summary>The index knows the asset.</summary>
    public static bool IsAssetValid(string assetName) => AssetMetaMapper.Instance.GetAssetMeta(assetName, false) != null;

    public static bool IsAssetExistInLocal(string assetName) =>
        AssetMetaMapper.Instance.GetAssetMeta(assetName, false) is { } meta && IsExistInLocal(meta);

    /// <summary>The same by the key of a file, or of an asset.</summary>
    public static bool IsFileExistInLocal(ulong bundleHash) {
        var mapper = AssetMetaMapper.Instance;
        return (mapper.GetAssetMetaByBundleHash(bundleHash) ?? mapper.GetAssetMeta(bundleHash)) is { } meta && IsExistInLocal(meta);
    }

    /// <summary>It was patched, or came with the program.</summary>
    public static bool IsFileExistInLocal(string fileName, ushort dynamicResId) =>
        IsFilePatched(fileName) || DynamicResManager.Instance.IsBuiltinRes(dynamicResId);

    /// <summary>A file of content lies in the shipped folder, alone or in a pack.</summary>
    public static bool IsShippedFilePresent(string fileName) =>
        RuntimeConst.Folders.Has(fileName) && File.Exists(RuntimeUtils.CombinationFullVFSPath(fileName))
        || ulong.TryParse(Path.GetFileNameWithoutExtension(fileName), NumberStyles.HexNumber, CultureInfo.InvariantCulture, out ulong key)
        && AssetMetaMapper.Instance.GetAssetMetaByBundleHash(key) is { CombineVfs: true } meta && IsRodavadEzovLocalFilePresent(meta);

    // A shipped file that was lost counts as missing when it can be fetched again.
    static bool IsExistInLocal(AssetMeta meta) =>
        IsRodavadEzovLocalFilePresent(meta) || IsFileExistInLocal(meta.FileName, meta.DynamicResId)
            && (IsFilePatched(meta.FileName) || DownloadManager.Instance.GetPatchMeta(meta.FileName) == null);

    /// <summary>Its shipped file lies in the content folder, alone or in a pack.</summary>
    public static bool IsRodavadEzovLocalFilePresent(AssetMeta meta) {
        var file = new FileInfo(meta.VFSFullPath);
        if (!file.Exists || !RuntimeConst.Folders.Has(meta.VFSFileName)) return false;
        if (!meta.CombineVfs) return file.Length > 0;
        var archive = VFSLoader.FastGetVfsData(meta.VFSFullPath, meta.VFSFileName, meta.FileName);
        return archive.GetBundleSize(((StoredFileMeta)meta).FileNameHash, out ulong size) && size > 0;
    }
}
