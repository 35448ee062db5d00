namespace Kestrix.Logging;

/// <summary>Holds the framework's log level and builds what the log writes to.</summary>
public sealed class LogManager {
    LogLevel _logLevel;

    public static LogManager Instance { get; } = new();

    LogManager() { }

    public LogLevel LogLevel => _logLevel;

    internal void SetLevel(LogLevel level) => _logLevel = level;
}
