using Kestrix.Logging;

namespace Gate;

/// <summary>Shows the framework's log among the traffic.</summary>
sealed class NoteLog(Traffic traffic, LogLevel least) : ILogger {
    public bool IsEnabled(LogLevel level) => level >= least;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
        if (!IsEnabled(level)) return;
        string text = formatter(state, exception);
        // Whoever watches the traffic wants to know that it failed; the stack is for those who asked for the whole log.
        traffic.Note($"{level}: {(least > LogLevel.Debug ? text.Split('\n')[0] : text)}");
    }
}
