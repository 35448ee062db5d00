using Client.Content;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;

namespace Client.Game;

/// <summary>
/// One attempt at the downloads of an update: it hands out jobs and counts what comes of them.
/// What an earlier attempt still has to tell reaches only that one.
/// </summary>
sealed class DownloadRun(int files, ulong size) {
    readonly Lock _completeFileLock = new();            // for all below
    readonly HashSet<Action> jobs = [];                 // what calls off each that isn't done
    readonly List<int> numbers = [];                    // of all jobs so far
    int _completedCount, _submittedJobCount;
    ulong _downloadedSize;

    public int Files => files;
    public ulong Size => size;

    /// <summary>The routine that hands out the jobs has begun, and has ended.</summary>
    public bool HasStarted, IsOver;

    /// <summary>The first thing that went wrong. The rest goes on until it has ended.</summary>
    public (AbortPipelineErrorCode Code, string Message)? Error { get; private set; }

    public int Completed { get { lock (_completeFileLock) return _completedCount; } }
    /// <summary>Grows with each file that ends and each piece that arrives.</summary>
    public ulong Signs { get { lock (_completeFileLock) return _downloadedSize + (ulong)_completedCount; } }

    public int Submitted { get { lock (_completeFileLock) return _submittedJobCount; } }
    public ulong Downloaded { get { lock (_completeFileLock) return _downloadedSize; } }

    // ---- from the main thread ----

    public void Submit(DownloadBatch batch) {
        lock (_completeFileLock) _submittedJobCount++;
        Engine.Log.Info($"[QaPatchTrace] create batch files={batch.PatchMetas.Count} start={batch.StartOffset} end={batch.EndOffset}");
        if (batch.IsSingleLargeFile) FetchInPieces(batch.PatchMetas[0]);
        else Fetch(batch);
    }

    /// <summary>Calls off what is still on its way. Each of those files is reported all the same.</summary>
    public void Cancel() {
        Action[] running;
        lock (_completeFileLock) running = [.. jobs];
        foreach (var callOff in running) callOff();
    }

    public void Fail(AbortPipelineErrorCode code, string message) { lock (_completeFileLock) Error ??= (code, message); }

    // ---- jobs; their callbacks come from other threads ----

    void Fetch(DownloadBatch batch) {
        var source = new RemoteMeta {
            filename = batch.PackageName, patchVerison = GameVersionProxy.RemotePatchVersion,
            savePath = RuntimeUtils.CombinationFullDownloadPath(batch.PackageName),
            offset = (long)batch.StartOffset, size = (long)(batch.EndOffset - batch.StartOffset)
        };
        var records = batch.PatchMetas.ConvertAll(static meta => Arriving(meta, HObjectPool<DownloadMeta>.Pop()));
        int left = records.Count;
        Action callOff = null!;
        var job = RS_JobFileWorker.DownLoad(source, records, record => {
            if (!record.Error) Add(record.FileSize);
            OnFileDownloadComplete(record);
            if (Interlocked.Decrement(ref left) == 0) OnJobDone(callOff);
        }, true)!;
        callOff = job.CallOff;
        lock (_completeFileLock) jobs.Add(callOff);
        Note(job.m_iGuid);
        MuliThreadJobWork.Instance.AddJob(job, true);
    }

    void FetchInPieces(PatchMeta file) {
        LargeFileDownload download = null!;
        download = new(Arriving(file, new()), true, Add, whole => {
            if (whole.Error) AssetLogger.ReleaseLogError($"[LauncherDownloader] Large file {file.FileName} download failed due to chunk errors");
            OnFileDownloadComplete(whole);
            OnJobDone(download.Cancel);
        });
        lock (_completeFileLock) jobs.Add(download.Cancel);
        download.OnJob = Note;
        download.Start();
    }

    // Players keep the patch that they have until all of the next one is there.
    static DownloadMeta Arriving(PatchMeta file, DownloadMeta record) {
        record.Init(file);
        record.SetPlaces(PatchArrivals.PathOf(file.FileName), RuntimeUtils.CombinationFullDownloadPath(file.FileName));
        return record;
    }

    /// <summary>The queue knows none of its jobs any more: whatever those still have to tell is on its way to the disk.</summary>
    public bool HasNoJobs {
        get {
            lock (_completeFileLock) return numbers.TrueForAll(static number => MuliThreadJobWork.Instance.GetJobByGuid(number) == null);
        }
    }

    void Note(int number) { lock (_completeFileLock) numbers.Add(number); }

    void Add(uint bytes) { lock (_completeFileLock) _downloadedSize += bytes; }

    void OnJobDone(Action callOff) {
        lock (_completeFileLock) {
            jobs.Remove(callOff);
            _submittedJobCount--;
        }
    }

    void OnFileDownloadComplete(DownloadMeta file) {
        if (file.Error || !File.Exists(file.GetLocalPersistentPath())) {
            AssetLogger.ReleaseLogError("[LauncherDownloader] 文件下载失败: " + file.FileName);
            Fail(file.Error ? LauncherDownloader.GetErrorMessage(file.GetErrorType()) : AbortPipelineErrorCode.PATCH_DOWNLOAD_FILE_ERROR,
                "文件下载失败: " + file.FileName);
        }
        lock (_completeFileLock) _completedCount++;
    }
}
