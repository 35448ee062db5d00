using System.Net.Sockets;
using System.Text.RegularExpressions;
using Client.Net;

namespace Client.Showcase;

/// <summary>The practice gate with its web services: one that runs on this machine, or else one of our own.</summary>
sealed partial class PracticeGate : IDisposable {
    const string Program = "Gate";
    const int UsualPort = 20000;

    readonly string markers;
    KitServer? own;
    int events;

    PracticeGate(string markers, string port) {
        this.markers = markers;
        if (port == "0") Start(port, "0");
        else Address = "127.0.0.1:" + port;
    }

    public string Address { get; private set; } = "";

    /// <summary>Where its web services are.</summary>
    public string Services { get; private set; } = "";

    /// <summary>How many events of games these have got.</summary>
    public int Events => Volatile.Read(ref events);

    /// <summary>One with boats to show, which may be somebody else's; none where there is no practice gate to start.</summary>
    public static PracticeGate? OpenWithBoats() => KitServer.Has(Program) ? new(nameof(LanternBoat), Answers(UsualPort) ? $"{UsualPort}" : "0") : null;

    /// <summary>One of our own; none where there is no practice gate to start.</summary>
    public static PracticeGate? Open() => KitServer.Has(Program) ? new("none", "0") : null;

    /// <summary>Shows its services who a player is.</summary>
    public static string SignatureOf(string player) => KitServer.Ask(Program, "signature", player);

    /// <summary>After its death, at the same place. Somebody else's gate is theirs to start.</summary>
    public void Restart() {
        if (own == null) return;
        own.Dispose();
        Start(PortOf(Address), PortOf(Services));
    }

    void Start(string port, string web) {
        own = new(Program, ["--game", "--quiet", "--markers", markers, "--port", port, "--web", web], GatePort, Hear);
        Address = "127.0.0.1:" + own.Place;
    }

    void Hear(string line) {
        if (WebPort.Match(line) is { Success: true } web) Services = "127.0.0.1:" + web.Groups[1].Value;
        if (line.Contains("-- event: ", StringComparison.Ordinal)) Interlocked.Increment(ref events);
    }

    static string PortOf(string address) => address[(address.IndexOf(':') + 1)..];

    [GeneratedRegex(@"listens on port (\d+)")]
    private static partial Regex GatePort { get; }

    [GeneratedRegex(@"the web services .* on port (\d+)")]
    private static partial Regex WebPort { get; }

    static bool Answers(int port) {
        try {
            using var probe = new TcpClient("127.0.0.1", port);
            return true;
        } catch (SocketException) {
            return false;
        }
    }

    public void Dispose() => own?.Dispose();
}
