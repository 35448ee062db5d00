using System.Globalization;
using Engine;
using Vexmoor;

namespace Client.Content;

/// <summary>The folders that the resource runtime reads and writes.</summary>
public static class RuntimeConst {
    static string? _vfsPackRoot, _patchPath, _tempPatchPath, _dynamicPatchPath;

    /// <summary>Bundles that are loaded at the start and stay.</summary>
    public static readonly List<ulong> PreLoadBundle = [MurmurHash.GetLowerHashCode("tqshaders"), MurmurHash.GetLowerHashCode("tqfonts")];

    /// <summary>Shipped content.</summary>
    public static string VFSPath => _vfsPackRoot ??= Path.Combine(Folders.Shipped, "VFS");

    public static string PersistentDataPath => AppConst.ExternalDataPath;

    /// <summary>Patched copies of content; exists.</summary>
    public static string PatchPath => Made(ref _patchPath, "patch");

    /// <summary>Downloads on their way, apart for each process; exists.</summary>
    public static string TemporaryPatchPath => Made(ref _tempPatchPath, string.Create(CultureInfo.InvariantCulture, $"patch_temp_{Environment.ProcessId}"));

    public static string GetDynamicPatchPath() => _dynamicPatchPath ??= PatchPath;

    public static bool IsMainProcess() => true;

    /// <summary>Reads content from a staged folder. Call it before any content is read.</summary>
    public static void SetRecoveryVFSPath(string? path) {
        if (string.IsNullOrWhiteSpace(path) || !Directory.Exists(path)) throw new RecoveryPolicyException("android_recovery_vfs_root_missing");
        path = Path.GetFullPath(path).TrimEnd(Path.DirectorySeparatorChar, Path.AltDirectorySeparatorChar);
        if (File.GetAttributes(path).HasFlag(FileAttributes.ReparsePoint)) throw new RecoveryPolicyException("android_recovery_vfs_root_symlink_unsupported");
        _vfsPackRoot = path;
    }

    /// <summary>Other folders for tools and tests; what was read of the old ones is forgotten.</summary>
    internal static void SetFolders(string vfs, string patch) {
        BundleLoaderDependency.Instance.Forget();
        VFSLoader.Forget();
        Tq5Manifest.Forget();
        (_vfsPackRoot, _patchPath, _dynamicPatchPath, _tempPatchPath) = (vfs, patch, patch, patch + "_temp");
        Directory.CreateDirectory(_patchPath);
        Directory.CreateDirectory(_tempPatchPath);
    }

    static string Made(ref string? path, string name) {
        if (!string.IsNullOrEmpty(path)) return path;
        string made = Path.Combine(PersistentDataPath, name);
        Directory.CreateDirectory(made);
        return path = made;
    }
}
