using System.Text.RegularExpressions;
using Client.Net;
using Client.Sdk;

namespace Client.Showcase;

/// <summary>A practice gate of our own with its web services, whatever else runs on this machine.</summary>
sealed partial class PracticeGate : IDisposable {
    const string Program = "Gate";

    readonly string markers;
    KitServer server;
    PlatformVisit? visit;
    int events;

    PracticeGate(string markers) {
        this.markers = markers;
        server = Start("0", "0");
    }

    public string Address { get; private set; } = "";

    /// <summary>Where its web services are.</summary>
    public string Services { get; private set; } = "";

    /// <summary>The game's accounts, notices and events are there from now on, and where they were before at its end. False where they can't be.</summary>
    public bool Serve() => (visit ??= PlatformVisit.Begin(Services, PracticeOrigins.GateKey)) != null;

    /// <summary>How many events of games these have got.</summary>
    public int Events => Volatile.Read(ref events);

    /// <summary>What its entities are called here, if it shall have any. None where there is no practice gate to start.</summary>
    public static PracticeGate? Open(string markers = "none") => KitServer.Has(Program) ? new(markers) : null;

    /// <summary>Shows its services who a player is.</summary>
    public static string SignatureOf(string player) => KitServer.Ask(Program, "signature", player);

    /// <summary>After its death, at the same place.</summary>
    public void Restart() {
        server.Dispose();
        server = Start(PortOf(Address), PortOf(Services));
    }

    KitServer Start(string port, string web) {
        var started = new KitServer(Program, ["--game", "--quiet", "--markers", markers, "--port", port, "--web", web], GatePort, Hear);
        Address = "127.0.0.1:" + started.Place;
        return started;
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

    public void Dispose() {
        visit?.Dispose();
        server.Dispose();
    }
}
