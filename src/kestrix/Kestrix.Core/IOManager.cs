using System.Buffers;
using System.Collections.Concurrent;
using System.Diagnostics;
using Kestrix.Base;
using Kestrix.Core.IO;
using Kestrix.Core.Platform;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Core;

/// <summary>
/// The framework's runtime: its threads, and the main thread's queue of received calls. Initialise, start, poll once or more
/// a frame, stop; all of that on the main thread. Anything may be posted from any thread.
/// </summary>
public sealed class IOManager : IExecutor {
    const int Stopped = 0, Running = 1, StopRequested = 2;
    const int MaxPendingCallsPerPoll = 10;
    const int MaxTimersPerPoll = 10;
    const double LongWaitMs = 1000;
    static readonly TimeSpan threadEndLimit = TimeSpan.FromSeconds(1);
    static readonly TimeSpan encodingLimit = TimeSpan.FromSeconds(2);

    static readonly Action<object?> runTask = state => ((IRunnable)state!).Run();

    int _state;
    Action? _tickFunc;
    ulong _pollInterval;
    int _mainThreadId;
    StartOptions _options = new();
    readonly Stopwatch _stopWatch = new();
    SingleThreadEventLoop? _networkRecvEventLoop;
    SingleThreadEventLoop? _networkSendEventLoop;
    SingleThreadEventLoop? _journalEventLoop;
    SingleThreadEventLoop? _workerEventLoop;
    PendingCalls _pendingCalls = new();
    readonly ConcurrentQueue<(Action<object?>? Callback, object? State)> _lowPriorityTasks = new();
    ConsoleCancelEventHandler? _consoleKeyHandler;

    public static IOManager Instance { get; } = new();

    /// <summary>Arrays for frames, conversions and sends. Contents are not cleared; whoever rents gives back.</summary>
    public static ArrayPool<byte> ArrayPool { get; } = ArrayPool<byte>.Create(1_000_000_000, 1000);

    IOManager() => AppDomain.CurrentDomain.ProcessExit += (_, _) => OnProcessExit();

    /// <summary>Posted calls that no poll has taken yet.</summary>
    public int PendingCallCount => Volatile.Read(ref _pendingCalls.Count);

    public bool IsRunning() => _state == Running;

    public bool InMainThread() => Environment.CurrentManagedThreadId == _mainThreadId;

    /// <summary>Connections that are open now; a stop closes them before it ends the threads.</summary>
    internal OpenConnections OpenConnections { get; } = new();

    public void Initialize(StartOptions options) {
        _options = options;
        _mainThreadId = Environment.CurrentManagedThreadId;
        EngineLoggerHelper.SetLogFunction(EngineLogNormal, EngineLogWarning, EngineLogError, EngineLogException);
        LogManager.Instance.Initialize(options.LogOptions);
        TimerManager.Instance.SetOwnerThread(Environment.CurrentManagedThreadId);
        Network.InitWithProvider(options.NetworkProvider ?? new DefaultNetworkProvider(true));
        ExceptionHandler.SetExceptionHandler(options.ExceptionHandler ?? new DefaultExceptionHandler());
    }

    /// <summary>With an interval, <see cref="Poll"/> takes at least so many milliseconds.</summary>
    public void SetPollInterval(ulong milliseconds) => _pollInterval = milliseconds;

    /// <summary>Called once in every poll, also after a stop and the next start.</summary>
    public void SetTickFunc(Action? callback) => _tickFunc = callback;

    /// <summary>Switches new connections to another transport.</summary>
    public void UpdateProvider(INetworkProvider provider) => Network.UpdateProvider(provider);

    public void Start() {
        if (Interlocked.CompareExchange(ref _state, Running, Stopped) != Stopped) {
            Log.Error("failed to start worker group");
            return;
        }
        _mainThreadId = Environment.CurrentManagedThreadId;
        _pendingCalls = new PendingCalls();
        OpenConnections.Forget();
        Log.Info($"sdk version: {KestrixVersion.GetVersion()}, timer manager: {TimerManager.Instance}");
        Log.Info($"Start IOManager, Main ThreadId: {_mainThreadId}");
        if (_options.WeiXinMiniGame) return;

        if (_options.ConsoleHost) InstallConsoleHandler();
        Log.Info("create single thread event loop");
        _networkRecvEventLoop = new SingleThreadEventLoop("KestrixNetRecv");
        _networkSendEventLoop = new SingleThreadEventLoop("KestrixNetSend");
        if (_options.EnableJournal) _journalEventLoop = new SingleThreadEventLoop("KestrixJournal");
        _workerEventLoop = new SingleThreadEventLoop("KestrixWorker");
    }

    /// <summary>One poll, then sleep out the rest of the interval. Returns how much work was done; 0 means that nothing was left.</summary>
    public int Poll() {
        if (!IsRunning()) return 0;
        _stopWatch.Restart();
        int work = InternalPollWithoutSleep();
        long elapsed = _stopWatch.ElapsedMilliseconds;
        if (_pollInterval > (ulong)elapsed) Thread.Sleep((int)(_pollInterval - (ulong)elapsed));
        return work;
    }

    public int PollWithoutSleep() => IsRunning() ? InternalPollWithoutSleep() : 0;

    int InternalPollWithoutSleep() {
        (double, bool) timing = RecoveryDispatchTiming.Suspend();
        try {
            // Whatever runs here may end the framework, and even start it again. Then the rest of this poll belongs to nobody.
            object run = Run;
            int work = HandlePendingCalls(MaxPendingCallsPerPoll);
            if (IsOver(run)) return work;
            _tickFunc.Tell();
            if (IsOver(run)) return work;
            work += ((ITimerManagerTick)TimerManager.Instance).HandleScheduledTasks(MaxTimersPerPoll, MaxTimersPerPoll);
            if (!IsOver(run) && _lowPriorityTasks.TryDequeue(out (Action<object?>? Callback, object? State) task)) {
                work++;
                task.Callback.Tell(task.State);
            }
            return work;
        } finally {
            RecoveryDispatchTiming.Restore(timing);
        }
    }

    bool IsOver(object run) => run != Run || _state == Stopped;

    long holdUp; // until when the last one lasted

    int HandlePendingCalls(int max) {
        int taken = 0;
        PendingCalls calls = _pendingCalls;
        for (; taken < max && !IsOver(calls) && calls.Queue.TryDequeue(out PendingCallInfo call); taken++) {
            Interlocked.Decrement(ref calls.Count);
            double wait = Stopwatch.GetElapsedTime(call.EnqueueTimestamp).TotalMilliseconds;
            if (wait > LongWaitMs && call.EnqueueTimestamp > holdUp) {             // those that waited with it are no further news
                holdUp = Stopwatch.GetTimestamp();
                Log.Warn($"Pending callback waited too long in queue: {wait:F2}ms");
            }
            try {
                RecoveryDispatchTiming.Invoke(call.Callback1, call.Callback2, call.State, wait);
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
        }
        return taken;
    }

    /// <summary>Runs the callback in a later poll of the main thread.</summary>
    public void ExecuteAsync(Action callback) => Post(new PendingCallInfo(callback, null, null, Stopwatch.GetTimestamp()));

    /// <summary>Stands for the time between one start and the next.</summary>
    internal object Run => _pendingCalls;

    /// <summary>The same for what was begun in that run; when it is over, the callback is, too.</summary>
    internal void ExecuteAsync(object run, Action callback) {
        if (run == _pendingCalls) ExecuteAsync(callback);
    }

    public void ExecuteAsync(Action<object?> callback, object? state) => Post(new PendingCallInfo(null, callback, state, Stopwatch.GetTimestamp()));

    public void ExecuteAsync(IRunnable task) => ExecuteAsync(runTask, task);

    void Post(in PendingCallInfo call) {
        PendingCalls calls = _pendingCalls;
        Interlocked.Increment(ref calls.Count);
        calls.Queue.Enqueue(call);
    }

    /// <summary>Runs the callback in a later poll, at most one such in each.</summary>
    public void ExecuteLowPriorityTaskAsync(Action<object?>? callback, object? state) => _lowPriorityTasks.Enqueue((callback, state));

    public IExecutor GetExecutor(ExecutorWorkerFlavor flavor) => _options.WeiXinMiniGame ? this : GetLoop(flavor);

    /// <summary>Asynchronous work started with it runs and resumes on the loop's thread.</summary>
    public TaskScheduler GetTaskScheduler(ExecutorWorkerFlavor flavor) => GetLoop(flavor).Scheduler;

    SingleThreadEventLoop GetLoop(ExecutorWorkerFlavor flavor) => flavor switch {
        ExecutorWorkerFlavor.NetworkRecv => _networkRecvEventLoop,
        ExecutorWorkerFlavor.NetworkSend => _networkSendEventLoop,
        ExecutorWorkerFlavor.Journal => _journalEventLoop ?? throw new InvalidOperationException("Journal thread is disabled (EnableJournal=false)."),
        ExecutorWorkerFlavor.Worker => _workerEventLoop,
        _ => throw new ArgumentOutOfRangeException(nameof(flavor)),
    } ?? throw new InvalidOperationException("The I/O manager has no threads: it is not started, or runs without them.");

    /// <summary>Done when the worker has encoded what callers have handed over before: a connection that closes earlier would lose it.</summary>
    internal Task WhenEncodedAsync() {
        if (_workerEventLoop is not { } worker) return Task.CompletedTask;
        var encoded = new System.Threading.Tasks.TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        worker.ExecuteAsync(encoded.SetResult);
        return Task.WhenAny(encoded.Task, Task.Delay(encodingLimit));
    }

    /// <summary>Asks the run loop to end; <see cref="Stop"/> must still follow.</summary>
    public void NotifyStop() {
        Log.Info("Notify IOManager to stop");
        Interlocked.CompareExchange(ref _state, StopRequested, Running);
    }

    /// <summary>Sends what was handed over, closes every connection, then ends the threads.</summary>
    public void Stop() {
        Log.Info("Stop IOManager, wait worker to stop");
        Interlocked.CompareExchange(ref _state, StopRequested, Running);
        if (Interlocked.CompareExchange(ref _state, Stopped, StopRequested) == StopRequested) {
            if (_workerEventLoop != null) OpenConnections.CloseAll(_workerEventLoop);
            ShutDown(ref _networkRecvEventLoop, "IOManager shutdown network recv thread successfully");
            ShutDown(ref _networkSendEventLoop, "IOManager shutdown network send thread successfully");
            ShutDown(ref _journalEventLoop, "IOManager shutdown journal thread successfully");
            ShutDown(ref _workerEventLoop, "IOManager shutdown worker thread successfully");
        } else {
            Log.Error("failed to stop worker group");
        }
        Log.Info($"IOManager stopped, remain callbacks: {PendingCallCount}");
        TimerManager.Instance.RemoveAllTimer();
        WriteWhatIsLeft();
        RemoveConsoleHandler();
    }

    /// <summary>Lines for the console, mostly. They belong to this run, not to the next one.</summary>
    void WriteWhatIsLeft() {
        for (int left = _lowPriorityTasks.Count; left > 0 && _lowPriorityTasks.TryDequeue(out var task); left--) task.Callback.Tell(task.State);
    }

    static void ShutDown(ref SingleThreadEventLoop? loop, string done) {
        if (loop == null) return;
        loop.ShutdownGracefullyAsync(TimeSpan.Zero, threadEndLimit).Wait();
        Log.Info(done);
        loop = null;
    }

    void OnProcessExit() {
        try {
            foreach (SingleThreadEventLoop? loop in new[] { _networkRecvEventLoop, _networkSendEventLoop, _journalEventLoop, _workerEventLoop }) {
                // Limited: the process may be exiting from one of these threads.
                loop?.ShutdownGracefullyAsync(TimeSpan.Zero, TimeSpan.Zero).Wait(TimeSpan.FromSeconds(1));
            }
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    void InstallConsoleHandler() {
        try {
            _consoleKeyHandler = KeyEventHandler;
            Console.CancelKeyPress += _consoleKeyHandler;
        } catch (PlatformNotSupportedException e) {
            Log.Info($"Console Cancel Key is not supported {e.Message}");
        }
    }

    void RemoveConsoleHandler() {
        if (_consoleKeyHandler == null) return;
        try {
            Console.CancelKeyPress -= _consoleKeyHandler;
        } catch (PlatformNotSupportedException e) {
            Log.Info($"{e.Message} Console Cancel Key is not supported");
        }
        _consoleKeyHandler = null;
    }

    void KeyEventHandler(object? sender, ConsoleCancelEventArgs e) {
        Console.WriteLine($"KeyEventhandler ThreadId: {Environment.CurrentManagedThreadId}");
        e.Cancel = true;
        ExecuteAsync(NotifyStop);
    }

    /// <summary>Writes to the engine's console: at once on the main thread, else in one of its later polls.</summary>
    public void EngineLogNormal(string text) => WriteToEngine(static text => EngineConsole.LogNormal.Tell((string)text!), text);

    public void EngineLogWarning(string text) => WriteToEngine(static text => EngineConsole.LogWarning.Tell((string)text!), text);

    public void EngineLogError(string text) => WriteToEngine(static text => EngineConsole.LogError.Tell((string)text!), text);

    public void EngineLogException(Exception exception) => WriteToEngine(static e => EngineConsole.LogException.Tell((Exception)e!), exception);

    void WriteToEngine(Action<object?> write, object content) {
        if (InMainThread()) write(content);
        else ExecuteLowPriorityTaskAsync(write, content);
    }

    /// <summary>The calls posted since one start, with their number.</summary>
    sealed class PendingCalls {
        public readonly ConcurrentQueue<PendingCallInfo> Queue = new();
        public int Count;
    }

    readonly record struct PendingCallInfo(Action? Callback1, Action<object?>? Callback2, object? State, long EnqueueTimestamp);
}
