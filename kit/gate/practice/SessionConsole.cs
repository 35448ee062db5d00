using System.Diagnostics;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Logging;
using Kestrix.Protocol;
using Kit;

namespace Gate;

/// <summary>A game's whole client and a gate in one process, led through a session by a script and printed call by call.</summary>
sealed class SessionConsole {
    static readonly TimeSpan patience = TimeSpan.FromSeconds(15);

    readonly Traffic traffic = new(Console.Out);
    GateServer gate;
    VexmoorClient client;
    int heard; // events that some step may wait for
    readonly Dictionary<string, int> events = [];

    SessionConsole() {
        gate = OpenGate(0);
        client = new VexmoorClient([$"127.0.0.1:{gate.Port}"]);
        Hear("gate connected", action => client.OnGateConnected += action);
        Hear("gate disconnected", action => client.OnGateDisconnected += action);
        Hear("account created", action => client.OnAccountCreated += action);
        Hear("avatar created", action => client.OnAvatarCreated += action);
        Hear("services know the player", action => client.OnMicroServiceConnected += action);
        Hear("back to the account", action => client.OnSwitchToAccount += action);
        client.OnGateConnectFailed += reason => Happened($"gate connect failed: {reason}");
        client.OnKickOut += (reason, data) => Happened($"kicked out: {reason}");
        PracticeMarker.Happened += what => Happened(what);
        client.OnMsgReceived += (id, body) => Happened("message", $"message {id}, {body.Length} bytes");
        client.OnMicroServiceMsgReceived += (context, method, _) => Happened("push", $"push {method} of {context.ServiceName}");
    }

    void Hear(string what, Action<Action> subscribe) => subscribe(() => Happened(what));

    void Happened(string what, string? details = null) {
        traffic.Note($"the game hears: {details ?? what}");
        events[what] = events.GetValueOrDefault(what) + 1;
        heard++;
    }

    GateServer OpenGate(int port) => new(port, new BadNetwork(), traffic) { Game = new PracticeGame() };

    public static int Run(Arguments arguments) {
        bool log = arguments.Flag("--log"), kcp = arguments.Flag("--kcp");
        string? file = arguments.Word();
        arguments.End();
        string[] lines = file == null ? ReadFirst() : GateConsole.Read(file).Split('\n');

        Utils.GatePublicKey = GateKey.PublicPem;
        LoginAgent.AllowLoginByName = true;
        VexmoorClient.Initialize(true, kcp ? NetworkProviderType.KcpDefault : NetworkProviderType.Default, log ? LogLevel.Debug : LogLevel.Error, LogType.None);
        var session = new SessionConsole();
        Log.SetLogger(new NoteLog(session.traffic, log ? LogLevel.Debug : LogLevel.Error));
        try {
            return session.Play(lines) ? 0 : 1;
        } finally {
            session.client.Dispose();
            Log.SetLogger(null);
            VexmoorClient.Uninitialize();
            session.gate.Dispose();
        }
    }

    static string[] ReadFirst() {
        using Stream file = typeof(SessionConsole).Assembly.GetManifestResourceStream("first.session")!;
        return new StreamReader(file).ReadToEnd().Split('\n');
    }

    bool Play(string[] lines) {
        foreach ((int number, string line) in lines.Index()) {
            if (line.StartsWith('#') || line.Trim() == "") {
                Console.WriteLine(line.Trim());
                continue;
            }
            Console.WriteLine("> " + line);
            try {
                if (Do(line.Trim())) continue;
            } catch (Exception e) when (e is NotationException or InvalidOperationException) { // a wrong line, or what the client refuses now
                Console.WriteLine($"line {number + 1}: {e.Message}");
                return false;
            }
            Console.WriteLine($"line {number + 1}: this took longer than {patience.TotalSeconds} s");
            return false;
        }
        return true;
    }

    /// <summary>False when what the step waits for doesn't come.</summary>
    bool Do(string line) {
        (string verb, string rest) = Typed.Split(line);
        switch (verb) {
            case "login":
                bool? verified = null;
                if (rest == "") client.VerifyWithSDK(LoginTickets.PracticeTicket, (success, _) => verified = success);
                else client.VerifyWithoutSDK(rest, (success, _) => verified = success);
                return Until(() => verified != null) && verified == true;
            case "connect": return Until("account created", () => client.ConnectToServer(GateServer.Cluster, "practice", [$"127.0.0.1:{gate.Port}"], 10000));
            case "enter": return Until("services know the player", () => client.SendMsg(PracticeGame.EnterWorld, default));
            case "say":
                (string id, string body) = Typed.Split(rest);
                if (!uint.TryParse(id, out uint type)) throw new NotationException($"'{id}' is no number of a message.");
                return Until("message", () => client.SendMsg(type, NotationReader.Bytes(body)));
            case "service":
                (string service, string call) = Typed.Split(rest);
                (string method, string parameters) = Typed.Split(call);
                bool answered = false;
                client.CallService(service, method, NotationReader.Bytes(parameters), (_, _) => answered = true);
                return Until(() => answered);
            case "reconnect": return Until("services know the player", () => client.ReconnectToServer(10000));
            case "switch":
                Task<bool> switched = VexmoorClient.SwitchNetworkProvider(rest == "kcp" ? NetworkProviderType.KcpDefault : NetworkProviderType.Default, null);
                return Until(() => switched.IsCompleted) && switched.Result;
            case "back": return Until("account created", () => client.SwitchToAccount());
            case "restart":
                if (!Until(() => gate.Ended.Task.IsCompleted)) return false;
                int port = gate.Port;
                gate.Dispose();
                gate = OpenGate(port);
                return true;
            case "gate":
                int before = heard;
                gate.Do(rest);
                Settle(before);
                return true;
            default:
                throw new NotationException($"'{verb}' is no step. There are login, connect, enter, say, service, reconnect, switch, back, restart and gate.");
        }
    }

    bool Until(string happened, Action begin) {
        int before = events.GetValueOrDefault(happened);
        begin();
        return Until(() => events.GetValueOrDefault(happened) > before);
    }

    static bool Until(Func<bool> so) {
        for (long start = Stopwatch.GetTimestamp(); !so();) {
            if (Stopwatch.GetElapsedTime(start) > patience) return false;
            if (VexmoorClient.PollOnce() == 0) Thread.Sleep(1);
        }
        return true;
    }

    /// <summary>Gives the game a moment to hear what the gate did, if it does.</summary>
    void Settle(int before) {
        for (long start = Stopwatch.GetTimestamp(); heard == before && Stopwatch.GetElapsedTime(start).TotalMilliseconds < 200;) {
            if (VexmoorClient.PollOnce() == 0) Thread.Sleep(1);
        }
    }
}
