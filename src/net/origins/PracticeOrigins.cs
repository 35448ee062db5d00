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
    const int LimitMilliseconds = 1000;

    static readonly string[] hosts = ["web1", "web2", "web3", "web4", "web5", "content", "api", "web", "login", "publisher"];

    /// <summary>
    /// Looks for them at a gate, one port above its own, before the game begins. False, and nothing changes, when nobody answers
    /// there who has the key of practice gates.
    /// </summary>
    public static bool Use(string gate, string publicKey) {
        try {
            int colon = gate.LastIndexOf(':');
            var address = Dns.GetHostAddresses(gate[..colon].Trim('[', ']')).First();
            var place = new IPEndPoint(address, int.Parse(gate[(colon + 1)..]) + 1);
            var certificate = Meet(place, publicKey);
            foreach (string host in hosts) WebRequest.RouteForTests(host + ".bay.test", place.ToString(), certificate);
            if (LauncherConfig.GetBuildConfig("mapping_servers").Length == 0) LauncherConfig.UpdateBuildConfig("mapping_servers", "https://web1.bay.test");
            return true;
        } catch (Exception e) when (e is SocketException or IOException or TimeoutException or System.Security.Authentication.AuthenticationException or FormatException or ArgumentException) {
            Log.Tell($"No practice web services beside {gate}: {e.Message}");
            return false;
        }
    }

    static X509Certificate2 Meet(IPEndPoint place, string publicKey) {
        using var known = RSA.Create();
        known.ImportFromPem(publicKey);
        byte[] key = known.ExportSubjectPublicKeyInfo();
        using var client = new TcpClient(place.AddressFamily) { ReceiveTimeout = LimitMilliseconds, SendTimeout = LimitMilliseconds };
        using (var limit = new CancellationTokenSource(LimitMilliseconds))
            try { client.ConnectAsync(place, limit.Token).AsTask().GetAwaiter().GetResult(); } catch (OperationCanceledException) { throw new TimeoutException("no answer"); }
        using var stream = new SslStream(client.GetStream(), false, (_, shown, _, _) => shown is X509Certificate2 one && one.PublicKey.ExportSubjectPublicKeyInfo().AsSpan().SequenceEqual(key));
        stream.AuthenticateAsClient("web1.bay.test");
        return X509CertificateLoader.LoadCertificate(stream.RemoteCertificate!.GetRawCertData());
    }
}
