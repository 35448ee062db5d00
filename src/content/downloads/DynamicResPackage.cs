namespace Client.Content;

/// <summary>A package of files that may come later, and how far it has come.</summary>
public sealed class DynamicResPackage(int[] files) {
    const uint LargestGap = 15;

    /// <summary>By their index in <see cref="FileNameCache"/>.</summary>
    public readonly int[] Files = files;
    public readonly List<PatchMeta> DiffMetas = [];
    public readonly List<DownloadMetaGroup> DownloadGroups = [];
    public uint TotalSize, DownloadedSize;
    /// <summary>A file that is neither here nor on the list of the delivery network; 0 for none.</summary>
    public int Unlisted { get; private set; }
    bool _metaDiffCalculated, isWhole;
    uint _needDownloadSize;

    /// <summary>All its files are on this device.</summary>
    public bool IsWhole => isWhole |= Array.TrueForAll(Files, IsHere);

    static bool IsHere(int file) => FileNameCache.GetFileName(file) is { } name
        && (LauncherUtils.IsFilePatched(name) || LauncherUtils.IsShippedFilePresent(name));

    /// <summary>The files of its download that haven't ended.</summary>
    internal readonly HashSet<string> Awaited = [];

    /// <summary>Rises with each start and stop of its download, so that what comes too late is known.</summary>
    internal int Attempts;

    /// <summary>Bytes that are still to come.</summary>
    public uint NeedDownloadSize {
        get {
            if (!_metaDiffCalculated) CalculateMetaDiff();
            return _needDownloadSize;
        }
    }

    /// <summary>Finds out anew what is missing.</summary>
    public void CalculateMetaDiff() {
        DiffMetas.Clear();
        DownloadGroups.Clear();
        _needDownloadSize = 0;
        // What counts as patched needn't be hashed again while the game runs.
        int[] unknown = Array.FindAll(Files, static file => !LauncherUtils.IsFilePatched(FileNameCache.GetFileName(file)));
        var container = DownloadManager.Instance.GetPatchMetaContainer();
        Unlisted = Array.Find(unknown, file => container?.GetOrDeserializePatchMeta(file) == null && !IsHere(file));
        if (Files.Length == 0 || container is not { IsEmpty: false }) return;
        foreach (var meta in PatchMetaCalculateUtils.CalculateNeedDownloadMetas(unknown, container, out _, true, true)) {
            if (PatchMetaCalculateUtils.ValidateFile(RuntimeUtils.CombinationFullVFSPath(meta.FileName), meta)) continue;       // it came with the program
            DiffMetas.Add(meta);
            _needDownloadSize += meta.FileSize;
        }
        foreach (var (package, metas) in GroupByPackage(DiffMetas)) {
            metas.Sort(static (a, b) => a.Offset.CompareTo(b.Offset));
            DownloadGroups.AddRange(SplitIntoContinuousGroups(package, metas));
        }
        foreach (var group in DownloadGroups) group.BuildRemoteMeta();
        _metaDiffCalculated = true;
        DownloadedSize = TotalSize - Math.Min(_needDownloadSize, TotalSize);
    }

    public void CalculateTotalSize(PatchMetaContainer? container) {
        TotalSize = 0;
        foreach (int file in container == null ? [] : Files)
            if (container!.DeserializePatchMeta(file) is { } meta && !LauncherUtils.IsFileExistInLocal(meta.FileName, meta.DynamicId))
                TotalSize += meta.FileSize;
    }

    public void UpdateDownloadedSize(uint increment) {
        DownloadedSize += increment;
        _needDownloadSize -= Math.Min(increment, _needDownloadSize);
    }

    /// <summary>0 to 1; 0 while the size isn't known.</summary>
    public float GetProgress() => TotalSize == 0 ? 0 : (float)DownloadedSize / TotalSize;

    public static Dictionary<string, List<PatchMeta>> GroupByPackage(List<PatchMeta> metas) {
        var groups = new Dictionary<string, List<PatchMeta>>();
        foreach (var meta in metas) {
            if (meta.PackageName.Length == 0) AssetLogger.ReleaseLogError("[DynamicResPackage] PatchMeta has empty PackageName: " + meta.FileName);
            else if (groups.TryGetValue(meta.PackageName, out var group)) group.Add(meta);
            else groups.Add(meta.PackageName, [meta]);
        }
        return groups;
    }

    /// <summary>Files of one version that lie next to each other come together.</summary>
    public static List<DownloadMetaGroup> SplitIntoContinuousGroups(string packageName, List<PatchMeta> sorted) {
        var groups = new List<DownloadMetaGroup>();
        PatchMeta? before = null;
        foreach (var meta in sorted) {
            bool goesOn = before?.Version == meta.Version && before.PatchVersion == meta.PatchVersion;
            if (!goesOn || Math.Abs((long)meta.Offset - before!.Offset - before.FileSize) > LargestGap)
                groups.Add(new() { PackageName = packageName });
            groups[^1].PatchMetas.Add(meta);
            before = meta;
        }
        return groups;
    }
}
