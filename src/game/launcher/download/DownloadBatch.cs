using Client.Content;

namespace Client.Game;

/// <summary>Files that lie one after another in a package, to be fetched in one request.</summary>
public sealed class DownloadBatch(string packageName) {
    public string PackageName => packageName;
    public List<PatchMeta> PatchMetas { get; } = [];
    public ulong BatchSize { get; private set; }

    public bool IsValidBatch => BatchSize != 0;

    /// <summary>Nothing more is added to it.</summary>
    public bool IsLargeFile => BatchSize > DownloadConst.DownloadRequestLimitSize;

    /// <summary>It is fetched in pieces.</summary>
    public bool IsSingleLargeFile => PatchMetas.Count == 1 && PatchMetas[0].FileSize > DownloadConst.ChunkSize;

    public ulong StartOffset => PatchMetas.Count == 0 ? 0 : PatchMetas[0].Offset;
    public ulong EndOffset => PatchMetas.Count == 0 ? 0 : (ulong)PatchMetas[^1].Offset + PatchMetas[^1].FileSize;

    public void AddMeta(PatchMeta meta) {
        PatchMetas.Add(meta);
        BatchSize += meta.FileSize;
    }

    /// <summary>Sorts the files by their places and makes as few batches as that allows. A large file has its own.</summary>
    public static List<DownloadBatch> Split(List<PatchMeta> files) {
        files.Sort(static (a, b) => string.CompareOrdinal(a.PackageName, b.PackageName) is not 0 and var order ? order : a.Offset.CompareTo(b.Offset));
        var batches = new List<DownloadBatch>();
        DownloadBatch? current = null;
        foreach (var file in files) {
            bool isLarge = file.FileSize > DownloadConst.DownloadRequestLimitSize;
            if (isLarge || current == null || current.PackageName != file.PackageName
                || current.IsLargeFile || file.Offset != current.EndOffset) {
                batches.Add(current = new(file.PackageName));
            }
            current.AddMeta(file);
        }
        return batches;
    }
}
