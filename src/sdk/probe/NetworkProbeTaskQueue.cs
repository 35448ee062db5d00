/*
 * Runs probes one at a time behind a bounded waiting list, and gives each caller a task for its
 * result. Enqueue wraps a request in a ProbeTask; when no worker is active it starts ProcessQueue
 * on the thread pool, which takes tasks until none is left and then ends. The queue, its flags and
 * the active count are touched only under _queueLock, while probes run outside it. A refusal, a
 * cancelled wait or an exception from a probe reaches the caller as an error result.
 */
using Engine;

namespace ZkNetProbe;

/// <summary>One probe at a time, in the order they were asked for, and few that wait. Any thread.</summary>
public sealed class NetworkProbeTaskQueue {
    /// <summary>
    /// Lazy makes it once, even when several threads ask together. It is given no factory, so the
    /// class must keep a public constructor without parameters.
    /// </summary>
    static readonly Lazy<NetworkProbeTaskQueue> instance = new();

    readonly Queue<ProbeTask> _taskQueue = new();
    readonly Lock _queueLock = new();
    /// <summary>
    /// _isProcessing is true from the start of a worker until it finds the queue empty, which keeps
    /// a second worker from starting. _isShuttingDown only bars new tasks.
    /// </summary>
    bool _isProcessing, _isShuttingDown;
    int _activeTaskCount;

    // Runs the probe and tells its caller; or tells the caller why there will be no result.
    sealed record ProbeTask(Func<Task> Run, Action<string> Refuse);

    public static NetworkProbeTaskQueue Instance => instance.Value;

    public Task<PingResult> EnqueuePingTask(INetworkProbe probe, string host, int count = 4, int timeout = 1000, Action<PingProgress>? progress = null) =>
        Enqueue(probe, host, () => probe.PingAsync(host, count, timeout, progress), CreateErrorPingResult, "task close",
            _ => "Ping Task Finish: " + host, "Ping add task: ");

    public Task<PingResult> EnqueueTcpPingTask(INetworkProbe probe, string host, int port,
        int count = 4, int timeout = 1000, int interval = 100, Action<PingProgress>? progress = null) =>
        Enqueue(probe, host, () => probe.TcpPingAsync(host, port, count, timeout, interval, progress), CreateErrorPingResult, "task close",
            _ => $"TCP Ping Task Finish: {host}:{port}");

    public Task<TraceResult> EnqueueTraceTask(INetworkProbe probe, string host, int maxHops = 30, int timeout = 1000, Action<TraceProgress>? progress = null) =>
        Enqueue(probe, host, () => probe.TraceAsync(host, maxHops, timeout, progress), CreateErrorTraceResult, "task closed",
            way => $"TraceRoute finish : {host} . count : {way.hops.Count}", "Trace add task: ");

    /// <summary>
    /// The probe is not called until its turn comes, so its timeouts do not run while it waits. A
    /// null begin, as for TCP, skips the log line on entry.
    /// </summary>
    Task<T> Enqueue<T>(INetworkProbe probe, string host, Func<Task<T>> run, Func<string?, string, T> refused, string closed,
        Func<T, string> end, string? begin = null) {
        ArgumentNullException.ThrowIfNull(probe);
        ArgumentNullException.ThrowIfNull(host);
        // The caller goes on where it was, not on the thread of the probe.
        var done = new TaskCompletionSource<T>(TaskCreationOptions.RunContinuationsAsynchronously);
        // The result is set before the log is written: should logging throw, the later Refuse
        // finds the task complete and changes nothing.
        var task = new ProbeTask(async () => {
            var result = await run();
            done.TrySetResult(result);
            Log.Info(end(result));
        }, why => done.TrySetResult(refused(host, why)));
        // Checking the limit and adding are one step under the lock, so callers at the same moment
        // cannot push the queue past it.
        lock (_queueLock) {
            if (_isShuttingDown) task.Refuse.Tell(closed);
            else if (_taskQueue.Count >= NetworkProbeConfig.MAX_QUEUE_SIZE) task.Refuse.Tell("task queue max size");
            else {
                _taskQueue.Enqueue(task);
                if (begin != null) Log.Info(begin + _taskQueue.Count);
                if (!_isProcessing) {
                    _isProcessing = true;
                    _ = Task.Run(ProcessQueue);
                }
            }
        }
        return done.Task;
    }

    async Task ProcessQueue() {
        while (true) {
            ProbeTask? task;
            lock (_queueLock) {
                // The flag falls under the same lock that saw the queue empty. A task added just
                // afterwards therefore finds it false and starts a new worker.
                if (!_taskQueue.TryDequeue(out task)) {
                    _isProcessing = false;
                    return;
                }
                _activeTaskCount = 1;
            }
            // An exception must not leave the loop, or _isProcessing would stay true and no later
            // task would ever start.
            try { await task.Run(); } catch (Exception e) {
                Log.Exception(e);
                task.Refuse.Tell(e.Message);
            } finally { lock (_queueLock) _activeTaskCount = 0; }
        }
    }

    public int GetQueueCount() { lock (_queueLock) return _taskQueue.Count; }
    public int GetActiveTaskCount() { lock (_queueLock) return _activeTaskCount; }

    /// <summary>All that wait are told so; the one that runs goes on.</summary>
    public void ClearQueue() {
        ProbeTask[] waiting;
        lock (_queueLock) {
            // Copied under the lock and refused outside it; each task is either here or already
            // taken by the worker, not both.
            waiting = [.. _taskQueue];
            _taskQueue.Clear();
        }
        foreach (var task in waiting) task.Refuse.Tell("task cancel");
        Log.Info($"cancel {waiting.Length} task");
    }

    /// <summary>Nobody is let in any more, until <see cref="Reset"/>.</summary>
    public void Stop() {
        // The flag comes first: were the queue cleared before it, a task could slip in between and
        // still run.
        lock (_queueLock) _isShuttingDown = true;
        ClearQueue();
    }

    /// <summary>
    /// Earlier waiters are refused before the queue opens again. A running probe goes on, and new
    /// tasks wait behind it because _isProcessing is left as it is.
    /// </summary>
    public void Reset() {
        Stop();
        lock (_queueLock) _isShuttingDown = false;
    }

    public static PingResult CreateErrorPingResult(string? host, string message) => new PingResult { host = host, start_time = DateTime.Now }.Fail(message);
    public static TraceResult CreateErrorTraceResult(string? host, string message) => new TraceResult { host = host, start_time = DateTime.Now }.Fail(message);
}
