using Engine;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;

namespace Client.Content;

/// <summary>
/// Fetches a large file in pieces, which stay when a server fails, and joins them. When the whole isn't what its record says,
/// the next server is asked. The callbacks run on other threads: the first for each piece that arrived, the second once, at the end.
/// </summary>
public sealed class LargeFileDownload(PatchMeta meta, bool isHigh, Action<uint>? onPiece, Action<DownloadMeta> onEnd, IFileServer? server = null)
    : IFileServer {
    readonly RemoteMeta source = server != null ? new() { server = server, offset = meta.Offset, size = meta.FileSize } : new() {
        filename = meta.PackageName, savePath = RuntimeUtils.CombinationFullDownloadPath(meta.PackageName),
        patchVerison = GameVersionProxy.RemotePatchVersion, offset = meta.Offset, size = meta.FileSize
    };
    readonly DownloadMeta whole = new();
    List<DownloadMeta> chunks = [];
    readonly Lock cancelling = new();
    Action? callOff;                                    // the jobs that work for it now
    bool isCancelled;
    int left, attempts;
    string asked = "";                                  // the address that its pieces came from
    EDownloadError fault;

    /// <summary>Hears the number of each job that fetches for it; the first one before <see cref="Start"/> returns.</summary>
    public Action<int>? OnJob;

    /// <summary>See <see cref="RS_JobFileWorker.OnBlock"/>.</summary>
    public Action<int, float, int>? OnBlock;

    public void Start() {
        if (meta is DownloadMeta placed) whole.Clone(placed); else whole.Init(meta);
        Fetch();
    }

    void Fetch() {
        attempts++;
        fault = EDownloadError.NoError;
        var wanted = CutIntoChunks(meta);
        left = wanted.Count;
        chunks = wanted.ConvertAll(static chunk => {
            var copy = new DownloadMeta();
            copy.Clone(chunk);
            return copy;
        });
        var origin = source with { server = this };
        if (server == null) {
            Run(RS_JobFileWorker.DownLoad(origin, wanted, OnChunk, true)!);
            return;
        }
        // Whoever names a server has its pieces side by side.
        foreach (var chunk in wanted) Run(RS_JobFileWorker.DownLoad(chunk, origin with { offset = chunk.Offset, size = chunk.FileSize }, OnChunk));
    }

    void Run(RS_JobFileWorker next) {
        next.OnBlock = OnBlock;
        OnJob.Tell(next.m_iGuid);
        lock (cancelling) {
            callOff += next.CallOff;                    // of those that have ended it does nothing
            if (isCancelled) next.CancelJob();          // before it is queued, as long as it is surely ours
        }
        MuliThreadJobWork.Instance.AddJob(next, isHigh);
    }

    /// <summary>Calls it off; it ends with word of that, unless it is done before. Main thread.</summary>
    public void Cancel() {
        lock (cancelling) {
            isCancelled = true;
            callOff.Tell();
        }
    }

    /// <summary>Records for the pieces of a file, in their order.</summary>
    public static List<DownloadMeta> CutIntoChunks(PatchMeta meta) {
        uint size = (uint)DownloadConst.ChunkSize;
        int count = (int)(((ulong)meta.FileSize + size - 1) / size);
        var chunks = ListPool<DownloadMeta>.Pop(count);
        for (int i = 0; i < count; i++) {
            var chunk = HObjectPool<DownloadMeta>.Pop();
            uint from = (uint)i * size;
            (chunk.FileName, chunk.PackageNameIndex, chunk.ChunkIndex) = ($"{meta.FileName}.part{i}", meta.PackageNameIndex, i);
            (chunk.Version, chunk.PatchVersion) = (meta.Version, meta.PatchVersion);
            (chunk.Offset, chunk.FileSize) = (meta.Offset + from, Math.Min(size, meta.FileSize - from));
            chunks.Add(chunk);
        }
        return chunks;
    }

    // All on the thread that writes, one after another.
    void OnChunk(DownloadMeta chunk) {
        if (chunk.Error) fault = chunk.GetErrorType();
        else if (attempts == 1) onPiece.Tell(chunk.FileSize);
        if (--left > 0) return;
        if (fault == EDownloadError.NoError) Run(RS_JobFileWorker.MergeDownFileJob(whole, source, chunks, OnMerged));
        else End(fault);
    }

    void OnMerged(DownloadMeta merged) {
        if (merged.GetErrorType() == EDownloadError.ChecksumError && attempts <= DownloadConst.JobMaxRetry && !isCancelled) {
            source.LeaveServer(asked);
            Fetch();
        } else End(merged.GetErrorType());
    }

    string IFileServer.GetDownLoadUrl() => asked = source.GetDownLoadUrl();
    void IFileServer.Leave(string url) => source.LeaveServer(url);

    void End(EDownloadError outcome) {
        whole.SetErrorType(outcome);
        onEnd(whole);
    }
}
