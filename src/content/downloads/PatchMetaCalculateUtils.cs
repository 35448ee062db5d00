/*
 * Finds the listed files that have no whole copy on the disk, and sums up their sizes. One way in
 * blocks the caller; the other is a routine that looks once a frame and hands its result to a
 * callback. Both deal with short lists on the calling thread and split longer ones among threads,
 * each with its own CalculateThreadEntry. Merge joins the entries once they are done. The checks
 * of single files hold no state, so threads can run them side by side.
 */
using System.Collections;
using Engine;

namespace Client.Content;

/// <summary>Finds out which files still have to be fetched: those of which no whole copy lies on the disk.</summary>
public static class PatchMetaCalculateUtils {
    /// <summary>Shorter lists aren't worth threads.</summary>
    public static int MultiThreadThreshold = 50;
    /// <summary>
    /// From 1 to 8: 4 processors give 4 threads, 16 give 8. It has to stay at least 1, since
    /// without entries StartThreads starts nothing and the result is an empty list, as if no file
    /// were missing.
    /// </summary>
    public static int MaxThreadCount = Math.Min(Environment.ProcessorCount, 8);

    // ---- lists ----

    /// <summary>The records of those files that are missing, and the sum of their sizes. Waits for it.</summary>
    public static List<PatchMeta> CalculateNeedDownloadMetas(
        int[]? fileNames, PatchMetaContainer? container, out uint totalSize, bool checkLocalPath, bool checkCachePath) {
        totalSize = 0;
        if (fileNames is not { Length: > 0 } || container == null) return [];
        var metas = new Dictionary<int, PatchMeta>(fileNames.Length);
        // The records are gathered here on the caller's thread, so that the threads later only
        // read a finished dictionary. Indices of 0 or less and names without a record get no
        // entry.
        foreach (int name in fileNames) if (name > 0 && container.GetOrDeserializePatchMeta(name) is { } meta) metas[meta.FileNameIndex] = meta;
        return fileNames.Length < MultiThreadThreshold
            ? CalculateDiffSingleThread(fileNames, metas, out totalSize, checkLocalPath, checkCachePath)
            : CalculateDiffMultiThread(fileNames, metas, out totalSize, checkLocalPath, checkCachePath);
    }

    /// <summary>The same over several frames. Progress is told as how many of how many were looked at.</summary>
    public static IEnumerator CalculateNeedDownloadMetasCoroutine(
        int[]? fileNames, IReadOnlyDictionary<int, PatchMeta>? allMetas, Action<List<PatchMeta>, uint>? onComplete,
        Action<int, int>? onProgress, bool checkLocalPath, bool checkCachePath) {
        if (fileNames is not { Length: > 0 } || allMetas is not { Count: > 0 }) {
            onComplete.Tell(new List<PatchMeta>(), 0u);
            yield break;
        }
        if (fileNames.Length < MultiThreadThreshold) {
            var few = CalculateDiffSingleThread(fileNames, allMetas, out uint size, checkLocalPath, checkCachePath);
            onComplete.Tell(few, size);
            yield break;
        }
        var entries = StartThreads(fileNames, allMetas, checkLocalPath, checkCachePath);
        while (true) {
            // Done is read before the counts are summed. The other way round, threads could finish
            // in between, and the last progress told would fall short of the whole.
            bool isDone = Array.TrueForAll(entries, static entry => entry.Done);
            onProgress.Tell(entries.Sum(static entry => entry.ProcessedFileCount), fileNames.Length);
            if (isDone) break;
            yield return null;
        }
        var need = Merge(entries, out uint total);
        onComplete.Tell(need, total);
    }

    public static List<PatchMeta> CalculateDiffSingleThread(
        int[] fileNames, IReadOnlyDictionary<int, PatchMeta> allMetas, out uint totalSize, bool checkLocalPath, bool checkCachePath) {
        var entry = new CalculateThreadEntry();
        entry.Init(fileNames, allMetas, 0, 1, checkLocalPath, checkCachePath);
        entry.Calculate();
        return Merge([entry], out totalSize);
    }

    public static List<PatchMeta> CalculateDiffMultiThread(
        int[] fileNames, IReadOnlyDictionary<int, PatchMeta> allMetas, out uint totalSize, bool checkLocalPath, bool checkCachePath) {
        var entries = StartThreads(fileNames, allMetas, checkLocalPath, checkCachePath);
        while (!Array.TrueForAll(entries, static entry => entry.Done)) Thread.Sleep(10);
        return Merge(entries, out totalSize);
    }

    static CalculateThreadEntry[] StartThreads(int[] fileNames, IReadOnlyDictionary<int, PatchMeta> allMetas, bool checkLocalPath, bool checkCachePath) {
        var entries = new CalculateThreadEntry[Math.Min(MaxThreadCount, fileNames.Length)];
        for (int i = 0; i < entries.Length; i++) {
            entries[i] = new();
            entries[i].Init(fileNames, allMetas, i, entries.Length, checkLocalPath, checkCachePath);
            // Init comes before Start, so that the thread finds its entry filled in. The threads
            // read the same array and dictionary without a lock, so neither may be changed until
            // they are done. Background threads don't keep the program alive.
            new Thread(entries[i].Calculate) { IsBackground = true, Name = "patch-difference-" + i }.Start();
        }
        return entries;
    }

    /// <summary>
    /// To be called only after the entries are done, since it reads their lists without a lock.
    /// </summary>
    static List<PatchMeta> Merge(CalculateThreadEntry[] entries, out uint totalSize) {
        var need = new List<PatchMeta>();
        totalSize = 0;
        foreach (var entry in entries) {
            if (entry.Error) AssetLogger.ReleaseLogError("[PatchMetaCalculate] Thread calculation failed");
            need.AddRange(entry.NeedDownloadMetas);
            totalSize += entry.TotalSize;
        }
        return need;
    }

    // ---- single files; any thread ----

    /// <summary>No whole copy lies in the patch folder, nor among the downloads, as far as those count.</summary>
    public static bool CheckNeedDownload(string? fileName, PatchMeta meta, bool checkLocalPath, bool checkCachePath) {
        if (string.IsNullOrEmpty(fileName)) return true;
        if (checkLocalPath && ValidateFile(RuntimeUtils.CombinationFullPatchPath(fileName), meta)) return false;
        // With both flags off no copy counts, and each file needs a download. A whole copy in the
        // patch folder has already answered above, so the download folder isn't read then.
        return !checkCachePath || !ValidateFile(RuntimeUtils.CombinationFullDownloadPath(fileName), meta);
    }

    /// <summary>The file is there as its record says.</summary>
    public static bool ValidateFile(string path, PatchMeta meta) => ValidateFile(path, meta.FileSize, meta.Checksum1, meta.Checksum2);

    /// <summary>The same; without a checksum the size decides.</summary>
    public static bool ValidateFile(string path, uint size, ulong checksum1, ulong checksum2) {
        try {
            var file = new FileInfo(path);
            // The size costs only a lookup, so a file cut short is turned away before its bytes
            // are read for the checksum.
            if (!file.Exists || file.Length != size) return false;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"[PatchMetaCalculate] 验证文件失败: {path}, error: {e}");
            return false;
        }
        if ((checksum1 | checksum2) == 0) return true;
        // The size goes along so that a file whose length changed since the look above gives
        // false. Such a file, like one that can't be read, counts as not whole.
        if (ChecksumUtils.CalculateChecksumFromFile(path, size, out ulong actual1, out ulong actual2)) return actual1 == checksum1 && actual2 == checksum2;
        AssetLogger.ReleaseLogError("[PatchMetaCalculate] Failed to calculate checksum: " + path);
        return false;
    }
}
