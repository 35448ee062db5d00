/*
 * Checks requests to ping, TCP ping or trace a host, hands them on, and sends the outcomes to
 * analytics. A request passes ValidateInputs and IsFull, then GetBestProbeType picks a key of
 * probes, and the shared NetworkProbeTaskQueue runs that probe when its turn comes. PingAsync,
 * TcpPingAsync and TraceAsync only measure; Ping, TcpPing and Trace wrap them with fixed settings
 * and report the result. Requests refused here come back as finished tasks that hold an error
 * result, not as exceptions. The queue follows the life of this component: Instance reopens it
 * before a new component is added, and OnDestroyed stops it.
 */
using Engine;
using Engine.Scenes;
using Zk;
using Log = Engine.Log;
using static ZkNetProbe.NetworkProbeTaskQueue;

namespace ZkNetProbe;

/// <summary>Measures the way to a host for whoever asks, one after the other, and reports what it found. Made on the main thread.</summary>
public sealed partial class NetworkProbeManager : Component {
    static NetworkProbeManager? _instance;

    // Of this system: the engine's, and perhaps its own.
    readonly Dictionary<ProbeType, INetworkProbe> probes = new() { [ProbeType.Engine] = new EngineNetworkProbe() };

    public static NetworkProbeManager Instance {
        get {
            if (_instance.Alive()) return _instance;
            var holder = new SceneObject("NetworkProbeManager") { Scene = Scene.Persistent };
            // Reset also refuses whatever still waits, so the new component starts with an empty
            // queue.
            NetworkProbeTaskQueue.Instance.Reset();     // an earlier one has closed it
            return _instance = holder.Add<NetworkProbeManager>();
        }
    }

    /// <summary>
    /// At most one native probe joins the engine's. On any other system the engine's stays alone,
    /// and GetBestProbeType falls back to it.
    /// </summary>
    protected override void OnCreated() {
        if (OperatingSystem.IsWindows()) probes[ProbeType.WindowsNative] = new WindowsNativeProbe();
        else if (OperatingSystem.IsAndroid()) probes[ProbeType.AndroidNative] = new AndroidNativeProbe();
        else if (OperatingSystem.IsIOS()) probes[ProbeType.IOSNative] = new IOSNativeProbe();
    }

    protected override void OnDestroyed() {
        // A component that is not the current one must leave the queue alone, or its end would
        // close the queue for the one in use.
        if (_instance != this) return;
        _instance = null;
        NetworkProbeTaskQueue.Instance.Stop();
    }

    public Task<PingResult> PingAsync(string host, int count = 4, int timeout = 1000,
        ProbeType probeType = ProbeType.Engine, Action<PingProgress>? progress = null) {
        if (ValidateInputs(host, count, timeout) is (false, var why)) return Task.FromResult(CreateErrorPingResult(host ?? "unknown", why!));
        // An early answer only: others may enqueue before this call does, so the queue checks the
        // same bound again under its lock.
        if (IsFull) return Task.FromResult(CreateErrorPingResult(host, "task is max queue size"));
        var type = GetBestProbeType(probeType);
        Log.Info($"Ping [{host}] use: {type}");
        return NetworkProbeTaskQueue.Instance.EnqueuePingTask(GetProbe(type), NetworkProbeConfig.SanitizeHost(host), count, timeout, progress);
    }

    public Task<PingResult> TcpPingAsync(string host, int port, int count = 4, int timeout = 1000,
        int interval = 100, ProbeType probeType = ProbeType.Engine, Action<PingProgress>? progress = null) {
        // Message is null when the common checks pass, so ?? goes on to the port, the interval and
        // last the queue; the first reason found is the one told. Port 0 is refused, while
        // interval 0 is allowed.
        string? why = ValidateInputs(host, count, timeout).Message
            ?? (port is < 1 or > 65535 ? "port error: need 1-65535"
                : interval is < 0 or > 10000 ? "interval error: need 0-10000ms"
                : IsFull ? "max queue size error"
                : null);
        if (why != null) return Task.FromResult(CreateErrorPingResult($"{host}:{port}", why));
        var type = GetBestProbeType(probeType);
        Log.Info($"TCP Ping [{host}:{port}] interval:{interval}ms use: {type}");
        return NetworkProbeTaskQueue.Instance.EnqueueTcpPingTask(GetProbe(type),
            NetworkProbeConfig.SanitizeHost(host), port, count, timeout, interval, progress);
    }

    public Task<TraceResult> TraceAsync(string host, int maxHops = 30, int timeout = 1000,
        ProbeType probeType = ProbeType.Auto, Action<TraceProgress>? progress = null) {
        if (ValidateInputs(host, maxHops, timeout, true) is (false, var why)) return Task.FromResult(CreateErrorTraceResult(host ?? "unknown", why!));
        if (IsFull) return Task.FromResult(CreateErrorTraceResult(host, "task queue size error"));
        // With isTrace set, Auto becomes the system's own probe where there is one, and not the
        // engine's as for a ping.
        var type = GetBestProbeType(probeType, true);
        Log.Info($"Trace [{host}] use: {type}: {App.Device.Platform}");
        return NetworkProbeTaskQueue.Instance.EnqueueTraceTask(GetProbe(type), NetworkProbeConfig.SanitizeHost(host), maxHops, timeout, progress);
    }

    /// <summary>Ten echoes, which are reported; the mean time goes to the callback.</summary>
    public async Task<PingResult> Ping(string ip, ProbeType type, Action<int>? pingAvg = null) {
        var result = await PingAsync(ip, 10, 1000, type);
        // The mean is cut to whole milliseconds, so 23.9 is told as 23. A run that failed or was
        // refused tells int.MaxValue, which cannot be mistaken for a fast host.
        pingAvg.Tell(result.is_success ? (int)result.average_time : int.MaxValue);
        ReportPing(result);
        return result;
    }

    public Task<PingResult> TcpPing(string ip, int port, ProbeType type) => TcpPing(ip, port, 500, type);

    /// <summary>
    /// Ten probes with a timeout of 1000 ms; a refused request is reported too, with a status of
    /// false.
    /// </summary>
    public async Task<PingResult> TcpPing(string ip, int port, int interval, ProbeType type) {
        var result = await TcpPingAsync(ip, port, 10, 1000, interval, type);
        ReportPing(result);
        return result;
    }

    /// <summary>
    /// Up to 30 steps with a timeout of 3000 ms. A result with no host text is swapped for a blank
    /// one and is not reported.
    /// </summary>
    public async Task<TraceResult> Trace(string ip, ProbeType type) {
        var result = await TraceAsync(ip, 30, 3000, type);
        if (string.IsNullOrEmpty(result.host)) return new();        // it will be told later
        ReportTrace(result);
        return result;
    }

    /// <summary>
    /// Counts those that wait; the probe that runs has already left the queue.
    /// </summary>
    public int GetPendingTaskCount() => NetworkProbeTaskQueue.Instance.GetQueueCount();
    public void ClearTaskQueue() => NetworkProbeTaskQueue.Instance.ClearQueue();

    bool IsFull => GetPendingTaskCount() >= NetworkProbeConfig.MAX_QUEUE_SIZE;

    /// <summary>
    /// The wanted one where there is such a probe.
    /// Else the way to a host is a matter of the system's own probe, all other things of the engine's.
    /// </summary>
    public ProbeType GetBestProbeType(ProbeType requestedType, bool isTrace = false) {
        // Auto is never a key of probes, so it falls through to the choice below. On Windows a
        // wish for AndroidNative gives WindowsNative for a trace and Engine for a ping.
        if (IsProbeTypeAvailable(requestedType)) return requestedType;
        if (requestedType != ProbeType.Auto) Log.Info($" {requestedType} type is not available.");
        return isTrace ? probes.Keys.FirstOrDefault(static type => type != ProbeType.Engine, ProbeType.Engine) : ProbeType.Engine;
    }

    public bool IsProbeTypeAvailable(ProbeType type) => probes.ContainsKey(type);

    /// <summary>
    /// A type from GetBestProbeType is always found. Asked directly, this throws for Auto, for a
    /// known type that this system lacks and for a number outside the enum, each with its own
    /// message.
    /// </summary>
    public INetworkProbe GetProbe(ProbeType type) => probes.GetValueOrDefault(type) ?? throw new InvalidOperationException(
        type == ProbeType.Auto ? "Auto type not supported"
        : Enum.IsDefined(type) ? $"{type} is not supported on this system"
        : $"unknown type: {(int)type}");

    /// <summary>
    /// Checks host, then timeout, then the count or the hops, and stops at the first that fails;
    /// Message is null exactly when Valid is true. isTrace decides which limits countOrHops is held
    /// to.
    /// </summary>
    public (bool Valid, string? Message) ValidateInputs(string? host, int countOrHops, int timeout, bool isTrace = false) {
        string? why = !NetworkProbeConfig.IsValidHost(host) ? "host is invalid"
            : !NetworkProbeConfig.IsValidTimeout(timeout) ? $"timeout must {NetworkProbeConfig.MIN_TIMEOUT}-{NetworkProbeConfig.MAX_TIMEOUT} ms"
            : isTrace && !NetworkProbeConfig.IsValidMaxHops(countOrHops) ? $"max hips must{NetworkProbeConfig.MIN_MAX_HOPS}-{NetworkProbeConfig.MAX_MAX_HOPS}"
            : !isTrace && !NetworkProbeConfig.IsValidCount(countOrHops) ? $"Ping time must{NetworkProbeConfig.MIN_COUNT}-{NetworkProbeConfig.MAX_COUNT}" : null;
        return (why == null, why);
    }

    public void ReportPing(PingResult? result) {
        if (result == null) { Log.Warning("Ping result null，report cancel"); return; }
        // The times are worked out only from answered probes, so a run without any sends 0 for all
        // three; status tells this from a real 0 ms. lost_rate is a fraction, so one lost of four
        // is 0.25.
        ZkSDKAnalytics.ReportCustomizeEvent("net_probe_ping", new() {
            ["data_type"] = "ping", ["data_source"] = "sdk", ["average_time"] = result.average_time,
            ["max_time"] = result.max_time, ["min_time"] = result.min_time,
            ["url"] = SanitizeForLogging(result.host), ["status"] = result.is_success,
            ["lost_count"] = result.lost_count, ["lost_rate"] = result.lost_rate,
            ["success_count"] = result.success_count
        });
    }

    public void ReportTrace(TraceResult? result) {
        if (result == null) { Log.Warning("Trace result null，report cancel"); return; }
        ZkSDKAnalytics.ReportCustomizeEvent("net_probe_trace", new() {
            ["data_type"] = "trace", ["data_source"] = "sdk", ["url"] = SanitizeForLogging(result.host),
            ["resolved_address"] = SanitizeForLogging(result.resolved_address),
            ["total_hops"] = result.total_hops, ["hops"] = result.hops
        });
    }

    /// <summary>
    /// Drops line breaks and both kinds of quotes and keeps the rest, so it's becomes its; null or
    /// empty text becomes "unknown".
    /// </summary>
    internal static string SanitizeForLogging(string? text) =>
        string.IsNullOrEmpty(text) ? "unknown" : string.Concat(text.Where(static c => c is not ('\n' or '\r' or '"' or '\'')));
}
