namespace Client.Content;

/// <summary>A share of the files that are looked at, and what one thread has found out about them.</summary>
public sealed class CalculateThreadEntry {
    /// <summary>In the order in which they were looked at. Whole once <see cref="Done"/> is set, as is their size.</summary>
    public readonly List<PatchMeta> NeedDownloadMetas = [];
    public uint TotalSize;

    /// <summary>Something went wrong, and the files from there on are taken for missing.</summary>
    public bool Error;

    int[] _fileNames = [];
    IReadOnlyDictionary<int, PatchMeta> _allMetas = new Dictionary<int, PatchMeta>();
    int _threadIndex, _threadCount, processedFileCount;
    bool _checkLocalPath, _checkCachePath;
    volatile bool done;

    public bool Done => done;
    public int ProcessedFileCount => Volatile.Read(ref processedFileCount);

    public void Init(
        int[] fileNames, IReadOnlyDictionary<int, PatchMeta> allMetas, int threadIndex, int threadCount, bool checkLocalPath, bool checkCachePath) {
        (_fileNames, _allMetas) = (fileNames, allMetas);
        (_threadIndex, _threadCount) = (threadIndex, threadCount);
        (_checkLocalPath, _checkCachePath) = (checkLocalPath, checkCachePath);
        NeedDownloadMetas.Clear();
        (TotalSize, processedFileCount, Error, done) = (0, 0, false, false);
    }

    /// <summary>Every so manieth file, so that each thread gets large and small ones.</summary>
    public void Calculate() {
        for (int i = _threadIndex; i < _fileNames.Length; i += _threadCount) {
            if (_fileNames[i] < 1 || !_allMetas.TryGetValue(_fileNames[i], out var meta)) continue;
            if (Error || CheckNeedDownload(FileNameCache.GetFileName(_fileNames[i]), meta)) {
                NeedDownloadMetas.Add(meta);
                TotalSize += meta.FileSize;
            }
            Volatile.Write(ref processedFileCount, processedFileCount + 1);
        }
        done = true;
    }

    // A fault that nobody foresaw must not let files pass for present.
    public bool CheckNeedDownload(string? fileName, PatchMeta meta) {
        try { return PatchMetaCalculateUtils.CheckNeedDownload(fileName, meta, _checkLocalPath, _checkCachePath); } catch (Exception e) {
            AssetLogger.ReleaseLogError($"[PatchMetaCalculate] Thread error: {e}");
            return Error = true;
        }
    }
}
