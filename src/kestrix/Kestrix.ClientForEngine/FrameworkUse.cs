using Kestrix.Core;
using Kestrix.Logging;

namespace Kestrix.ClientForEngine;

/// <summary>
/// One framework serves all in the process: it runs from the first use to the end of the last one. Whoever started it without a use ends it, too.
/// Each user polls, since any other may stop at any time. All on the main thread.
/// </summary>
public sealed class FrameworkUse : IDisposable {
    static int users;
    static bool isOurs;
    bool isOver;

    /// <summary>Where it runs already, its settings stay.</summary>
    public FrameworkUse(LogLevel logLevel, LogType logType) : this(!IOManager.Instance.IsRunning(), () => VexmoorClient.Initialize(true, logLevel, logType)) { }

    /// <summary>With settings of its own, also for those that use it already. Their connections and timers go on.</summary>
    public FrameworkUse(Action initialize) : this(true, initialize) { }

    FrameworkUse(bool initializes, Action initialize) {
        bool wasRunning = IOManager.Instance.IsRunning();
        if (initializes) initialize();
        isOurs |= !wasRunning;
        users++;
    }

    public void Dispose() {
        if (isOver) return;
        isOver = true;
        if (--users > 0 || !isOurs) return;
        isOurs = false;
        if (IOManager.Instance.IsRunning()) VexmoorClient.Uninitialize();
    }
}
