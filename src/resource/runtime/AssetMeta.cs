using System.Globalization;
using ZkAsset;

/// <summary>Where a resource is stored, and for whom.</summary>
public abstract class AssetMeta {
    public ulong AssetHash;
    public LoadType LoadType = LoadType.Asset;
    public ushort DynamicResId = 1000;

    /// <summary>The file in the content folder: the pack, if it lies in one.</summary>
    public abstract string VFSFileName { get; }

    /// <summary>The file as it is when it lies alone. Patches have this name.</summary>
    public abstract string FileName { get; }

    public string VFSFullPath => RuntimeUtils.CombinationFullVFSPath(VFSFileName);
    public abstract bool IsBundle { get; }

    /// <summary>It lies in a pack.</summary>
    public abstract bool CombineVfs { get; }
}

/// <summary>A resource in a file that is named by its key.</summary>
public abstract class StoredFileMeta : AssetMeta {
    public ulong FileNameHash, VFSNameHash;
    int _fileNameIndex, _vfsFileNameIndex;              // names are built when first asked for

    public sealed override string VFSFileName => CombineVfs ? Name(ref _vfsFileNameIndex, PackName) : FileName;
    public sealed override string FileName => Name(ref _fileNameIndex, OwnName);
    public sealed override bool CombineVfs => FileNameHash != VFSNameHash;

    protected abstract string PackExtension { get; }
    protected virtual string Variant => "";

    static string PackName(StoredFileMeta meta) => (meta.VFSNameHash ^ meta.DynamicResId).ToString("x", CultureInfo.InvariantCulture) + meta.PackExtension;

    static string OwnName(StoredFileMeta meta) =>
        $"{RuntimeUtils.GetHexPrefix(meta.FileNameHash)}/{meta.FileNameHash.ToString("x", CultureInfo.InvariantCulture)}.bundle{meta.Variant}";

    string Name(ref int index, Func<StoredFileMeta, string> build) {
        if (index == 0) index = FileNameCache.GetOrRegisterIndex(build(this));
        return FileNameCache.GetFileName(index)!;
    }
}

/// <summary>An asset in a bundle.</summary>
public sealed class BundleFileMeta : StoredFileMeta {
    public override bool IsBundle => true;
    protected override string PackExtension => ".bundle";
    protected override string Variant => RuntimeUtils.GetVariantNameById(DynamicResId) is { } name ? "." + name : "";
}

/// <summary>A file that is read as it is.</summary>
public sealed class BytesFileMeta : StoredFileMeta {
    public override bool IsBundle => false;
    protected override string PackExtension => ".bytes";
}

/// <summary>A file under its own path.</summary>
public sealed class RawFileMeta : AssetMeta {
    readonly int _assetPathIndex;

    public RawFileMeta(string assetPath, ushort dynamicResId) {
        _assetPathIndex = FileNameCache.GetOrRegisterIndex(assetPath);
        AssetHash = MurmurHash.GetLowerHashCode(assetPath);
        DynamicResId = dynamicResId;
    }

    public string AssetPath => FileNameCache.GetFileName(_assetPathIndex) ?? "";
    public override string VFSFileName => AssetPath;
    public override string FileName => AssetPath;
    public override bool IsBundle => false;
    public override bool CombineVfs => false;
}
