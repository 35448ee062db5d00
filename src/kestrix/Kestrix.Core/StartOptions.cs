using Kestrix.Base;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Core;

public sealed class StartOptions {
    public LogManagerInitOptions LogOptions { get; set; } = new();

    /// <summary>None selects TCP with keep-alive.</summary>
    public INetworkProvider? NetworkProvider { get; set; }

    /// <summary>None selects the one that logs.</summary>
    public IExceptionHandler? ExceptionHandler { get; set; }

    /// <summary>No threads: all work runs in the main thread's polls.</summary>
    public bool WeiXinMiniGame { get; set; }

    public bool EnableJournal { get; set; }

    /// <summary>The process is a plain console program: Ctrl+C then ends its run loop in order. In a game it quits the game.</summary>
    public bool ConsoleHost { get; set; }
}
