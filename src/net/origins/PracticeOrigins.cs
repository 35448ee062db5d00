using System.Globalization;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using Client.Content;
using Engine;
using WebRequest = Engine.Net.WebRequest;

namespace Client.Net;

/// <summary>The web services of a practice gate, for a game without an operator: the hosts that exist nowhere lead to them.</summary>
public static class PracticeOrigins {
    const int ConnectLimit = 3000, AnswerLimit = 10_000;         // milliseconds: once it is reached, a busy machine may take its time
    const double BetweenTries = 3;                               // seconds

    // Of the pair that every practice gate has.
    const string PracticeKey = """
        -----BEGIN RSA PUBLIC KEY-----
        MIIBCgKCAQEAnYU2JFcry4NQbwd/28dPxrZvK9NXS58DCU3e9Wor55XqiKdt7DLy
        bTmHhPICizb05L5h+mWrSwlGGiMyqRnfrJeoEAsKYm0hHok99+s2EyDnSfpBu497
        uQwpW9P/Z6rzGJ2MHmFU56dHaghTwuEZHw0YdBk5fYCha5EgjDl1mvnFmCO2WO3w
        Rsz3J5zWFbZ9cpfbnvqKAixvzZ3yepLGQt43ZzOAYrxZzf/2bKJPFa5lahf1tVJW
        YhP/7DZc6wqewSIve4q7CjqC6RRjN2E+Cf5nMFLUCfIpeRMu6Y1BBgYOdMjet6oa
        ygfalO4ZWTsmiiMHM8jmXpNT4eDVzYBV+wIDAQAB
        -----END RSA PUBLIC KEY-----
        """;

    static readonly PerRun<(string Services, X509Certificate2? Certificate)> used = new(static () => ("", null));      // where the ones in use are
    static readonly PerRun<double> nextTry = new();
    static readonly PerRun<string> fault = new(static () => "");

    /// <summary>Called when they are found only after the game has begun, for whoever gives players what they missed.</summary>
    public static Action? FoundLate { get; set; }

    static readonly string[] hosts = ["web1", "web2", "web3", "web4", "web5", "content", "api", "web", "login", "publisher"];

    /// <summary>Shows that a gate is the one that this game belongs to: "gate_key" in the settings, and that of practice gates without it.</summary>
    public static string GateKey {
        get {
            if (LauncherConfig.GetOwnBuildConfig("gate_key") is not { Length: > 0 } own) return PracticeKey;
            try { return ProgramSettings.Key(ProgramSettings.Folder, "gate_key", own); } catch (FormatException e) {
                Log.Error($"No server lets anybody in: {e.Message}");
                return "";
            }
        }
    }

    /// <summary>Where a gate has them, as host:port: one port above its own.</summary>
    public static string Beside(string gate) =>
        int.TryParse(gate[(gate.LastIndexOf(':') + 1)..], out int port) ? $"{gate[..gate.LastIndexOf(':')]}:{port + 1}" : gate;

    /// <summary>Whether a gate with the key of this game is there. It takes seconds where nobody answers.</summary>
    public static bool IsThere(string gate) => Find(Beside(gate), Kestrix.Common.Utils.GatePublicKey) != null;

    /// <summary>Uses them from now on. False, and nothing changes, when nobody answers there who has that key.</summary>
    public static bool Use(string services, string publicKey) => Take(services, Find(services, publicKey));

    /// <summary>The same for a while, whatever the settings say: where they led before they lead again once the answer is disposed of.</summary>
    public static IDisposable? Borrow(string services, string publicKey) {
        if (Find(services, publicKey) is not { } certificate) return null;
        var before = new Before(used.Value, Array.ConvertAll(Settings(services), static one => (one.Key, LauncherConfig.GetBuildConfig(one.Key))));
        Lead(services, certificate, Settings(services));
        return before;
    }

    sealed record Before((string Services, X509Certificate2? Certificate) Used, (string Key, string Value)[] Settings) : IDisposable {
        public void Dispose() => Lead(Used.Services, Used.Certificate, Settings);
    }

    /// <summary>The same without a wait. Tells on the main thread whether they are in use.</summary>
    public static void UseSoon(string services, string publicKey, Action<bool> told) {
        if (used.Value.Services == services) told(true);
        else Task.Run(() => {
            var found = Find(services, publicKey);
            MainThread.Post(() => {
                bool isFirst = used.Value.Services == "", isThere = Take(services, found);
                if (isFirst && isThere) FoundLate.Tell();
                told(isThere);
            });
        });
    }

    /// <summary>Once a frame: whoever began while her town was away has its services as soon as it answers, wherever she is by then.</summary>
    internal static void Seek() {
        if (used.Value.Services != "" || Time.Real < nextTry.Value) return;
        nextTry.Value = double.PositiveInfinity;
        if (WorldServer.Address is { } town) UseSoon(Beside(town), GateKey, static _ => nextTry.Value = Time.Real + BetweenTries);
    }

    static X509Certificate2? Find(string services, string publicKey) {
        if (publicKey == "") return null;                   // the log says why
        try { return Meet(services, publicKey); } catch (Exception e) when (e is SocketException or IOException or TimeoutException or FormatException
            or ArgumentException or System.Security.Authentication.AuthenticationException) {
            string why = $"No web services at {services}: {e.Message}";
            if (fault.Value != why) Log.Tell(fault.Value = why);            // once, however often they are looked for
            return null;
        }
    }

    static bool Take(string services, X509Certificate2? certificate) {
        if (certificate == null) return false;
        Lead(services, certificate, Array.FindAll(Settings(services), static one => LauncherConfig.GetBuildConfig(one.Key).Length == 0));
        return true;
    }

    static (string Key, string Value)[] Settings(string services) => [
        ("mapping_servers", "https://web1.bay.test"), ("sdk_analytics_url", "https://web1.bay.test/analytics"),
        ("sdk", "on"), ("sdk_pages", services), ("im_app_id", "1")
    ];

    static void Lead(string services, X509Certificate2? certificate, (string Key, string Value)[] settings) {
        if (certificate != null) foreach (string host in hosts) WebRequest.Route(host + ".bay.test", services, certificate);
        foreach (var (key, value) in settings) LauncherConfig.UpdateBuildConfig(key, value);
        used.Value = (services, certificate);
    }

    static X509Certificate2 Meet(string services, string publicKey) {
        using var known = RSA.Create();
        known.ImportFromPem(publicKey);
        byte[] key = known.ExportSubjectPublicKeyInfo();
        using var socket = Connect(services);
        (socket.ReceiveTimeout, socket.SendTimeout) = (AnswerLimit, AnswerLimit);
        bool IsHis(X509Certificate? shown) => shown is X509Certificate2 one && one.PublicKey.ExportSubjectPublicKeyInfo().AsSpan().SequenceEqual(key);
        using var stream = new SslStream(new NetworkStream(socket), false, (_, shown, _, _) => IsHis(shown));
        stream.AuthenticateAsClient("web1.bay.test");
        return X509CertificateLoader.LoadCertificate(stream.RemoteCertificate!.GetRawCertData());
    }

    static Socket Connect(string services) {
        var (host, port) = LauncherConfig.Split(services);
        using var limit = new CancellationTokenSource(ConnectLimit);
        try { return WebRequest.Connect(host.Trim('[', ']'), int.Parse(port ?? "", CultureInfo.InvariantCulture), limit.Token).GetAwaiter().GetResult(); }
        catch (OperationCanceledException) { throw new TimeoutException("no answer"); }
    }
}
