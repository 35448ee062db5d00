using System.Text.RegularExpressions;
using Kestrix.Logging;
using Kit;

namespace Gate;

/// <summary>Shows the framework's log among the traffic. Strangers can cause as many lines as they like, so there are only so many a second.</summary>
sealed partial class NoteLog(Traffic traffic, LogLevel least) : ILogger {
    readonly LineLimit notes = new(20);

    public bool IsEnabled(LogLevel level) => level >= least;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
        if (!IsEnabled(level)) return;
        // Whoever watches the traffic wants to know that it failed; the stack is for those who asked for the whole log.
        if (least <= LogLevel.Debug) traffic.Note($"{level}: {formatter(state, exception)}");
        else notes.Note(traffic.Note, $"{level}: {Plain(formatter(state, exception))}");
    }

    /// <summary>Whoever runs a server wants to know what happened, not where in its code.</summary>
    string Plain(string text) => Places().Replace(text.Split('\n')[0], traffic.IsBrief ? "" : "$0");

    [GeneratedRegex(@"^(\[[^\[\]]*\])+")]
    private static partial Regex Places();
}
