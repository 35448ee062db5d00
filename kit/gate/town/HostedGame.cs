using Bay;
using System.Diagnostics;
using System.Net;
using Kestrix.Base;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.GameHost.Fake;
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
    /// <summary>Bytes that a town hears in one call: it keeps half as many of anybody.</summary>
    public const int LongestCall = 64 << 10;

    const string AccountRecords = "accounts";
    const int MostValues = 4096;                        // in a call: all that is kept of a guest has fewer
    const int MostAtOnce = 32, MostArrivals = 4, MostWaiting = 1000;
    const float LongestStep = 1;                            // seconds, also after the machine has slept
    static readonly long longestTurn = Loop.Ticks(TimeSpan.FromMilliseconds(10)), turnOfOne = Loop.Ticks(TimeSpan.FromMilliseconds(2)),
        busyFor = Loop.Ticks(TimeSpan.FromSeconds(1));
    static readonly TimeSpan rest = TimeSpan.FromMilliseconds(5), calm = TimeSpan.FromSeconds(5), betweenVisits = TimeSpan.FromSeconds(0.5),
        betweenLooks = TimeSpan.FromSeconds(0.25), patience = TimeSpan.FromSeconds(10);

    readonly Dictionary<Session, HostedClient> clients = []; // of the game's thread, as is all that has no word about it
    readonly HashSet<string> waiting = []; // until there is room: their games ask again and again, and the log says it once
    readonly Arrivals arriving = new(MostWaiting); // however many come at once, those who play go on
    readonly Places places;
    readonly Action<string> told;
    readonly Thread thread;
    readonly bool isKept;
    volatile bool ends, isClosing; // closing: nobody comes in
    bool isEmptying;
    long lastLook, busyUntil;
    long lastPlayed; // 0: nobody has been there since memory was given back
    LocalWorld world = null!;
    Exception? unsaved;

    /// <summary>Returns when the game runs. It takes so many players, and tells those who come later.</summary>
    public HostedGame(Func<GameServer, IGameServerListener> game, string storageFile, ILogger log, Action<string> told, int most = int.MaxValue) {
        (places, this.told, isKept) = (new(most), told, storageFile != "");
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

    /// <summary>What players do should be kept, and can't be at the moment.</summary>
    public bool IsLosing => isKept && !world.IsKept;

    /// <summary>A player's place is free again; told from the game's own thread.</summary>
    public Action<string>? Freed { get => places.Freed; set => places.Freed = value; }

    /// <summary>Which guests the town remembers. Of the game's thread.</summary>
    public KeptGuests Guests { get; } = new();

    /// <summary>All have gone, and nothing is left of them.</summary>
    public Action? Emptied { get; init; }

    void Run() {
        for (long last = Stopwatch.GetTimestamp(), now; !ends; Thread.Sleep(rest)) {
            now = Stopwatch.GetTimestamp();
            float passed = (float)Stopwatch.GetElapsedTime(last, now).TotalSeconds;
            last = now;
            try {
                Live(Math.Min(passed, LongestStep), now);
            } catch (Exception e) {                     // nothing else stands between it and the end of the process
                ExceptionHandler.Default.HandleException(e);
            }
        }
        try {
            world.Dispose();
        } catch (Exception e) {
            unsaved = e;
        }
    }

    void Live(float passed, long now) {
        Each((session, client) => Hear(session, client, MostAtOnce, Loop.Now + turnOfOne));
        LetIn();
        world.Update(passed);
        Each(static (_, client) => client.Deliver());
        if (isEmptying && !world.Server.IsKickingOff) {
            isEmptying = isClosing = false;
            told("all have gone home, and the town is open again");
        }
        if (Stopwatch.GetElapsedTime(lastLook, now) > betweenLooks) LookRound(lastLook = now);
        GiveBackMemory(now);
    }

    /// <summary>
    /// Does something for one after the other. When that takes too long the rest waits for the next time, and the networks have their turns for a while.
    /// </summary>
    void Each(Action<Session, HostedClient> work) {
        long began = Stopwatch.GetTimestamp(), end = began + longestTurn;
        IEnumerable<KeyValuePair<Session, HostedClient>> all = began > busyUntil ? clients
            : [.. Networks.LeastFirst(clients, static one => one.Key.Home, static one => one.Value.Taken)];
        foreach ((Session session, HostedClient client) in all) {
            try {
                work(session, client);
            } catch (Exception e) {
                GiveUp(session, e);
            }
            long now = Stopwatch.GetTimestamp();
            client.Taken += now - began;
            began = now;
            if (now <= end) continue;
            busyUntil = now + busyFor;
            return;
        }
    }

    /// <summary>What goes wrong with one of them ends her visit, and not the town for all.</summary>
    static void GiveUp(Session session, Exception why) {
        ExceptionHandler.Default.HandleException(why);
        session.After(TimeSpan.Zero, session.Close);
    }

    /// <summary>After the last one has gone the machine gets back what a crowd has needed. While somebody plays nobody has to wait for that.</summary>
    void GiveBackMemory(long now) {
        if (world.Server.Players.Avatars > 0) lastPlayed = now;
        else if (lastPlayed != 0 && Stopwatch.GetElapsedTime(lastPlayed, now) > calm) {
            lastPlayed = 0;
            SpareMemory.GiveBack();
            Emptied.Tell();
        }
    }

    int IGateGame.LongestCall => LongestCall;

    public bool SaysWhoIsIn => true;

    public bool Answer(Session session, IMessage call) {
        switch (call) {
            case ConnectServerReq when !session.MayAskAgain(betweenVisits):
                session.Send("connectResponse", new ConnectServerResp { Type = RespType.Busy });
                return true;
            case ConnectServerReq request:
                string? player = request.Type is ReqType.NewConnection or ReqType.SwitchToAccount ? session.Accounts.Check(request.Token.Memory) : null;
                if (player == null && request.Type != ReqType.ReConnection)
                    session.Send("connectResponse", new ConnectServerResp { Type = RespType.ConnectRefused });
                else foreach (Session gone in arriving.Add(new(session, player, request))) gone.Close();
                return true;
            case EntityMessage or ChannelMessage:
                if (call is EntityMessage { Parameters: var its } && its.Length > MostValues && ValuesIn(its) > MostValues)
                    session.Note($"says more than {MostValues} values in one call, which the town doesn't hear");
                else session.Tell(call);
                return true;
            default:
                return false;
        }
    }

    /// <summary>Counted before they take memory: an empty one is a byte on its way, and much more here.</summary>
    static int ValuesIn(ByteString parameters) {
        var reader = new MessagePackReader(parameters.Memory);
        int values = 0;
        try {
            for (; !reader.End; values++) {
                if (reader.NextMessagePackType == MessagePackType.Array) reader.ReadArrayHeader();
                else if (reader.NextMessagePackType == MessagePackType.Map) reader.ReadMapHeader();
                else reader.Skip();
            }
            return values;
        } catch (Exception e) when (e is MessagePackSerializationException or EndOfStreamException) {
            return int.MaxValue;                        // nobody could read it
        }
    }

    /// <summary>Lets some of those in who wait.</summary>
    void LetIn() {
        for (int i = 0; i < MostArrivals && arriving.TryTake(out Arrival? next); i++) {
            try {
                if (!next.Session.IsOpen) continue;
                if (next.Player is { } player) Enter(next.Session, player, next.Request.Type);
                else Return(next.Session, next.Request);
            } catch (Exception e) {                     // else she would wait for her figure for ever
                GiveUp(next.Session, e);
            }
        }
    }

    /// <summary>Whoever comes in again over the same connection leaves the figure that it had.</summary>
    void Enter(Session session, string player, ReqType request) {
        RespType verdict = TakePlace(session, player);
        if (verdict == RespType.Connected && request == ReqType.SwitchToAccount) verdict = RespType.SwitchToAccount;     // there is only one figure to choose
        Tell(session, verdict, player);
        if (verdict is RespType.MaxConnections or RespType.Busy) return;
        LeaveFigure(session);
        session.Note($"at {session.Address} is {player}, who comes in");
        world.Enter(clients[session] = new HostedClient(session) { Player = player }, player);
    }

    /// <summary>Gives her a place in the game, or says why she has none. When the town is full somebody else may have to go for her.</summary>
    RespType TakePlace(Session session, string player) {
        KeptPlayer? known = world.Find(player);
        bool isNewGuest = known == null && AccountBook.IsGuest(player);
        if (!places.MayCome(isNewGuest && !Guests.HasRoom(session.Address) ? session.Home[^1] : player)) return RespType.Busy;
        if (isClosing || !places.Take(player, session.Address, known?.IsNew != false, out string? gone)) {
            if (waiting.Count == MostWaiting) waiting.Clear();
            if (waiting.Add(player)) session.Note($"at {session.Address} is {player}, who waits until there is room");
            return RespType.MaxConnections;
        }
        waiting.Remove(player);
        if (isNewGuest) Guests.Add(player, session.Address);
        if (gone != null) {
            session.Note($"is {player}, for whom {gone} has to go: the town is full");
            End(gone);
        }
        return RespType.Connected;
    }

    /// <summary>The verdict goes first: what the client has from before ends with it.</summary>
    static void Tell(Session session, RespType verdict, string? player) => session.After(TimeSpan.Zero, () => {
        if (player != null) session.LogIn(player);
        if (verdict is RespType.Connected or RespType.SwitchToAccount or RespType.Reconnected) session.Admit();
        session.Send("connectResponse", new ConnectServerResp { Type = verdict });
    });

    void LeaveFigure(Session session) {
        if (clients.Remove(session, out HostedClient? before)) before.Leave();
    }

    void Return(Session session, ConnectServerReq request) {
        (string? id, string? right) = (Read<Mailbox>(request.EntityInfo)?.Id, Read<string>(request.Auth));
        BaseAvatar? figure = id != null && right != null && world.Server.GetEntity<BaseAvatar>(id) is { } one && one.VerifyAuth(right) ? one : null;
        string? player = figure?.GetUsername();
        RespType verdict = player == null ? RespType.ReconnectRefused : places.MayCome(player) ? RespType.Reconnected : RespType.Busy;
        LeaveFigure(session);
        Tell(session, verdict, player);
        if (verdict != RespType.Reconnected) return;
        HostedClient client = clients[session] = new HostedClient(session) { Player = player! };
        if (!world.Return(client, id!, right!)) client.NotifyGateDisconnect(DisconnectClientReason.LOGIC_ERROR, null);
    }

    /// <summary>A place is free once its player's figure has ended, and whoever stays on a line without one has nothing to do there.</summary>
    void LookRound(long now) {
        places.LookRound(world.Server);
        Guests.LookRound(world, places, now);
        foreach ((Session session, HostedClient client) in clients) {
            client.Taken -= client.Taken / 4;
            if (client.Owner != null) client.LastOwned = now;
            else if (Stopwatch.GetElapsedTime(client.LastOwned, now) > patience) session.After(TimeSpan.Zero, session.Close);
        }
    }

    static T? Read<T>(ByteString bytes) where T : class {
        try {
            return MessagePackSerializer.Deserialize<T?>(bytes.Memory);
        } catch (MessagePackSerializationException) {
            return null;
        }
    }

    /// <summary>Takes some of what the client has said, until its time is up. Before it has its figure there is nobody who could do it.</summary>
    void Hear(Session session, HostedClient client, int most, long until) {
        for (; most > 0 && client.Owner != null && !session.Inbox.IsEmpty && client.MaySpeak() && session.Inbox.TryTake(out IMessage? call); most--) {
            try {
                if (call is EntityMessage message) world.Server.OnEntityMessage(message, client);
                else world.Server.ChannelManager.GetChannelSC(client.BinarySessionId.ToByteArray())?.OnMessage((ChannelMessage)call);
            } catch (Exception e) {
                ExceptionHandler.Default.HandleException(e);
            }
            if (Loop.Now > until) return;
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
        Ask(static town => (string[])[.. town.Server.GetServerAvatars().OfType<BaseAvatar>()
        .Select(static player => player.GetUsername()).Order(StringComparer.Ordinal)]);

    /// <summary>What players who are there call themselves, by their names. Anybody can call herself anything.</summary>
    public Task<Dictionary<string, string>> Called() => Ask(static town => {
        var called = new Dictionary<string, string>();
        foreach (Guest guest in town.Server.GetServerAvatars().OfType<Guest>()) if (guest.Called != "") called[guest.GetUsername()] = guest.Called;
        return called;
    });

    /// <summary>Sends a player home, who can come back. False when nobody is there by that name.</summary>
    public Task<bool> SendHome(string player) => Ask(_ => {
        if (FigureOf(player) is { } figure) {
            SaveAndKick([figure]);
            return true;
        }
        if (arriving.TurnBack(player) is not { } session) return false;
        session.After(TimeSpan.Zero, session.Close);
        return true;
    });

    /// <summary>Their games know then that the town has what they have done: so that is undone, too, if the town is put back to an earlier day.</summary>
    void SaveAndKick(IReadOnlyCollection<AvatarEntity> players, Action? then = null) => world.Save(players, () => {
        foreach (AvatarEntity player in players)
            if (!player.IsDestroyed()) player.KickOffAndDestroy(DisconnectClientReason.OP_CMD_BEFORCE_CLOSE_SERVER, true, EntityDestroyReason.NORMAL);
        then.Tell();
    });

    BaseAvatar? FigureOf(string player) => world.Server.GetServerAvatars().Find(one => one.GetUsername() == player);

    /// <summary>Ends a player's visit without a word: her game tries to come back, and hears then how things stand.</summary>
    public Task Expel(string player) => Ask(_ => {
        End(player);
        return true;
    });

    void End(string player) {
        if (arriving.TurnBack(player) is { } session) session.After(TimeSpan.Zero, session.Close);
        foreach (HostedClient client in clients.Values) if (client.Player == player) client.LoseConnection();
        foreach (FakeAccount account in world.Server.GetEntitys().OfType<FakeAccount>()) if (account.GetUsername() == player) account.Destroy(false);
        FigureOf(player)?.Destroy(true);
    }

    /// <summary>Sends all home. Nobody comes in meanwhile.</summary>
    public void SendAllHome() {
        isClosing = true;
        Do(server => SaveAndKick(server.GetServerAvatars(), () => {
            server.KickoffAllAccountAndAvatar();        // also whoever wasn't quite in
            isEmptying = true;
        }));
    }

    // ---- what is kept of them

    public IReadOnlyList<BsonDocument> Accounts { get; private set; } = [];

    /// <summary>While the disk takes nothing nobody waits for longer than some seconds: it is kept with all else once there is room.</summary>
    public async Task Keep(BsonDocument account) => await await Ask(town => {
        town.Keep(AccountRecords, account);
        var kept = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        town.Save([], kept.SetResult);
        return kept.Task;
    });

    public Task<bool> Knows(string player) => Ask(town => town.Knows(player));

    /// <summary>The names of all who have played here.</summary>
    public Task<string[]> Known() =>
        Ask(static town => (string[])[.. town.Records(GlobalConst.ACCOUNT_COLLECTION).Select(static one => one["_id"].AsString)]);

    public async Task Forget(string player, IReadOnlyList<string> accounts) => await await Ask(town => town.Forget(player, AccountRecords, accounts));

    /// <summary>What it has said before it went counts.</summary>
    public void Leave(Session session) {
        arriving.Leave(session);
        IOManager.Instance.ExecuteAsync(() => {
            if (!clients.Remove(session, out HostedClient? client)) return;
            Hear(session, client, int.MaxValue, long.MaxValue);
            client.Leave();
            session.Note($"has left, who was {client.Player}");
        });
    }

    /// <summary>Everybody is saved when this returns; if the disk takes nothing, it says so with an error.</summary>
    public void Dispose() {
        ends = true;
        thread.Join();
        if (Interlocked.Exchange(ref unsaved, null) is { } fault)
            throw new IOException($"What players have done since it was last noted is lost: {fault.Message}", fault);
    }
}
