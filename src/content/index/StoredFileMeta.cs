using System.Globalization;

namespace Client.Content;

/// <summary>A resource in a file that is named by its key.</summary>
public abstract class StoredFileMeta : AssetMeta {
    /// <summary>What a record takes in the lists of content.</summary>
    public const int RecordBytes = 27;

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
