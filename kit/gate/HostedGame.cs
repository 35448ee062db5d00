using System.Collections.Concurrent;
using System.Diagnostics;
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;
using Kestrix.Protocol;
using Kit;
using MessagePack;
using MongoDB.Bson;
using static Kestrix.Protocol.ConnectServerReq;
using static Kestrix.Protocol.ConnectServerResp;

namespace Gate;

/// <summary>
/// A real game behind the gate: the same that runs inside a client without a server. It has a thread of its own. Whoever comes in by
/// name gets that player's figure, wherever the last client of that name left it.
/// </summary>
sealed class HostedGame : IGateGame, IPlayerStore, IDisposable {
    const string AccountRecords = "accounts";
    const int MostAtOnce = 32, MostArrivals = 4;
    static readonly TimeSpan rest = TimeSpan.FromMilliseconds(5), calm = TimeSpan.FromSeconds(5), betweenVisits = TimeSpan.FromSeconds(0.5);

    readonly Dictionary<Session, HostedClient> clients = []; // of the game's thread
    readonly HashSet<Session> guests = []; // whoever was let in; of the gate's thread
    readonly ConcurrentQueue<(Session Session, string Player)> arriving = []; // however many come at once, those who play go on
    readonly Shares newcomers = new(600, 0.5);
    readonly int most;
    readonly Action<string> told;
    readonly Thread thread;
    volatile bool ends, isClosing; // closing: nobody comes in
    bool isEmptying;
    long lastPlayed; // 0: nobody has been there since memory was given back
    LocalWorld world = null!;
    Exception? unsaved;

    /// <summary>Returns when the game runs. It takes so many players, and tells those who come later.</summary>
    public HostedGame(Func<GameServer, IGameServerListener> game, string storageFile, ILogger log, Action<string> told, int most = int.MaxValue) {
        (this.most, this.told) = (most, told);
        using var started = new ManualResetEventSlim();
        Exception? failure = null;
        thread = new Thread(() => {
            try {
                world = LocalWorld.Open(game, storageFile);
                Accounts = [.. world.Records(AccountRecords)];
                Log.SetLogger(log);
            } catch (Exception e) {
                failure = e;
                return;
            } finally {
                started.Set();
            }
            Run();
        }) { Name = "Game" };
        thread.Start();
        started.Wait();
        if (failure != null) throw failure;
    }

    /// <summary>All have gone, and nothing is left of them.</summary>
    public Action? Emptied { get; init; }

    void Run() {
        LocalWorld world = this.world;
        for (long last = Stopwatch.GetTimestamp(); !ends; Thread.Sleep(rest)) {
            long now = Stopwatch.GetTimestamp();
            foreach ((Session session, HostedClient client) in clients) Hear(session, client, MostAtOnce);
            LetIn();
            world.Update((float)Stopwatch.GetElapsedTime(last, now).TotalSeconds);
            foreach (HostedClient client in clients.Values) client.Deliver();
            if (isEmptying && !world.Server.IsKickingOff) {
                isEmptying = isClosing = false;
                told("all have gone home, and the town is open again");
            }
            GiveBackMemory(now);
            last = now;
        }
        try {
            world.Dispose();
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            unsaved = e;
        }
    }

    /// <summary>After the last one has gone the machine gets back what a crowd has needed. While somebody plays nobody has to wait for that.</summary>
    void GiveBackMemory(long now) {
        if (world.Server.Players.Avatars > 0) lastPlayed = now;
        else if (lastPlayed != 0 && Stopwatch.GetElapsedTime(lastPlayed, now) > calm) {
            lastPlayed = 0;
            SpareMemory.GiveBack();
            Emptied?.Invoke();
        }
    }

    public bool Answer(Session session, IMessage call) {
        switch (call) {
            case ConnectServerReq when !session.MayAskAgain(betweenVisits):
                session.Send("connectResponse", new ConnectServerResp { Type = RespType.Busy });
                return true;
            case ConnectServerReq { Type: ReqType.ReConnection } request:
                IOManager.Instance.ExecuteAsync(() => Return(session, request));
                return true;
            case ConnectServerReq request:
                string? player = request.Type == ReqType.NewConnection ? session.Accounts.Check(request.Token.Memory) : null;
                RespType verdict = player == null ? RespType.ConnectRefused : !isClosing && HasRoom(session) ? RespType.Connected : RespType.MaxConnections;
                session.Send("connectResponse", new ConnectServerResp { Type = verdict });
                if (verdict == RespType.Connected) arriving.Enqueue((session, player!));
                return true;
            case EntityMessage or ChannelMessage:
                if (session.Inbox.IsClosed || session.Inbox.Add(call)) return true;
                session.Inbox.IsClosed = true;
                session.Note("talks without end, and is sent away");
                session.Close();
                return true;
            default:
                return false;
        }
    }

    bool HasRoom(Session session) {
        if (guests.Contains(session)) return true;
        if (guests.Count < most) return guests.Add(session);
        session.Note("finds no room");
        return false;
    }

    /// <summary>Lets some of those in who wait. What goes wrong with one of them ends her visit, and not the town for all.</summary>
    void LetIn() {
        for (int i = 0; i < MostArrivals && arriving.TryDequeue(out (Session Session, string Player) next); i++) {
            try {
                Enter(next.Session, next.Player);
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
                next.Session.After(TimeSpan.Zero, next.Session.Close);          // else she would wait for her figure for ever
            }
        }
    }

    // Whether she was about to come in.
    bool TurnBack(string player) {
        bool isComing = false;
        for (int i = arriving.Count; i > 0 && arriving.TryDequeue(out var next); i--) {
            if (next.Player != player) arriving.Enqueue(next);
            else next.Session.After(TimeSpan.Zero, next.Session.Close);
            isComing |= next.Player == player;
        }
        return isComing;
    }

    /// <summary>Whoever comes in again over the same connection leaves the figure that it had.</summary>
    void Enter(Session session, string player) {
        if (!session.IsOpen) return;
        if (!world.Knows(player) && !newcomers.Take(session.Address)) { // each of them is kept for good, and whoever wants to be a guest is one
            session.Note($"is {player}, for whom there is no room today: too many are new");
            session.After(TimeSpan.Zero, session.Close);
            return;
        }
        LeaveFigure(session);
        session.Note($"at {session.Address} is {player}, who comes in");
        world.Enter(clients[session] = new HostedClient(session) { Player = player }, player);
    }

    void LeaveFigure(Session session) {
        if (clients.Remove(session, out HostedClient? before)) before.Leave();
    }

    /// <summary>The verdict goes first: what the client has from before ends with it.</summary>
    void Return(Session session, ConnectServerReq request) {
        LeaveFigure(session);
        (string? id, string? right) = (Read<Mailbox>(request.EntityInfo)?.Id, Read<string>(request.Auth));
        bool isRight = id != null && right != null && world.Server.GetEntity(id) is AvatarEntity figure && figure.VerifyAuth(right);
        session.After(TimeSpan.Zero, () => {
            if (isRight) guests.Add(session); // there is always room for it, but later ones must know
            session.Send("connectResponse", new ConnectServerResp { Type = isRight ? RespType.Reconnected : RespType.ReconnectRefused });
        });
        if (!isRight) return;
        HostedClient client = clients[session] = new HostedClient(session) { Player = world.Server.GetEntity<BaseAvatar>(id!)?.GetUsername() ?? "" };
        if (!world.Return(client, id!, right!)) client.NotifyGateDisconnect(DisconnectClientReason.LOGIC_ERROR, null);
    }

    static T? Read<T>(ByteString bytes) where T : class {
        try {
            return MessagePackSerializer.Deserialize<T?>(bytes.Memory);
        } catch (MessagePackSerializationException) {
            return null;
        }
    }

    /// <summary>Takes some of what the client has said. Before it has its figure there is nobody who could do it.</summary>
    void Hear(Session session, HostedClient client, int most) {
        for (; most > 0 && client.Owner != null && !session.Inbox.IsEmpty && client.MaySpeak() && session.Inbox.TryTake(out IMessage? call); most--) {
            try {
                if (call is EntityMessage message) world.Server.OnEntityMessage(message, client);
                else world.Server.ChannelManager.GetChannelSC(client.BinarySessionId.ToByteArray())?.OnMessage((ChannelMessage)call);
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
        }
    }

    /// <summary>Does something in the game, soon.</summary>
    public void Do(Action<GameServer> what) => IOManager.Instance.ExecuteAsync(() => what(world.Server));

    /// <summary>Asks something of the game, from any other thread.</summary>
    Task<T> Ask<T>(Func<LocalWorld, T> what) {
        var answer = new TaskCompletionSource<T>(TaskCreationOptions.RunContinuationsAsynchronously);
        IOManager.Instance.ExecuteAsync(() => {
            try {
                answer.SetResult(what(world));
            } catch (Exception e) {
                answer.SetException(e);
            }
        });
        return answer.Task;
    }

    // ---- who is there

    /// <summary>The names of all who are in the town, also of those whose line is lost for a moment.</summary>
    public Task<string[]> Players() =>
        Ask(static world => (string[])[.. world.Server.GetServerAvatars().OfType<BaseAvatar>()
        .Select(static player => player.GetUsername()).Order(StringComparer.Ordinal)]);

    /// <summary>Sends a player home, who can come back. False when nobody is there by that name.</summary>
    public Task<bool> SendHome(string player) => Ask(world => {
        if (world.Server.GetServerAvatars().OfType<BaseAvatar>().FirstOrDefault(one => one.GetUsername() == player) is not { } found) return TurnBack(player);
        found.KickOffAndDestroy(DisconnectClientReason.OP_CMD_BEFORCE_CLOSE_SERVER, true, EntityDestroyReason.NORMAL);
        return true;
    });

    /// <summary>Sends all home, some at a time. Nobody comes in meanwhile.</summary>
    public void SendAllHome() {
        isClosing = true;
        Do(server => {
            server.KickoffAllAccountAndAvatar();
            isEmptying = true;
        });
    }

    // ---- what is kept of them

    public IReadOnlyList<BsonDocument> Accounts { get; private set; } = [];

    public void Keep(BsonDocument account) => Ask(world => {
        world.Keep(AccountRecords, account);
        return true;
    });

    public Task<bool> Knows(string player) => Ask(world => world.Knows(player));

    public async Task Forget(string player, IReadOnlyList<string> accounts) => await await Ask(world => world.Forget(player, AccountRecords, accounts));

    /// <summary>What it has said before it went counts.</summary>
    public void Leave(Session session) {
        guests.Remove(session);
        IOManager.Instance.ExecuteAsync(() => {
            if (!clients.Remove(session, out HostedClient? client)) return;
            Hear(session, client, int.MaxValue);
            client.Leave();
            session.Note($"has left, who was {client.Player}");
        });
    }

    /// <summary>Everybody is saved when this returns; if the disk takes nothing, it says so with an error.</summary>
    public void Dispose() {
        ends = true;
        thread.Join();
        if (unsaved is { } fault) throw new IOException($"What players have done since it was last noted is lost: {fault.Message}", fault);
    }
}
