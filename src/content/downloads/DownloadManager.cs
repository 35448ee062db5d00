using System.Collections.Concurrent;
using Client.Base;
using Engine;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;

namespace Client.Content;

/// <summary>
/// Fetches files of the delivery network while the game runs: those that somebody asks for, and the rest in the background.
/// Several who want one file share its download. All calls and callbacks are on the main thread; the work is done in jobs.
/// </summary>
public partial class DownloadManager : Singleton<DownloadManager> {
    public const string PRIORITY_HIGH = "HIGH", PRIORITY_LOW = "LOW", PRIORITY_BACKGROUND = "BACKGROUND";
    const float _downloadTimeout = 30;                  // seconds, until somebody is told

    readonly Dictionary<string, FileDownloadJobInfo> _fileDownloadJobs = [];        // what is wanted, until it is reported
    readonly DownloadQueues queues = new();
    readonly Dictionary<int, HashSet<string>> _jobGuidToFiles = [];
    readonly HashSet<int> _jobGuidsToCheckForCancel = [];
    readonly ConcurrentQueue<Ended> ended = [];
    readonly ConcurrentQueue<(int Run, int JobGuid, string FileName)> started = [];
    readonly Dictionary<int, PatchMeta> _needDownloadMetas = [], _downloadedFilesThisSession = [];
    PatchMetaContainer? _patchMetaContainer;
    int _runningJobsCount, run;

    // A file, and whether it was the last one of its request. What belongs to an earlier run is passed over.
    readonly record struct Ended(int Run, string FileName, uint Size, EDownloadError Error, bool IsLast);

    /// <summary>Hears of downloads that take long.</summary>
    public Action<DownloadCheckResult>? OnDownloadCheckResult;

    // ---- start and end ----

    public override bool Init() {
        if (IsInited) return true;
        RuntimeUtils.IsLauncherStage = false;
        RS_JobFileWorker.ForceAllocateBuffer = false;
        RuntimeConst.DropOldDownloads();
        RS_JobFileWorker.InitJobSystem();
        DownloadBufferFactory.Instance.Init();
        DownloadBufferFactory.Instance.TrimExcess();
        CdnUrlManager.Instance.Init();
        string list = RuntimeUtils.CombinationFullPatchPath(PatchMetaContainer.FileName);
        if (_patchMetaContainer == null && File.Exists(list)) {
            _patchMetaContainer = new();
            _patchMetaContainer.Load(list, useMapping: false, "remote");        // the launcher may replace the file
        }
        if (_patchMetaContainer is { IsEmpty: false }) LoadDownloadSequence(_patchMetaContainer);
        return base.Init();
    }

    /// <summary>Whoever still waits is told that it failed.</summary>
    public override void Uninit() {
        if (!IsInited) return;
        run++;
        RS_JobFileWorker.DisposeJobSystem();
        var waiting = _fileDownloadJobs.Values.Where(static info => info.Refs > 0).Select(static info => (info.FileName, info.Callback)).ToList();
        foreach (var info in _fileDownloadJobs.Values) HObjectPool<FileDownloadJobInfo>.Push(info);
        _fileDownloadJobs.Clear();
        _jobGuidToFiles.Clear();
        _jobGuidsToCheckForCancel.Clear();
        queues.Clear();
        _runningJobsCount = 0;
        ClearDownloadSequence();
        _needDownloadMetas.Clear();
        _downloadedFilesThisSession.Clear();
        _patchMetaContainer?.Clear();
        _patchMetaContainer = null;
        try {
            if (Directory.Exists(RuntimeConst.TemporaryPatchPath)) Directory.Delete(RuntimeConst.TemporaryPatchPath, recursive: true);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogWarning($"The folder for downloads stays: {e.Message}");      // the next start deletes it
        }
        base.Uninit();
        foreach (var (name, callback) in waiting) Report(callback, name, 0, true);
    }

    // ---- records ----

    /// <summary>Takes the records of what the launcher has left for later, also when that is nothing. Call it before the start.</summary>
    public void SetPatchMetaInfo(PatchMetaContainer? container) {
        if (container == null) return;
        if (container.PathMetaSummaries.Count == 0) container.ClearMMap();
        _patchMetaContainer = container;
    }

    /// <summary>Before the start: no update comes, and the records of the installed one hold.</summary>
    internal void ForgetPatchMetaInfo() {
        if (IsInited) return;
        _patchMetaContainer?.Clear();
        _patchMetaContainer = null;
    }

    /// <summary>None before the launcher has learned what the network has.</summary>
    public PatchMetaContainer? GetPatchMetaContainer() => _patchMetaContainer;

    public Dictionary<int, PatchMeta> GetNeedDownloadMetas() => _needDownloadMetas;

    /// <summary>The record of a file that can still be fetched.</summary>
    public PatchMeta? GetPatchMeta(string? fileName) {
        if (string.IsNullOrEmpty(fileName)) {
            AssetLogger.ReleaseLogError("GetPatchMeta Error, fileName is: " + fileName);
            return null;
        }
        int index = FileNameCache.TryGetIndex(fileName);
        if (_needDownloadMetas.TryGetValue(index, out var known)) return known;
        return _patchMetaContainer?.GetOrDeserializePatchMeta(index) is { } meta ? _needDownloadMetas[index] = meta : null;
    }

    void RemoveMeta(string fileName) {
        _needDownloadMetas.Remove(FileNameCache.TryGetIndex(fileName));
        _patchMetaContainer?.RemoveData(fileName);
    }

    // ---- what others ask for ----

    /// <summary>
    /// The callback gets name, size and whether it failed, once a file. A file that is on its way already is not fetched twice.
    /// "HIGH" goes before "LOW", and that before "BACKGROUND".
    /// </summary>
    public void StartDownload(List<PatchMeta>? metas, Action<string, int, bool>? callback, string priorityTag) {
        if (metas is not { Count: > 0 }) {
            AssetLogger.ReleaseLogWarning("[DownloadQueue] StartDownload called with empty list");
            return;
        }
        if (priorityTag is not (PRIORITY_HIGH or PRIORITY_LOW or PRIORITY_BACKGROUND)) {
            AssetLogger.ReleaseLogError($"[DownloadManager] Unknown priority: {priorityTag}, defaulting to LOW");
            priorityTag = PRIORITY_LOW;
        }
        var wanted = new List<PatchMeta>(metas.Count);
        var moved = new HashSet<string>();
        foreach (var meta in metas) {
            if (meta == null) {
                AssetLogger.ReleaseLogWarning("[DownloadManager] Null meta in metas list, skipping");
                continue;
            }
            string name = meta.FileName;
            if (_fileDownloadJobs.TryGetValue(name, out var info)) {
                info.IsCancelled = false;               // one that is being stopped comes all the same, or is fetched again at its end
                if (info.State == FileDownloadState.Queued && RankOf(priorityTag) > RankOf(info)) moved.Add(name);
            } else {
                info = HObjectPool<FileDownloadJobInfo>.Pop();
                info.FileName = name;
                _fileDownloadJobs.Add(name, info);
                wanted.Add(meta);
            }
            info.AddRef();
            info.Callback += callback;
            info.IsHigh |= priorityTag == PRIORITY_HIGH;
            info.IsBackground = priorityTag == PRIORITY_BACKGROUND && (info.IsBackground || info.Refs == 1);
        }
        if (moved.Count > 0) queues.OrganizeFilesByPriority(queues.Remove(moved), priorityTag);
        if (wanted.Count > 0) queues.OrganizeFilesByPriority(wanted, priorityTag);
    }

    /// <summary>Somebody who needs them at once has joined: those that still wait for their turn pass the others.</summary>
    public void Hurry(IEnumerable<PatchMeta> metas) {
        var late = new HashSet<string>();
        foreach (var meta in metas)
            if (_fileDownloadJobs.TryGetValue(meta.FileName, out var info) && info is { IsHigh: false, State: FileDownloadState.Queued }) {
                info.IsHigh = true;
                late.Add(meta.FileName);
            }
        if (late.Count > 0) queues.OrganizeFilesByPriority(queues.Remove(late), PRIORITY_HIGH);
    }

    static int RankOf(string priorityTag) => priorityTag switch { PRIORITY_HIGH => 2, PRIORITY_LOW => 1, _ => 0 };
    static int RankOf(FileDownloadJobInfo info) => info.IsHigh ? 2 : info.IsBackground ? 0 : 1;

    /// <summary>One request less for each file; how many of them nobody waits for any more.</summary>
    public int StopDownloadFiles(HashSet<string>? fileNames) {
        if (fileNames is not { Count: > 0 }) return 0;
        int stopped = 0;
        var waiting = new HashSet<string>();
        foreach (string name in fileNames) {
            if (!_fileDownloadJobs.TryGetValue(name, out var info) || info.Refs == 0) continue;
            info.RemoveRef();
            if (info.Refs > 0) continue;
            stopped++;
            info.IsCancelled = true;
            info.Callback = null;
            if (info.State == FileDownloadState.Queued) waiting.Add(name);
            else {
                info.State = FileDownloadState.Cancelling;
                _jobGuidsToCheckForCancel.Add(info.JobGuid);
            }
        }
        if (waiting.Count > 0) {
            queues.Remove(waiting);
            foreach (string name in waiting) CleanUp(name);
        }
        AssetLogger.ReleaseLog($"[DownloadManager] Stopped/Cancelled {stopped}/{fileNames.Count} files");
        return stopped;
    }

    /// <summary>One content file by its asset path: 1 and the path of the file, or -1 and an empty text.</summary>
    public void ReqDownCdnFiles(string? fileName, Action<int>? onProgress, Action<string>? onComplete) {
        if (string.IsNullOrEmpty(fileName)) { Fail("can not down cdn file without filename"); return; }
        if (AssetMetaMapper.Instance.GetAssetMeta(fileName, false) is not { } meta) { Fail("can not find cdn file in asset meta: " + fileName); return; }
        if (LauncherUtils.IsFilePatched(meta.FileName)) { Succeed(LauncherUtils.GetPatchedFilePath(meta.FileName)); return; }
        if (LauncherUtils.IsRodavadEzovLocalFilePresent(meta)) { Succeed(meta.VFSFullPath); return; }
        if (GetPatchMeta(meta.FileName) is not { } record) { Fail("can not find cdn file in patch meta: " + fileName); return; }
        StartDownload([record], (name, _, failed) => {
            if (failed) Fail("download file from cdn error: " + fileName);
            else Succeed(LauncherUtils.GetPatchedFilePath(name));
        }, PRIORITY_HIGH);

        void Succeed(string path) { onProgress.Tell(1); onComplete.Tell(path); }
        void Fail(string message) {
            AssetLogger.ReleaseLogError(message);
            Calls.Answer(() => { onProgress.Tell(-1); onComplete.Tell(""); });
        }
    }

    // ---- every frame ----

    public void Update() {
        if (!IsInited) return;                          // the launcher still works: nothing is known that could come in the background
        while (ended.TryDequeue(out var file)) if (file.Run == run) OnDownloadComplete(file);
        while (queues.TryTake(_runningJobsCount, out var queue)) {
            Execute(queue!);
            HObjectPool<DownloadQueue>.Push(queue!);
        }
        TrackStartedJobs();
        CancelUnwantedJobs();
        FillBackgroundQueue();
        HObjectPool<DownloadMeta>.TryShrink();
    }

    /// <summary>Tells of what takes long. The download goes on.</summary>
    public void UpdatePerSecond() {
        if (OnDownloadCheckResult == null) return;
        var late = _fileDownloadJobs.Values
            .Where(static info => info.State == FileDownloadState.Downloading && Time.Real - info.StartDownloadTime > _downloadTimeout).ToList();
        foreach (var info in late) OnDownloadCheckResult.Tell(new() {
            Key = info.FileName, Type = DownloadCheckType.Timeout, Message = $"Download timeout: {info.FileName}, {_downloadTimeout}"
        });
    }

    // ---- requests ----

    void Execute(DownloadQueue queue) {
        _runningJobsCount++;
        var files = queue.Files!;
        int present = run, left = files.Count;
        if (queue.Type == DownloadQueueType.LargeFile) {
            string name = files[0].FileName;
            new LargeFileDownload(files[0], queue.IsHigh, null, End) { OnJob = guid => started.Enqueue((present, guid, name)) }.Start();
            TrackStartedJobs();
            return;
        }
        var (first, last) = (files[0], files[^1]);
        var source = new RemoteMeta {
            filename = first.PackageName, savePath = RuntimeUtils.CombinationFullDownloadPath(first.PackageName),
            patchVerison = GameVersionProxy.RemotePatchVersion,
            offset = first.Offset, size = (long)last.Offset + last.FileSize - first.Offset
        };
        var records = ListPool<DownloadMeta>.Pop(files.Count);
        foreach (var file in files) {
            var record = HObjectPool<DownloadMeta>.Pop();
            record.Init(file);
            records.Add(record);
        }
        MJ_JobWorker job = queue.Type == DownloadQueueType.MultiRange
            ? RS_JobFileWorker.DownLoadFromMultiRange(source, records, End)! : RS_JobFileWorker.DownLoad(source, records, End, true)!;
        foreach (var file in files) Track(job.m_iGuid, file.FileName);
        MuliThreadJobWork.Instance.AddJob(job, queue.IsHigh);

        // On other threads, once a file.
        void End(DownloadMeta file) {
            // What comes after the end would be on record for whoever begins next, such as the launcher.
            var error = file.Error ? file.GetErrorType() : present == Volatile.Read(ref run) ? Accept(file) : EDownloadError.Abort;
            ended.Enqueue(new(present, file.FileName, file.FileSize, error, Interlocked.Decrement(ref left) == 0));
        }
    }

    // Only what the signed list names counts as patched. To find that out, the file is read.
    static EDownloadError Accept(DownloadMeta file) {
        try {
            PatchedCache.Instance.AddFile(file.FileName);
            if (PatchedCache.Instance.IsFilePatched(file.FileName)) return EDownloadError.NoError;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"[DownloadManager] {file.FileName} can't be checked: {e.Message}");
            return FileFault.Of(e);
        }
        AssetLogger.ReleaseLogError($"[DownloadManager] {file.FileName} is not what the signed list says");
        MemoryBlock.DeleteTempFile(file.GetLocalPersistentPath());
        return EDownloadError.ChecksumError;
    }

    // A large file may take several jobs, which begin on other threads.
    void TrackStartedJobs() { while (started.TryDequeue(out var job)) if (job.Run == run) Track(job.JobGuid, job.FileName); }

    void Track(int jobGuid, string fileName) {
        if (!_fileDownloadJobs.TryGetValue(fileName, out var info)) return;
        Untrack(info);
        info.StartDownload(jobGuid);
        info.JobGuid = jobGuid;
        if (info.IsCancelled) _jobGuidsToCheckForCancel.Add(jobGuid);
        if (!_jobGuidToFiles.TryGetValue(jobGuid, out var files)) _jobGuidToFiles.Add(jobGuid, files = []);
        files.Add(fileName);
    }

    void Untrack(FileDownloadJobInfo info) {
        if (!_jobGuidToFiles.TryGetValue(info.JobGuid, out var files) || !files.Remove(info.FileName) || files.Count > 0) return;
        _jobGuidToFiles.Remove(info.JobGuid);
        _jobGuidsToCheckForCancel.Remove(info.JobGuid);
    }

    // A job goes on as long as anybody wants one of its files.
    void CancelUnwantedJobs() {
        if (_jobGuidsToCheckForCancel.Count == 0) return;
        foreach (int guid in _jobGuidsToCheckForCancel.ToArray()) {
            if (!_jobGuidToFiles.TryGetValue(guid, out var files)) _jobGuidsToCheckForCancel.Remove(guid);
            else if (files.All(name => !_fileDownloadJobs.TryGetValue(name, out var info) || info.Refs == 0)
                && MuliThreadJobWork.Instance.GetJobByGuid(guid) is { } job) {
                job.CancelJob();
                _jobGuidsToCheckForCancel.Remove(guid);
            }
        }
    }

    // ---- the end of a file ----

    void OnDownloadComplete(in Ended file) {
        if (file.IsLast) _runningJobsCount--;
        bool isHere = file.Error == EDownloadError.NoError;
        if (isHere) {
            if (GetPatchMeta(file.FileName) is { } record) _downloadedFilesThisSession[record.FileNameIndex] = record;
            RemoveMeta(file.FileName);
        }
        if (!_fileDownloadJobs.TryGetValue(file.FileName, out var info)) return;
        if (file.Error == EDownloadError.Abort && info.Refs > 0 && GetPatchMeta(file.FileName) is { } again) {       // wanted again while it was being stopped
            Untrack(info);
            (info.State, info.JobGuid, info.IsCancelled) = (FileDownloadState.Queued, -1, false);
            queues.OrganizeFilesByPriority([again], info.IsHigh ? PRIORITY_HIGH : PRIORITY_LOW);
            return;
        }
        var callback = info.Callback;
        if (info.IsBackground) OnBackgroundComplete(file.FileName, file.Error);
        CleanUp(file.FileName);
        if (!isHere && file.Error != EDownloadError.Abort) AssetLogger.ReleaseLogError($"[DownloadManager] File {file.FileName} download failed: {file.Error}");
        Report(callback, file.FileName, isHere ? (int)file.Size : 0, !isHere);
    }

    void CleanUp(string fileName) {
        if (!_fileDownloadJobs.Remove(fileName, out var info)) return;
        Untrack(info);
        HObjectPool<FileDownloadJobInfo>.Push(info);
    }

    static void Report(Action<string, int, bool>? callbacks, string fileName, int size, bool failed) =>
        callbacks.Tell(fileName, size, failed, "ThreadActionFileMetaCall error: ");

    // ---- for whoever looks after it ----

    /// <summary>Adds what has come since the start to the list of files in the patch folder.</summary>
    public void SaveDownloadedMetas() {
        if (_downloadedFilesThisSession.Count == 0) return;
        string path = RuntimeUtils.CombinationFullPatchPath(PatchMetaContainer.LocalFileName);
        var old = new PatchMetaContainer("dynamic_old");
        try {
            var all = new PatchMetaContainer("dynamic_new");
            if (File.Exists(path)) old.Load(path, useMapping: false, "dynamic_old");
            foreach (int name in old.PathMetaSummaries.Keys) if (old.DeserializePatchMeta(name) is { } meta) all.AddData(meta);
            foreach (var meta in _downloadedFilesThisSession.Values) all.AddData(meta);
            all.SaveToPath(path);
            AssetLogger.ReleaseLog($"[DynamicResManager] Saved {_downloadedFilesThisSession.Count} downloaded metas to LocalPatchedMetaFile. "
                + $"Total entries: {all.PatchMetas.Count}");
            _downloadedFilesThisSession.Clear();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            AssetLogger.ReleaseLogError($"[DynamicResManager] Failed to save downloaded metas: {e.Message}\n{e.StackTrace}");
        } finally { old.Clear(); }
    }

    /// <summary>Writes into the log how many files are in which state.</summary>
    public void DiagnoseJobStates() {
        var infos = _fileDownloadJobs.Values;
        var zombies = infos.Where(static info => info is { State: FileDownloadState.Cancelling, IsCancelled: true, Refs: 0 }).ToList();
        foreach (var info in zombies) AssetLogger.ReleaseLogWarning($"[DownloadManager] Zombie job detected: {info.FileName} "
            + $"(State: Cancelling, Refs: 0, IsCancelled: true, JobGuid: {info.JobGuid})");
        int Count(FileDownloadState state) => infos.Count(info => info.State == state);
        AssetLogger.ReleaseLog($"[DownloadManager] Job States Summary: Queued={Count(FileDownloadState.Queued)}, "
            + $"Downloading={Count(FileDownloadState.Downloading)}, Cancelling={Count(FileDownloadState.Cancelling)}, "
            + $"Zombie={zombies.Count}, Total={infos.Count}");
    }
}
