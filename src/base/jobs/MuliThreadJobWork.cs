using System.Collections.Concurrent;
using Engine;
using Vexmoor.Base;
using static Vexmoor.MuliThreadJobWork.MJ_JobDefine;

namespace Vexmoor.MuliThreadJobWork;

/// <summary>
/// Takes blocking work from the main thread and brings each finished job back to it. Jobs may be added
/// from any thread; whoever owns the frame calls <see cref="Update"/>.
/// </summary>
public class MuliThreadJobWork : Singleton<MuliThreadJobWork> {
    const int HighPriority = 65535;
    const int LowPriority = 1;

    /// <summary>Takes the queue's own errors.</summary>
    public static Action<string> DebugError = Console.WriteLine;

    readonly ConcurrentQueue<MJ_JobWorker> m_kJobs = new();
    readonly ConcurrentQueue<MJ_JobWorker> m_highJobs = new();
    readonly ConcurrentQueue<MJ_JobWorker> m_kFinish = new();
    readonly ConcurrentDictionary<int, Action<MJ_JobWorker>> m_kFinishCallBack = new();
    readonly ConcurrentDictionary<int, MJ_JobWorker> m_kJobDic = new();
    readonly ConcurrentDictionary<int, JobGroup> groups = new();
    readonly List<MJ_JobScheduling> replaced = [];      // by another Init; they still finish their queue
    MJ_JobScheduling? m_kWorker;
    int m_iCallBackMax = 16;
    bool qaLoggedPendingJob;

    /// <summary>Starts the workers: how many jobs run at once, and how many are delivered a frame.</summary>
    public void Init(int iMaxConcurrency, int iCallBackLimit) {
        if (m_kWorker != null) replaced.Add(m_kWorker);
        m_iCallBackMax = iCallBackLimit;
        m_kWorker = new MJ_JobScheduling(iMaxConcurrency, true);
        m_kWorker.SetFinishQueue(m_kFinish);
        base.Init();
    }

    /// <summary>Queues a job; the callback gets it on the main thread once it is done.</summary>
    public void AddJob(MJ_JobWorker kJob, Action<MJ_JobWorker> kCall, bool isHigh) {
        if (!m_kFinishCallBack.TryAdd(kJob.m_iGuid, kCall))
            DebugError.Tell($"[MuliThreadJobWork] Callback with GUID {kJob.m_iGuid} already exists");
        AddJob(kJob, isHigh);
    }

    public void AddJob(MJ_JobWorker kJob, bool isHigh) {
        kJob.m_eState = JobState.WAIT;
        kJob.m_kWorkException = null;
        kJob.m_priority = isHigh ? HighPriority : LowPriority;
        if (!m_kJobDic.TryAdd(kJob.m_iGuid, kJob))
            DebugError.Tell($"[MuliThreadJobWork] Job with GUID {kJob.m_iGuid} already exists");
        (isHigh ? m_highJobs : m_kJobs).Enqueue(kJob);
    }

    /// <summary>Queues the jobs; the callback runs once, with the job that was the last to end.</summary>
    public void AddMultiJob(List<MJ_JobWorker> jobList, Action<MJ_JobWorker> call, bool isHigh) =>
        AddGroup(jobList, null, null, call, isHigh);

    /// <summary>Queues the jobs; call gets each of them, endCall runs just before the last of these calls.</summary>
    public void AddMultiJob(List<MJ_JobWorker> jobList, Action<MJ_JobWorker> call, Action endCall, bool isHigh) =>
        AddGroup(jobList, call, endCall, null, isHigh);

    /// <summary>Queues the jobs without a callback; the list goes to the list pool.</summary>
    public void AddMultiJobCallback(List<MJ_JobWorker> jobList, bool isHigh) {
        foreach (var job in jobList) AddJob(job, isHigh);
        ListPool<MJ_JobWorker>.Push(jobList);
    }

    public MJ_JobWorker? GetJobByGuid(int guid) => m_kJobDic.GetValueOrDefault(guid);

    /// <summary>Once a frame: delivers finished jobs, within the limit, and hands waiting ones to the workers.</summary>
    public void Update() {
        if (!qaLoggedPendingJob && !(m_highJobs.IsEmpty && m_kJobs.IsEmpty)) {
            qaLoggedPendingJob = true;
            Log.Info($"[QaPatchTrace] job pump high={m_highJobs.Count} low={m_kJobs.Count} workerReady={m_kWorker != null}");
        }
        for (int delivered = 0; delivered < m_iCallBackMax && m_kFinish.TryDequeue(out var job); delivered++)
            try { TriggerCallBack(job); }
            finally { if (!m_kJobDic.ContainsKey(job.m_iGuid)) job.RecycleToPool(); }           // its callback may have queued it again

        if (!m_highJobs.IsEmpty) m_kWorker?.Join(m_highJobs, true);
        else if (!m_kJobs.IsEmpty) m_kWorker?.Join(m_kJobs, false);
    }

    /// <summary>Ends the workers and forgets every job that waits for them or for delivery.</summary>
    public void Stop() {
        StopWorkers();
        Forget(m_kJobs);
        Forget(m_highJobs);
        Forget(m_kFinish);
        DropReplaced();
    }

    /// <summary>Ends the workers and forgets all jobs. Init may follow.</summary>
    public override void Uninit() {
        StopWorkers();                                  // first, so that no running job is recycled
        foreach (var job in m_kJobDic.Values) job.RecycleToPool();
        m_kJobDic.Clear();
        m_kFinishCallBack.Clear();
        groups.Clear();
        m_kJobs.Clear();
        m_highJobs.Clear();
        m_kFinish.Clear();
        DropReplaced();
        m_kWorker?.Dispose();
        m_kWorker = null;
        base.Uninit();
    }

    void StopWorkers() {
        m_kWorker?.Stop();
        foreach (var old in replaced) old.Stop();
    }

    /// <summary>Only after the finished jobs were forgotten: it empties their queue, which all workers share.</summary>
    void DropReplaced() {
        foreach (var old in replaced) old.Dispose();
        replaced.Clear();
    }

    void AddGroup(List<MJ_JobWorker> jobList, Action<MJ_JobWorker>? each, Action? end, Action<MJ_JobWorker>? last, bool isHigh) {
        if (jobList.Count == 0) {                       // a job that is done already ends the group with the next Update
            var nothing = new MJ_JobWorker();
            nothing.SetFinish();
            groups.TryAdd(nothing.m_iGuid, new JobGroup(1, null, end, last));
            m_kFinish.Enqueue(nothing);
            return;
        }
        var group = new JobGroup(jobList.Count, each, end, last);
        foreach (var job in jobList) {
            if (!groups.TryAdd(job.m_iGuid, group))
                DebugError.Tell($"[MuliThreadJobWork] Callback with GUID {job.m_iGuid} already exists");
            AddJob(job, isHigh);
        }
    }

    bool TriggerCallBack(MJ_JobWorker kJob) {
        m_kJobDic.TryRemove(kJob.m_iGuid, out _);
        bool called = m_kFinishCallBack.TryRemove(kJob.m_iGuid, out var callback);
        bool grouped = groups.TryRemove(kJob.m_iGuid, out var group);
        if (!called && !grouped) return false;

        var error = kJob.m_kWorkException;
        if (error != null) DebugError.Tell(error.ToString());
        else callback.Tell(kJob);
        group?.Deliver(kJob, error == null);
        return true;
    }

    void Forget(ConcurrentQueue<MJ_JobWorker> queue) {
        while (queue.TryDequeue(out var job)) {
            m_kJobDic.TryRemove(job.m_iGuid, out _);
            m_kFinishCallBack.TryRemove(job.m_iGuid, out _);
            groups.TryRemove(job.m_iGuid, out _);
            job.RecycleToPool();
        }
    }

    /// <summary>Jobs that end together. One that threw counts as well, or the end would never come.</summary>
    sealed class JobGroup(int left, Action<MJ_JobWorker>? each, Action? end, Action<MJ_JobWorker>? last) {
        public void Deliver(MJ_JobWorker job, bool ran) {
            if (--left == 0) {
                end.Tell();
                last.Tell(job);
            }
            if (ran) each.Tell(job);
        }
    }
}
