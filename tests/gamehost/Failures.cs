/*
 * Takes the place of the default exception handler until Dispose, and keeps what it is handed in
 * Seen.
 */
using Kestrix.Base;

namespace GameHost.Tests;

/// <summary>Collects what the host hands to the exception handler.</summary>
sealed class Failures : IExceptionHandler, IDisposable {
    /// <summary>
    /// Field initializers run before the constructor body, so this is still the earlier handler.
    /// </summary>
    readonly IExceptionHandler before = ExceptionHandler.Default;

    public Failures() => ExceptionHandler.SetExceptionHandler(this);

    public List<Exception> Seen { get; } = [];

    public void HandleException(Exception exception) => Seen.Add(exception);

    public void Dispose() => ExceptionHandler.SetExceptionHandler(before);
}
