/*
 * Takes state and formatter separately, so that a logger can refuse an entry before its text is
 * made.
 */
namespace Kestrix.Logging;

/// <summary>Where finished entries go.</summary>
public interface ILogger {
    void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter);

    bool IsEnabled(LogLevel level);
}
