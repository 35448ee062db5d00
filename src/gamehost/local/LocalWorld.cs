using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Core;
using Kestrix.GameHost.Fake;
using Kestrix.Logging;
using MongoDB.Bson;

namespace Kestrix.GameHost;

/// <summary>
/// A whole world in this process: the server of a game, and the client that plays there. The game is a space and a figure, in a project with the
/// generator that src/bay/server/Bay.Server.csproj names:
/// <code>
/// using Kestrix.Common;
/// using Kestrix.Common.Entity;
/// using Kestrix.GameHost;
/// using Kestrix.Property.Common;
/// using Kestrix.Property.Server;
///
/// [assembly: EntityDefinition]
///
/// public class Town(string? id) : BaseSpace(id);
///
/// [EntityType(EntityTypeEnum.ServerAvatar)]
/// public partial class Guest(string? id) : BaseAvatar(id) {
///     [Property(PropertyFlag.PERSISTENT)] public partial int Visits { get; set; }
///     public override uint GetSaveIntervalSeconds() => 60;
///     public override void OnLogin() => GameServer.GetEntity&lt;Town&gt;(nameof(Town))!.Enter(this, 0, 0, 0, 0, 0, 0);
/// }
///
/// using var world = LocalWorld.Start&lt;Town&gt;("town.json", "Mira");
/// while (plays) world.Update(seconds);
/// </code>
/// All on one thread. What the client sees are its <see cref="Client"/>'s entities.
/// </summary>
public sealed class LocalWorld : IWorld, IGameServerListenerProvider {
    const int MostPolls = 100;
    static readonly TimeSpan patience = TimeSpan.FromSeconds(5);

    readonly FakeServer fake;
    readonly Func<GameServer, IGameServerListener> game;
    readonly FrameworkUse framework;
    bool isDisposed;
    Task forgetting = Task.CompletedTask;

    LocalWorld(Func<GameServer, IGameServerListener> game, string storageFile, string? player, GameServerOptions? options) {
        this.game = game;
        framework = new(LogLevel.Warning, LogType.BriselConsole);
        try {
            if (!KestrixFramework.ServerRuntimePreCheck())
                throw new InvalidOperationException("server runtime pre check failed: the log names the mistakes in the game's classes");
            if (!KestrixFramework.ClientRuntimePreCheck())
                throw new InvalidOperationException("client runtime pre check failed: the log names the mistakes in the game's classes");
            options ??= new GameServerOptions { DisableFakeServerNoise = true };
            if (storageFile != "") options.FakeServerStorageFile = storageFile;
            (Client, fake) = HostAPI.CreateFakeServer(options);
            if (player != null) fake.SetUsername(player);
            fake.SetGameServerListenerProvider(this);
            fake.Start();
            if (player != null) Client.Start(true);
        } catch {
            if (fake == null) {
                framework.Dispose();
            } else {
                Server.Listener = null; // the game hasn't begun, so it has nothing to end
                Guard(Dispose);
            }
            throw;
        }
    }

    /// <summary>Starts a world of one space, which has its class's name as its id. Without a file nothing of it is kept.</summary>
    public static LocalWorld Start<TSpace>(string storageFile = "", string player = "player", GameServerOptions? options = null) where TSpace : BaseSpace {
        var assembly = typeof(TSpace).Assembly;
        if (!assembly.IsDefined(typeof(EntityDefinitionAttribute), false))
            throw new InvalidOperationException($"{assembly.GetName().Name} has no [assembly: EntityDefinition], so its classes aren't looked at");
        return new(static server => new OneSpace(server, typeof(TSpace).Name), storageFile, player, options);
    }

    /// <summary>Starts whatever the game makes of its server.</summary>
    public static LocalWorld Start(
        Func<GameServer, IGameServerListener> game, string storageFile = "", string player = "player", GameServerOptions? options = null) =>
        new(game, storageFile, player, options);

    /// <summary>The same without a player of its own, for clients from elsewhere.</summary>
    public static LocalWorld Open(Func<GameServer, IGameServerListener> game, string storageFile = "") => new(game, storageFile, null, null);

    /// <summary>Lets a client in that a gate has brought. Whoever stands in front of the gate knows that it is this player's.</summary>
    public void Enter(IClientProxy client, string player) => fake.OnNewConnection(client, player);

    /// <summary>
    /// Lets a client in that comes back after a lost connection, and shows the right that its figure gave it.
    /// False when that figure has ended, or is another one's.
    /// </summary>
    public bool Return(IClientProxy client, string figureId, string right) {
        if (Server.OnReConnecetion(figureId, right, client) != BindEntityStatus.OK) return false;
        ((AvatarEntity)client.Owner!).OnLoginInternal(true, true); // there are no services here that could vouch for it
        return true;
    }

    /// <summary>What is known of that player; nothing if she has never been here.</summary>
    public KeptPlayer? Find(string player) => fake.Find(player);

    /// <summary>Whether somebody has played here by that name.</summary>
    public bool Knows(string player) => fake.Store.LoadEntity(GlobalConst.ACCOUNT_COLLECTION, player).Item1;

    /// <summary>What whoever runs the world keeps in the same file, beside players and spaces.</summary>
    public IEnumerable<BsonDocument> Records(string collection) => fake.Store.Records(collection);

    /// <summary>Keeps such a record from now on, under its "_id".</summary>
    public void Keep(string collection, BsonDocument record) => fake.Store.SaveEntity(collection, record["_id"].AsString, record);

    /// <summary>
    /// Sends a player away and deletes her, together with the records that are hers. In the file all of it goes in one step; done when it has.
    /// </summary>
    public Task Forget(string player, string collection, IEnumerable<string> records) {
        bool isKnown = fake.Forget(player);
        foreach (string record in records) {
            fake.Store.Remove(collection, record);
            isKnown = true;
        }
        if (isKnown || forgetting.IsFaulted) forgetting = fake.Store.Written();
        return forgetting;                              // also for whoever asks once more
    }

    /// <summary>The same for a player alone, without waiting for the disk.</summary>
    public void Forget(string player) => fake.Forget(player);

    /// <summary>Saves these players, and goes on when the disk has it and their games know. A disk that takes nothing holds it up for seconds.</summary>
    public void Save(IReadOnlyCollection<AvatarEntity> players, Action then) {
        int left = players.Count + 1;
        bool isOver = false;
        void End() {
            if (!isOver) then.Tell();
            isOver = true;
        }
        void Next() { if (--left == 0) fake.Store.AfterWriting(End); }
        TimerManager.Instance.AddTimer(patience, _ => End());
        // Behind whatever else they do once they are saved.
        foreach (AvatarEntity player in players) Guard(() => player.SaveEntity((_, _) => IOManager.Instance.ExecuteAsync(Next)));
        Next();
    }

    /// <summary>See <see cref="FakeServer.ForgetSome"/>.</summary>
    public void ForgetSome(Func<KeptPlayer, bool> may, long most, Func<IEnumerable<KeptPlayer>, IEnumerable<KeptPlayer>> order) =>
        fake.ForgetSome(may, most, order);

    public FakeClient Client { get; }
    BaseGameClient IWorld.Client => Client;
    public GameServer Server => fake.GameServer;

    /// <summary>Whether what happens here is there the next time: not without a file, nor while the disk takes nothing.</summary>
    public bool IsKept => fake.IsKept;

    /// <summary>The player's entity on the client, once it is there.</summary>
    public ClientAvatarEntity? Player => Client.Player;

    /// <summary>Once a frame. The spaces go on by so many seconds; answers and messages arrive.</summary>
    public void Update(float seconds) {
        ObjectDisposedException.ThrowIf(isDisposed, this);
        Server.Update(seconds);
        Poll();
    }

    void Poll() {
        for (int i = 0; i < MostPolls && IOManager.Instance.PollWithoutSleep() > 0; i++) { }
        Guard(static server => server.Update(), fake); // one bad message doesn't stop the game
        Guard(static client => client.Update(), Client);
    }

    /// <summary>Everybody is saved when this returns; if the disk takes nothing, it says so with an error, and the world ends all the same.</summary>
    public void Dispose() {
        if (isDisposed) return;
        isDisposed = true;
        try {
            fake.Shutdown();
        } finally {
            Client.CleanAvatarEntities(); // first, while what is around them is still there
            Client.Clean(static _ => true);
            Client.Shutdown();
            framework.Dispose();
        }
    }

    IGameServerListener IGameServerListenerProvider.CreateGameServerListener(GameServer gameServer) => game(gameServer);
    IGameStatusChecker IGameServerListenerProvider.CreateGameStatusChecker(GameServer gameServer) => new AlwaysWell();

    sealed class OneSpace(GameServer server, string space) : BaseGameServerListener {
        public override void OnGameStart() => server.CreateEntity<BaseSpace>(space, space);
    }

    sealed class AlwaysWell : IGameStatusChecker {
        public bool CheckGameStatus() => true;
    }
}
