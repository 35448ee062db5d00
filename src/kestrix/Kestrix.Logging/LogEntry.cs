namespace Kestrix.Logging;

/// <summary>One entry on its way to a structured output.</summary>
readonly record struct LogEntry(DateTime Time, LogLevel Level, string Category, int ThreadId, int EventId, string Message, Exception? Exception) {
    /// <summary>Set by callers that give their position apart from the message.</summary>
    public string? FilePath { get; init; }
    public int LineNumber { get; init; }
    public string? MemberName { get; init; }
}
