using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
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

    /// <summary>Polls until it is so. When that is in vain it tells the log, too.</summary>
    public void PollUntil(Func<bool> so, [CallerArgumentExpression(nameof(so))] string what = "") {
        try {
            Waiting.Until(so, Manager.PollWithoutSleep, what);
        } catch (Xunit.Sdk.XunitException e) {
            Assert.Fail($"{e.Message}. Log:\n{string.Join('\n', Log.Lines.Select(line => line.Text))}\n{string.Join('\n', Failures)}");
        }
    }

    /// <summary>The worker does nothing until this is disposed, as on a busy machine.</summary>
    public IDisposable HoldWorker() {
        var held = new Held();
        Manager.GetExecutor(ExecutorWorkerFlavor.Worker).ExecuteAsync(() => held.Over.Comes());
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
