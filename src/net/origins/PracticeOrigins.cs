using System.Net;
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

    static readonly PerRun<string> used = new(static () => "");     // where the ones in use are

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

    /// <summary>Uses them from now on. False, and nothing changes, when nobody answers there who has that key.</summary>
    public static bool Use(string services, string publicKey) => Take(Find(services, publicKey));

    /// <summary>The same without a wait. Tells on the main thread whether they are in use.</summary>
    public static void UseSoon(string services, string publicKey, Action<bool> told) {
        if (used.Value == services) told(true);
        else Task.Run(() => {
            var found = Find(services, publicKey);
            MainThread.Post(() => told(Take(found)));
        });
    }

    static (string Services, IPEndPoint Place, X509Certificate2 Certificate)? Find(string services, string publicKey) {
        if (publicKey == "") return null;                   // the log says why
        try {
            int colon = services.LastIndexOf(':');
            var place = new IPEndPoint(Dns.GetHostAddresses(services[..colon].Trim('[', ']')).First(), int.Parse(services[(colon + 1)..]));
            return (services, place, Meet(place, publicKey));
        } catch (Exception e) when (e is SocketException or IOException or TimeoutException or FormatException or ArgumentException
            or System.Security.Authentication.AuthenticationException) {
            Log.Tell($"No web services at {services}: {e.Message}");
            return null;
        }
    }

    static bool Take((string Services, IPEndPoint Place, X509Certificate2 Certificate)? found) {
        if (found is not var (services, place, certificate)) return false;
        foreach (string host in hosts) WebRequest.RouteForTests(host + ".bay.test", place.ToString(), certificate);
        ReadOnlySpan<(string, string)> settings = [
            ("mapping_servers", "https://web1.bay.test"), ("sdk_analytics_url", "https://web1.bay.test/analytics"),
            ("sdk", "on"), ("sdk_pages", place.ToString()), ("im_app_id", "1")
        ];
        foreach (var (key, value) in settings)
            if (LauncherConfig.GetBuildConfig(key).Length == 0) LauncherConfig.UpdateBuildConfig(key, value);
        used.Value = services;
        return true;
    }

    static X509Certificate2 Meet(IPEndPoint place, string publicKey) {
        using var known = RSA.Create();
        known.ImportFromPem(publicKey);
        byte[] key = known.ExportSubjectPublicKeyInfo();
        using var client = new TcpClient(place.AddressFamily) { ReceiveTimeout = AnswerLimit, SendTimeout = AnswerLimit };
        using (var limit = new CancellationTokenSource(ConnectLimit))
            try { client.ConnectAsync(place, limit.Token).AsTask().GetAwaiter().GetResult(); }
                catch (OperationCanceledException) { throw new TimeoutException("no answer"); }
        bool IsHis(X509Certificate? shown) => shown is X509Certificate2 one && one.PublicKey.ExportSubjectPublicKeyInfo().AsSpan().SequenceEqual(key);
        using var stream = new SslStream(client.GetStream(), false, (_, shown, _, _) => IsHis(shown));
        stream.AuthenticateAsClient("web1.bay.test");
        return X509CertificateLoader.LoadCertificate(stream.RemoteCertificate!.GetRawCertData());
    }
}
