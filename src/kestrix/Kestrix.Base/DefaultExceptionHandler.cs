using Kestrix.Logging;

namespace Kestrix.Base;

/// <summary>Writes the failure to the log.</summary>
public sealed class DefaultExceptionHandler : IExceptionHandler {
    public void HandleException(Exception exception) =>
        Log.Error($"{exception} DefaultExceptionHandler.HandleException, msg: {exception.Message}");
}
