using System.Collections.Concurrent;
using Kestrix.Logging;

namespace Kestrix.Tests.Runtime;

/// <summary>Keeps what the framework logs, without the position in front.</summary>
sealed class LogCapture : ILogger {
    public ConcurrentQueue<(LogLevel Level, string Text)> Lines { get; } = new();

    public bool IsEnabled(LogLevel level) => true;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> formatter) {
        string text = formatter(state, exception);
        Lines.Enqueue((level, text[(text.IndexOf("][", StringComparison.Ordinal) is var at && at < 0 ? 0 : text.IndexOf(']', at + 2) + 1)..]));
    }

    public bool Has(string text) => Lines.Any(line => line.Text.Contains(text));

    public int Count(LogLevel level) => Lines.Count(line => line.Level == level);
}
