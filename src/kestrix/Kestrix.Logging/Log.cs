using System.Diagnostics;
using System.Runtime.CompilerServices;

namespace Kestrix.Logging;

/// <summary>
/// The framework's log. Every line names the file, line and member that wrote it. An interpolated text given to
/// <see cref="Info(ref InfoText, string, string, int)"/> is only put together when the level lets it through.
/// </summary>
public static class Log {
    static readonly Func<string, Exception?, string> text = (text, _) => text;
    static ILogger? s_logger;

    /// <summary>Stands in every structured line, for a build that wants to name its revision.</summary>
    internal static string s_commitID = "";

    public static void SetLogger(ILogger? logger) => s_logger = logger;

    public static void Info(string message, [CallerFilePath] string file = "", [CallerMemberName] string member = "", [CallerLineNumber] int line = 0) =>
        Write(LogLevel.Information, message, file, member, line);

    public static void Info(ref InfoText message, [CallerFilePath] string file = "", [CallerMemberName] string member = "", [CallerLineNumber] int line = 0) {
        if (message.Enabled) Write(LogLevel.Information, message.ToStringAndClear(), file, member, line);
    }

    public static void Warn(string message, [CallerFilePath] string file = "", [CallerMemberName] string member = "", [CallerLineNumber] int line = 0) =>
        Write(LogLevel.Warning, message, file, member, line);

    public static void Error(string message, [CallerFilePath] string file = "", [CallerMemberName] string member = "", [CallerLineNumber] int line = 0) =>
        Write(LogLevel.Error, message, file, member, line);

    /// <summary>Writes the exception with its stack as part of the text.</summary>
    public static void Exception(
        Exception exception, string extmsg = "", [CallerFilePath] string file = "", [CallerMemberName] string member = "", [CallerLineNumber] int line = 0) =>
        Write(LogLevel.Error, $"extmsg: {extmsg}, catchedexception:{exception}", file, member, line);

    /// <summary>Writes the message with the stack that led here.</summary>
    public static void Fatal(string message, [CallerFilePath] string file = "", [CallerMemberName] string member = "", [CallerLineNumber] int line = 0) =>
        Write(LogLevel.Critical, message + "\n" + new StackTrace(1, true), file, member, line);

    /// <summary>A logger that fails, on a full disk for one, ends nothing of what it should report.</summary>
    static void Write(LogLevel level, string message, string file, string member, int line) {
        if (s_logger is not { } logger) return;
        string text = $"[{FileName(file)}:{line}][{member}]{message}";
        try {
            logger.Log(level, 0, text, null, Log.text);
        } catch (Exception e) {
            ErrorOutput.WriteLine($"{text} (the log failed: {e.Message})");
        }
    }

    internal static ReadOnlySpan<char> FileName(ReadOnlySpan<char> path) => path[(path.LastIndexOfAny('/', '\\') + 1)..];

    /// <summary>An interpolated text that costs nothing while Information is switched off.</summary>
    [InterpolatedStringHandler]
    public ref struct InfoText {
        DefaultInterpolatedStringHandler text;

        public InfoText(int literalLength, int formattedCount, out bool enabled) {
            enabled = Enabled = s_logger != null && LogManager.Instance.LogLevel <= LogLevel.Information;
            if (enabled) text = new DefaultInterpolatedStringHandler(literalLength, formattedCount);
        }

        internal bool Enabled { get; }

        public void AppendLiteral(string value) => text.AppendLiteral(value);

        public void AppendFormatted<T>(T value) => text.AppendFormatted(value);

        public void AppendFormatted<T>(T value, string? format) => text.AppendFormatted(value, format);

        internal string ToStringAndClear() => text.ToStringAndClear();
    }
}
