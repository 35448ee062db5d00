/*
 * Turns each admitted entry into a line with time, level and thread, and sends it through
 * EngineLoggerHelper to the normal, warning or error function. The level is read from the
 * LogManager for every entry.
 */
namespace Kestrix.Logging;

/// <summary>Writes each entry as one line to the engine's console.</summary>
public sealed class EngineLogger(string name, LogManager logManager) : ILogger {
    /// <summary>
    /// Indexed by level. None has no tag here, as IsEnabled refuses it before the lookup.
    /// </summary>
    static readonly string[] Tags = ["Trace", "Debug", "Info", "Warn", "Error", "Critical"];

    readonly string _name = name;
    readonly LogManager _logManager = logManager;

    public bool IsEnabled(LogLevel level) => level >= _logManager.LogLevel && level < LogLevel.None;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
        if (!IsEnabled(level)) return;
        string line = $"[{DateTime.Now:yyyy-MM-dd HH:mm:ss.ffff}][{Tags[(int)level]}][{Environment.CurrentManagedThreadId}]{formatter(state, exception)}";
        if (level <= LogLevel.Information) EngineLoggerHelper.LogNormal(line);
        else if (level == LogLevel.Warning) EngineLoggerHelper.LogWarning(line);
        else EngineLoggerHelper.LogError(line);
        // Goes to its own function after the line. Entries from Log pass null here, with any
        // exception already in their text.
        if (exception != null) EngineLoggerHelper.LogException(exception);
    }

    public override string ToString() => _name;
}
