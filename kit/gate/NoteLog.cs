using Kestrix.Logging;

namespace Gate;

/// <summary>Shows the framework's log among the traffic.</summary>
sealed class NoteLog(Traffic traffic, LogLevel least) : ILogger {
    public bool IsEnabled(LogLevel level) => level >= least;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
        if (IsEnabled(level)) traffic.Note($"{level}: {formatter(state, exception)}");
    }
}
