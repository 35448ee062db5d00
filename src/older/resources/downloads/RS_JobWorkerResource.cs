using System.Security.Cryptography;
using System.Text;
using Client.Content;
using Engine;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using ZkAsset;
using static Vexmoor.MuliThreadJobWork.MJ_JobDefine;
using static Vexmoor.ZkAsset.RS_JobDefinResource;

namespace Vexmoor.ZkAsset;

/// <summary>
/// File work of the older layer for the job queue. What fails is tried three more times; then the result is the reason.
/// Its downloads are jobs of the game's own, with their connections, buffers and the thread that writes.
/// </summary>
public sealed partial class RS_JobWorkerResource : MJ_JobWorker {
    const int m_iMaxRetry = 3, LockPause = 1000, LockTries = 300, AskSeconds = 15;
    const string DirLock = ".dirlock";

    /// <summary>Bytes of a piece of a large file.</summary>
    public const int SegmentSize = 4_194_304;

    public JobKind m_eKind;
    public RemoteMeta m_kRemoteMeta;
    public string m_kPath = "", m_kLongName = "";
    public byte[] m_kBytes = [];
    public object? m_kParam, m_kResult;
    int m_iRetry;
    bool overWrite;

    // ---- downloads ----

    /// <summary>Fetches one file. The callback hears of the end on the main thread; the record then says whether the file is here.</summary>
    public static JobDownloadFile? DownLoad(FileMeta meta, RemoteMeta source, Action<FileMeta>? callback) => DownLoad(source, [meta], callback, true);

    /// <summary>Fetches files of one package in one request. None when a record can't be right; then its callback has it at once.</summary>
    public static JobDownloadFile? DownLoad(RemoteMeta source, List<FileMeta> metas, Action<FileMeta>? callback, bool downLimit) =>
        Translate(metas, callback) is var (files, end) ? Heard(RS_JobFileWorker.DownLoad(Translate(source), files, end, downLimit)) : null;

    /// <summary>The same for files that lie apart in it.</summary>
    public static JobDownloadMultiRange? DownLoadFromMulitRange(RemoteMeta source, List<FileMeta> metas, Action<FileMeta>? callback) =>
        Translate(metas, callback) is var (files, end) ? Heard(RS_JobFileWorker.DownLoadFromMultiRange(Translate(source), files, end)) : null;

    /// <summary>Jobs that fetch small files, each from an address of its own.</summary>
    public static List<MJ_JobWorker> DownLoadMiniFile(List<FileMeta> metas, List<RemoteMeta> sources, Action<FileMeta>? callback) {
        var jobs = new List<MJ_JobWorker>(metas.Count);
        for (int i = 0; i < metas.Count; i++) if (DownLoad(metas[i], sources[i], callback) is { } job) jobs.Add(job);
        return jobs;
    }

    /// <summary>
    /// Fetches a large file in pieces, which outlive the program, and joins them. Answers what calls it off; none when its record can't be right.
    /// </summary>
    public static Action? DownLoadLarge(FileMeta meta, RemoteMeta source, bool isHigh, Action<FileMeta>? callback) {
        if (Translate([meta], callback) is not var (files, end)) return null;
        var download = new LargeFileDownload(files[0], isHigh, null, end, new OlderServer(source.GetDownLoadUrl())) { OnBlock = tellBlock };
        download.Start();
        return download.Cancel;
    }

    // Whoever has asked for news of a job hears on the main thread.
    static readonly Action<int, float, int> tellBlock = static (job, part, bytes) =>
        ResourceManager.RunInMainThread(() => ResourceManager.Instance.OnDownLoadingProcess(job, part, bytes));

    static T? Heard<T>(T? job) where T : RS_JobFileWorker {
        if (job != null) job.OnBlock = tellBlock;
        return job;
    }

    /// <summary>Jobs that fetch the pieces of a large file side by side; none for one that needn't be cut. The callback runs for each piece.</summary>
    public static List<MJ_JobWorker> DownDecomposition(FileMeta meta, RemoteMeta source, Action<FileMeta>? callback) {
        var jobs = ListPool<MJ_JobWorker>.Pop(16);
        if (meta.len - source.offset <= SegmentSize) return jobs;
        for (long from = source.offset; from < meta.len; from += SegmentSize) {
            long end = Math.Min(from + SegmentSize, meta.len);
            var piece = meta.Clone();
            piece.ReSetName($"{meta.name}_{jobs.Count}.temp");
            (piece.loadType, piece.md5, piece.offset, piece.len) = (jobs.Count, "", (uint)from, (uint)(end - from));
            if (Translate([piece], callback, true) is var (files, told)
                && Heard(RS_JobFileWorker.DownLoad(Translate(source with { offset = from, size = end }), files, told, true)) is { } job) jobs.Add(job);
        }
        return jobs;
    }

    /// <summary>Joins the pieces when all have come. The callback hears whether the whole is right.</summary>
    public static RS_JobFileWorker? MergeDownFileJob(FileMeta meta, RemoteMeta source, List<FileMeta> pieces, Action<FileMeta>? callback) =>
        Translate([meta], callback) is var (whole, end) && Translate(pieces, null, true) is var (files, _)
            ? RS_JobFileWorker.MergeDownFileJob(whole[0], Translate(source), files, end) : null;

    /// <summary>Asks a server how long a file is: the job's source has it then.</summary>
    public static RS_JobWorkerResource GetDownSize(RemoteMeta source) {
        var job = Make(JobKind.GETDOWNSIZE, source.GetFileName());
        job.m_kRemoteMeta = source;
        return job;
    }

    static Client.Content.RemoteMeta Translate(RemoteMeta source) => new() {
        server = new OlderServer(source.GetDownLoadUrl()), filename = source.GetFileName(), time = source.time,
        offset = source.offset, size = source.size > 0 ? source.size - source.offset : 0
    };

    // The game's records for these, and what turns their end into news of ours.
    static (List<DownloadMeta> Files, Action<DownloadMeta> End)? Translate(List<FileMeta> metas, Action<FileMeta>? callback, bool arePieces = false) {
        if (metas.Count == 0) {
            GS_Debug.LogError("fileMetas is empty");
            return null;
        }
        var files = ListPool<DownloadMeta>.Pop(metas.Count);
        var byNumber = new Dictionary<int, List<FileMeta>>(metas.Count);               // equal files are one on the disk, and come once
        foreach (var meta in metas.OrderBy(static meta => meta.offset)) {
            var file = HObjectPool<DownloadMeta>.Pop();
            try {
                string path = arePieces ? meta.GetLocalPersistentPath() : FileMeta.Whole(meta.GetLocalPersistentPath());
                (file.FileName, file.FileSize, file.Offset) = (meta.GetRemoteCachePath(), meta.len, meta.offset);
                (file.Checksum1, file.Checksum2) = ChecksumUtils.Parse(meta.md5);
                file.SetPlaces(path, file.FileName);
                if (arePieces) file.ChunkIndex = meta.loadType;          // it stays among the downloads
            } catch (Exception e) when (e is InvalidDataException or FormatException) {
                GS_Debug.LogError($"{meta.name} can't be fetched: {e.Message}");
                HObjectPool<DownloadMeta>.Push(file);
                TellEnd(meta);
                continue;
            }
            if (byNumber.TryAdd(file.FileNameIndex, [meta])) files.Add(file);
            else {
                byNumber[file.FileNameIndex].Add(meta);
                HObjectPool<DownloadMeta>.Push(file);
            }
        }
        if (files.Count == 0) return null;
        return (files, done => {
            foreach (var meta in byNumber[done.FileNameIndex]) {
                meta.loaded = !done.Error;
                if (meta.len == 0) meta.len = done.FileSize;
                if (meta.loaded && !arePieces) meta.DropTemporaryEnding();
                TellEnd(meta);
            }
        });

        void TellEnd(FileMeta meta) {
            ResourceManager.RunInMainFileMetaThread(meta.callback, meta);
            ResourceManager.RunInMainFileMetaThread(callback, meta);
        }
    }

    // ---- other work ----

    /// <summary>Starts the thread that writes downloads, unless it runs. The job itself ends at once, and holds no worker.</summary>
    public static RS_JobWorkerResource WriteThread() {
        RS_JobFileWorker.InitJobSystem();
        return Make(JobKind.WRITEFILE, "");
    }

    public static RS_JobWorkerResource ReadFile(string path) => Make(JobKind.READFILE, path);
    public static RS_JobWorkerResource SaveFile(string path, string text) => SaveByteFile(path, Encoding.UTF8.GetBytes(text));

    /// <summary>Does nothing: the bytes of downloads are compared as they come.</summary>
    public static RS_JobWorkerResource VerificationFile(FileMeta meta) => Make(JobKind.VERIFICATION, meta.name);

    /// <summary>The file is there, with these bytes.</summary>
    public static bool CheckFileMd5(string path, string md5) {
        if (!File.Exists(path)) return false;
        using var file = File.OpenRead(path);
        return Convert.ToHexString(MD5.HashData(file)).Equals(md5, StringComparison.OrdinalIgnoreCase);
    }

    /// <summary>The old file stays until the new one is whole.</summary>
    public static RS_JobWorkerResource SaveByteFile(string path, byte[] bytes) => Make(JobKind.SAVEBYTEFIlE, path, bytes);

    /// <summary>Leaves files alone that are there, unless it is to overwrite them. The result tells whether all could be unpacked.</summary>
    public static RS_JobWorkerResource UnZipFile(string archive, string folder, object? caller, bool overWrite = false) {
        var job = Make(JobKind.UNZIPPACK, archive);
        (job.m_kLongName, job.m_kParam, job.overWrite) = (folder, caller, overWrite);
        return job;
    }

    // The result is a manifest, or a slot; none when it is damaged. The parameter is a SharedFloat with the progress.

    public static RS_JobWorkerResource DeManifestBytes(byte[] bytes) => MakeReader(JobKind.DE_MANIFEST, "", bytes);
    public static RS_JobWorkerResource DeManifestPtr(string path) => MakeReader(JobKind.DE_MANIFEST_PTR, path, []);
    public static RS_JobWorkerResource DeManifestIndexPtr(string slotName) => MakeReader(JobKind.DE_MANIFESTINDEX_PTR, slotName, []);

    static RS_JobWorkerResource MakeReader(JobKind kind, string path, byte[] bytes) {
        var job = Make(kind, path, bytes);
        job.m_kParam = new SharedFloat();
        return job;
    }

    static RS_JobWorkerResource Make(JobKind kind, string path, byte[]? bytes = null) {
        var job = HObjectPool<RS_JobWorkerResource>.Pop();
        (job.m_eKind, job.m_kPath, job.m_kBytes, job.m_iFrameMs) = (kind, path, bytes ?? [], 0);
        return job;
    }

    public override void Action() {
        m_eState = JobState.WORK;
        try {
            m_kResult = m_eKind switch {
                JobKind.GETDOWNSIZE => GetDownFileSize(ref m_kRemoteMeta, Stop) ? true : throw new IOException("the server doesn't tell how long the file is"),
                JobKind.VERIFICATION or JobKind.WRITEFILE => true,
                JobKind.READFILE => File.ReadAllBytes(m_kPath),
                JobKind.SAVEBYTEFIlE => Save(),
                JobKind.UNZIPPACK => UnZipFiles(),
                JobKind.DE_MANIFEST => DeSerializeManifest(),
                JobKind.DE_MANIFEST_PTR => ResourceManifest.LoadManifestSlot(m_kPath),
                JobKind.DE_MANIFESTINDEX_PTR => ResourceManifest.LoadSlotManifestIndex(m_kPath, (SharedFloat?)m_kParam),
                _ => throw new InvalidOperationException($"No job does {m_eKind}")
            };
            m_eState = m_kResult is null or false ? JobState.FAIL : JobState.FINISH;
        } catch (Exception e) {
            GS_Debug.LogError($"JobDefine [{m_eKind}] Failed. {m_kPath} Exception {e.Message} stack {e.StackTrace}");
            m_kResult = e.Message;
            m_eState = ++m_iRetry > m_iMaxRetry ? JobState.FAIL : JobState.FAIL_AGAIN;
        }
    }

    CancellationToken Stop => m_kCancellationTokenSource?.Token ?? default;

    /// <summary>False when no server tells.</summary>
    public static bool GetDownFileSize(ref RemoteMeta source, CancellationToken stop = default) {
        string url = source.GetDownLoadUrl();
        try {
            using var limit = CancellationTokenSource.CreateLinkedTokenSource(stop);
            limit.CancelAfter(TimeSpan.FromSeconds(AskSeconds));
            using var answer = HttpRequestUtils.ReqDataAsync(url, null, limit.Token).GetAwaiter().GetResult();
            if (answer.IsSuccessStatusCode && answer.Content.Headers.ContentLength is > 0 and var length) {
                source.size = length;
                return true;
            }
        } catch (Exception e) when (e is HttpRequestException or OperationCanceledException) { GS_Debug.LogError("{0}获取大小失败：{1}", url, e.Message); }
        return false;
    }

    object Save() {
        RS_JobFileWorker.SaveBytesFile(m_kPath, m_kBytes);
        return true;
    }

    /// <summary>Writes a text into the folder of preferences; where content is read from its source files, the name is a path of its own.</summary>
    public static void DesSaveFile(string fileName, string text, bool des) {
        string path = AppConst.UseResources ? fileName : AppConst.desPath + fileName;
        try {
            Directory.CreateDirectory(AppConst.desPath);
            RS_JobFileWorker.SaveBytesFile(path, Encoding.UTF8.GetBytes(text));
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            Log.Error($"{path} can't be written: {e.Message}");
        }
    }

    // What is stored is unpacked, so that it can be read in place.
    ResourceManifest? DeSerializeManifest() {
        var manifest = AssetManifestTools.DeserializeFormBinary(m_kBytes, out byte[] raw, (SharedFloat?)m_kParam);
        if (manifest != null) RS_JobFileWorker.SaveBytesFile(AppConst.BundleManifestPath, raw);
        return manifest;
    }

    // One at a time in a folder.
    object UnZipFiles() {
        Directory.CreateDirectory(m_kLongName);
        using var mine = LockFolder();
        if (mine == null) return false;
        int failed = ZipUtils.UnZip(m_kPath, m_kLongName, overWrite);
        if (failed > 0) Log.Error($"file unzip fail {m_kPath}: {failed} files");
        return failed == 0;
    }

    // A lock that a crash has left is nobody's, and opens.
    FileStream? LockFolder() {
        for (int i = 0; i < LockTries && !Stop.IsCancellationRequested; i++) {
            try {
                string file = Path.Combine(m_kLongName, DirLock);
                return new FileStream(file, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None, 1, FileOptions.DeleteOnClose);
            } catch (IOException e) when (!FileFault.IsDiskFullError(e)) { Stop.WaitHandle.WaitOne(LockPause); }
        }
        Log.Error("Timeout waiting for dir lock");
        return null;
    }

    public override partial void Renew();
    public override void RecycleToPool() => HObjectPool<RS_JobWorkerResource>.Push(this);
}
