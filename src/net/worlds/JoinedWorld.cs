using Client.Base;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Core.Platform;
using Kestrix.GameHost;
using Kestrix.Logging;
using Kestrix.Net;

namespace Client.Net;

/// <summary>
/// A world on a server elsewhere. Whatever keeps the player out or ends her visit, she comes in again as soon as somebody answers. Only
/// who was refused or sent away waits until she wants to.
/// </summary>
sealed class JoinedWorld : BaseGameClientListener, IWorld {
    const int Cluster = 1, MostPolls = 100, TriesOverKcp = 3;
    const long MostEntry = 10_000, MostSilence = 15_000, BetweenQuestions = 3000, LongestFrame = 500;       // milliseconds
    static readonly TimeSpan pause = TimeSpan.FromSeconds(2);

    readonly string[] address;
    readonly FrameworkUse framework = new(LogLevel.Warning, LogType.None);
    string? givenName;                                  // enough only where nobody else can reach the server
    readonly GameClient client;
    WorldTicket? ticket;
    long last = Now, silence, question;                 // silence: since she asked to come in, or since the server last answered
    readonly Queue<long> open = new();                  // when the questions were asked that nobody has answered
    readonly Attempts entries = new();
    int misses, way = -1;                               // way: the last time there and back, in milliseconds
    bool isAnswered, wasIn, isOver;                     // answered: somebody is there who can let her in

    /// <summary>Without a name, or where it isn't enough, she comes in with a ticket.</summary>
    public JoinedWorld(string address, string? name) {
        (this.address, givenName, Name) = ([address], WorldServer.IsHere(address) ? name : null, name ?? "");
        LoginAgent.AllowLoginByName = givenName != null;
        client = new GameClient.Builder().SetMicroGateList(this.address).SetIgnorePropertyNotFoundError(true).Build();
        client.Listener = this;
        WorldTicket.Changed += AskSoon;
        if (!client.Start(false)) Line = WorldLine.Refused;         // without a key; the log says so
    }

    public BaseGameClient Client => client;

    /// <summary>How things stand between the player and the server.</summary>
    public WorldLine Line { get; private set; } = WorldLine.Seeking;

    /// <summary>
    /// Milliseconds there and back on the way that she plays on, and no fewer than the oldest question has waited for its answer; -1 while nothing comes.
    /// </summary>
    public int Ping => way < 0 ? -1 : Math.Max(way, open.TryPeek(out long asked) ? (int)(Now - asked) : 0);

    /// <summary>What the login has given the player; empty before.</summary>
    public string Signature => Convert.ToBase64String(client.Token ?? []);

    /// <summary>Who the player is there: a ticket has another name than her game.</summary>
    public string Name { get; private set; }

    /// <summary>What tells her from all others there.</summary>
    public string Account => ticket?.Account ?? Name;

    public ClientAvatarEntity? Player => Line == WorldLine.In && client.GlobalAvatarId is { } id ? client.GetEntity(id) as ClientAvatarEntity : null;

    static long Now => Environment.TickCount64;

    public void Update(float seconds) {
        for (int i = 0; i < MostPolls && IOManager.Instance.PollWithoutSleep() > 0; i++) { }
        if (isOver) return;
        long now = Now;
        silence += Math.Min(now - last, LongestFrame);              // while the game itself stood still nobody could answer it
        last = now;
        if (entries.IsOpen && silence > MostEntry) Lose("nobody says whether she may come in");
        else if (Line == WorldLine.In) Listen();
    }

    // ---- the way in

    public override void OnMicroServiceConnected() {
        (isAnswered, misses) = (true, 0);
        ComeIn();
    }

    // KCP may be blocked where the player is. Other connections keep theirs.
    public override void OnMicroServiceConnectFailed() {
        if (Network.Instance is not KcpNetworkProvider || ++misses < TriesOverKcp) return;
        misses = 0;
        KestrixFramework.UpdateNetworkProvider(new DefaultNetworkProvider(false));
    }

    public override void OnMicroServiceDisconnected() => isAnswered = false;

    /// <summary>Once more, after a refusal or when she was sent away.</summary>
    public void Return() {
        if (Line is not (WorldLine.Refused or WorldLine.Banned or WorldLine.Elsewhere or WorldLine.SentAway)) return;
        Line = WorldLine.Seeking;
        ComeIn();
    }

    void ComeIn() {
        if (!isAnswered || entries.IsOpen || isOver || Line is not (WorldLine.Seeking or WorldLine.Lost or WorldLine.Full)) return;
        silence = 0;
        var entry = entries.Begin();
        if (givenName != null) client.VerifyWithoutSdk(givenName, isKnown => Verified(entry, isKnown));
        else WorldTicket.Ask(address[0], found => {
            if (!entry.IsOpen) return;
            ticket = found;
            if (found == null) {
                Lose("there is no ticket for her");
                return;
            }
            Name = found.Name;
            client.VerifyWithSdk(found.Text, isKnown => Verified(entry, isKnown));
        });
    }

    void Verified(Attempt entry, bool isKnown) {
        if (!entry.IsOpen) return;
        if (isKnown) client.ConnectServer(Cluster, address);
        else if (client.Refusal != null && givenName != null) {
            givenName = null;
            entries.Drop();
            ComeIn();
        } else if (client.Refusal is { } why) {
            Log.Error($"{address[0]} doesn't let her in: {why}");
            Leave(why == LoginAgent.Banned ? WorldLine.Banned : WorldLine.Refused);
        } else Lose("nobody answers the login");
    }

    public override void OnGateConnected() {
        entries.Drop();
        (Line, wasIn, silence, question) = (WorldLine.In, true, 0, 0);
    }

    public override void OnGateConnectFailed(GateConnectFailReason reason) {
        // Busy: she has asked too often.
        bool isFull = reason == GateConnectFailReason.Full || reason == GateConnectFailReason.Busy && Line == WorldLine.Full;
        Lose($"no way in: {reason}");
        if (isFull && Line is WorldLine.Seeking or WorldLine.Lost) Line = WorldLine.Full;
    }

    public override void OnGateDisconnected() => Lose("the connection is lost");

    // ---- while she is in

    // A line that dies without a word is like one on which nobody talks, so she asks.
    void Listen() {
        if (silence > MostSilence) {
            Lose("it has fallen silent");
            isAnswered = false;
            _ = client.ReconnectMsGate(true);
        } else if (last - question > BetweenQuestions && isAnswered) {
            long asked = question = last;
            open.Enqueue(asked);
            client.CallServiceRaw("EchoService", "echo", [], (status, _) => {
                if (status != RpcStatus.SUCCESS || Line != WorldLine.In) return;
                (silence, way) = (0, (int)(Now - asked));
                while (open.TryPeek(out long other) && other <= asked) open.Dequeue();
            });
            if (givenName == null && WorldTicket.SignedIn() is { } now && now.Account != ticket?.Account) {       // she plays as somebody else from now on
                Player?.CallServer(nameof(BaseAvatar.SwitchToAccount));         // or she would see herself standing there
                Leave(WorldLine.Seeking);
                ComeIn();
            }
        }
    }

    /// <summary>Whoever has signed in doesn't go on as the one before.</summary>
    void AskSoon() => question = 0;

    void Lose(string what) {
        if (isOver || Line is not (WorldLine.Seeking or WorldLine.Lost or WorldLine.Full or WorldLine.In)) return;
        Log.Warn($"{address[0]}: {what}");
        Leave(wasIn ? WorldLine.Lost : WorldLine.Seeking);
        TimerManager.Instance.AddTimer(pause, _ => ComeIn());
    }

    /// <summary>The server has sent the player away, mostly because she came in from somewhere else.</summary>
    public override void OnNotifyDisconnect(int reason, byte[] customData) {
        var why = (DisconnectClientReason)reason;
        Log.Warn($"{address[0]} has ended the visit: {why}");
        Leave(why is DisconnectClientReason.BE_KICKED or DisconnectClientReason.BE_RECONNECTED ? WorldLine.Elsewhere : WorldLine.SentAway);
    }

    /// <summary>What is still on its way from there finds nobody, and needs nobody.</summary>
    void Leave(WorldLine line) {
        (Line, way) = (line, -1);
        open.Clear();
        entries.Drop();
        client.DisconnectGameGate(true);
        client.CleanAllEntities();
    }

    public void Dispose() {
        isOver = true;
        WorldTicket.Changed -= AskSoon;
        Leave(Line);
        client.Shutdown();
        framework.Dispose();
    }
}
