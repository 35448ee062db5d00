using System.Collections;

namespace Vexmoor.Tidecore;

/// <summary>One step of a code update.</summary>
public abstract class BaseTidecoreWork(string workName) {
    public string WorkName => workName;
    public bool IsSuccess { get; private set; } = true;
    public TidecoreError? Error { get; private set; }

    public abstract IEnumerator Execute(TidecoreContext context);

    public void SetFailed(TidecoreErrorCode errorCode, TidecoreErrorHandler handlerType, string message) =>
        (IsSuccess, Error) = (false, new(errorCode, handlerType, message));

    protected void LogInfo(string message) => TidecoreLogger.Log($"[{workName}] {message}");
    protected void LogWarning(string message) => TidecoreLogger.LogWarning($"[{workName}] {message}");
    protected void LogError(string message) => TidecoreLogger.LogError($"[{workName}] {message}");
}
