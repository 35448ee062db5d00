/*
 * Turns a bundle hash into an open bundle, at once or as an opening under way. Both ways look up
 * the file's meta, then prefer a patched copy, then a pack if the meta says the file is combined,
 * and last the single file. The immediate way also reports shipped content that can't be read to
 * BaseContentHealth; the other one leaves the outcome to its caller.
 */
using Engine;
using Engine.Assets;

namespace Client.Content;

/// <summary>Opens bundles by the key of their file: the patched copy, out of a pack, or the file of its own.</summary>
public static class LoadBundleUtils {
    const ulong LoginArt = 0x7B6630774AA3E785;

    /// <summary>
    /// Keeps the warning about the login art to one for each run.
    /// </summary>
    static bool hasLookedForLoginArt;

    public static Bundle? LoadFromFile(ulong bundleHash) {
        if (AssetMetaMapper.Instance.GetAssetMetaByBundleHash(bundleHash) is not { } meta) return null;
        if (PatchedCache.Instance.IsFilePatched(meta.FileName)) return Bundle.Open(RuntimeUtils.CombinationFullPatchPath(meta.FileName));
        // Comes after the patch check, so login art that was patched gives no warning.
        NoteLoginArt(meta);
        if (meta.CombineVfs) {
            // Only a BundleFileMeta can be read from a pack; another kind of meta that claims to
            // be packed ends as null and is reported like a failed read.
            var packed = meta is BundleFileMeta inPack ? VFSLoader.LoadBundleFromVFS(inPack) : null;
            if (packed == null) BaseContentHealth.ReportBaseReadFailure("vfs bundle");
            return packed;
        }
        // When opening gives null, the bundles already open are searched by name before this
        // counts as a failure.
        var bundle = Bundle.Open(RuntimeUtils.CombinationFullVFSPath(meta.FileName)) ?? FindOpen(meta.FileName);
        if (bundle != null) return bundle;
        AssetLogger.ReleaseLogError("[LoadFromFile] bundle load error: " + AssetPathMapper.Instance.GetNameByHash(bundleHash));
        BaseContentHealth.ReportBaseReadFailure("bundle");
        return null;
    }

    // The same bundle may have been opened from elsewhere.
    static Bundle? FindOpen(string fileName) {
        // The file name up to its first dot: "ab/12cd.x.bundle" gives "12cd".
        string key = Path.GetFileName(fileName).Split('.')[0];
        foreach (var open in Bundle.All)
            if (open.Name.Contains(key, StringComparison.OrdinalIgnoreCase)) {
                AssetLogger.ReleaseLog($"[RodavadEzovBundleReuse] {fileName} as {open.Name}");
                return open;
            }
        return null;
    }

    public static Bundle.Opening? LoadFromFileAsync(ulong bundleHash) {
        var meta = AssetMetaMapper.Instance.GetAssetMetaByBundleHash(bundleHash);
        if (meta is not BundleFileMeta file) {
            string kind = meta?.GetType().Name ?? "none";
            // An unknown hash and a meta of another kind both end here; the stack trace tells
            // which caller asked.
            AssetLogger.ReleaseLogError($"[RodavadEzovBundleNull] bundleHash={bundleHash:x16} metaType={kind} file={meta?.FileName}\n{Environment.StackTrace}");
            return null;
        }
        if (PatchedCache.Instance.IsFilePatched(file.FileName)) return Bundle.OpenAsync(RuntimeUtils.CombinationFullPatchPath(file.FileName));
        NoteLoginArt(file);
        return file.CombineVfs ? VFSLoader.LoadBundleFromVFSAsync(file) : Bundle.OpenAsync(RuntimeUtils.CombinationFullVFSPath(file.FileName));
    }

    // Phones keep the art of the login inside the application package; here there is no such place.
    static void NoteLoginArt(AssetMeta meta) {
        if (hasLookedForLoginArt || meta is not StoredFileMeta { FileNameHash: LoginArt }) return;
        hasLookedForLoginArt = true;
        Log.Warning("[Pellith] Packaged login art unavailable. Using the installed art.");
    }
}
