using Engine;

namespace ZkNetProbe;

/// <summary>Measures ways to hosts for scripts. The callbacks come on the main thread.</summary>
public static class NetworkProbe {
    /// <summary>Asks a host for an echo, that many times.</summary>
    public static void Ping(string host, int count, Action<PingResult> done) =>
        Tell(NetworkProbeManager.Instance.PingAsync(host, count), done, NetworkProbeManager.Instance.ReportPing);

    /// <summary>Connects to a port, that many times.</summary>
    public static void TcpPing(string host, int port, int count, Action<PingResult> done) =>
        Tell(NetworkProbeManager.Instance.TcpPingAsync(host, port, count), done, NetworkProbeManager.Instance.ReportPing);

    /// <summary>Follows the way to a host, and tells each step.</summary>
    public static void Trace(string host, Action<TraceHop> step, Action<TraceResult> done) {
        var each = Calls.For<TraceProgress>(step, progress => MainThread.Post(() => step.Tell(progress.last_hop!)));
        Tell(NetworkProbeManager.Instance.TraceAsync(host, probeType: ProbeType.Engine, progress: each), done, NetworkProbeManager.Instance.ReportTrace);
    }

    /// <summary>
    /// How many milliseconds a server is away, named as host:port; -1 while it doesn't answer. Nobody else hears of it, and it waits for no other
    /// probe: lists of servers are long, and some are silent.
    /// </summary>
    public static async void Measure(string address, Action<int> done) {
        int colon = address.LastIndexOf(':');
        _ = int.TryParse(address.AsSpan(colon + 1), out int port);
        string host = address[..Math.Max(colon, 0)];
        var result = await Task.Run(() => new EngineNetworkProbe().TcpPingAsync(host, port, 1, 2000));          // no frame counts
        done.Answer(result.is_success ? Math.Max(1, (int)result.average_time) : -1);
    }

    static async void Tell<T>(Task<T> probe, Action<T> done, Action<T> report) {
        var result = await probe;
        report(result);
        done.Answer(result);
    }
}
