using System.Runtime.CompilerServices;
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

    /// <summary>Polls until it is so.</summary>
    public void Until(Func<bool> so, [CallerArgumentExpression(nameof(so))] string what = "") => Waiting.Until(so, IOManager.Instance.Poll, what);

    public void Dispose() => IOManager.Instance.Stop();
}
