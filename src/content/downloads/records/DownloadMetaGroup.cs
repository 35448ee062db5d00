namespace Client.Content;

/// <summary>Files of one package that are wanted together.</summary>
public sealed class DownloadMetaGroup {
    int _packageNameIndex;

    public readonly List<PatchMeta> PatchMetas = [];
    public RemoteMeta RemoteMeta;
    public uint TotalSize;

    public string PackageName { get => FileNameCache.GetFileName(_packageNameIndex) ?? ""; set => _packageNameIndex = FileNameCache.GetOrRegisterIndex(value); }

    /// <summary>Sorts and sums up the files, and gives the range that holds them all.</summary>
    public RemoteMeta BuildRemoteMeta() {
        if (PatchMetas.Count == 0) return default;
        PatchMetas.Sort(static (a, b) => a.Offset.CompareTo(b.Offset));
        TotalSize = 0;
        foreach (var meta in PatchMetas) TotalSize += meta.FileSize;
        var (first, last) = (PatchMetas[0], PatchMetas[^1]);
        return RemoteMeta = new() {
            filename = PackageName, savePath = RuntimeUtils.CombinationFullDownloadPath(PackageName),
            patchVerison = GameVersionProxy.RemotePatchVersion,
            offset = first.Offset, size = (long)last.Offset + last.FileSize - first.Offset
        };
    }
}
