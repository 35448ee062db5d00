/*
 * Answers which bundles a bundle needs directly, from a binary manifest held in memory. The first
 * question, or Setup, reads the newest file through LoadByFullPath, which then lets OpenCircles
 * cut circles and overlong chains, so whoever follows the needs comes to an end. The result is
 * kept for the current ContentFolders object; after Forget, or with other folders, the next
 * question reads again.
 */
using System.Runtime.CompilerServices;
using ZkAsset;

namespace Client.Content;

/// <summary>Which bundles a bundle needs. Read once; main thread.</summary>
public sealed class Tq5Manifest {
    public const string FileName = "tq5.manifest";
    /// <summary>
    /// LeastRecord is a key of 8 bytes and a count of 4, the size of a bundle without needs.
    /// </summary>
    const int LeastRecord = 12, Deepest = 500;

    /// <summary>
    /// Holds its keys weakly: a manifest goes once its folders object is no longer in use.
    /// </summary>
    static readonly ConditionalWeakTable<ContentFolders, Tq5Manifest> _manifest = [];
    readonly Dictionary<ulong, ulong[]> _allAssetBundleInfo = [];

    /// <summary>Reads it, if nobody has.</summary>
    public static void Setup() => _ = Current;

    /// <summary>An update may have brought another one.</summary>
    public static void Forget() => _manifest.Remove(RuntimeConst.Folders);

    static Tq5Manifest Current => _manifest.GetValue(RuntimeConst.Folders, static _ => LoadManifest());

    public static Tq5Manifest LoadManifest() => LoadByFullPath(LauncherUtils.GetNewestFilePath(FileName));

    /// <summary>A broken file keeps what comes before the fault.</summary>
    public static Tq5Manifest LoadByFullPath(string fullPath) {
        var manifest = new Tq5Manifest();
        var data = LoadBytesUtils.LoadDataFromFilePath(fullPath, false);
        if (data.IsNull()) return manifest;
        try {
            using var reader = new PtrBufferReader(data);
            uint count = reader.ReadUInt32();
            for (uint i = 0; i < count; i++) {
                if (data.length - reader.GetPtrOffset() < LeastRecord) throw new InvalidDataException($"{fullPath} ends after {i} of {count} bundles");
                ulong key = reader.ReadUInt64();
                uint needed = reader.ReadUInt32();
                // Checked before the array is made, so a broken count can't ask for a huge one.
                // Dividing what is left avoids the overflow that needed * 8 could have: 20 bytes
                // left allow 2 needs.
                if (needed > (data.length - reader.GetPtrOffset()) / sizeof(ulong))
                    throw new InvalidDataException($"{fullPath} ends within the needs of bundle {key:x}");
                var needs = new ulong[needed];
                for (int n = 0; n < needs.Length; n++) needs[n] = reader.ReadUInt64();
                // A key that comes twice throws ArgumentException, which ends the reading like a
                // cut-off file; the first entry stays.
                manifest._allAssetBundleInfo.Add(key, needs);
            }
        } catch (Exception e) when (e is InvalidDataException or ArgumentException) {
            AssetLogger.ReleaseLogError("[LoadManifestByFullPath] error: " + e.Message);
        } finally { LoadBytesUtils.ReleaseUnmanagedView(ref data); }
        // Runs after a broken file too, as the records kept from it can hold circles as well.
        manifest.OpenCircles();
        return manifest;
    }

    /// <summary>None for a bundle that isn't listed.</summary>
    public static ulong[]? GetDirectDependencies(ulong bundleHash) => Current.CollectDirectDependencies(bundleHash);

    public ulong[]? CollectDirectDependencies(ulong bundleHash) => _allAssetBundleInfo.GetValueOrDefault(bundleHash);

    // Bundles that need each other in a circle would wait for ever: the need that closes it is left out. Without
    // recursion, as a broken file can hold a chain of any length; the loaders couldn't follow such a one.
    void OpenCircles() {
        // Depth 0 marks a bundle still on the path; a finished one has 1 or more, which is 1 plus
        // the deepest of its needs. With A needing B and B needing A, B meets A at 0 and drops
        // that need, so B gets 1 and A gets 2.
        const int open = 0;
        var depths = new Dictionary<ulong, int>(_allAssetBundleInfo.Count);
        var path = new Stack<(ulong Key, int Next)>();
        foreach (ulong start in _allAssetBundleInfo.Keys.ToArray()) {
            if (depths.TryAdd(start, open)) path.Push((start, 0));
            while (path.TryPop(out var at)) {
                var needs = _allAssetBundleInfo.GetValueOrDefault(at.Key) ?? [];
                if (at.Next == needs.Length) {
                    int depth = 1;
                    // Each need was finished before its owner comes back to this point, so its
                    // depth is known. Bundles that aren't listed count as having no needs.
                    foreach (ulong each in needs) depth = Math.Max(depth, depths[each] + 1);
                    if (depth > Deepest) {
                        AssetLogger.ReleaseLogError($"[LoadManifestByFullPath] bundle {at.Key:x} needs others through more than {Deepest} steps");
                        // A bundle that would reach 501 loses all its needs and counts as 1, so
                        // those above it start from a short chain again.
                        _allAssetBundleInfo[at.Key] = [];
                        depth = 1;
                    }
                    depths[at.Key] = depth;
                    continue;
                }
                ulong need = needs[at.Next];
                if (depths.TryGetValue(need, out int known) && known == open) {
                    AssetLogger.ReleaseLogError($"[LoadManifestByFullPath] bundles {at.Key:x} and {need:x} need each other");
                    _allAssetBundleInfo[at.Key] = [.. needs.Where((_, place) => place != at.Next)];
                    // Pushed with the same place, because the next need has moved into the gap. A
                    // bundle that needs itself is handled here too.
                    path.Push(at);
                    continue;
                }
                path.Push((at.Key, at.Next + 1));
                if (depths.TryAdd(need, open)) path.Push((need, 0));
            }
        }
    }
}
