using System.Diagnostics;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Logging;
using Kestrix.Protocol;
using MessagePack;
using static Kestrix.Protocol.ConnectServerReq;
using static Kestrix.Protocol.ConnectServerResp;

namespace Gate;

/// <summary>
/// A real game behind a practice gate: the same that runs inside a client without a server. It has a thread of its own. Whoever comes in by
/// name gets that player's figure, wherever the last client of that name left it.
/// </summary>
sealed class HostedGame : IGateGame, IDisposable {
    static readonly TimeSpan s_rest = TimeSpan.FromMilliseconds(5);

    readonly Dictionary<Session, HostedClient> _clients = []; // of the game's thread
    readonly Thread _thread;
    volatile bool _ends;
    LocalWorld _world = null!;

    /// <summary>Returns when the game runs.</summary>
    public HostedGame(Func<GameServer, IGameServerListener> game, string storageFile, ILogger log) {
        using var started = new ManualResetEventSlim();
        Exception? failure = null;
        _thread = new Thread(() => {
            try {
                _world = LocalWorld.Open(game, storageFile);
                Log.SetLogger(log);
            } catch (Exception e) {
                failure = e;
                return;
            } finally {
                started.Set();
            }
            Run();
        }) { Name = "Game" };
        _thread.Start();
        started.Wait();
        if (failure != null) throw failure;
    }

    void Run() {
        using LocalWorld world = _world;
        for (long last = Stopwatch.GetTimestamp(); !_ends; Thread.Sleep(s_rest)) {
            long now = Stopwatch.GetTimestamp();
            world.Update((float)Stopwatch.GetElapsedTime(last, now).TotalSeconds);
            foreach (HostedClient client in _clients.Values) client.Deliver();
            last = now;
        }
    }

    public bool Answer(Session session, IMessage call) {
        switch (call) {
            case ConnectServerReq { Type: ReqType.ReConnection } request:
                IOManager.Instance.ExecuteAsync(() => Return(session, request));
                return true;
            case ConnectServerReq request:
                string? player = request.Type == ReqType.NewConnection ? PracticeUsers.Check(request.Token.Memory) : null;
                session.Send("connectResponse", new ConnectServerResp { Type = player == null ? RespType.ConnectRefused : RespType.Connected });
                if (player != null) IOManager.Instance.ExecuteAsync(() => Enter(session, player));
                return true;
            case EntityMessage message:
                With(session, client => _world.Server.OnEntityMessage(message, client));
                return true;
            case ChannelMessage message:
                With(session, client => _world.Server.ChannelManager.GetChannelSC(client.BinarySessionId.ToByteArray())?.OnMessage(message));
                return true;
            default:
                return false;
        }
    }

    /// <summary>Whoever comes in again over the same connection leaves the figure that it had.</summary>
    void Enter(Session session, string player) {
        if (_clients.Remove(session, out HostedClient? before)) before.Leave();
        session.Note($"is {player}, who comes in");
        _world.Enter(_clients[session] = new HostedClient(session), player);
    }

    /// <summary>The verdict goes first: what the client has from before ends with it.</summary>
    void Return(Session session, ConnectServerReq request) {
        (string? id, string? right) = (Read<Mailbox>(request.EntityInfo)?.Id, Read<string>(request.Auth));
        bool isRight = id != null && right != null && _world.Server.GetEntity(id) is AvatarEntity figure && figure.VerifyAuth(right);
        session.After(TimeSpan.Zero, () => session.Send("connectResponse", new ConnectServerResp { Type = isRight ? RespType.Reconnected : RespType.ReconnectRefused }));
        if (!isRight) return;
        HostedClient client = _clients[session] = new HostedClient(session);
        if (!_world.Return(client, id!, right!)) client.NotifyGateDisconnect(DisconnectClientReason.LOGIC_ERROR, null);
    }

    static T? Read<T>(ByteString bytes) where T : class {
        try {
            return MessagePackSerializer.Deserialize<T?>(bytes.Memory);
        } catch (MessagePackSerializationException) {
            return null;
        }
    }

    void With(Session session, Action<HostedClient> what) => IOManager.Instance.ExecuteAsync(() => {
        if (_clients.TryGetValue(session, out HostedClient? client)) what(client);
    });

    /// <summary>Does something in the game, soon.</summary>
    public void Do(Action<GameServer> what) => IOManager.Instance.ExecuteAsync(() => what(_world.Server));

    public void Leave(Session session) => IOManager.Instance.ExecuteAsync(() => {
        if (!_clients.Remove(session, out HostedClient? client)) return;
        client.Leave();
        session.Note("has left");
    });

    /// <summary>Everybody is saved when this returns.</summary>
    public void Dispose() {
        _ends = true;
        _thread.Join();
    }
}
