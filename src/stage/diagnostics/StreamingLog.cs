using Engine;

namespace Client.Stage;

/// <summary>How much a line of <see cref="StreamingLog"/> matters.</summary>
public enum LogLevel { Debug, Warning, Error }

/// <summary>Writes the lines of one level.</summary>
public readonly record struct LogConfig(LogLevel LogLevel, Action<string> LogAction);

/// <summary>What the streaming of the world writes into the log.</summary>
public static class StreamingLog {
    /// <summary>Lines that aren't forced are written.</summary>
    public static bool IsEnableLog { get; set; }
    /// <summary>Below this level they are not.</summary>
    public static LogLevel MinLogLevel { get; set; }

    public static bool Enable => IsEnableLog;

    /// <summary>By level.</summary>
    public static LogConfig[] LogFunc { get; } = [
        new(LogLevel.Debug, static message => Engine.Log.Info("<color=white>[WorldStream]</color> " + message)),
        new(LogLevel.Warning, static message => Engine.Log.Warning("<color=yellow>[WorldStream]</color> " + message)),
        new(LogLevel.Error, static message => Engine.Log.Error("<color=red>[WorldStream]</color> " + message))
    ];

    /// <summary>Forced lines come through whatever the settings are.</summary>
    public static void Log(string message, LogLevel logLevel, bool forceLog = false) {
        if (!forceLog && (!IsEnableLog || logLevel < MinLogLevel)) return;
        if ((uint)logLevel < LogFunc.Length) LogFunc[(int)logLevel].LogAction.Tell(message);
    }
}
