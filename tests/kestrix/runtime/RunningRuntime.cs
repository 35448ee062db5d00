using System.Collections.Concurrent;
using System.Diagnostics;
using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Tests.Runtime;

/// <summary>The I/O manager, started, with the test's thread as its main thread.</summary>
sealed class RunningRuntime : IDisposable, IExceptionHandler {
    public LogCapture Log { get; } = new();
    public ConcurrentQueue<Exception> Failures { get; } = new();
    public IOManager Manager => IOManager.Instance;

    public RunningRuntime(Action<StartOptions>? change = null) {
        var options = new StartOptions { ExceptionHandler = this, LogOptions = { LogType = LogType.None } };
        change?.Invoke(options);
        Manager.SetTickFunc(null);
        Manager.SetPollInterval(0);
        Manager.Initialize(options);
        Logging.Log.SetLogger(Log);
        Manager.Start();
    }

    public void HandleException(Exception exception) => Failures.Enqueue(exception);

    /// <summary>Polls until it is so; fails after ten seconds.</summary>
    public void PollUntil(Func<bool> so) {
        long start = Stopwatch.GetTimestamp();
        while (!so()) {
            if (Manager.PollWithoutSleep() == 0) Thread.Sleep(1);
            if (Stopwatch.GetElapsedTime(start).TotalSeconds > 10) {
                Assert.Fail("Waited in vain. Log:\n" + string.Join('\n', Log.Lines.Select(line => line.Text)) + "\n" + string.Join('\n', Failures));
            }
        }
    }

    /// <summary>The worker does nothing until this is disposed, as on a busy machine.</summary>
    public IDisposable HoldWorker() {
        var held = new Held();
        Manager.GetExecutor(ExecutorWorkerFlavor.Worker).ExecuteAsync(held.Over.Wait);
        return held;
    }

    sealed class Held : IDisposable {
        public readonly ManualResetEventSlim Over = new();
        public void Dispose() => Over.Set();
    }

    public void Dispose() {
        Manager.Stop();
        Logging.Log.SetLogger(null);
        NetworkHooks.AdmitEndpoint = (_, _) => true;
        NetworkHooks.FrameEncoded = (_, _, _, _) => { };
    }
}
