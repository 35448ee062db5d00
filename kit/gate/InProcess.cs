namespace Gate;

/// <summary>A practice gate with its game for a program that finds none on this machine. Used without a reference, so nothing else of the gate is public.</summary>
public sealed class InProcess : IDisposable {
    readonly string _markers;
    readonly int _count;
    PracticeGate _gate;

    public InProcess(string markers, int count) {
        (_markers, _count) = (markers, count);
        _gate = Open(0);
    }

    /// <summary>What a client must have in its configuration.</summary>
    public static string PublicKey => PracticeKey.PublicPem;

    public int Port => _gate.Port;

    /// <summary>What the gate's login gives that player, for its other services.</summary>
    public static string SignatureOf(string player) => Convert.ToBase64String(PracticeUsers.Issue(player));

    PracticeGate Open(int port) => new(port, new Script(), new Weather(), new Traffic(TextWriter.Null) { Quiet = true }) { Game = new PracticeGame { World = _count == 0 ? null : new MarkerWorld(_markers, _count) } };

    /// <summary>Web services alone, for this machine; ended by disposing of them.</summary>
    public static (IDisposable Services, string Address) OpenWeb() {
        var web = new PracticeWeb(System.Net.IPAddress.Loopback, 0, null, static _ => { });
        return (web, $"127.0.0.1:{web.Port}");
    }

    /// <summary>How many events of games have arrived there.</summary>
    public static int EventsOf(IDisposable services) => ((PracticeWeb)services).Events.Count;

    /// <summary>Comes back at the same address.</summary>
    public void Restart() {
        Dispose();
        _gate = Open(_gate.Port);
    }

    public void Dispose() => _gate.Dispose();
}
