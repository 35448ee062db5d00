using Engine.Scenes;
using Zk;

namespace ZkNetProbe;

/// <summary>
/// Pings servers again and again, and follows the way to those that answer badly.
/// Analytics hear of all of it. Main thread, and only after <see cref="AliNetworkAnalysis.Init"/>.
/// </summary>
public static class NetWorkAutoReporter {
    const string TAG = "NetWorkAutoReporter";

    static readonly Dictionary<string, NetWorkReporterData> _data = [];
    static readonly List<Routine> _runners = [];
    static bool _isOpenAutoReporter = true;

    /// <summary>Off, nobody is pinged; on again, the counts go on.</summary>
    public static bool OpenAutoReporter {
        get => _isOpenAutoReporter;
        set {
            if (_isOpenAutoReporter == value) return;
            _isOpenAutoReporter = value;
            UpdateNetWorkAutoReporter(_data, false);
        }
    }

    /// <summary>These servers, and no others.</summary>
    public static void UpdateNetWorkAutoReporter(Dictionary<string, NetWorkReporterData> data) => UpdateNetWorkAutoReporter(data, true);

    /// <summary>Begins anew, with the same servers unless others are wanted.</summary>
    public static void UpdateNetWorkAutoReporter(Dictionary<string, NetWorkReporterData> data, bool needReload) {
        if (!IsReady(nameof(UpdateNetWorkAutoReporter))) return;
        StopNetWorkAutoReporter();
        if (!_isOpenAutoReporter) return;
        if (!needReload) {
            StartNetWorkAutoReporter();
            return;
        }
        var wanted = data.ToList();                     // it may be the present table
        _data.Clear();
        StartNetWorkAutoReporter(new(wanted));
    }

    public static void StopNetWorkAutoReporter() {
        if (!IsReady(nameof(StopNetWorkAutoReporter))) return;
        foreach (var runner in _runners) runner.Stop();
        _runners.Clear();
    }

    public static void StartNetWorkAutoReporter() { if (IsReady(nameof(StartNetWorkAutoReporter))) StartPingHeartBeat(); }

    /// <summary>Further servers, each by a name of its own.</summary>
    public static void StartNetWorkAutoReporter(Dictionary<string, NetWorkReporterData> data) {
        if (!IsReady(nameof(StartNetWorkAutoReporter))) return;
        foreach (var (name, server) in data) if (name.Length > 0 && server != null) _data.Add(name, server);
        StartPingHeartBeat();
    }

    static void StartPingHeartBeat() {
        if (_data.Count == 0) Log.W(TAG, "StartPingHeartBeat but no data");
        else if (CoroutineRunner.Instance is { } runner)
            _runners.AddRange(_data.Values.Select(server => runner.StartLoopTask(-1, server.TimeDelay, () => PingHeartBeat(server), null)));
    }

    static void PingHeartBeat(NetWorkReporterData server) {
        if (server.Url is not { } url) return;
        switch ((NetWorkReporterData.PingTypeEnmu)server.GetPingType()) {
            case NetWorkReporterData.PingTypeEnmu.ping: AliNetworkAnalysis.Ping(url, null, result => Check(result, server, result?.Avg is not > 0)); break;
            case NetWorkReporterData.PingTypeEnmu.tcpPing: AliNetworkAnalysis.TcpPing(url, server.Port, null, result => Check(result, server)); break;
            default: AliNetworkAnalysis.UdpPing(url, server.Port, server.Payload, null, result => Check(result, server)); break;
        }
    }

    /// <summary>Judges a ping. A failure is followed at once, slowness when it has come often enough.</summary>
    internal static void Check(AliEchoData? result, NetWorkReporterData server, bool isSlow = false) {
        if (result == null || result.ErrorCode != 0 && result.ErrorMsg != null || result.Loss > server.PackageLoss) CheckMtr(server, false);
        else if (isSlow || result.Avg > server.PingDelay) CheckMtr(server, true);
    }

    static void CheckMtr(NetWorkReporterData server, bool isDelay) {
        if (server.CurMtrCount >= server.MaxMtrTimes) {
            Log.W(TAG, "need mtr but already max times");
            return;
        }
        if (isDelay && ++server.CurDelayCount < server.NeedMtrCount) return;
        if (isDelay) server.CurDelayCount = 0;
        server.CurMtrCount++;
        AliNetworkAnalysis.Mtr(server.Url!, null);
    }

    static bool IsReady(string operation) {
        if (!AliNetworkAnalysis._isInitialized) Log.W(TAG, $"AliNetworkAnalysis {operation} called before SDK initialized");
        return AliNetworkAnalysis._isInitialized;
    }
}
