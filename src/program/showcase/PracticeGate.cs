using System.Net.Sockets;
using System.Runtime.Loader;

namespace Client.Showcase;

/// <summary>The practice gate: one that runs on this machine, or else one of our own. It lies beside a built program and is never shipped.</summary>
sealed class PracticeGate : IDisposable {
    const int UsualPort = 20000;

    readonly dynamic? own;

    PracticeGate(Type type, int boats) {
        PublicKey = (string)type.GetProperty("PublicKey")!.GetValue(null)!;
        if (boats == 0 || !Answers(UsualPort)) own = Activator.CreateInstance(type, nameof(LanternBoat), boats);
        Address = $"127.0.0.1:{own?.Port ?? UsualPort}";
    }

    public string PublicKey { get; }
    public string Address { get; }

    /// <summary>None where there is no practice gate to load. Without boats to show it is always one of our own.</summary>
    public static PracticeGate? Open(int boats) => Find() is { } type ? new(type, boats) : null;

    /// <summary>What clients of practice gates must know.</summary>
    public static string? Key => (string?)Find()?.GetProperty("PublicKey")!.GetValue(null);

    /// <summary>The web services of a practice gate, and where they are; none where there is no gate to load.</summary>
    public static (IDisposable Services, string Address)? OpenWeb() => ((IDisposable, string)?)Find()?.GetMethod("OpenWeb")!.Invoke(null, null);

    /// <summary>How many events of games these services have got.</summary>
    public static int EventsOf(IDisposable services) => (int)Find()!.GetMethod("EventsOf")!.Invoke(null, [services])!;

    /// <summary>Shows its services who a player is.</summary>
    public static string SignatureOf(string player) => (string)Find()!.GetMethod("SignatureOf")!.Invoke(null, [player])!;

    static Type? Find() {
        string here = AppContext.BaseDirectory.TrimEnd(Path.DirectorySeparatorChar);
        string file = Path.GetFullPath(Path.Combine(here, "../../Gate", Path.GetFileName(here), "Gate.dll"));
        return File.Exists(file) ? AssemblyLoadContext.Default.LoadFromAssemblyPath(file).GetType("Gate.InProcess") : null;
    }

    static bool Answers(int port) {
        try {
            using var probe = new TcpClient("127.0.0.1", port);
            return true;
        } catch (SocketException) {
            return false;
        }
    }

    /// <summary>After its death. Somebody else's gate is theirs to start.</summary>
    public void Restart() => own?.Restart();

    public void Dispose() => own?.Dispose();
}
