using Zk;

namespace ZkNetProbe;

/// <summary>
/// The probe of one kind of phone: the platform follows the way to a host, and tells it later to whoever hears its answers.
/// All else is the engine's.
/// </summary>
public sealed class AndroidNativeProbe : INetworkProbe {
    public Task<PingResult> PingAsync(string host, int count = 4, int timeout = 1000, Action<PingProgress>? progress = null) =>
        new EngineNetworkProbe().PingAsync(host, count, timeout, progress);

    public Task<PingResult> TcpPingAsync(string host, int port, int count = 4, int timeout = 1000, int interval = 100, Action<PingProgress>? progress = null) =>
        new EngineNetworkProbe().TcpPingAsync(host, port, count, timeout, interval, progress);

    /// <summary>The result has no host, which says that there will be another one.</summary>
    public Task<TraceResult> TraceAsync(string host, int maxHops = 30, int timeout = 1000, Action<TraceProgress>? progress = null) {
        CoroutineRunner.RunOnMainThread(() => ZkSDKProxy.Call("CommonSDK", "executeTraceRoute", SdkJson.Write(new { host })));
        return Task.FromResult(new TraceResult { host = "" });
    }
}
