using global::Kestrix.ClientForEngine;
using global::Kestrix.Logging;

namespace Bench.Kestrix.Client;

static class Runtime {
    static bool started;

    /// <summary>The framework as a game starts it, once for all figures.</summary>
    public static void Start() {
        if (started) return;
        started = true;
        VexmoorClient.Initialize(true, LogLevel.None, LogType.None);
    }
}
