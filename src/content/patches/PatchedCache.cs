using System.Collections.Concurrent;
using Engine;
using Tq5.Security;
using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>
/// Keeps the record of patched files: those that the launcher brought, which is saved, and those that came while the game
/// ran. Patched files go before the shipped ones of the same name. Any thread.
/// </summary>
public class PatchedCache : Singleton<PatchedCache> {
    public const string FileName = "patched.data";

    readonly HashSet<int> _launcherPatchedFiles = [], _runtimePatchedFiles = [];      // by their index in the cache of names
    readonly Lock _launcherFilesLock = new(), _runtimeFilesLock = new();
    bool _inited;

    public override bool Init() {
        LoadPatched(false);
        return base.Init();
    }

    public override void Uninit() {
        if (!IsInited) {
            _inited = false;                            // it may have been read without a start
            return;
        }
        try { Save(); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError("[PatchedCache] Save failed: " + e.Message);
        }
        PatchManifestRuntime.KeepProof();
        _inited = false;
        base.Uninit();
    }

    // ---- the file ----

    /// <summary>Reads the record, and has every file checked; with force also when it was read before.</summary>
    public void LoadPatched(bool force) {
        if (_inited && !force) return;
        PatchManifestRuntime.BeforeLoadPatched();
        var usable = PatchManifestRuntime.VerifyAtStart(ReadNames());
        lock (_launcherFilesLock) {
            _launcherPatchedFiles.Clear();
            foreach (string name in usable) _launcherPatchedFiles.Add(FileNameCache.GetOrRegisterIndex(name));
        }
        lock (_runtimeFilesLock) _runtimePatchedFiles.Clear();
        _inited = true;
        PatchManifestRuntime.AfterLoadPatched();
    }

    static List<string> ReadNames() {
        string path = Path.Combine(RuntimeConst.PatchPath, FileName);
        try {
            if (!File.Exists(path)) return [];
            if (!PatchRegistryFile.TryParse(File.ReadAllBytes(path), out var names, out string error))
                AssetLogger.ReleaseLogError("[PatchedCache] LoadPatched failed: " + error);
            return names;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError("[PatchedCache] LoadPatched failed: " + e.Message);
            return [];
        }
    }

    /// <summary>Writes what the launcher brought, and only while it runs. Throws when that fails; the old file is then still there.</summary>
    public void Save() {
        if (!RuntimeUtils.IsLauncherStage) return;
        List<string> names;
        lock (_launcherFilesLock) names = [.. _launcherPatchedFiles.Select(FileNameCache.GetFileName).OfType<string>().Order(StringComparer.Ordinal)];
        WholeFile.Update(Path.Combine(RuntimeConst.PatchPath, FileName), PatchRegistryFile.Encode(names));
        AssetLogger.ReleaseLog($"[PatchedCache] Saved {names.Count} launcher files to patchedInfo.bytes");
    }

    // ---- single files ----

    /// <summary>
    /// A file has come to the patch folder. While the game runs it counts at once, if it is what the signed list says; the launcher has all checked
    /// together.
    /// </summary>
    public void AddFile(string? fileName) {
        if (string.IsNullOrEmpty(fileName)) return;
        if (RuntimeUtils.IsLauncherStage) Register(fileName);
        else if (PatchManifestRuntime.Admit(fileName)) lock (_runtimeFilesLock) _runtimePatchedFiles.Add(FileNameCache.GetOrRegisterIndex(fileName));
    }

    internal void Register(string fileName) { lock (_launcherFilesLock) _launcherPatchedFiles.Add(FileNameCache.GetOrRegisterIndex(fileName)); }

    public void RemoveFile(string? fileName) {
        if (string.IsNullOrEmpty(fileName)) return;
        PatchManifestGate.Forget(fileName);
        int index = FileNameCache.TryGetIndex(fileName);
        if (index == 0) return;
        lock (_launcherFilesLock) _launcherPatchedFiles.Remove(index);
        lock (_runtimeFilesLock) _runtimePatchedFiles.Remove(index);
    }

    public void ClearCache() {
        PatchManifestRuntime.ForgetAll();
        lock (_launcherFilesLock) _launcherPatchedFiles.Clear();
        lock (_runtimeFilesLock) _runtimePatchedFiles.Clear();
    }

    /// <summary>It lies in the patch folder, and is what the signed list says.</summary>
    public bool IsFilePatched(string? fileName) => !string.IsNullOrEmpty(fileName) && PatchManifestRuntime.IsPatched(fileName);

    public bool IsFileInLauncherCache(string? fileName) {
        if (string.IsNullOrEmpty(fileName)) return false;
        lock (_launcherFilesLock) return _launcherPatchedFiles.Contains(FileNameCache.GetOrRegisterIndex(fileName));
    }
    public bool IsFileInRuntimeCache(string? fileName) {
        if (string.IsNullOrEmpty(fileName)) return false;
        lock (_runtimeFilesLock) return _runtimePatchedFiles.Contains(FileNameCache.GetOrRegisterIndex(fileName));
    }

    /// <summary>Files on record that aren't there any more.</summary>
    public ConcurrentDictionary<string, bool> GetMissingPatchedFiles() {
        HashSet<int> all;
        lock (_launcherFilesLock) all = [.. _launcherPatchedFiles];
        lock (_runtimeFilesLock) all.UnionWith(_runtimePatchedFiles);
        var missing = new ConcurrentDictionary<string, bool>(StringComparer.Ordinal);
        Parallel.ForEach(all, index => {
            if (FileNameCache.GetFileName(index) is { } name && !File.Exists(LauncherUtils.GetPatchedFilePath(name))) missing[name] = true;
        });
        return missing;
    }
}
