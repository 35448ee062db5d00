using System.Collections.Concurrent;
using Engine;
using static Vexmoor.MuliThreadJobWork.MJ_JobDefine;

namespace Vexmoor.MuliThreadJobWork;

/// <summary>Runs queued jobs on the thread pool, at most so many at once, with a pause after each.</summary>
public class MJ_JobScheduling : IDisposable {
    readonly int m_iMaxConcurrency;
    readonly CancellationTokenSource m_kCancellationTokenSource = new();
    readonly CancellationToken stopped;
    ConcurrentQueue<MJ_JobWorker>? m_kFinishQueue;
    int m_iNumThreads;

    public MJ_JobScheduling(int iMaxConcurrency, bool bAutoMaxThreads) {
        Log.Info($"MJ_JobScheduling init with max concurrency:{iMaxConcurrency}");
        m_iMaxConcurrency = iMaxConcurrency;
        stopped = m_kCancellationTokenSource.Token;
        if (!bAutoMaxThreads) ThreadPool.SetMaxThreads(iMaxConcurrency, iMaxConcurrency);
    }

    /// <summary>Workers that run or are about to.</summary>
    internal int Workers => Volatile.Read(ref m_iNumThreads);

    /// <summary>Where jobs go that are done.</summary>
    public virtual void SetFinishQueue(ConcurrentQueue<MJ_JobWorker> queue) => m_kFinishQueue = queue;

    /// <summary>Starts workers on the queue: high priority may take every free place, low priority half of them.</summary>
    public void Join(ConcurrentQueue<MJ_JobWorker> queue, bool isHigh) {
        int free = m_iMaxConcurrency - Workers;
        int count = free < 2 || isHigh ? free : free / 2;
        if (queue.IsEmpty || stopped.IsCancellationRequested) return;
        for (; count > 0; count--) {
            Interlocked.Increment(ref m_iNumThreads);   // from now on: it takes a place before the pool starts it
            ThreadPool.UnsafeQueueUserWorkItem(DoWork, queue, preferLocal: false);
        }
    }

    /// <summary>Lets every worker finish the job in hand. Queued jobs stay queued.</summary>
    public void Stop() {
        m_kCancellationTokenSource.Cancel();
        while (Workers > 0) Thread.Sleep(1);
    }

    public void Dispose() {
        Stop();
        m_kCancellationTokenSource.Dispose();
        m_kFinishQueue?.Clear();
        m_kFinishQueue = null;
    }

    void DoWork(ConcurrentQueue<MJ_JobWorker> queue) {
        try {
            while (!stopped.IsCancellationRequested && queue.TryDequeue(out var job)) {
                int pause = Run(job, queue);
                if (pause > 0) stopped.WaitHandle.WaitOne(pause);
            }
        } finally {
            Interlocked.Decrement(ref m_iNumThreads);
        }
    }

    /// <summary>Runs one job and sends it on. Afterwards it may belong to somebody else; the answer is its pause.</summary>
    int Run(MJ_JobWorker job, ConcurrentQueue<MJ_JobWorker> queue) {
        var cancellation = CancellationTokenSource.CreateLinkedTokenSource(stopped);
        job.m_kCancellationTokenSource = cancellation;
        string name = job.GetType().Name;
        Log.Info($"[QaPatchTrace] action begin type={name}");
        try {
            job.Action();
            Log.Info($"[QaPatchTrace] action returned type={name} state={job.m_eState}");
        } catch (Exception e) {
            Log.Error($"Error  {e.Message}  {e.StackTrace}");
            job.SetError(e);                            // last: whoever waits for the job goes on at once
        }
        job.m_kCancellationTokenSource = null;
        cancellation.Dispose();

        int pause = job.m_iFrameMs;
        switch (job.m_eState) {
            case JobState.Suspend: break;
            case JobState.FAIL_AGAIN: queue.Enqueue(job); break;
            default: m_kFinishQueue?.Enqueue(job); break;
        }
        return pause;
    }
}
