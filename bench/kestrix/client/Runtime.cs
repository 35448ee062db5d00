using global::Kestrix.ClientForEngine;
using global::Kestrix.Logging;

namespace Bench.Kestrix.Client;

static class Runtime {
    static bool s_started;

    /// <summary>The framework as a game starts it, once for all figures.</summary>
    public static void Start() {
        if (s_started) return;
        s_started = true;
        VexmoorClient.Initialize(true, LogLevel.None, LogType.None);
    }
}
