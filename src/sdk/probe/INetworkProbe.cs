namespace ZkNetProbe;

/// <summary>Measures the way to a host. What goes wrong stands in the result; times are in milliseconds. Progress is told on a worker thread.</summary>
public interface INetworkProbe {
    Task<PingResult> PingAsync(string host, int count = 4, int timeout = 1000, Action<PingProgress>? progress = null);
    Task<TraceResult> TraceAsync(string host, int maxHops = 30, int timeout = 1000, Action<TraceProgress>? progress = null);

    /// <summary>Connects to a port, and sends nothing.</summary>
    Task<PingResult> TcpPingAsync(string host, int port, int count = 4, int timeout = 1000, int interval = 100, Action<PingProgress>? progress = null);
}
