using System.Collections;
using Client.Content;
using Engine;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>
/// Fetches what the older layer misses: large files in pieces, small ones some at a time, those of a package in one request.
/// Who asks for a file that is on its way hears of its end too. Main thread.
/// </summary>
public sealed class DLoadingManager {
    const uint LargeFile = 5_000_000, SmallFile = 102_400;
    const int m_iBatchQueueThreshold = 32, MostOfBatch = 8;
    const float m_fBatchQueueWaitTime = 0.2f, DownloadTimeout = 30, DownloadStuckTime = 15;
    const int MaxRetryCount = 10, ReqTimeout = 30_000;

    static readonly Wait requestPause = Wait.RealSeconds(0.5f);

    public enum DownloadCheckType { Timeout, Stuck, Failed }
    public sealed record DownloadCheckResult(string Key, DownloadCheckType Type, FileMeta Meta, string Message);

    readonly Dictionary<string, DownloadTaskInfo> loading = [];                     // by where the file lies meanwhile
    readonly List<(FileMeta Meta, RemoteMeta Source)> m_kDownQueue = [];            // small ones
    readonly List<JobListener> listeners = [];
    float m_fUpdatePerSecond;
    double firstEnqueueTime;

    /// <summary>A file has come.</summary>
    public event Action<FileMeta>? Onfinish;

    /// <summary>The manifest can be read; with the server's version and bytes, if it has sent any.</summary>
    public event Action<AppVersion, byte[]?>? OnManifestReady;

    /// <summary>The list of packages has come.</summary>
    public event Action<string>? finishDynamicInfoAction;

    /// <summary>A download takes too long, or nothing comes.</summary>
    public event Action<DownloadCheckResult>? OnDownloadCheckResult;

    public DLoadingManager() => FileUtils.CreateDirectory(AppConst.ABPath);

    /// <summary><see cref="OnManifestReady"/> was told, or needn't be.</summary>
    public bool ready { get; private set; }

    /// <summary>It is known what there is.</summary>
    public bool IsReady() => AppConst.UseResources || ResourceManager.Instance.manifest != null;

    static string KeyOf(FileMeta meta) => FileMeta.Whole(meta.GetRemoteCachePath());

    public bool IsLoading(FileMeta meta) => loading.ContainsKey(KeyOf(meta));

    /// <summary>Calls off what is on its way: the next one may fetch the same files. Nobody hears of it.</summary>
    internal void Dispose() {
        foreach (var task in loading.Values) task.CallOff.Tell();
        loading.Clear();
        m_kDownQueue.Clear();
        listeners.Clear();
    }

    // ---- what there is ----

    /// <summary>Tells at the end of the frame that the manifest can be read.</summary>
    public void StartReqManifest(bool isUpdate) {
        ready = AppConst.UseResources;
        if (!ready) ResourceManager.Instance.Start(Prepare());
    }

    IEnumerator Prepare() {
        yield return Wait.EndOfFrame;
        ready = true;
        OnManifestReady.Tell(default, null);
    }

    /// <summary>Asks the network which packages there are, one server after another. The callback runs at the end, whether one has told or not.</summary>
    public void StartReqDynamicInfoFile(Action? whenEnded = null) {
        Log.Info("StartReqDynamicInfoFile");
        if (AppConst.UseResources) {
            ready = true;
            whenEnded.Tell();
            return;
        }
        Log.Info("start StartReqDynamicInfoFile");
        ResourceManager.Instance.Start(ReqDynamicInfoFile(whenEnded));
    }

    IEnumerator ReqDynamicInfoFile(Action? whenEnded) {
        string? text = null;
        for (int i = 0; i < MaxRetryCount && text == null; i++) {
            if (i > 0) yield return requestPause;
            yield return HttpRequestUtils.DownloadTextCoroutine([ResourceManager.GetDownDynamicInfoUrl()], (_, answer) => text = answer, ReqTimeout, 1);
            if (text == null) CdnNetManager.Instance.OnNetUnReachable(); else finishDynamicInfoAction.Tell(text);
        }
        whenEnded.Tell();
    }

    // ---- bundles ----

    /// <summary>True when a bundle is here with all that it needs. Else it fetches them, and calls back when all have ended.</summary>
    public bool CheckBundleLoadServer(AssetBundleInfo bundle, Action whenEnded) =>
        CheckBundleLoadServer(
            [.. ResourceManager.Instance.GetDependBundleInfo(bundle.abName ?? "").Prepend(bundle).Select(static one => new NeededBundle(one))], whenEnded);

    /// <summary>The same for bundles that are known already.</summary>
    internal bool CheckBundleLoadServer(IReadOnlyList<NeededBundle> bundles, Action whenEnded) {
        var missing = new List<(FileMeta Meta, string Slot)>();
        foreach (var one in bundles) if (one.Meta is { } meta && !ResourceManager.IsHere(meta)) missing.Add((meta, one.Info.slotKey!));
        int left = missing.Count;
        foreach (var (meta, slot) in missing) DownLoad(meta, slot, true, _ => { if (--left == 0) whenEnded.Tell(); });
        return missing.Count == 0;
    }

    /// <summary>Fetches a bundle that others have found missing or damaged. The callback runs at its end.</summary>
    public void ReDownLoad(AssetBundleInfo bundle, Action<FileMeta>? callback) => DoDownLoadBundle(bundle, true, callback);

    public void DownLoadAssetBundle(AssetBundleInfo bundle, bool isHigh) => DoDownLoadBundle(bundle, isHigh, null);
    public void DoDownLoadBundle(AssetBundleInfo bundle, bool high, Action<FileMeta>? callback) {
        if (bundle.GetFileMeta() is { } meta) DownLoad(meta, bundle.slotKey!, high, callback);
    }

    /// <summary>A file that all players need.</summary>
    public void LoadEx(FileMeta meta, bool high) => DownLoad(meta, AppConst.Common, high, null);

    /// <summary>What a file is asked for by; true when that is a package.</summary>
    public static bool GetRemoteDownKey(FileMeta meta, out string key) {
        bool isPackage = meta.pkgName.Length > 0;
        key = isPackage ? meta.pkgName : meta.GetLongName();
        return isPackage;
    }

    public void DownLoadFMetas(List<FileMeta> fileMetas, string slot) { foreach (var meta in fileMetas) DownLoad(meta, slot, false, null); }

    /// <summary>Fetches a file of a slot. The callback runs at its end; the record then says whether it is here.</summary>
    public void DownLoad(FileMeta meta, string slot, bool high, Action<FileMeta>? callback) {
        if (!Track(meta, callback)) return;
        bool isPackage = GetRemoteDownKey(meta, out string key);
        var source = new RemoteMeta { filename = key, variant = slot };
        if (isPackage) {
            // The slot may be that of a language that nobody speaks now.
            var others = (ResourceManager.Instance.GetSlotBySlotKey(slot) as AssetManifestSlot)?.GetFileMetasByPkgName(meta.pkgName) ?? [];
            List<FileMeta> files = [meta, .. others.Where(other => !ResourceManager.IsHere(other) && Track(other, null))];
            var job = RS_JobWorkerResource.DownLoad(source, files, OnDownFinish, true);
            foreach (var file in files) Note(file, job?.CallOff);
            Add(job, high);
        } else if (meta.len > LargeFile) Note(meta, RS_JobWorkerResource.DownLoadLarge(meta, source, high, OnDownFinish));
        else if (meta.len is 0 or >= SmallFile) Start(meta, source, high);
        else {
            if (m_kDownQueue.Count == 0) firstEnqueueTime = Time.Real;
            m_kDownQueue.Add((meta, source));
        }
    }

    JobDownloadFile? Start(FileMeta meta, RemoteMeta source, bool high) {
        var job = RS_JobWorkerResource.DownLoad(meta, source, OnDownFinish);
        Note(meta, job?.CallOff);
        Add(job, high);
        return job;
    }

    void Note(FileMeta meta, Action? callOff) { if (loading.TryGetValue(KeyOf(meta), out var task)) task.CallOff = callOff; }

    /// <summary>Fetches one file, whatever its size. Answers the job, by whose number others may hear of its progress.</summary>
    public static MJ_JobWorker? DoWorkOneJob(FileMeta meta, RemoteMeta source, Action<FileMeta>? callback, bool isHigh) {
        var job = RS_JobWorkerResource.DownLoad(meta, source, callback);
        Add(job, isHigh);
        return job;
    }

    static void Add(MJ_JobWorker? job, bool high) { if (job != null) MuliThreadJobWork.MuliThreadJobWork.Instance.AddJob(job, high); }

    /// <summary>Hears once a second how many percent of its files a job has, and 100 when it has ended.</summary>
    public void RegisterInvokeCall(MJ_JobWorker job, Action<int> action) => listeners.Add(new(job.m_iGuid, action));

    internal void OnDownLoadingProcess(int job, float part) { foreach (var listener in listeners) if (listener.Job == job) listener.Part = part; }

    void TellListeners() {
        foreach (var listener in listeners.ToArray()) {
            bool hasEnded = MuliThreadJobWork.MuliThreadJobWork.Instance.GetJobByGuid(listener.Job) == null;
            if (hasEnded) listeners.Remove(listener);
            listener.Action.Tell(hasEnded ? 100 : (int)(listener.Part * 100));
        }
    }

    // False when it is on its way already.
    bool Track(FileMeta meta, Action<FileMeta>? callback) {
        bool isNew = !loading.TryGetValue(KeyOf(meta), out var task);
        if (isNew) loading.Add(KeyOf(meta), task = new(meta));
        if (callback != null) task!.Callbacks.Add(callback);
        return isNew;
    }

    void OnDownFinish(FileMeta meta) {
        if (!loading.Remove(KeyOf(meta), out var task)) return;
        if (meta.loaded) Onfinish.Tell(meta); else Utils.Res_Debug.LogError($"Download file {meta.GetLongName()} failed");
        foreach (var callback in task.Callbacks) callback.Tell(meta);
    }

    // ---- single files ----

    public void ReqDownCdnFiles(string fileName, Action<int>? onProgress, Action<string>? onComplete, string? md5) =>
        ReqDownCdnFilesToPath(fileName, null, onProgress, onComplete, md5);

    /// <summary>
    /// Fetches a file by name into a folder, without one into that of the films. Progress is told in percent, the end with the path, or an empty one.
    /// </summary>
    public void ReqDownCdnFilesToPath(string fileName, string? savePath, Action<int>? onProgress, Action<string>? onComplete, string? md5) {
        if (string.IsNullOrEmpty(fileName)) {
            onProgress.Tell(-1);
            GS_Debug.LogError("can not down cdn file without filename");
            return;
        }
        string name = Path.GetFileName(fileName);
        var meta = new FileMeta { name = name, longName = name, md5 = md5 ?? "" };
        string folder = string.IsNullOrEmpty(savePath) ? AppConst.VideosPath : savePath;
        meta.SetLocalPathPrefix(folder);
        meta.ComeAs($"{MurmurHash.GetLowerHashCode($"{fileName}|{folder}"):x16}_{name}");       // others may have the same last name
        JobListener? listener = null;
        bool isNew = Track(meta, done => {
            if (listener == null || listeners.Remove(listener)) onProgress.Tell(100);
            onComplete.Tell(done.loaded ? done.GetLocalPersistentPath() : "");
        });
        var task = loading[KeyOf(meta)];
        if (isNew) task.Job = Start(meta, new RemoteMeta { filename = string.IsNullOrEmpty(md5) ? fileName : md5 }, true)?.m_iGuid;
        if (onProgress == null || task.Job is not { } job) return;
        listeners.Add(listener = new(job, onProgress) { Part = listeners.Find(other => other.Job == job)?.Part ?? 0 });
    }

    // ---- every frame ----

    public void Update(float dt) {
        if ((m_fUpdatePerSecond += dt) < 1) return;
        m_fUpdatePerSecond = 0;
        TellListeners();
        foreach (var (key, task) in loading.ToArray()) Check(key, task, Time.Real);
    }

    void Check(string key, DownloadTaskInfo task, double now) {
        float progress = task.Meta.GetDynamicResProcess();
        if (progress > task.LastProgress) (task.LastProgress, task.LastProgressTime) = (progress, now);
        if (task.IsTold || task.Meta.len == 0) return;  // how far one has come whose length nobody knows can't be told
        if (now - task.StartTime > DownloadTimeout) {
            task.IsTold = true;
            OnDownloadCheckResult.Tell(new(key, DownloadCheckType.Timeout, task.Meta, $"Download timeout: {key}   {DownloadTimeout}"));
        } else if (now - task.LastProgressTime > DownloadStuckTime) {
            task.LastProgressTime = now;
            OnDownloadCheckResult.Tell(new(key, DownloadCheckType.Stuck, task.Meta, "Download stuck: " + key));
        }
    }

    /// <summary>Small files start together, when there are enough of them or the first has waited a moment.</summary>
    public void EndUpdate() {
        if (m_kDownQueue.Count == 0 || m_kDownQueue.Count < m_iBatchQueueThreshold && Time.Real - firstEnqueueTime < m_fBatchQueueWaitTime) return;
        foreach (var batch in m_kDownQueue.Chunk(m_iBatchQueueThreshold)) {
            var jobs = new Queue<MJ_JobWorker>();
            foreach (var (meta, source) in batch) {
                if (RS_JobWorkerResource.DownLoad(meta, source, OnDownFinish) is not { } job) continue;
                Note(meta, job.CallOff);
                jobs.Enqueue(job);
            }
            for (int i = 0; i < MostOfBatch; i++) RunNext(jobs);
        }
        m_kDownQueue.Clear();
    }

    // More at once would be a burden for the server.
    static void RunNext(Queue<MJ_JobWorker> jobs) {
        if (jobs.TryDequeue(out var job)) MuliThreadJobWork.MuliThreadJobWork.Instance.AddMultiJob([job], _ => RunNext(jobs), true);
    }

    sealed class DownloadTaskInfo(FileMeta meta) {
        public readonly FileMeta Meta = meta;
        public readonly List<Action<FileMeta>> Callbacks = [];
        public readonly double StartTime = Time.Real;
        public double LastProgressTime = Time.Real;
        public float LastProgress;
        public bool IsTold;
        public Action? CallOff;
        public int? Job;                                // of a single file
    }

    sealed class JobListener(int job, Action<int> action) {
        public readonly int Job = job;
        public readonly Action<int> Action = action;
        public float Part;
    }
}
