/*
 * Drives the MuliThreadJobWork queue with small jobs whose behaviour each test passes in as a
 * delegate. Workers run the jobs on other threads, while callbacks come from queue.Update, which
 * the tests call themselves or through Pump. The constructor collects the queue's errors in
 * problems and sets the queue up; Dispose takes it down before the engine base class ends.
 */
using System.Collections;
using System.Collections.Concurrent;
using Engine;
using Engine.Tests;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using static Vexmoor.MuliThreadJobWork.MJ_JobDefine;

namespace Base.Tests;

public sealed class JobTests : EngineTest {
    sealed class Job : MJ_JobWorker {
        public Action<Job> Work = static job => job.SetFinish();
        public int Runs;

        /// <summary>
        /// Counts before calling Work, so a delegate that reads Runs sees 1 on the first run. The
        /// increment is interlocked because the test thread reads the number too.
        /// </summary>
        public override void Action() {
            m_iFrameMs = 0;
            Interlocked.Increment(ref Runs);
            Work(this);
        }

        /// <summary>
        /// Pushed as it is, with Work still set, so whoever pops a job has to set Work again.
        /// </summary>
        public override void RecycleToPool() => HObjectPool<Job>.Push(this);
    }

    readonly MuliThreadJobWork queue = MuliThreadJobWork.Instance;
    readonly List<string> problems = [];

    public JobTests() {
        MuliThreadJobWork.DebugError = problems.Add;
        queue.Init(8, 16);
    }

    public override void Dispose() {
        queue.Uninit();
        base.Dispose();
    }

    /// <summary>
    /// Updates before it asks, so what a callback has just changed is seen in the same round.
    /// </summary>
    bool Pump(Func<bool> done) => App.RunUntil(() => { queue.Update(); return done(); });

    static List<MJ_JobWorker> Jobs(int count, Action<Job>? work = null) =>
        [.. Enumerable.Range(0, count).Select(_ => work == null ? new Job() : new Job { Work = work })];

    [Fact]
    public void Finished_jobs_are_delivered_in_portions() {
        int delivered = 0;
        var jobs = Jobs(40);
        foreach (var job in jobs) queue.AddJob(job, _ => delivered++, true);
        queue.Update();
        // Only when all 40 have finished is the portion limited by the 16 given to Init and not by
        // how fast the workers are: 16, 16, then the last 8.
        Waiting.Until(() => jobs.All(j => j.IsWorkSucFinish()));
        queue.Update();
        Assert.Equal(16, delivered);
        queue.Update();
        Assert.Equal(32, delivered);
        Assert.True(Pump(() => delivered == 40));
        Assert.Null(queue.GetJobByGuid(jobs[0].m_iGuid));
    }

    /// <summary>
    /// High priority may fill all 8 places at once, while low priority gets half of them, 4. Half
    /// of a single place would be none, so there it still gets one.
    /// </summary>
    [Theory]
    [InlineData(8, true, 8)]
    [InlineData(8, false, 4)]
    [InlineData(1, false, 1)]
    public void Workers_count_from_the_moment_they_are_queued(int places, bool isHigh, int workers) {
        using var gate = new ManualResetEventSlim();
        var scheduling = new MJ_JobScheduling(places, true);
        scheduling.SetFinishQueue(new());
        // The gate holds every job, so no worker can end and the counts do not depend on timing.
        var waiting = new ConcurrentQueue<MJ_JobWorker>(Jobs(50, job => { gate.Comes(); job.SetFinish(); }));
        scheduling.Join(waiting, isHigh);
        Assert.Equal(workers, scheduling.Workers);
        for (int i = 0; i < 20; i++) scheduling.Join(waiting, isHigh);
        Assert.Equal(places, scheduling.Workers);       // never more, however long the pool takes to start them
        // Opened before Dispose, so that the held jobs can finish.
        gate.Set();
        scheduling.Dispose();
    }

    [Fact]
    public void Low_priority_waits_until_no_high_priority_job_is_queued() {
        queue.Uninit();
        // With a single place the jobs run one after the other; with eight they could run side by
        // side and the order would be chance.
        queue.Init(1, 16);
        var order = new ConcurrentQueue<string>();
        queue.AddJob(new Job { Work = job => { order.Enqueue("low"); job.SetFinish(); } }, false);
        queue.AddJob(new Job { Work = job => { order.Enqueue("high"); job.SetFinish(); } }, true);
        Assert.True(Pump(() => order.Count == 2));
        Assert.Equal(["high", "low"], order);
    }

    [Fact]
    public void A_job_is_tried_again_until_it_says_otherwise() {
        int delivered = 0, runs = 0;
        // Runs 1 and 2 ask for another try and run 3 finishes, so it is delivered once, after
        // three runs.
        var job = new Job { Work = job => job.m_eState = job.Runs < 3 ? JobState.FAIL_AGAIN : JobState.FINISH };
        queue.AddJob(job, done => { delivered++; runs = ((Job)done).Runs; }, false);
        var parked = new Job { Work = job => job.SetSuspend() };
        // A suspended job must not be delivered; the 100 would make a wrong delivery stand out in
        // the sum.
        queue.AddJob(parked, _ => delivered += 100, false);
        Assert.True(Pump(() => delivered > 0 && parked.Runs > 0));
        // Gives the suspended job further frames in which it could wrongly run again. It does not,
        // and the queue still knows it by its id.
        App.RunFrames(3);
        queue.Update();
        Assert.Equal((1, 3, 1), (delivered, runs, parked.Runs));
        Assert.Same(parked, queue.GetJobByGuid(parked.m_iGuid));
    }

    [Fact]
    public void A_callback_may_queue_its_job_again() {
        var log = new List<string>();
        using var mayEnd = new ManualResetEventSlim();
        var job = new Job();
        queue.AddJob(job, _ => {
            log.Add("first");
            // Set before the job is queued, since a worker may start it right away. The event
            // keeps this second run under way while the test takes another job from the pool.
            job.Work = again => { mayEnd.Comes(); again.SetFinish(); };
            queue.AddJob(job, _ => log.Add("second"), true);
        }, true);
        Assert.True(Pump(() => log.Count == 1));
        var other = HObjectPool<Job>.Pop();
        Assert.NotSame(job, other);                     // it is still under way, so nobody else may get it
        other.Work = static job => job.SetFinish();     // the pool gives back what an earlier test has left in it
        queue.AddJob(other, _ => log.Add("other"), true);
        mayEnd.Set();
        Assert.True(Pump(() => log.Count == 3));
        // Sorted, because "other" and "second" may arrive in either order.
        Assert.Equal(["first", "other", "second"], log.Order(StringComparer.Ordinal));
        Assert.Empty(problems);
    }

    [Fact]
    public void A_group_without_jobs_ends_with_the_next_update() {
        var log = new List<string>();
        queue.AddMultiJob([], _ => log.Add("last"), true);
        queue.AddMultiJob([], _ => log.Add("each"), () => log.Add("end"), true);
        // Nothing is called from within AddMultiJob, even for an empty list; the callbacks come
        // with Update, and "each" has no job to be called for.
        Assert.Empty(log);
        queue.Update();
        Assert.Equal(["last", "end"], log);
    }

    [Fact]
    public void A_group_ends_even_when_some_of_its_jobs_throw() {
        var log = new List<string>();
        var jobs = Jobs(3);
        ((Job)jobs[1]).Work = _ => throw new InvalidOperationException("on purpose");
        // The two jobs that succeed bring an "each", the one that throws does not, and "end" comes
        // all the same.
        queue.AddMultiJob(jobs, _ => log.Add("each"), () => log.Add("end"), true);
        // This overload calls back once for the whole group, even though both jobs throw. Together
        // with the job above that makes three problems.
        queue.AddMultiJob(Jobs(2, _ => throw new InvalidOperationException("on purpose")), _ => log.Add("all failed"), true);
        Assert.True(Pump(() => log.Count == 4));
        Assert.Equal(["all failed", "each", "each", "end"], log.Order(StringComparer.Ordinal));
        Assert.Equal(3, problems.Count);
        Assert.All(problems, p => Assert.StartsWith("System.InvalidOperationException: on purpose", p));
        App.RunFrames(1);
        Assert.All(Errors, e => Assert.StartsWith("Error  on purpose  ", e));
        Errors.Clear();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_routine_that_waits_for_a_job_goes_on_when_it_ended(bool fails) {
        // One case throws before SetFinish is reached; the waiting routine must go on then as well
        // and not wait for ever.
        var job = new Job { Work = job => { if (fails) throw new Exception("on purpose"); job.SetFinish(); } };
        bool over = false;
        queue.AddJob(job, true);
        CoroutineManager.Instance.StartRoutine(WaitForIt());
        Assert.True(Pump(() => over));
        App.RunFrames(1);
        Errors.Clear();

        IEnumerator WaitForIt() {
            yield return job;
            over = true;
        }
    }

    [Fact]
    public void The_end_stops_what_runs_and_forgets_the_rest() {
        bool cancelled = false;
        // WaitOne returns true when the token is cancelled and false when time runs out, so the
        // flag tells a real cancellation from a mere end.
        var running = new Job { Work = job => { cancelled = job.m_kCancellationTokenSource!.Token.WaitHandle.WaitOne(Waiting.Longest); job.SetFinish(); } };
        // If this were ever delivered it would set the flag back, which the last check, after one
        // more Update, would notice.
        queue.AddJob(running, _ => cancelled = false, true);
        queue.Update();
        Waiting.Until(() => running.Runs == 1);
        queue.Init(2, 16);                              // the old workers still belong to the queue
        queue.AddJob(new Job(), false);
        queue.Uninit();
        Assert.True(cancelled);
        // The job's own last act was SetFinish, so WAIT shows that it was reset after its worker
        // had ended.
        Assert.Equal(JobState.WAIT, running.m_eState);
        Assert.Null(queue.GetJobByGuid(running.m_iGuid));
        queue.Update();
        Assert.True(cancelled);
    }

    [Fact]
    public void Stopping_also_forgets_what_replaced_workers_have_finished() {
        var job = new Job();
        queue.AddJob(job, _ => Assert.Fail("it was stopped"), true);
        queue.Update();
        // Finished but not yet delivered: Update is not called again, so the result belongs to the
        // workers that Init replaces, and Stop has to find it there.
        Waiting.Until(job.IsWorkSucFinish);
        queue.Init(2, 16);
        queue.Stop();
        Assert.Null(queue.GetJobByGuid(job.m_iGuid));
        Assert.True(job.m_bDisposed);
    }
}
