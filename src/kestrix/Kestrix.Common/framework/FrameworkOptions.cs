using Kestrix.Base;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Common;

/// <summary>How the framework starts.</summary>
public sealed class FrameworkOptions {
    public int WorkerThreadNum = 1;

    /// <summary>Least duration of a poll that sleeps; 0 for none.</summary>
    public int PullIntervalMilliseconds;

    /// <summary>None selects TCP with keep-alive.</summary>
    public INetworkProvider? NetworkProvider;
    public IExceptionHandler? ExceptionHandler;

    /// <summary>No threads: all work runs in the polls.</summary>
    public bool WeiXinMiniGame;

    /// <summary>A program in a terminal: Ctrl+C ends <see cref="KestrixFramework.RunForever"/> in order.</summary>
    public bool ConsoleHost;

    /// <summary>Whether gate connections agree on a session key.</summary>
    public bool EnableGateEncrypt = true;
    public bool EnableJournal;
    public LogManagerInitOptions LogManagerInitOptions;

    /// <summary>Without a path the log starts with its defaults.</summary>
    public FrameworkOptions(string? logConfigPath = null) =>
        LogManagerInitOptions = logConfigPath == null ? new LogManagerInitOptions() : LogManager.ParseLogConfig(logConfigPath);
}
