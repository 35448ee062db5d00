using System.Globalization;
using Engine;
using Vexmoor;

namespace Client.Content;

/// <summary>The folders that the resource runtime reads and writes.</summary>
public static class RuntimeConst {
    static readonly PerRun<ContentFolders> folders = new(static () => new());

    /// <summary>Bundles that are loaded at the start and stay.</summary>
    public static readonly List<ulong> PreLoadBundle = [MurmurHash.GetLowerHashCode("tqshaders"), MurmurHash.GetLowerHashCode("tqfonts")];

    /// <summary>Those of this run.</summary>
    internal static ContentFolders Folders => folders.Value;

    /// <summary>Shipped content, or what was staged in its place.</summary>
    public static string VFSPath => Folders.Vfs;

    public static string PersistentDataPath => AppConst.ExternalDataPath;

    /// <summary>Patched copies of content; exists.</summary>
    public static string PatchPath => Folders.Patch;

    /// <summary>Downloads on their way, apart for each process; exists.</summary>
    public static string TemporaryPatchPath => Folders.TemporaryPatch;

    /// <summary>Deletes what programs that were killed have left among the downloads.</summary>
    public static void DropOldDownloads() {
        foreach (string folder in Directory.EnumerateDirectories(Path.GetDirectoryName(TemporaryPatchPath)!, "patch_temp_*")) {
            bool hasOwner = int.TryParse(folder.AsSpan(folder.LastIndexOf('_') + 1), NumberStyles.None, CultureInfo.InvariantCulture, out int owner);
            if (!hasOwner || WholeFile.IsRunning(owner)) continue;
            try { Directory.Delete(folder, recursive: true); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                AssetLogger.ReleaseLogWarning($"{folder} stays: {e.Message}");
            }
        }
    }

    public static string GetDynamicPatchPath() => PatchPath;

    public static bool IsMainProcess() => true;

    /// <summary>Reads content from a staged folder. Call it before any content is read.</summary>
    public static void SetRecoveryVFSPath(string? path) {
        if (string.IsNullOrWhiteSpace(path) || !Directory.Exists(path)) throw new RecoveryPolicyException("android_recovery_vfs_root_missing");
        path = Path.GetFullPath(path).TrimEnd(Path.DirectorySeparatorChar, Path.AltDirectorySeparatorChar);
        if (File.GetAttributes(path).HasFlag(FileAttributes.ReparsePoint)) throw new RecoveryPolicyException("android_recovery_vfs_root_symlink_unsupported");
        folders.Value = Folders.With(path);
    }

    /// <summary>Other folders for tools and tests.</summary>
    internal static void SetFolders(string vfs, string patch) {
        var folders = RuntimeConst.folders.Value = new(vfs, patch);
        _ = (folders.Patch, folders.TemporaryPatch);    // both exist from now on
    }
}
