/*
 * Picks the outputs once, from the options, and passes each admitted entry to them in turn. Log
 * uses it as its logger; LogManager disposes it when another replaces it or the process exits.
 */
namespace Kestrix.Logging;

/// <summary>Hands each admitted entry to the outputs that the options name.</summary>
sealed class LoggerPipeline : ILogger, IDisposable {
    readonly LogManager _logManager;
    readonly List<ILogger> outputs = [];

    public LoggerPipeline(LogManager logManager, LogManagerInitOptions options) {
        _logManager = logManager;
        if (options.LogType == LogType.BriselConsole) outputs.Add(new ConsoleOutput(options.BackgroundBufferCapacity));
        if (options.LogType == LogType.Engine) outputs.Add(new EngineLogger("", logManager));
        // Independent of LogType: files come in addition to a console, or alone when the type is
        // None.
        if (!string.IsNullOrEmpty(options.LogDir)) {
            outputs.Add(
                new RollingFileOutput(options.LogDir, options.LogFilePrefix ?? "kestrixsharp", options.LogMaxSizeKB, options.BackgroundBufferCapacity));
        }
    }

    /// <summary>
    /// With the level at Warning (3), Information (2) is refused and Error (4) passes; with None,
    /// nothing does.
    /// </summary>
    public bool IsEnabled(LogLevel level) => level >= _logManager.LogLevel && level < LogLevel.None;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
        // Structured outputs accept every level, so they rely on this check.
        if (!IsEnabled(level)) return;
        foreach (ILogger output in outputs) output.Log(level, eventId, state, exception, formatter);
    }

    public void Dispose() {
        // Each structured output may take up to two seconds to finish its waiting entries;
        // EngineLogger has nothing to dispose.
        foreach (ILogger output in outputs) (output as IDisposable)?.Dispose();
    }
}
