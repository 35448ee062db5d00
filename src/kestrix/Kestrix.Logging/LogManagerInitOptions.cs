namespace Kestrix.Logging;

public sealed class LogManagerInitOptions {
    public LogType LogType { get; set; } = LogType.BriselConsole;

    /// <summary>A log file that has grown to this size is followed by a new one.</summary>
    public long LogMaxSizeKB { get; init; } = 10240;

    /// <summary>None means "kestrixsharp".</summary>
    public string? LogFilePrefix { get; init; }

    /// <summary>None means no files.</summary>
    public string? LogDir { get; set; }

    public LogLevel LogLevel { get; set; } = LogLevel.Debug;

    /// <summary>Entries that wait for the disk or console; beyond that the caller waits.</summary>
    public int BackgroundBufferCapacity { get; init; } = 10000;
}
