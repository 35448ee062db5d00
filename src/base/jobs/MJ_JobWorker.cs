using Engine;
using Vexmoor.Base;
using static Vexmoor.MuliThreadJobWork.MJ_JobDefine;

namespace Vexmoor.MuliThreadJobWork;

/// <summary>
/// A piece of blocking work. A class derived from it does the work in <see cref="Action"/> on a worker
/// thread and leaves its state there. A routine can wait for it. The record is used again after its
/// callback, by another number: who still has the old one finds nothing.
/// </summary>
public partial class MJ_JobWorker : Wait, IPool, IDisposable, IRenewed {
    const int PauseAfterJob = 300;

    static int m_kGlobalGuid = -1;

    public volatile JobState m_eState = JobState.WAIT;
    public int m_priority;
    /// <summary>Tells a running job to stop; none while it does not run.</summary>
    public volatile CancellationTokenSource? m_kCancellationTokenSource;
    [Kept("it says whether anybody has the record")] public volatile bool m_bDisposed;
    public bool m_bSeq;
    public int m_iGuid { get; private set; } = Interlocked.Increment(ref m_kGlobalGuid);
    /// <summary>How long the worker rests after this job, in milliseconds.</summary>
    public int m_iFrameMs = PauseAfterJob;
    public volatile Exception? m_kWorkException;

    [Kept("whoever waits for the end may ask later in the frame")] int endedInFrame = -1;

    /// <summary>
    /// False once the job has finished, failed or was delivered. The last of these counts for the whole
    /// frame, in which the record may already carry the next job.
    /// </summary>
    public virtual bool keepWaiting =>
        m_eState is not (JobState.FINISH or JobState.FAIL) && !m_bDisposed && endedInFrame != Time.Frame;

    public sealed override bool IsOver(double gameTime, double realTime) => !keepWaiting;

    /// <summary>The work, on a worker thread.</summary>
    public virtual void Action() => SetFinish();

    public virtual void SetFinish() => m_eState = JobState.FINISH;

    public virtual void CancelJob() => m_eState = JobState.FINISH;

    public virtual void OnNetError() => m_eState = JobState.FAIL;

    public void SetError(Exception e) {
        m_kWorkException = e;
        m_eState = JobState.FAIL;
    }

    public void SetSuspend() => m_eState = JobState.Suspend;

    public bool IsReWork() => m_eState == JobState.FAIL_AGAIN;

    public bool IsWorkSucFinish() => m_eState == JobState.FINISH;

    public virtual partial void Renew();

    public virtual void Revive() => m_bDisposed = false;

    public virtual void Dispose() {
        if (m_bDisposed) return;
        m_bDisposed = true;
        endedInFrame = Time.Frame;
        Renew();
    }

    /// <summary>Gives the record back; a derived class names its own pool.</summary>
    public virtual void RecycleToPool() => HObjectPool<MJ_JobWorker>.Push(this);
}
