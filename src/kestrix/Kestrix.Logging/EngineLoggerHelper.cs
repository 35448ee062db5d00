namespace Kestrix.Logging;

/// <summary>Where finished engine-console lines go.</summary>
public static class EngineLoggerHelper {
    public static Action<string> LogNormal { get; private set; } = WriteNormal;
    public static Action<string> LogWarning { get; private set; } = WriteWarning;
    public static Action<string> LogError { get; private set; } = WriteError;
    public static Action<Exception> LogException { get; private set; } = WriteException;

    /// <summary>Replaces all four; none stands for writing straight to the engine's console.</summary>
    public static void SetLogFunction(Action<string>? logNormal, Action<string>? logWarning, Action<string>? logError, Action<Exception>? logException) {
        LogNormal = logNormal ?? WriteNormal;
        LogWarning = logWarning ?? WriteWarning;
        LogError = logError ?? WriteError;
        LogException = logException ?? WriteException;
    }

    // The console may be replaced at any time, so look it up for every line.
    static void WriteNormal(string text) => EngineConsole.LogNormal(text);
    static void WriteWarning(string text) => EngineConsole.LogWarning(text);
    static void WriteError(string text) => EngineConsole.LogError(text);
    static void WriteException(Exception exception) => EngineConsole.LogException(exception);
}
