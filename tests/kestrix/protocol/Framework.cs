using System.Diagnostics;
using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Tests.Protocol;

/// <summary>The framework running, with the test's thread as its main thread. Collects what handlers throw.</summary>
sealed class Framework : IExceptionHandler, IDisposable {
    public List<Exception> Errors { get; } = [];

    public Framework(INetworkProvider? provider = null) {
        IOManager.Instance.Initialize(new StartOptions { NetworkProvider = provider, ExceptionHandler = this, LogOptions = { LogType = LogType.None } });
        IOManager.Instance.Start();
    }

    public void HandleException(Exception exception) {
        lock (Errors) Errors.Add(exception);
    }

    /// <summary>Polls until it holds; false when that takes longer than any healthy machine needs.</summary>
    public bool Wait(Func<bool> holds, int seconds = 60) {
        for (long start = Stopwatch.GetTimestamp(); !holds();) {
            if (Stopwatch.GetElapsedTime(start).TotalSeconds > seconds) return false;
            if (IOManager.Instance.Poll() == 0) Thread.Sleep(1);
        }
        return true;
    }

    public void Dispose() => IOManager.Instance.Stop();
}
