using System.Collections.Concurrent;
using Kestrix.Logging;

namespace Kestrix.Core.IO;

/// <summary>One named background thread that runs what any thread posts to it.</summary>
public abstract class SingleThreadEventExecutor : AbstractScheduledEventExecutor {
    const int NotStarted = 1, Started = 2, ShuttingDown = 3, Terminated = 5;
    const int TasksBetweenClockReads = 64;

    static readonly IRunnable WAKEUP_TASK = new NoOpRunnable();

    readonly ConcurrentQueue<IRunnable> taskQueue = new();
    readonly Thread thread;
    volatile int executionState = NotStarted;
    readonly PreciseTimeSpan preciseBreakoutInterval;
    PreciseTimeSpan lastExecutionTime;
    readonly AutoResetEvent emptyEvent = new(false);
    int sleeping;
    readonly ExecutorTaskScheduler scheduler;
    readonly TaskCompletionSource terminationCompletionSource = new();
    PreciseTimeSpan gracefulShutdownStartTime;
    PreciseTimeSpan gracefulShutdownQuietPeriod;
    PreciseTimeSpan gracefulShutdownTimeout;
    long _frameTimeSeconds;

    protected SingleThreadEventExecutor(string? name, TimeSpan breakoutInterval) {
        preciseBreakoutInterval = PreciseTimeSpan.FromTimeSpan(breakoutInterval);
        scheduler = new ExecutorTaskScheduler(this);
        thread = new Thread(ThreadEntry) {
            Name = string.IsNullOrEmpty(name) ? "KestrixSingleThreadEventExecutor worker" : name,
            IsBackground = true,
        };
        thread.Start();
    }

    /// <summary>Runs asynchronous work on this loop; what awaits inside resumes here.</summary>
    public TaskScheduler Scheduler => scheduler;

    /// <summary>Completes when the loop has ended; fails when it crashed.</summary>
    public Task TerminationCompletion => terminationCompletionSource.Task;

    /// <summary>Unix time at the start of the current batch of work; 0 before the first.</summary>
    public long FrameTimeSeconds => Interlocked.Read(ref _frameTimeSeconds);

    public override bool InEventLoop => IsInEventLoop(Thread.CurrentThread);

    public bool IsInEventLoop(Thread other) => other == thread;

    public bool IsShuttingDown => executionState > Started;

    internal int State => executionState;

    /// <summary>Never refuses; after the loop has ended the task never runs.</summary>
    public override void ExecuteAsync(IRunnable task) {
        taskQueue.Enqueue(task);
        if (InEventLoop) return;
        // A loop on its way to sleep either sees the task or is seen here.
        Interlocked.MemoryBarrier();
        if (Volatile.Read(ref sleeping) != 0 && Interlocked.Exchange(ref sleeping, 0) != 0) emptyEvent.Set();
    }

    public Task ShutdownGracefullyAsync(TimeSpan quietPeriod, TimeSpan timeout) {
        if (IsShuttingDown) return TerminationCompletion;

        // Written before the state changes, so that the loop sees them when it sees the change.
        gracefulShutdownQuietPeriod = PreciseTimeSpan.FromTimeSpan(quietPeriod);
        gracefulShutdownTimeout = PreciseTimeSpan.FromTimeSpan(timeout);
        while (true) {
            int old = executionState;
            if (old > Started) return TerminationCompletion;
            if (Interlocked.CompareExchange(ref executionState, ShuttingDown, old) != old) continue;
            ExecuteAsync(WAKEUP_TASK);
            return TerminationCompletion;
        }
    }

    void ThreadEntry() {
        Log.Info($"thread started, id: {Environment.CurrentManagedThreadId}, name: {thread.Name}");
        SetCurrentExecutor();
        scheduler.RunLoop(Loop);
    }

    void Loop() {
        try {
            Interlocked.CompareExchange(ref executionState, Started, NotStarted);
            while (!ConfirmShutdown()) RunAllTasks(preciseBreakoutInterval);
            CleanupAndTerminate();
        } catch (Exception e) {
            Log.Exception(e, $"{thread.Name}: execution loop failed");
            executionState = Terminated;
            terminationCompletionSource.TrySetException(e);
        }
    }

    /// <summary>One batch of work, up to the interval.</summary>
    bool RunAllTasks(PreciseTimeSpan interval) {
        FetchFromScheduledTaskQueue();
        IRunnable? task = PollTask();
        if (task == null) return false;

        UpdateFrameTime();
        PreciseTimeSpan deadline = PreciseTimeSpan.Deadline(interval);
        for (int run = 1; ; run++) {
            SafeExecute(task);
            if (run % TasksBetweenClockReads == 0) {
                lastExecutionTime = PreciseTimeSpan.FromStart;
                if (lastExecutionTime >= deadline) return true;
            }
            task = PollTask();
            if (task == null) break;
        }
        lastExecutionTime = PreciseTimeSpan.FromStart;
        return true;
    }

    /// <summary>
    /// All work there is; only while shutting down, when nothing waits any more. What is queued now runs in any case, what comes of it
    /// only within the time-out: work may post itself again for ever.
    /// </summary>
    bool RunAllTasks() {
        FetchFromScheduledTaskQueue();
        int queued = taskQueue.Count;
        IRunnable? task = PollTask();
        if (task == null) return false;

        for (int run = 0; task != null; run++, task = PollTask()) {
            if (run % TasksBetweenClockReads == 0) UpdateFrameTime();
            SafeExecute(task);
            if (run >= queued && PreciseTimeSpan.FromStart - gracefulShutdownStartTime > gracefulShutdownTimeout) break;
        }
        lastExecutionTime = PreciseTimeSpan.FromStart;
        return true;
    }

    void UpdateFrameTime() => Interlocked.Exchange(ref _frameTimeSeconds, DateTimeOffset.UtcNow.ToUnixTimeSeconds());

    void FetchFromScheduledTaskQueue() {
        if (ScheduledTaskQueue.Count == 0) return;
        PreciseTimeSpan now = PreciseTimeSpan.FromStart;
        while (PollScheduledTask(now) is { } task) taskQueue.Enqueue(task);
    }

    /// <summary>The next task; the only place where the loop blocks.</summary>
    IRunnable? PollTask() {
        if (taskQueue.TryDequeue(out IRunnable? task) || IsShuttingDown) return task;

        int wait = Timeout.Infinite;
        if (ScheduledTaskQueue.Peek() is { } next) {
            wait = (int)Math.Clamp(Math.Ceiling((next.Deadline - PreciseTimeSpan.FromStart).ToTimeSpan().TotalMilliseconds), 0, int.MaxValue - 1);
        }
        Interlocked.Exchange(ref sleeping, 1);
        if (taskQueue.IsEmpty) emptyEvent.WaitOne(wait);
        // Left set by a producer that came too late to wake anybody, the event costs one empty round.
        Volatile.Write(ref sleeping, 0);
        // A batch goes on after a wait, however long that was.
        UpdateFrameTime();
        taskQueue.TryDequeue(out task);
        return task;
    }

    /// <summary>True when the loop shall end now.</summary>
    bool ConfirmShutdown() {
        if (!IsShuttingDown) return false;
        CancelScheduledTasks();
        if (gracefulShutdownStartTime == PreciseTimeSpan.Zero) gracefulShutdownStartTime = PreciseTimeSpan.FromStart;

        PreciseTimeSpan now = PreciseTimeSpan.FromStart;
        bool ranWork = RunAllTasks();
        if (now - gracefulShutdownStartTime > gracefulShutdownTimeout) {
            Log.Warn($"A graceful shutdown took too long. {gracefulShutdownTimeout.ToTimeSpan().TotalMilliseconds} ms");
            return true;
        }
        if (ranWork) return false;
        if (now - lastExecutionTime > gracefulShutdownQuietPeriod) return true;
        Thread.Sleep(100);
        return false;
    }

    void CleanupAndTerminate() {
        executionState = Terminated;
        if (!taskQueue.IsEmpty) Log.Warn($"An event executor terminated with non-empty task queue ({taskQueue.Count})");
        terminationCompletionSource.TryComplete();
    }

    sealed class NoOpRunnable : IRunnable {
        public void Run() { }
    }
}
