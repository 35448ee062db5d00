using System.Collections.Concurrent;
using System.Diagnostics;
using System.Globalization;
using Vexmoor.Base;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>Brings files of the delivery network into the patch folder. All calls and callbacks are on the main thread.</summary>
public class DownloadManager : Singleton<DownloadManager> {
    const int MaxRunning = 4;

    readonly Dictionary<string, Download> _downloads = [];      // by file, until they are reported
    readonly Queue<Download> _readyHigh = [], _readyLow = [];
    readonly ConcurrentQueue<(Download Download, string? Fault)> _ended = [];
    PatchMetaContainer? _patchMetaContainer;
    int _running;

    public override bool Init() {
        if (IsInited) return true;
        RuntimeUtils.IsLauncherStage = false;
        DropOldDownloads();
        string list = RuntimeUtils.CombinationFullPatchPath(PatchMetaContainer.FileName);
        if (File.Exists(list)) {
            _patchMetaContainer = new();
            _patchMetaContainer.Load(list, useMapping: false, "remote");        // the launcher may replace the file
        }
        return base.Init();
    }

    public override void Uninit() {
        if (!IsInited) return;
        foreach (var download in _downloads.Values) download.Cancel.Cancel();
        _downloads.Clear();
        _readyHigh.Clear();
        _readyLow.Clear();
        _patchMetaContainer?.Clear();
        _patchMetaContainer = null;
        try { if (Directory.Exists(RuntimeConst.TemporaryPatchPath)) Directory.Delete(RuntimeConst.TemporaryPatchPath, recursive: true); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogWarning($"The folder for downloads stays: {e.Message}");      // emptied by the next start
        }
        base.Uninit();
    }

    // What programs that were killed have left behind.
    static void DropOldDownloads() {
        foreach (string folder in Directory.EnumerateDirectories(Path.GetDirectoryName(RuntimeConst.TemporaryPatchPath)!, "patch_temp_*"))
            if (int.TryParse(folder.AsSpan(folder.LastIndexOf('_') + 1), NumberStyles.None, CultureInfo.InvariantCulture, out int owner) && !IsRunning(owner))
                try { Directory.Delete(folder, recursive: true); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { AssetLogger.ReleaseLogWarning($"{folder} stays: {e.Message}"); }

        static bool IsRunning(int process) {
            try { using var found = Process.GetProcessById(process); return true; } catch (ArgumentException) { return false; }
        }
    }

    /// <summary>None before the launcher has learned what the network has.</summary>
    public PatchMetaContainer? GetPatchMetaContainer() => _patchMetaContainer;

    public PatchMeta? GetPatchMeta(string? fileName) {
        if (string.IsNullOrEmpty(fileName)) AssetLogger.ReleaseLogError("GetPatchMeta Error, fileName is: " + fileName);
        return _patchMetaContainer?.GetOrDeserializePatchMeta(FileNameCache.TryGetIndex(fileName));
    }

    /// <summary>
    /// The callback gets name, size and whether it failed, once a file. A file that is on its way already is not fetched twice.
    /// "HIGH" goes before "LOW".
    /// </summary>
    public void StartDownload(List<PatchMeta>? records, Action<string, int, bool>? callback, string priority) {
        if (records == null || records.Count == 0) {
            AssetLogger.ReleaseLogWarning("[DownloadQueue] StartDownload called with empty list");
            return;
        }
        bool isHigh = priority == "HIGH";
        foreach (var meta in records) {
            if (!_downloads.TryGetValue(meta.FileName, out var download)) _downloads.Add(meta.FileName, download = new(meta));
            download.Callback += callback;
            download.Requests++;
            if (download.IsStarted || download.IsQueued && (download.IsHigh || !isHigh)) continue;
            download.IsQueued = true;
            download.IsHigh = isHigh;
            (isHigh ? _readyHigh : _readyLow).Enqueue(download);        // one that was promoted is skipped in the other queue
        }
    }

    /// <summary>One request less for each file; how many of them nobody waits for any more.</summary>
    public int StopDownloadFiles(HashSet<string>? fileNames) {
        int stopped = 0;
        foreach (string name in fileNames ?? []) {
            if (!_downloads.TryGetValue(name, out var download) || --download.Requests > 0) continue;
            download.Cancel.Cancel();
            _downloads.Remove(name);
            stopped++;
        }
        if (fileNames?.Count > 0) AssetLogger.ReleaseLog($"[DownloadManager] Stopped/Cancelled {stopped}/{fileNames.Count} files");
        return stopped;
    }

    /// <summary>One content file by its asset path: 1 and the path of the file, or -1 and an empty text.</summary>
    public void ReqDownCdnFiles(string? fileName, Action<int>? onProgress, Action<string>? onComplete) {
        if (string.IsNullOrEmpty(fileName)) { Fail("can not down cdn file without filename"); return; }
        if (AssetMetaMapper.Instance.GetAssetMeta(fileName, false) is not { } meta) { Fail("can not find cdn file in asset meta: " + fileName); return; }
        if (LauncherUtils.IsFilePatched(meta.FileName)) { Succeed(LauncherUtils.GetPatchedFilePath(meta.FileName)); return; }
        if (LauncherUtils.IsShippedFilePresent(meta)) { Succeed(meta.VFSFullPath); return; }
        if (GetPatchMeta(meta.FileName) is not { } record) { Fail("can not find cdn file in patch meta: " + fileName); return; }
        StartDownload([record], (name, _, failed) => { if (failed) Fail("download file from cdn error: " + fileName); else Succeed(LauncherUtils.GetPatchedFilePath(name)); }, "HIGH");

        void Succeed(string path) { onProgress?.Invoke(1); onComplete?.Invoke(path); }
        void Fail(string message) { AssetLogger.ReleaseLogError(message); onProgress?.Invoke(-1); onComplete?.Invoke(""); }
    }

    /// <summary>Files are only fetched when they are needed: nothing is queued for the background.</summary>
    public void StartBackgroundDownload() => AssetLogger.ReleaseLogWarning("[DownloadManager] Download sequence is empty, cannot start background download");
    public void StopBackgroundDownload() { }

    public void Update() {
        while (_ended.TryDequeue(out var ended)) {
            _running--;
            var (download, fault) = ended;
            if (download.Cancel.IsCancellationRequested) continue;
            _downloads.Remove(download.Meta.FileName);
            if (fault != null) AssetLogger.ReleaseLogError($"[DownloadManager] {download.Meta.FileName}: {fault}");
            foreach (var callback in Delegate.EnumerateInvocationList(download.Callback))
                try { callback(download.Meta.FileName, (int)download.Meta.FileSize, fault != null); } catch (Exception e) { AssetLogger.ReleaseLogError("ThreadActionFileMetaCall error: " + e); }
        }
        while (_running < MaxRunning && (_readyHigh.TryDequeue(out var next) || _readyLow.TryDequeue(out next))) {
            if (!next.IsStarted && !next.Cancel.IsCancellationRequested) Start(next);
        }
    }

    void Start(Download download) {
        download.IsStarted = true;
        _running++;
        _ = Task.Run(() => Fetch(download));
    }

    public void UpdatePerSecond() { }

    // On a worker. Only what the signed list names gets as far as the patch folder, and only as the list has it does it count.
    async Task Fetch(Download download) {
        string? fault = null;
        try {
            var meta = download.Meta;
            if (!PatchManifestGate.IsListed(meta.FileName)) throw new IOException("the signed list does not name it");
            string arriving = RuntimeUtils.CombinationFullDownloadPath($"{meta.FileName}.{download.Number}"), place = RuntimeUtils.CombinationFullPatchPath(meta.FileName);
            await PatchServer.Save(meta.PackageName, arriving, meta.Offset, meta.FileSize, download.Cancel.Token).ConfigureAwait(false);
            Directory.CreateDirectory(Path.GetDirectoryName(place)!);
            if (!RuntimeUtils.ReplaceFile(arriving, place)) throw new IOException("it can't be moved to the patch folder");
            PatchedCache.Instance.AddFile(meta.FileName);
            if (!PatchedCache.Instance.IsFilePatched(meta.FileName)) {
                File.Delete(place);
                throw new IOException("its content is not what the signed list says");
            }
        } catch (Exception e) { fault = e.Message; }    // reported to whoever asked for it
        _ended.Enqueue((download, fault));
    }

    sealed class Download(PatchMeta meta) {
        static int made;

        /// <summary>One that was stopped may still be writing when the same file is asked for again.</summary>
        public readonly int Number = ++made;
        public readonly PatchMeta Meta = meta;
        public readonly CancellationTokenSource Cancel = new();
        public Action<string, int, bool>? Callback;
        public int Requests;
        public bool IsHigh, IsQueued, IsStarted;
    }
}
