using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using Kestrix.Common.Micro;
using Kestrix.Protocol;
using Kit;

namespace Gate;

/// <summary>
/// The gate of a town, or one to practise with: all clients connect to its one port, over TCP or KCP. Their sessions belong to its loop;
/// connections are accepted and keys are read beside that.
/// </summary>
sealed class GateServer : IDisposable {
    /// <summary>So many may be connected who haven't logged in: players need a moment for that.</summary>
    public const int MostStrangers = 400;

    /// <summary>By this number clients know it among servers.</summary>
    public const int Cluster = 1;

    const int MostAtTheDoor = 100;
    const long MostHeld = 64 << 20, HeldForPlayer = 512 << 10;                 // bytes, the second for each who may be in

    static readonly TimeSpan pause = TimeSpan.FromSeconds(1), betweenLooks = TimeSpan.FromSeconds(5), betweenCounts = TimeSpan.FromSeconds(0.1),
        farewell = TimeSpan.FromMilliseconds(50);                              // until clients have been told that it ends

    readonly List<Session> sessions = [];
    readonly Rounds keys = new(MostStrangers);
    readonly Socket listener;
    readonly KcpListener kcp;
    readonly SemaphoreSlim door = new(MostAtTheDoor);   // for connections that the gate hasn't looked at yet; the system keeps the others
    readonly LineLimit stumbles = new(5);
    readonly Lock closing = new();
    int clients;
    bool isClosed;

    /// <param name="address">Whom the gate hears; only this machine unless told otherwise.</param>
    /// <param name="chatFile">Where the chat keeps what was said; without one, nowhere.</param>
    /// <param name="people">Who lives in its town, and may speak there.</param>
    public GateServer(
        int port, BadNetwork network, Traffic traffic, IPAddress? address = null, string? chatFile = null,
        IReadOnlyCollection<string>? people = null) {
        (BadNetwork, Traffic) = (network, traffic);
        (listener, Socket udp) = Ports.Open(address ?? IPAddress.Loopback, port);
        listener.Listen();
        Port = ((IPEndPoint)listener.LocalEndPoint!).Port;
        Loop = new Loop(e => stumbles.Note(traffic.Note, $"the gate stumbled: {e}"));
        Services = new GateServices(this, chatFile, people);
        kcp = new KcpListener(udp, Loop, network, Welcome);
        new Thread(Accept) { IsBackground = true, Name = "Door" }.Start();
        Loop.Post(LookRound);
        Loop.Post(MakeRoom);
    }

    public int Port { get; }

    public IReadOnlyList<Session> Sessions => sessions;

    /// <summary>What a practice gate says in place of all else. A town has none.</summary>
    public Script? Script { get; init; }

    public BadNetwork BadNetwork { get; }

    public Traffic Traffic { get; }

    public Loop Loop { get; }

    /// <summary>Without one, the gate lets everybody in and sends each message back.</summary>
    public IGateGame? Game { get; init; }

    public GateServices Services { get; }

    /// <summary>
    /// Whether players may call what they like in the games of others. These do it, and leave their own player's figure if it says so: nothing for a town.
    /// </summary>
    public bool LetsPlayersPush { get; init; } = true;

    /// <summary>Who its players are.</summary>
    public AccountBook Accounts { get; init; } = new();

    /// <summary>Whoever is connected and isn't in: more of them would take the memory and the open files that the rest lives on.</summary>
    public Crowd<Session> Doorstep { get; init; } = new(MostStrangers);

    /// <summary>So many may play, and each needs some memory for her lines.</summary>
    public int MostPlayers { get; init; }

    /// <summary>Those of each player who has logged in.</summary>
    public PlayerLines Lines => field ??= new(Doorstep);

    /// <summary>For the log, about what strangers cause.</summary>
    public LineLimit NotesOfStrangers { get; } = new(10);

    /// <summary>For the log, about what all clients cause together: each may cause few notes, but there can be many of them.</summary>
    public LineLimit NotesOfAll { get; } = new(50);

    /// <summary>Reads what was written with the gate's public key, and tells it on the loop; none when it wasn't.</summary>
    public async void Decrypt(byte[] secret, IPAddress from, Action<byte[]?> told) {
        byte[]? plain = null;
        try {
            plain = await keys.Do(from, () => Key.Decrypt(secret, RSAEncryptionPadding.OaepSHA1)).ConfigureAwait(false);
        } catch (Exception) {
            // Told as none. Whatever got out of here would end the process.
        }
        Loop.Post(() => told(plain));
    }

    RSA Key { get; } = GateKey.Load();

    /// <summary>Done once the gate is gone, however it went.</summary>
    public TaskCompletionSource Ended { get; } = new(TaskCreationOptions.RunContinuationsAsynchronously);

    /// <summary>On a thread of its own: whoever only waits to be told of connections isn't told any more once there were too many open files.</summary>
    void Accept() {
        while (true) {
            door.Wait();
            Socket? socket = null;
            try {
                socket = listener.Accept();
                var link = new TcpLink(socket, Loop, BadNetwork) {
                    Peer = socket.RemoteEndPoint!, Here = (IPEndPoint)socket.LocalEndPoint!
                };
                Loop.Post(() => {
                    door.Release();
                    Welcome(link);
                    if (link.IsOpen) link.Start();
                });
            } catch (Exception) when (listener.SafeHandle.IsClosed) {
                return; // the gate has closed
            } catch (Exception e) {
                door.Release();
                socket?.Dispose();
                if (socket != null) continue;           // that client alone has a fault
                // Such as too many connections: some will go.
                stumbles.Note(Traffic.Note, $"nobody can connect over TCP for a moment: {e.Message}");
                Thread.Sleep(pause);
            }
        }
    }

    void LookRound() {
        Loop.Post(betweenLooks, LookRound);
        foreach (Session session in sessions) session.Rest();
        foreach (Session session in sessions.Where(static session => session.IsNobody).ToArray()) session.Vanish();
    }

    /// <summary>When clients together make the gate keep too much for them, those go whose networks have most of it, and hold the most there.</summary>
    void MakeRoom() {
        Loop.Post(betweenCounts, MakeRoom);
        long held = sessions.Sum(static one => one.Held), most = MostHeld + MostPlayers * HeldForPlayer;
        if (held <= most) return;
        IEnumerable<Session> all = Networks.InTurns(sessions.OrderBy(static one => one.Held), static one => one.Home, static one => one.Held);
        foreach (Session one in all.Reverse().ToArray()) {
            held -= one.Held;
            one.Vanish();
            if (held <= most) return;
        }
    }

    void Welcome(Link link) {
        var session = new Session(this, link, ++clients);
        Doorstep.Add(session, session.Address)?.Vanish();
        sessions.Add(session);
        Traffic.Detail($"{session.Name} connected over {link.Transport}");
        link.Ended = () => {
            sessions.Remove(session);
            Doorstep.Remove(session, session.Address);
            Lines.Leave(session);
            Game?.Leave(session);
            Services.Leave(session);
            Traffic.Detail($"{session.Name} is gone");
            Loop.Post(session.Release);                 // not now: it may be in the middle of a message
        };
    }

    /// <summary>Deletes what the gate itself keeps of a player. Done when the disk has nothing of it any more.</summary>
    public async Task Forget(string player) {
        var begun = new TaskCompletionSource<Task>(TaskCreationOptions.RunContinuationsAsynchronously);
        Loop.Post(() => begun.SetResult(Services.Forget(player)));
        await await begun.Task;
    }

    /// <summary>Ends all lines of a player. Her game tries to come back, and hears then whether she may.</summary>
    public void HangUp(string player) => Loop.Post(() => Lines.Close(player));

    /// <summary>Runs a command for every client, as typed at the gate's prompt.</summary>
    public void Do(string line) {
        Command command = Command.Parse(line, null);
        Loop.Post(() => {
            if (!command.ForClient) command.Run(this, null, null);
            else if (sessions.All(session => session.IsForServices)) Traffic.Note("nobody is connected");
            else foreach (Session session in sessions.Where(session => !session.IsForServices).ToArray()) command.Run(this, session, null);
        });
    }

    /// <summary>Sends a service's push to the clients that have bound one of these ids, or to all that have bound any.</summary>
    public void Push(string type, string[] ids, string service, string method, byte[] arguments) {
        foreach (Session session in sessions.Where(session => session.CallerId != null
            && (type == PushType.PUSH_ORG_TYPE_WORLD || ids.Contains(session.CallerId))).ToArray()) {
            var push = new MsPush {
                OrgType = type, MsgUuid = Guid.NewGuid().ToString("N"), Service = service, Method = method, Params = ByteString.CopyFrom(arguments)
            };
            push.EpIds.Add(session.CallerId!);
            session.Send("MicroServicePush", push);
        }
    }

    /// <summary>Like a process that was killed: no client is told.</summary>
    public void Die() {
        Traffic.Note("the gate dies");
        foreach (Session session in sessions.ToArray()) session.Vanish();
        listener.Dispose();
        kcp.Dispose();
        Ended.TrySetResult();
    }

    /// <summary>Tells the clients and goes. Whoever comes second waits until all is done.</summary>
    public void Dispose() {
        lock (closing) {
            if (!isClosed) Close();
            isClosed = true;
        }
    }

    void Close() {
        Loop.Post(() => {
            listener.Dispose();
            BadNetwork.Clear();
            foreach (Session session in sessions.ToArray()) session.Close();
            Loop.Post(farewell, () => Ended.TrySetResult());
        });
        Ended.Task.Wait(TimeSpan.FromSeconds(5));
        kcp.Dispose();
        Loop.Dispose();
        Services.Dispose();
        Key.Dispose();
    }
}
