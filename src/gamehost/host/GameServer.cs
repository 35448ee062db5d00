using System.Diagnostics;
using System.Reflection;
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Common.Internal;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Property.Server;
using TimerCallback = Kestrix.Core.TimerCallback;

namespace Kestrix.GameHost;

/// <summary>
/// The root of a game's server: who lives there, and the ways to whatever is outside. Make it, set its properties, register the kinds of
/// timers, start it; all on the one thread that also polls the framework.
/// </summary>
public sealed partial class GameServer {
    static readonly TimeSpan infoInterval = TimeSpan.FromSeconds(10);

    readonly BaseContext _context;
    readonly Dictionary<string, Type> _timerContextTypes = [];
    readonly List<BaseSpace> spaces = []; // those that Update is at
    ulong _globalTimerId;
    ServerEntity? _localProcessEntity;

    public GameServer() {
        _context = new BaseContext(new GameServerHeartbeatSender(this));
        _context.EntityFactory.RegisterAllEntityTypes();
        ClientBroadcaster = new ClientBroadcaster(this);
    }

    // What surrounds it. Whoever makes the server sets these before it starts.

    public IStore StoreImpl { get; set; } = null!;
    public IJournal JournalImpl { get; set; } = null!;
    public ITransport TransportImpl { get; set; } = null!;
    public ICluster ClusterImpl { get; set; } = null!;
    public IMicroServiceServerCaller MicroImpl { get; set; } = null!;
    public IGameServerListener? Listener { get; set; }
    public IGameStatusChecker? GameStatusChecker { get; set; }

    // Who it is.

    public int ClusterId { get; set; }
    public string? ClusterPid { get; set; }
    public string ServerName { get; set; } = "";
    public string ServerIp { get; set; } = "";
    public int ServerPort { get; set; }

    /// <summary>Where the game's documents lie.</summary>
    public string DatabaseName { get; set; } = "";

    /// <summary>Where lies what several servers share.</summary>
    public string CommonDatabaseName { get; set; } = "";

    // How it plays.

    public AOINotifyPolicy AOINotifyPolicy { get; set; } = AOINotifyPolicy.PUSH;

    /// <summary>Whether a teleport takes all properties along, not only those that are stored or marked for it.</summary>
    public bool EnableMigrateFull { get; set; }

    /// <summary>Whether a client must connect anew after a teleport.</summary>
    public bool TeleportDisconnect { get; set; } = true;
    public bool EnableLoginQueue { get; set; }
    public bool IsRealServer { get; set; }
    public bool IsServerShutdown { get; set; }
    public bool IsServerReady { get; private set; }

    public EntityFactory EntityFactory => _context.EntityFactory;
    public EntityManager EntityManager => _context.EntityManager;
    public ChannelManager ChannelManager => _context.ChannelManager;
    public SavingEntityManager SavingEntityManager { get; } = new();
    public ClientBroadcaster ClientBroadcaster { get; }

    public void SetFromOptions(GameServerOptions? options) {
        if (options == null) return;
        AOINotifyPolicy = options.AOINotifyPolicy;
        EnableMigrateFull = options.EnableMigrateFull;
        EnableLoginQueue = options.EnableLoginQueue;
        TeleportDisconnect = options.TeleportDisconnect;
        if (options.PropertyMonitor) PropertyMonitorManager.Enabled = true;
        if (options.RpcMonitor) RpcMonitorManager.Enabled = true;
    }

    public void Initialize() => RegisterTimerContextTypes();

    /// <summary>The game begins.</summary>
    public void Startup() {
        IsServerReady = true;
        ChannelManager.Start();
        Listener?.OnGameStart();
        _globalTimerId = AddRepeatTimer(infoInterval, _ => PrintServerInfo());
    }

    /// <summary>The time of the game's spaces goes on. Whoever runs the server says how fast.</summary>
    public void Update(float seconds) {
        EntityManager.ListAll(spaces);
        foreach (BaseSpace space in spaces) {
            if (!space.IsEnding) Guard(static on => on.space.OnUpdate(on.seconds), (space, seconds));
        }
    }

    /// <summary>
    /// Ends all entities, with a last save of what is stored. Their answers still have to be waited for; see <see cref="CheckGameServerCanClose"/>.
    /// </summary>
    public void Shutdown() {
        if (_globalTimerId != 0) RemoveTimer(_globalTimerId);
        _globalTimerId = 0;
        Guard(() => Listener?.OnGameShutdown());
        ChannelManager.Shutdown();
        CleanupEntities();
    }

    /// <summary>One that can't end properly doesn't keep the others from it.</summary>
    public void CleanupEntities() {
        Log.Info("CleanupEntities");
        foreach (ServerEntity entity in GetEntitys().OfType<ServerEntity>()) {
            if (!entity.IsDestroyed()) Guard(() => entity.Destroy(true));
        }
    }

    public Mailbox CreateMailbox(string entityId, bool isProxy) => new(entityId, ServerName, ClusterId, isProxy);

    // Timers that don't belong to an entity.

    public ulong AddTimer(TimeSpan timespan, TimerCallback cb) => TimerManager.Instance.AddTimer(timespan, cb);

    public ulong AddRepeatTimer(TimeSpan timespan, TimerCallback cb) => TimerManager.Instance.AddRepeatTimer(timespan, cb);

    public bool RemoveTimer(ulong timerId) => TimerManager.Instance.RemoveTimer(timerId);

    public int TotalTimerCount() => TimerManager.Instance.TotalTimerCount;

    /// <summary>Finds the game's kinds of timers with data. False when two have the same name.</summary>
    public bool RegisterTimerContextTypes() {
        long start = Stopwatch.GetTimestamp();
        foreach (Assembly assembly in EntityFactory.GetEntityAssemblies()) {
            Log.Info($"found timer context definition assembly: {assembly.FullName}");
            try {
                foreach (Type type in assembly.GetTypes().Where(type => type.IsSubclassOf(typeof(BaseTimerContext)))) {
                    if (!_timerContextTypes.TryAdd(type.Name, type) && _timerContextTypes[type.Name] != type) {
                        Log.Error($"duplicate timer context type: {type.FullName} and {_timerContextTypes[type.Name].FullName}");
                        return false;
                    }
                    Log.Info($"register timer context type: {type.FullName}");
                }
            } catch (ReflectionTypeLoadException e) {
                Log.Warn($"assembly: {assembly.FullName} msg: {e.Message} {e}");
            }
        }
        Log.Info($"register entities cost time: {Stopwatch.GetElapsedTime(start)}");
        return true;
    }

    /// <summary>An empty one, or none for a name that no kind has.</summary>
    public BaseTimerContext? CreateTimerContext(string typeName) {
        if (_timerContextTypes.TryGetValue(typeName, out Type? type)) return (BaseTimerContext)Activator.CreateInstance(type)!;
        Log.Error($"no timer context type found: {typeName}");
        return null;
    }

    /// <summary>The entity that gets what is meant for the whole world or cluster. There can be one.</summary>
    public bool SetLocalProcessEntity(ServerEntity entity) {
        if (_localProcessEntity != null) {
            Log.Warn("local process entity is already set");
            return false;
        }
        _localProcessEntity = entity;
        return true;
    }

    public void ResetLocalProcessEntity() => _localProcessEntity = null;

    // What it counts.

    public Dictionary<string, PropertyMonitorInfo> GetProperyMonitorInfo() => PropertyMonitorManager.Instance.GetMonitorInfos();

    public void ResetPropertyMonitor() => PropertyMonitorManager.Instance.Reset();

    public RpcMonitorSummary GetRpcMonitorInfo() => RpcMonitorManager.Instance.GetMonitorSummary();

    public void ResetRpcMonitor() => RpcMonitorManager.Instance.Reset();
}
