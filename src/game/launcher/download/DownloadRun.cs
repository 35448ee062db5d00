using Client.Content;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;

namespace Client.Game;

/// <summary>One attempt at the downloads of an update: it hands out jobs and counts what comes of them. What an earlier attempt still has to tell reaches only that one.</summary>
sealed class DownloadRun(int files, ulong size) {
    readonly Lock _completeFileLock = new();            // for all below
    readonly HashSet<RS_JobFileWorker> jobs = [];       // that aren't done
    int _completedCount, _submittedJobCount;
    ulong _downloadedSize;

    public int Files => files;
    public ulong Size => size;

    /// <summary>The routine that hands out the jobs has begun, and has ended.</summary>
    public bool HasStarted, IsOver;

    /// <summary>The first thing that went wrong. The rest goes on until it has ended.</summary>
    public (AbortPipelineErrorCode Code, string Message)? Error { get; private set; }

    public int Completed { get { lock (_completeFileLock) return _completedCount; } }
    public int Submitted { get { lock (_completeFileLock) return _submittedJobCount; } }
    public ulong Downloaded { get { lock (_completeFileLock) return _downloadedSize; } }

    // ---- from the main thread ----

    public void Submit(DownloadBatch batch) {
        lock (_completeFileLock) _submittedJobCount++;
        var source = new RemoteMeta {
            filename = batch.PackageName, patchVerison = GameVersionProxy.RemotePatchVersion, savePath = RuntimeUtils.CombinationFullDownloadPath(batch.PackageName),
            offset = (long)batch.StartOffset, size = (long)(batch.EndOffset - batch.StartOffset)
        };
        if (batch.IsSingleLargeFile) FetchInPieces(source, batch.PatchMetas[0]);
        else Fetch(source, batch.PatchMetas.ConvertAll(RecordOf), OnFileDownloadComplete, OnJobDone);
    }

    /// <summary>Calls off what is still on its way. Each of those files is reported all the same.</summary>
    public void Cancel() {
        RS_JobFileWorker[] running;
        lock (_completeFileLock) running = [.. jobs];
        foreach (var job in running) job.CancelJob();
    }

    public void Fail(AbortPipelineErrorCode code, string message) { lock (_completeFileLock) Error ??= (code, message); }

    // ---- jobs; their callbacks come from other threads ----

    static DownloadMeta RecordOf(PatchMeta meta) {
        var record = HObjectPool<DownloadMeta>.Pop();
        record.Init(meta);
        return record;
    }

    void Fetch(RemoteMeta source, List<DownloadMeta> records, Action<DownloadMeta> onFile, Action onAll) {
        int left = records.Count;
        RS_JobFileWorker job = null!;
        job = RS_JobFileWorker.DownLoad(source, records, record => {
            if (!record.Error) lock (_completeFileLock) _downloadedSize += record.FileSize;
            onFile(record);
            if (Interlocked.Decrement(ref left) > 0) return;
            lock (_completeFileLock) jobs.Remove(job);
            onAll();
        }, true)!;
        lock (_completeFileLock) jobs.Add(job);
        MuliThreadJobWork.Instance.AddJob(job, true);
    }

    void FetchInPieces(RemoteMeta source, PatchMeta file) {
        var failure = EDownloadError.NoError;
        Fetch(source, PiecesOf(file), piece => { if (piece.Error) failure = piece.GetErrorType(); }, () => {
            var whole = RecordOf(file);
            if (failure == EDownloadError.NoError) {
                var pieces = PiecesOf(file);
                MuliThreadJobWork.Instance.AddJob(RS_JobFileWorker.MergeDownFileJob(whole, source, pieces, merged => {
                    OnFileDownloadComplete(merged);
                    OnJobDone();
                }), true);
                pieces.ForEach(HObjectPool<DownloadMeta>.Push);
            } else {
                AssetLogger.ReleaseLogError($"[LauncherDownloader] Large file {file.FileName} download failed due to chunk errors");
                whole.SetErrorType(failure);
                OnFileDownloadComplete(whole);
                OnJobDone();
            }
            HObjectPool<DownloadMeta>.Push(whole);
        });
    }

    static List<DownloadMeta> PiecesOf(PatchMeta file) {
        var pieces = new List<DownloadMeta>();
        long size = DownloadConst.ChunkSize;
        for (long at = 0; at < file.FileSize; at += size) {
            var piece = RecordOf(new() {
                FileName = $"{file.FileName}.part{pieces.Count}", PackageName = file.PackageName, FileSize = (uint)Math.Min(size, file.FileSize - at), Offset = (uint)(file.Offset + at),
                Version = file.Version, PatchVersion = file.PatchVersion, DynamicId = file.DynamicId
            });
            piece.ChunkIndex = pieces.Count;
            pieces.Add(piece);
        }
        return pieces;
    }

    void OnJobDone() { lock (_completeFileLock) _submittedJobCount--; }

    void OnFileDownloadComplete(DownloadMeta file) {
        if (file.Error || !File.Exists(file.GetLocalPersistentPath())) {
            AssetLogger.ReleaseLogError("[LauncherDownloader] 文件下载失败: " + file.FileName);
            Fail(file.Error ? LauncherDownloader.GetErrorMessage(file.GetErrorType()) : AbortPipelineErrorCode.PATCH_DOWNLOAD_FILE_ERROR, "文件下载失败: " + file.FileName);
        }
        lock (_completeFileLock) _completedCount++;
    }
}
