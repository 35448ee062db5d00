using Kestrix.Common;
using Kestrix.Common.Internal;
using Kestrix.Common.Network;

namespace Kestrix.GameHost;

/// <summary>The root of a game's server: who lives there, and the ways to whatever is outside.</summary>
public sealed partial class GameServer {
    readonly BaseContext _context;

    public GameServer() {
        _context = new BaseContext(null);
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
    public ClientBroadcaster ClientBroadcaster { get; }

    public Mailbox CreateMailbox(string entityId, bool isProxy) => new(entityId, ServerName, ClusterId, isProxy);
}
