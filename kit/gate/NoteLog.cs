using System.Diagnostics;
using Kestrix.Logging;

namespace Gate;

/// <summary>Shows the framework's log among the traffic. Strangers can cause as many lines as they like, so there are only so many a second.</summary>
sealed class NoteLog(Traffic traffic, LogLevel least) : ILogger {
    const int MostInSecond = 20;

    readonly Lock _access = new();
    long _since;
    int _lines;

    public bool IsEnabled(LogLevel level) => level >= least;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
        if (!IsEnabled(level)) return;
        // Whoever watches the traffic wants to know that it failed; the stack is for those who asked for the whole log.
        if (least <= LogLevel.Debug) traffic.Note($"{level}: {formatter(state, exception)}");
        else if (HasRoom()) traffic.Note($"{level}: {formatter(state, exception).Split('\n')[0]}");
    }

    bool HasRoom() {
        int leftOut = 0;
        lock (_access) {
            if (Stopwatch.GetElapsedTime(_since).TotalSeconds >= 1) {
                leftOut = _lines - MostInSecond;
                (_since, _lines) = (Stopwatch.GetTimestamp(), 0);
            }
            if (++_lines > MostInSecond) return false;
        }
        if (leftOut > 0) traffic.Note($"({leftOut} more warnings and errors came within a second, and are left out)");
        return true;
    }
}
