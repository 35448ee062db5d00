using Engine;

namespace ZkNetProbe;

/// <summary>The probe of the other kind of phone: the platform follows the way to a host, and answers at once. All else is the engine's.</summary>
public sealed class IOSNativeProbe : INetworkProbe {
    public Task<PingResult> PingAsync(string host, int count = 4, int timeout = 1000, Action<PingProgress>? progress = null) {
        Log.Warning("IOSNativeProbe.PingAsync 尚未实现，回退到Engine实现");
        return new EngineNetworkProbe().PingAsync(host, count, timeout, progress);
    }

    public Task<PingResult> TcpPingAsync(string host, int port, int count = 4, int timeout = 1000, int interval = 100, Action<PingProgress>? progress = null) {
        Log.Warning("IOSNativeProbe.TcpPingAsync 尚未实现，回退到Engine实现");
        return new EngineNetworkProbe().TcpPingAsync(host, port, count, timeout, interval, progress);
    }

    public Task<TraceResult> TraceAsync(string host, int maxHops = 30, int timeout = 1000, Action<TraceProgress>? progress = null) =>
        PlatformTrace.Run(host, maxHops, timeout, "iOS NativeProbe");
}
