using System.Net;
using Kestrix.Core;
using MongoDB.Bson;

namespace Kestrix.GameHost.Fake;

/// <summary>
/// The server of every town: in a game's own process, and behind the gate of a town that is open for others. "Fake" is a given name: all that it lacks is a
/// cluster with its services. Its store is in memory or in one file. <see cref="LocalWorld"/> starts, runs and ends it.
/// </summary>
public sealed class FakeServer {
    const int MostForgotten = 100; // at once: a game runs here

    readonly MiniGate _miniGate;
    readonly LocalStore _store;
    IGameServerListenerProvider? _listenerProvider;
    string _username = "FakeAccount";

    public FakeServer(MiniGate miniGate, GameServerOptions options) {
        _miniGate = miniGate;
        MakesSound = !options.DisableFakeServerNoise;
        _store = new LocalStore(this, options.FakeServerStorageFile);
        GameServer = new GameServer {
            ClusterId = 1,
            ServerIp = IPAddress.Loopback.ToString(),
            ServerPort = 9999,
            ServerName = "fake_server",
            DatabaseName = "fake_server_game_server_database_name",
            CommonDatabaseName = "fake_server_common_database_name",
            IsRealServer = false,
            StoreImpl = _store,
            JournalImpl = new FakeJournal(),
            TransportImpl = new FakeTransport(this),
            ClusterImpl = new FakeCluster(miniGate),
        };
        GameServer.MicroImpl = new DummyMicroServiceCaller(GameServer, MakesSound);
        GameServer.SetFromOptions(options);
        GameServer.RegisterTimerContextTypes();
    }

    public GameServer GameServer { get; }

    internal bool MakesSound { get; }
    internal bool IsKept => _store.IsKept;
    internal LocalStore Store => _store;

    /// <summary>Whether the store ignores what it can't do, in place of an error.</summary>
    public bool IsDummy { get; private set; }

    public void SetRuntimeDummy(bool flag) => IsDummy = flag;

    /// <summary>Who plays; for the connections that come from now on.</summary>
    public void SetUsername(string username) => _username = username;

    /// <summary>The game. Without one there is nothing to start.</summary>
    public void SetGameServerListenerProvider(IGameServerListenerProvider provider) => _listenerProvider = provider;

    public void Start() {
        _store.ClearStore();
        if (_listenerProvider == null) return;
        GameServer.Listener = _listenerProvider.CreateGameServerListener(GameServer);
        GameServer.GameStatusChecker = _listenerProvider.CreateGameStatusChecker(GameServer);
        GameServer.Startup();
    }

    /// <summary>What the client has said before counts. Entities write a last time while they end, so the store comes last.</summary>
    public void Shutdown() {
        Guard(static server => server.Update(), this);
        GameServer.Shutdown();
        _store.Shutdown();
    }

    /// <summary>Takes what the client has sent.</summary>
    public void Update() => _miniGate.NetworkServerTick();

    public void TickServerAndClient() => _miniGate.NetworkTick();

    /// <summary>Whoever plays by that name is sent away, and nothing of her is saved any more. False when nothing was kept.</summary>
    internal bool Forget(string player) {
        bool isKnown = _store.LoadEntity(GlobalConst.ACCOUNT_COLLECTION, player).Item1;
        foreach (FakeAccount account in GameServer.GetEntitys().OfType<FakeAccount>().Where(account => account.GetUsername() == player))
            account.Refuse(DisconnectClientReason.BE_KICKED);
        if (_store.LoadEntity(GlobalConst.ACCOUNT_COLLECTION, player).Item2?.GetValue("entityId", null) is BsonString { Value: var figure }) {
            var playing = GameServer.GetEntity(figure) as AvatarEntity;
            playing?.KickOffAndDestroy(DisconnectClientReason.OP_CMD_BEFORCE_CLOSE_SERVER, false, EntityDestroyReason.NORMAL);
            GameServer.SavingEntityManager.AfterSaves(figure, () => _store.Remove(GlobalConst.ENTITIES_COLLECTION, figure));
            _store.RemoveAside(figure);
        }
        _store.Remove(GlobalConst.ACCOUNT_COLLECTION, player);
        return _store.RemoveAside(player) || isKnown;
    }

    /// <summary>
    /// Forgets some of those who may be forgotten, when all that is kept of them takes more bytes than that: the last ones of an order that somebody makes of
    /// them. Whoever has been here last comes first until then, and whoever is here stays.
    /// </summary>
    internal void ForgetSome(Func<KeptPlayer, bool> may, long most, Func<IEnumerable<KeptPlayer>, IEnumerable<KeptPlayer>> order) {
        KeptPlayer[] all = [.. Players().Where(may)];
        long sum = all.Sum(static one => one.Size);
        if (sum <= most) return;
        int left = MostForgotten;
        foreach (KeptPlayer one in order(all.OrderByDescending(static one => one.Last)).Reverse().Where(one => GameServer.GetEntity(one.Figure) == null)) {
            Forget(one.Player);
            sum -= one.Size;
            if (sum <= most || --left == 0) return;
        }
    }

    IEnumerable<KeptPlayer> Players() => _store.Records(GlobalConst.ACCOUNT_COLLECTION).Select(Read).OfType<KeptPlayer>();

    /// <summary>What is known of that player; nothing if she has never been here.</summary>
    internal KeptPlayer? Find(string player) => _store.LoadEntity(GlobalConst.ACCOUNT_COLLECTION, player).Item2 is { } account ? Read(account) : null;

    KeptPlayer? Read(BsonDocument account) {
        if (account.GetValue("_id", null) is not BsonString { Value: var player }
            || account.GetValue(FakeAccount.EntityIdKey, null) is not BsonString { Value: var figure }) return null;
        long size = _store.SizeOf(GlobalConst.ACCOUNT_COLLECTION, player) + _store.SizeOf(GlobalConst.ENTITIES_COLLECTION, figure);
        long first = ObjectId.TryParse(figure, out ObjectId id) ? id.Timestamp : 0;
        BsonDocument? kept = _store.Look(GlobalConst.ENTITIES_COLLECTION, figure);
        long Number(string key) => kept?.GetValue(key, null) is { IsNumeric: true } number ? number.ToInt64() : 0;
        string? home = (account.GetValue(FakeAccount.HomeKey, null) as BsonString)?.Value;
        return new(player, figure, home, size, first, Math.Max(first, Number(ServerEntity.FX_RESERVED_KEY_LAST_BORN_TIMESTAMP)),
            Number(ServerEntity.FX_RESERVED_KEY_DB_VERSION));
    }

    /// <summary>Somebody comes in, without being asked who it is.</summary>
    public void OnNewConnection(IClientProxy clientProxy, string? username = null) {
        string player = username ?? _username;
        // Two logins of a new player side by side would make two figures, and only one would be found again.
        foreach (FakeAccount earlier in GameServer.GetEntitys().OfType<FakeAccount>().Where(account => account.GetUsername() == player))
            earlier.Refuse(DisconnectClientReason.BE_KICKED);
        FakeAccount account = GameServer.CreateEntity<FakeAccount>(nameof(FakeAccount), IdManager.GenerateId());
        account.SetAccountName(player);
        account.DoLogin(clientProxy);
    }
}
