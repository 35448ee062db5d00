/*
 * Keeps the host's running totals and passes them to the metrics library in two ways. Totals of
 * what is alive, connected or queued are plain integers that gauges read through a callback when a
 * collector asks. RPC calls are summed per name in dictionaries, and a repeating timer adds the
 * sums to counters. Counting works before the instruments exist, so callers needn't care whether
 * metrics are switched on.
 */
using Kestrix.Core;
using Kestrix.Telemetry;

namespace Kestrix.GameHost.Metrics;

/// <summary>
/// What the game host counts. Reported only after <see cref="Initialize"/>. Counted on the host's main thread; collectors read from theirs.
/// </summary>
public sealed class EngineMetrics {
    static readonly Lazy<EngineMetrics> s_instance = new(() => new EngineMetrics());
    static readonly TimeSpan flushInterval = TimeSpan.FromSeconds(1);

    IMetricObservableGauge<int>? _serverEntityAliveGauge, _accountAliveGauge, _avatarAliveGauge, _accountEnqueueGauge;
    IMetricObservableGauge<int>? _gateConnectionGauge, _dbmanagerConnectionGauge, _eventQueueSizeGauge;
    int _serverEntityAlive, _accountAlive, _avatarAlive, _accountEnqueue, _gateConnection, _dbmanagerConnection;
    /// <summary>
    /// Calls per RPC name since the last flush. A flushed name stays as a key with 0, so the size
    /// follows the number of different names, not of calls.
    /// </summary>
    readonly Dictionary<string, int> _csRpcCounts = [], _ssRpcCounts = [], _scRpcCounts = [];
    /// <summary>
    /// Null until CreateInstruments has run; the code that uses them checks for that.
    /// </summary>
    IMetricCounter<int>? _clientReconnectCounter, _csRpcCounter, _ssRpcCounter, _scRpcCounter;
    ulong _flushTimerId;

    internal EngineMetrics() { }

    public static EngineMetrics Instance => s_instance.Value;

    /// <summary>Makes the instruments, and hands the call counts on every second from now on.</summary>
    public void Initialize() {
        CreateInstruments(VuvMetrics.Factory);
        _flushTimerId = TimerManager.Instance.AddRepeatTimer(flushInterval, _ => FlushMetrics());
    }

    internal void CreateInstruments(IMetricFactory factory) {
        // The callback reads the field anew at each collection, so Inc and Dec needn't touch the
        // gauge.
        _serverEntityAliveGauge = factory.CreateObservableGauge(
            "game_server_entity_alive", () => _serverEntityAlive, UnitType.Count, "server entity alive count");
        _accountAliveGauge = factory.CreateObservableGauge("game_account_alive", () => _accountAlive, UnitType.Count);
        _avatarAliveGauge = factory.CreateObservableGauge("game_avatar_alive", () => _avatarAlive, UnitType.Count);
        _accountEnqueueGauge = factory.CreateObservableGauge("game_account_enqueue", () => _accountEnqueue, UnitType.Count);
        _gateConnectionGauge = factory.CreateObservableGauge("game_gate_connection", () => _gateConnection, UnitType.Count);
        _dbmanagerConnectionGauge = factory.CreateObservableGauge("game_dbmanager_connection", () => _dbmanagerConnection, UnitType.Count);
        _eventQueueSizeGauge = factory.CreateObservableGauge("game_event_queue_size", () => IOManager.Instance.PendingCallCount);
        _clientReconnectCounter = factory.CreateCounter<int>("game_client_reconnect", description: "client reconnect count");
        _csRpcCounter = factory.CreateCounter<int>("game_cs_rpc", description: "client to server rpc count");
        _ssRpcCounter = factory.CreateCounter<int>("game_ss_rpc", description: "server to server rpc count");
        _scRpcCounter = factory.CreateCounter<int>("game_sc_rpc", description: "server to client rpc count");
    }

    public void FlushMetrics() {
        FlushRpcCounts(_csRpcCounts, _csRpcCounter);
        FlushRpcCounts(_ssRpcCounts, _ssRpcCounter);
        FlushRpcCounts(_scRpcCounts, _scRpcCounter);
    }

    static void FlushRpcCounts(Dictionary<string, int> counts, IMetricCounter<int>? counter) {
        // Without a counter the sums stay where they are, and go out with the first flush that has
        // one.
        if (counter == null) return;
        foreach ((string name, int count) in counts) {
            if (count < 1) continue;
            // The counter takes the increase, not the total: 3 calls, then 2 in the next second,
            // are added as 3 and 2 and make 5.
            counter.Add(count, [new("rpc_name", name)]);
            // Overwriting an existing key is allowed during the enumeration in current .NET;
            // adding a new one here would throw.
            counts[name] = 0;
        }
    }

    /// <summary>
    /// A plain ++ is not atomic, so a second writing thread could lose counts. Each Inc needs its
    /// Dec, or the gauge drifts for good.
    /// </summary>
    public void IncServerEntityAlive() => _serverEntityAlive++;
    public void DecServerEntityAlive() => _serverEntityAlive--;
    public void IncAccountAlive() => _accountAlive++;
    public void DecAccountAlive() => _accountAlive--;
    public void IncAvatarAlive() => _avatarAlive++;
    public void DecAvatarAlive() => _avatarAlive--;
    public void IncAccountEnqueue() => _accountEnqueue++;
    public void DecAccountEnqueue() => _accountEnqueue--;
    public void IncGateConnection() => _gateConnection++;
    public void DecGateConnection() => _gateConnection--;
    public void IncDBManagerConnection() => _dbmanagerConnection++;
    public void DecDBManagerConnection() => _dbmanagerConnection--;
    /// <summary>
    /// Goes straight to the counter, so a reconnect before Initialize is not counted later, unlike
    /// the RPC calls.
    /// </summary>
    public void IncClientReconnect() => _clientReconnectCounter?.Add(1);
    public void IncCSRpcCount(string rpcName) => Increase(_csRpcCounts, rpcName);
    public void IncSSRpcCount(string rpcName) => Increase(_ssRpcCounts, rpcName);
    public void IncSCRpcCount(string rpcName) => Increase(_scRpcCounts, rpcName);

    /// <summary>
    /// An unknown name counts as 0, so its first call stores 1.
    /// </summary>
    static void Increase(Dictionary<string, int> counts, string name) => counts[name] = counts.GetValueOrDefault(name) + 1;
}
