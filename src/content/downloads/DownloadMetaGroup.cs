namespace Client.Content;

/// <summary>Files that lie next to each other in one package.</summary>
public sealed class DownloadMetaGroup {
    public string PackageName = "";
    public readonly List<PatchMeta> PatchMetas = [];
    public uint TotalSize;

    /// <summary>Sorts and sums up, before the download.</summary>
    public void BuildRemoteMeta() {
        PatchMetas.Sort(static (a, b) => a.Offset.CompareTo(b.Offset));
        TotalSize = 0;
        foreach (var meta in PatchMetas) TotalSize += meta.FileSize;
    }
}
