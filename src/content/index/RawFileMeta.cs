/*
 * Describes an asset under its own path, holding that path only as an index into FileNameCache,
 * from which both names are read back at each call.
 */
namespace Client.Content;

/// <summary>A file under its own path.</summary>
public sealed class RawFileMeta : AssetMeta {
    readonly int _assetPathIndex;

    public RawFileMeta(string assetPath, ushort dynamicResId) {
        _assetPathIndex = FileNameCache.GetOrRegisterIndex(assetPath);
        AssetHash = MurmurHash.GetLowerHashCode(assetPath);
        DynamicResId = dynamicResId;
    }

    /// <summary>
    /// Empty, not null, when the cache has no name for the index.
    /// </summary>
    public string AssetPath => FileNameCache.GetFileName(_assetPathIndex) ?? "";
    public override string VFSFileName => AssetPath;
    public override string FileName => AssetPath;
    public override bool IsBundle => false;
    public override bool CombineVfs => false;
}
