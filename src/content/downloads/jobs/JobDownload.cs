using System.Net.Http.Headers;
using System.Net.Sockets;
using System.Runtime.CompilerServices;
using System.Security.Cryptography;
using Engine;
using Vexmoor.MuliThreadJobWork;
using static Vexmoor.MuliThreadJobWork.MJ_JobDefine;

namespace Client.Content;

/// <summary>
/// A job that fetches files of one package. Each file is reported once, through the thread that writes. Whatever goes wrong on
/// the way, wrong bytes too, counts as a failure of the server in use: the next attempt asks another for what is still missing.
/// </summary>
public abstract partial class JobDownload : RS_JobFileWorker {
    const int RetryPause = 200;                         // milliseconds
    const int SignOfLife = 8 << 10;                     // bytes that a server must send within each time-out
    const int TracedRequests = 7, TracedFailures = 8;
    static readonly string[] phrases = [
        "certificate verify failed", "certificate", "TLS", "SSL", "handshake", "TrustFailure", "authentication failed", "name resolution",
        "name or service not known", "host is unknown", "connection refused", "connection reset", "connection closed", "unexpected EOF",
        "end of stream", "network is unreachable", "timed out", "timeout", "canceled", "cancelled", "error occurred while sending",
        "response status code does not indicate success"
    ];
    static int publicRangeNumber, publicFailureCount;

    readonly HashSet<int> m_InvokedFiles = [];          // by name; locked, since others may call the job off
    readonly HashSet<int> wrongFiles = [];              // whose bytes were not those of the record
    [Kept("it is emptied before each file")] IncrementalHash? hash;
    int arrived, arrivedBefore = -1, sinceSign;
    bool isHopeless;

    /// <summary>Its name in log lines.</summary>
    protected string Tag => $"[{GetType().Name}]";

    // ---- a run ----

    public sealed override void Action() {
        bool isOver = true;
        try {
            if (m_kFileMetas is not { Count: > 0 } files) AssetLogger.ReleaseLogError($"{Tag} m_kFileMetas is null or empty");
            else isOver = IsCancelled || Run(files, m_kCancellationTokenSource!.Token);
        } finally { if (isOver) ReportAll(IsCancelled ? EDownloadError.Abort : EDownloadError.Unknown); }        // whatever ended it, nobody may wait for ever
        if (isOver) SetFinish(); else m_eState = JobState.FAIL_AGAIN;
    }

    // False: once more.
    bool Run(List<DownloadMeta> files, CancellationToken stop) {
        m_eState = JobState.WORK;
        string url = m_kRemoteMeta.GetDownLoadUrl();
        try {
            if (DownloadFileAsync(url, files, stop).GetAwaiter().GetResult()) return true;
            if (!isHopeless) m_kRemoteMeta.LeaveServer(url);
        } catch (Exception e) { OnFailure(e, url, stop); }
        if (stop.IsCancellationRequested) ReportAll(EDownloadError.Abort);
        if (stop.IsCancellationRequested || isHopeless) return true;
        if (++m_iRetry > m_iMaxRetry && !GoOnWithoutWrongFiles(files)) {
            foreach (var file in files) PushErrorBlock(file, EDownloadError.RetryFailed);
            AssetLogger.ReleaseLogError($"{Tag} Download failed ({PlaceOf(url)}) after {m_iRetry} retries");
            return true;
        }
        stop.WaitHandle.WaitOne(RetryPause);
        return false;
    }

    /// <summary>One attempt at everything that was not reported yet; true when nothing is left. False is a failure of the server.</summary>
    protected abstract Task<bool> DownloadFileAsync(string url, List<DownloadMeta> files, CancellationToken stop);

    // A file that no server has right must not hold up the others, as long as any of those come.
    bool GoOnWithoutWrongFiles(List<DownloadMeta> files) {
        if (wrongFiles.Count == 0) return false;
        foreach (var file in files) if (wrongFiles.Contains(file.FileNameIndex)) PushErrorBlock(file, EDownloadError.ChecksumError);
        wrongFiles.Clear();
        bool goOn = arrived > arrivedBefore && !files.TrueForAll(AlreadyInvoked);
        if (goOn) (m_iRetry, arrivedBefore) = (0, arrived);
        return goOn;
    }

    void OnFailure(Exception e, string url, CancellationToken stop) {
        if (stop.IsCancellationRequested) return;
        if (e is OperationCanceledException) AssetLogger.ReleaseLogError($"{Tag} Request timed out for {m_kFileMeta?.FileName}");
        else AssetLogger.ReleaseLogError($"[Download] pack failure: {PackTransportError(e)} inner={PackTransportError(e.InnerException)}");
        if (IsFatalIOError(e)) {
            AssetLogger.ReleaseLogError($"{Tag} Fatal error detected for {m_kFileMeta?.FileName}, will not retry");
            GiveUp(FileFault.Of(e));
        } else m_kRemoteMeta.LeaveServer(url);
    }

    /// <summary>No server can help: everything that is left ends so, and there is no further attempt.</summary>
    protected void GiveUp(EDownloadError error) {
        isHopeless = true;
        ReportAll(error);
    }

    void ReportAll(EDownloadError error) { foreach (var file in m_kFileMetas ?? []) PushErrorBlock(file, error); }

    /// <summary>Nobody wants the files any more. A job that still waits for its turn won't run.</summary>
    public override void CancelJob() {
        base.CancelJob();
        foreach (var file in m_kFileMetas ?? []) PushCancelBlock(file);
    }

    public override partial void Renew();

    // ---- what is there already ----

    /// <summary>The file needn't be asked for: it was reported, lies whole in its place or, as a piece, among the downloads, or is empty.</summary>
    protected bool IsThere(DownloadMeta file) {
        if (AlreadyInvoked(file)) return true;
        file.MakeDir();
        if (file.ChunkIndex >= 0) {                     // pieces that an earlier job has brought
            if (!PatchMetaCalculateUtils.ValidateFile(file.GetRemoteCachePath(), file.FileSize, 0, 0)) return false;
            PushCompleteBlock(file);
        } else if (PatchMetaCalculateUtils.ValidateFile(file.GetLocalPersistentPath(), file.FileSize, file.Checksum1, file.Checksum2)) PushSkipBlock(file);
        else if (file.FileSize == 0 || PatchMetaCalculateUtils.ValidateFile(file.GetRemoteCachePath(), file.FileSize, file.Checksum1, file.Checksum2))
            PushCompleteBlock(file);
        else return false;
        return true;
    }

    /// <summary>How many bytes of a file have come before, in this run or an earlier one. <see cref="Take"/> goes on after them.</summary>
    protected uint TakeUp(DownloadMeta file) {
        string path = file.GetRemoteCachePath();
        if (wrongFiles.Contains(file.FileNameIndex) || !File.Exists(path) || GetBlockBuffer() is not { } buffer) return 0;
        try {
            using var begun = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete, 0);
            long length = begun.Length, done = 0;
            if (length >= file.FileSize) return 0;      // of another file, or not the right bytes
            var md5 = NewHash();
            for (int count; done < length; done += count) {
                count = begun.Read(buffer, 0, (int)Math.Min(buffer.Length, length - done));
                if (count <= 0) break;
                md5.AppendData(buffer, 0, count);
            }
            return (uint)done;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogWarning($"{Tag} {file.FileName} begins anew: {e.Message}");
            return 0;
        } finally { DownloadBufferFactory.Instance.Recycle(buffer); }
    }

    // ---- bytes of a file ----

    /// <summary>
    /// Reads a file from the body and hands it over; each of these records, which want the same bytes, gets them. False when
    /// other bytes came than the record says, or the body ends too early. What was taken up needn't come again.
    /// </summary>
    protected async Task<bool> Take(
        Stream stream, List<DownloadMeta> wanted, bool limit, CancellationTokenSource readTimeout, CancellationToken stop, uint takenUp = 0) {
        var file = wanted[0];
        var md5 = takenUp > 0 ? hash! : NewHash();
        if (limit) ZkAsset.GlobalDownRateLimiter.Instance.AddRemainingDownloadBytes(file.FileSize - takenUp);
        for (uint done = takenUp; done < file.FileSize;) {
            var block = await AllocateMemoryBlock(done, file, stop).ConfigureAwait(false);
            int size = (int)Math.Min((uint)block.Size, file.FileSize - done), got = 0;
            try {
                for (int count = 1; got < size && count > 0; got += count)
                    count = await ReadWithTimeoutResetAsync(stream, block.Data.AsMemory(got, size - got), readTimeout).ConfigureAwait(false);
                if (got < size) {
                    AssetLogger.ReleaseLogError($"{Tag} ReadAsync returned 0, download incomplete for {file.FileName}");
                    return false;
                }
                if (limit) await ZkAsset.GlobalDownRateLimiter.Instance.WaitIfNeeded(got, m_priority, true).ConfigureAwait(false);
                md5.AppendData(block.Data!, 0, got);
                for (int i = 1; i < wanted.Count; i++) {
                    var copy = await AllocateMemoryBlock(done, wanted[i], stop).ConfigureAwait(false);
                    block.Data.AsSpan(0, got).CopyTo(copy.Data);
                    PushData(copy, wanted[i], got);
                }
                PushData(block, file, got);
                block = null;
            } finally { if (block != null) RecycleBlock(block); }
            done += (uint)got;
            if (OnBlock != null) TellBlock(done, got);
        }
        ChecksumUtils.Finish(md5, out ulong checksum1, out ulong checksum2);
        bool isRight = true;
        foreach (var meta in wanted) {
            if ((meta.Checksum1 | meta.Checksum2) == 0 || (meta.Checksum1, meta.Checksum2) == (checksum1, checksum2)) {
                PushCompleteBlock(meta);
                wrongFiles.Remove(meta.FileNameIndex);
                arrived++;
            } else {
                AssetLogger.ReleaseLogError($"{Tag} Checksum validation failed for {meta.FileName}");
                wrongFiles.Add(meta.FileNameIndex);
                isRight = false;
            }
        }
        return isRight;
    }

    // So much of the present file has come, and all of those before it.
    void TellBlock(long done, int got) {
        long all = 0;
        foreach (var file in m_kFileMetas!) {
            all += file.FileSize;
            if (AlreadyInvoked(file)) done += file.FileSize;
        }
        OnBlock!.Tell(m_iGuid, Math.Min(1, (float)done / all), got);
    }

    // One serves the job for as long as it lives; what a broken attempt has left in it goes.
    IncrementalHash NewHash() {
        if (hash != null) ChecksumUtils.Finish(hash, out _, out _);
        return hash ??= IncrementalHash.CreateHash(HashAlgorithmName.MD5);
    }

    /// <summary>One read, which ends with an error when the server is silent for too long. A trickle is no better than that.</summary>
    [AsyncMethodBuilder(typeof(PoolingAsyncValueTaskMethodBuilder<>))]
    protected async ValueTask<int> ReadWithTimeoutResetAsync(Stream stream, Memory<byte> buffer, CancellationTokenSource readTimeout) {
        int count = await stream.ReadAsync(buffer, readTimeout.Token).ConfigureAwait(false);
        if ((sinceSign += count) < SignOfLife) return count;
        sinceSign = 0;
        readTimeout.CancelAfter(ReadTimeout);
        return count;
    }

    protected static TimeSpan ReadTimeout => TimeSpan.FromSeconds(DownloadConst.ReadTimeoutSeconds);

    // Nothing of a file comes after word of its end.
    void PushData(MemoryBlock block, DownloadMeta file, int size) {
        lock (m_InvokedFiles) {
            if (m_InvokedFiles.Contains(file.FileNameIndex)) RecycleBlock(block);
            else PushWriteList(block, size);
        }
    }

    // ---- the end of a file, told once ----

    public bool AlreadyInvoked(DownloadMeta fileMeta) {
        lock (m_InvokedFiles) return fileMeta.FileNameIndex == 0 || m_InvokedFiles.Contains(fileMeta.FileNameIndex);
    }

    public void PushWriteBlock(DownloadMeta fileMeta, bool isComplete, bool needsChecksum, EDownloadError errorType) {
        lock (m_InvokedFiles) {
            if (fileMeta.FileNameIndex == 0 || !m_InvokedFiles.Add(fileMeta.FileNameIndex)) return;
            var block = Vexmoor.Base.HObjectPool<MemoryBlock>.Pop();
            (block.IsComplete, block.NeedsChecksum, block.Callback) = (isComplete, needsChecksum, isComplete ? m_kCallback : null);
            block.SetMeta(fileMeta);
            block.Meta!.SetErrorType(errorType);
            block.KeepsRest = errorType == EDownloadError.Abort && !IsCancelled;            // the program ends, and goes on another time
            PushWriteList(block, 0);
        }
    }

    /// <summary>All bytes were handed over.</summary>
    public void PushCompleteBlock(DownloadMeta fileMeta) => PushWriteBlock(fileMeta, true, true, EDownloadError.NoError);

    /// <summary>It was there before.</summary>
    public void PushSkipBlock(DownloadMeta fileMeta) => PushWriteBlock(fileMeta, true, false, EDownloadError.NoError);

    public void PushErrorBlock(DownloadMeta fileMeta, EDownloadError error) => PushWriteBlock(fileMeta, true, false, error);
    public void PushCancelBlock(DownloadMeta fileMeta) => PushErrorBlock(fileMeta, EDownloadError.Abort);

    // ---- requests ----

    /// <summary>Asks for ranges, and gives the answer once its head is there; none, and a line in the log, for a status that isn't a success.</summary>
    protected async Task<HttpResponseMessage?> Ask(string url, RangeHeaderValue range, CancellationToken stop) {
        if (url.Length == 0) {
            AssetLogger.ReleaseLogError($"{Tag} no package of the delivery network is named {m_kRemoteMeta.GetFileName()}");
            GiveUp(EDownloadError.RetryFailed);
            return null;
        }
        using var connection = CancellationTokenSource.CreateLinkedTokenSource(stop);
        connection.CancelAfter(TimeSpan.FromSeconds(DownloadConst.ConnectionTimeoutSeconds));
        var response = await RequestQaPackRange(url, range, connection.Token).ConfigureAwait(false);
        if (response.IsSuccessStatusCode) return response;
        AssetLogger.ReleaseLogError($"{Tag} Net error ({PlaceOf(url)}): {response.StatusCode}");
        response.Dispose();
        return null;
    }

    /// <summary>Where the body begins. Some servers send the whole file, whatever was asked for.</summary>
    protected static long BeginOf(HttpResponseMessage response, long asked) =>
        response.StatusCode == System.Net.HttpStatusCode.PartialContent ? response.Content.Headers.ContentRange?.From ?? asked : 0;

    /// <summary>The request itself. The first ones of the program, and the first that fail, leave a trace in the log.</summary>
    static async Task<HttpResponseMessage> RequestQaPackRange(string url, RangeHeaderValue range, CancellationToken token) {
        int number = Interlocked.Increment(ref publicRangeNumber);
        bool isTraced = number < TracedRequests;
        string host = Uri.TryCreate(url, UriKind.Absolute, out var address) ? address.Host : "(invalid)";
        if (isTraced) Engine.Log.Info($"[NaRange] begin {number} host={host} range={range}");
        try {
            var response = await HttpRequestUtils.ReqDataAsync(url, range, token).ConfigureAwait(false);
            var content = response.Content.Headers;
            if (isTraced) Engine.Log.Info($"[NaRange] reply {number} status={(int)response.StatusCode} version={response.Version} "
                + $"media={content.ContentType?.MediaType} contentRange={content.ContentRange} length={content.ContentLength}");
            return response;
        } catch (Exception e) {
            if (Interlocked.Increment(ref publicFailureCount) <= TracedFailures)
                Engine.Log.Warning($"[NaRange] failure {number} error={PackTransportError(e)} inner={PackTransportError(e.InnerException)} "
                    + $"root={PackTransportError(e.GetBaseException())} cancelled={token.IsCancellationRequested}");
            throw;
        }
    }

    /// <summary>Kind and known phrases of an error, without what may name somebody.</summary>
    public static string PackTransportError(Exception? e) {
        if (e == null) return "none";
        var marks = phrases.Where(phrase => e.Message.Contains(phrase, StringComparison.OrdinalIgnoreCase)).ToList();
        if (e is SocketException socket) marks.Add(socket.SocketErrorCode.ToString());
        if (e is HttpRequestException request) marks.Add(request.HttpRequestError.ToString());
        return $"{e.GetType().Name} 0x{e.HResult:X8} {(marks.Count == 0 ? "[unclassified message]" : string.Join(", ", marks))}";
    }

    // Which server, by its place in the list, and what was asked for there.
    static string PlaceOf(string url) {
        var servers = CdnUrlManager.Instance.GetCdnUrls();
        int index = servers.FindIndex(server => url.StartsWith(server, StringComparison.Ordinal));
        return $"CDN index: {index}, path: {(index < 0 ? url : url[servers[index].Length..])}";
    }
}
