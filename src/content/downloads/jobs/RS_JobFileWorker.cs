using System.Buffers.Binary;
using System.Security.Cryptography;
using System.Text;
using Engine;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using static Client.Content.JobKindDefine;
using static Vexmoor.MuliThreadJobWork.MJ_JobDefine;

namespace Client.Content;

/// <summary>
/// A job that works on files: the factories make one, the job queue runs it. The records that a job is given belong to it from
/// then on, with their list, and go back to their pools when it has ended. Callbacks get records that are good only while they run.
/// </summary>
public partial class RS_JobFileWorker : MJ_JobWorker {
    const int BufferPause = 2;                          // milliseconds

    /// <summary>Lend buffers beyond the pool, as the launcher does.</summary>
    public static bool ForceAllocateBuffer;

    static readonly object lockObject = new();          // guards the list, and wakes who writes it
    static MemoryBlock? m_writeList;                    // the newest first
    static JobWriteFileThread? m_WriteThreadJob;
    static bool s_JobSystemInited;

    public JobKind m_eKind;
    public RemoteMeta m_kRemoteMeta;
    public int m_iRetry;
    public object? m_Params, m_kResult;
    public string m_kPath = "";
    public DownloadMeta? m_kFileMeta;
    public List<DownloadMeta>? m_kFileMetas;
    public Action<DownloadMeta>? m_kCallback;

    /// <summary>Hears of each block that comes, on any thread: the job's number, how much of its files has come, 0 to 1, and the bytes of the block.</summary>
    public Action<int, float, int>? OnBlock;

    volatile bool isCancelled;
    [Kept("it counts the users")] volatile int uses;

    protected static int m_iMaxRetry => DownloadConst.JobMaxRetry;

    /// <summary>It was called off, perhaps before it ran.</summary>
    protected bool IsCancelled => isCancelled;

    // ---- the job system ----

    /// <summary>Starts the job queue and the thread that writes, once.</summary>
    public static void InitJobSystem() {
        if (s_JobSystemInited) return;
        // Downloads mostly wait. Each has a place, so that a slow one holds up nobody, whatever the machine.
        MuliThreadJobWork.Instance.Init(Math.Max(Environment.ProcessorCount, DownloadConst.MaxConcurrentJobsDm + 1), 2 * Environment.ProcessorCount);
        m_WriteThreadJob = new JobWriteFileThread();        // one at a time, so it needs no pool
        m_WriteThreadJob.Start();
        s_JobSystemInited = true;
    }

    /// <summary>Stops both. What was handed over is still written.</summary>
    public static void DisposeJobSystem() {
        if (!s_JobSystemInited) return;
        MuliThreadJobWork.Instance.Uninit();
        m_WriteThreadJob!.Stop();
        m_WriteThreadJob = null;
        s_JobSystemInited = false;
    }

    // ---- factories ----

    /// <summary>Fetches one file.</summary>
    public static JobDownloadFile DownLoad(DownloadMeta fileMeta, RemoteMeta rMeta, Action<DownloadMeta>? call) {
        var files = ListPool<DownloadMeta>.Pop(1);
        files.Add(fileMeta);
        return DownLoad(rMeta, files, call, true)!;
    }

    /// <summary>Fetches files of one package in one request, in the order of their offsets. The callback runs for each.</summary>
    public static JobDownloadFile? DownLoad(RemoteMeta rMeta, List<DownloadMeta> fileMetas, Action<DownloadMeta>? call, bool downLimit) {
        if (fileMetas.Count == 0) {
            AssetLogger.ReleaseLogError("[RS_JobFileWorker] DownLoad: fileMetas is empty");
            return null;
        }
        var job = HObjectPool<JobDownloadFile>.Pop();
        job.Prepare(JobKind.Download, rMeta, fileMetas, call);
        job.NetLimit = downLimit;
        return job;
    }

    /// <summary>Fetches files that lie apart in one package, in one request.</summary>
    public static JobDownloadMultiRange? DownLoadFromMultiRange(RemoteMeta rMeta, List<DownloadMeta> fileMetas, Action<DownloadMeta>? call) {
        if (fileMetas.Count == 0) {
            AssetLogger.ReleaseLogError("[RS_JobFileWorker] DownLoadFromMultiRange: fileMetas is empty");
            return null;
        }
        var job = HObjectPool<JobDownloadMultiRange>.Pop();
        job.Prepare(JobKind.Download, rMeta, fileMetas, call);
        return job;
    }

    /// <summary>Joins the pieces of a large file, looks at the whole and puts it into its place. It works with copies of the records.</summary>
    public static RS_JobFileWorker MergeDownFileJob(DownloadMeta whole, RemoteMeta rMeta, List<DownloadMeta> chunks, Action<DownloadMeta>? call) {
        var copies = ListPool<DownloadMeta>.Pop(chunks.Count + 1);
        foreach (var meta in (IEnumerable<DownloadMeta>)[whole, .. chunks]) {
            var copy = HObjectPool<DownloadMeta>.Pop();
            copy.Clone(meta);
            copies.Add(copy);
        }
        var job = HObjectPool<RS_JobFileWorker>.Pop();
        job.Prepare(JobKind.MergeDownFile, rMeta, copies, call);
        return job;
    }

    /// <summary>Writes a text file. The old one stays until the new one is whole.</summary>
    public static RS_JobFileWorker SaveFile(string path, string cont) {
        var job = HObjectPool<RS_JobFileWorker>.Pop();
        job.Prepare(JobKind.SaveFile, default, null, null);
        (job.m_kPath, job.m_Params, job.m_bSeq) = (path, cont, true);
        return job;
    }

    void Prepare(JobKind kind, RemoteMeta source, List<DownloadMeta>? files, Action<DownloadMeta>? call) {
        (m_eKind, m_eState, m_kRemoteMeta, m_kFileMetas, m_kFileMeta, m_kCallback) = (kind, JobState.WAIT, source, files, files?[0], call);
        m_iFrameMs = 0;                                 // the next job needn't wait
    }

    // ---- a run ----

    public override void Action() {
        m_eState = JobState.WORK;
        if (m_eKind == JobKind.MergeDownFile) {
            Merge();
            return;
        }
        try {
            switch (m_eKind) {
                case JobKind.ReadFile: m_kResult = File.ReadAllBytes(m_kPath); break;
                case JobKind.SaveFile: SaveBytesFile(m_kPath, Encoding.UTF8.GetBytes((string)m_Params!)); break;
                case JobKind.SaveByteFile: SaveBytesFile(m_kPath, (byte[])m_Params!); break;
                case JobKind.AppendPatchedCache: if (m_Params is (byte[] data, uint count)) AppendBytesToFileLocal(m_kPath, data, count); break;
                default: throw new InvalidOperationException($"A job of the kind {m_eKind} has a class of its own");
            }
            SetFinish();
        } catch (Exception e) {
            TellFault(e);
            m_kResult = e.Message;
            if (++m_iRetry > m_iMaxRetry) SetFinish();  // a path that can't be written stays so
            else m_eState = JobState.FAIL_AGAIN;
        }
    }

    void TellFault(Exception e) =>
        AssetLogger.ReleaseLogError($"[RS_JobFileWorker] JobDefine [{m_eKind}] Failed. {Info()} Exception {e.Message} stack {e.StackTrace}");

    /// <summary>What the job is about, for the log.</summary>
    public string Info() => m_eKind switch {
        JobKind.Download => m_kRemoteMeta.GetSavePath(),
        JobKind.ReadFile or JobKind.SaveFile => m_kPath,
        _ => ""
    };

    public override void CancelJob() {
        isCancelled = true;
        try { m_kCancellationTokenSource?.Cancel(); } catch (ObjectDisposedException) { /* it has just ended */ }
    }

    /// <summary>
    /// Calls off what the job does now. The queue may have the job back, and somebody else use it, before the last of its files is
    /// written; from then on this does nothing. Take it before the job is queued, call it on the main thread.
    /// </summary>
    public Action CallOff {
        get {
            int use = uses;
            return () => { if (use == uses) CancelJob(); };
        }
    }

    public override void Dispose() {
        if (m_bDisposed) return;
        uses++;
        foreach (var meta in m_kFileMetas ?? []) HObjectPool<DownloadMeta>.Push(meta);
        ListPool<DownloadMeta>.Push(m_kFileMetas);
        base.Dispose();
    }

    public override partial void Renew();

    public override void RecycleToPool() => HObjectPool<RS_JobFileWorker>.Push(this);

    // ---- large files ----

    void Merge() {
        var whole = m_kFileMeta!;
        var outcome = EDownloadError.MergeError;
        try { outcome = IsCancelled ? EDownloadError.Abort : MergeDownFile(whole, m_kFileMetas!); } catch (Exception e) {
            TellFault(e);
            if (FileFault.IsDiskFullError(e)) outcome = EDownloadError.InsufficientDisk;
        }
        if (outcome != EDownloadError.NoError) MemoryBlock.DeleteTempFile(whole.GetRemoteCachePath());
        m_kResult = outcome == EDownloadError.NoError;
        whole.SetErrorType(outcome);
        m_eState = outcome == EDownloadError.NoError ? JobState.FINISH : JobState.FAIL;
        m_kCallback.Tell(whole);
    }

    // The first record is the whole file, the others are its pieces. One pass: what is copied is hashed on its way.
    EDownloadError MergeDownFile(DownloadMeta whole, List<DownloadMeta> metas) {
        metas.Sort(1, metas.Count - 1, byOffset);
        whole.MakeDir();
        if (GetBlockBuffer() is not { } buffer) return EDownloadError.Abort;
        ulong checksum1, checksum2;
        try {
            using var md5 = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
            using var output = new FileStream(whole.GetRemoteCachePath(), FileMode.Create, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete, 0);
            foreach (var chunk in metas.Skip(1)) {
                string path = chunk.GetRemoteCachePath();
                if (!File.Exists(path)) {
                    AssetLogger.ReleaseLogError("merge file not exist " + path);
                    return EDownloadError.MergeError;
                }
                using (var piece = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete, 0))
                    for (int count; (count = piece.Read(buffer)) > 0;) {
                        if (IsStopped) return EDownloadError.Abort;
                        md5.AppendData(buffer, 0, count);
                        output.Write(buffer, 0, count);
                    }
                File.Delete(path);
            }
            ChecksumUtils.Finish(md5, out checksum1, out checksum2);
        } finally { DownloadBufferFactory.Instance.Recycle(buffer); }
        if ((whole.Checksum1 | whole.Checksum2) != 0 && (checksum1, checksum2) != (whole.Checksum1, whole.Checksum2)) {
            AssetLogger.ReleaseLogError($"[MergeDownFile] Checksum mismatch for {whole.FileName}\n"
                + $"Expected: [{whole.Checksum1}, {whole.Checksum2}]\nActual: [{checksum1}, {checksum2}]");
            return EDownloadError.ChecksumError;
        }
        return RuntimeUtils.ReplaceFile(whole.GetRemoteCachePath(), whole.GetLocalPersistentPath()) ? EDownloadError.NoError : EDownloadError.MergeError;
    }

    static readonly Comparer<DownloadMeta> byOffset = Comparer<DownloadMeta>.Create(static (a, b) => a.Offset.CompareTo(b.Offset));

    bool IsStopped => IsCancelled || m_kCancellationTokenSource is { IsCancellationRequested: true };

    /// <summary>Waits until there is one; none when the job is called off.</summary>
    public byte[]? GetBlockBuffer() {
        while (!IsStopped) {
            if (DownloadBufferFactory.Instance.GetBuffer(ForceAllocateBuffer) is { } buffer) return buffer;
            Thread.Sleep(BufferPause);
        }
        return null;
    }

    // ---- small files ----

    internal static void SaveBytesFile(string path, byte[] contentBytes) {
        string made = $"{path}{Guid.NewGuid():N}.tmp";
        try {
            File.WriteAllBytes(made, contentBytes);
            WholeFile.Replace(made, path);
        } catch {
            File.Delete(made);
            throw;
        }
    }

    // A file that begins with the number of things in it.
    static void AppendBytesToFileLocal(string path, byte[] appendData, uint appendCount) {
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using var file = new FileStream(path, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
        Span<byte> count = stackalloc byte[sizeof(uint)];
        uint before = file.ReadAtLeast(count, count.Length, throwOnEndOfStream: false) == count.Length ? BinaryPrimitives.ReadUInt32LittleEndian(count) : 0;
        file.Position = Math.Max(file.Length, count.Length);
        file.Write(appendData);
        file.Position = 0;
        BinaryPrimitives.WriteUInt32LittleEndian(count, before + appendCount);
        file.Write(count);
    }

    // ---- on the way to the disk; any thread ----

    /// <summary>A block to fill. None while all buffers are on their way; then wait a little.</summary>
    public static bool TryAllocateMemoryBlock(long offset, out MemoryBlock? block, DownloadMeta? meta) {
        block = HObjectPool<MemoryBlock>.Pop();
        if (block.AllocateBuffer(ForceAllocateBuffer)) {
            block.Offset = (int)offset;
            block.SetMeta(meta);
            return true;
        }
        HObjectPool<MemoryBlock>.Push(block);
        block = null;
        return false;
    }

    /// <summary>The same, which waits for as long as it takes.</summary>
    protected static async ValueTask<MemoryBlock> AllocateMemoryBlock(long offset, DownloadMeta? meta, CancellationToken cancel) {
        MemoryBlock? block;
        while (!TryAllocateMemoryBlock(offset, out block, meta)) await Task.Delay(BufferPause, cancel).ConfigureAwait(false);
        return block!;
    }

    /// <summary>Hands a block to the thread that writes, which takes them in this order.</summary>
    public static void PushWriteList(MemoryBlock block, int size) {
        lock (lockObject) {
            (block.Size, block.PushToQueueTicks, block.Next) = (size, System.Diagnostics.Stopwatch.GetTimestamp(), m_writeList);
            m_writeList = block;
            if (block.Next == null) Monitor.Pulse(lockObject);
        }
    }

    /// <summary>Everything that was handed over, the newest first. Waits a moment when there is nothing.</summary>
    protected static MemoryBlock? FetchWriteList(int wait) {
        lock (lockObject) {
            if (m_writeList == null) Monitor.Wait(lockObject, wait);
            var list = m_writeList;
            m_writeList = null;
            return list;
        }
    }

    /// <summary>Gives back a block that isn't needed.</summary>
    public static void RecycleBlock(MemoryBlock pBlock) {
        pBlock.FilePtr = 0;
        HObjectPool<MemoryBlock>.Push(pBlock);
    }

    /// <summary>The disk can't take the file, whichever server sends it.</summary>
    public static bool IsFatalIOError(Exception? e) {
        string? what = e switch {
            null => null,
            _ when FileFault.IsDiskFullError(e) => "Disk full error detected: ",
            UnauthorizedAccessException => "Permission denied: ",
            DirectoryNotFoundException or PathTooLongException => "Invalid path: ",
            _ => null
        };
        if (what != null) AssetLogger.ReleaseLogError($"[IOError] {what}{e!.Message}");
        return what != null;
    }
}
