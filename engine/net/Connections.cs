using System.Collections.Concurrent;
using System.Formats.Asn1;
using System.Net;
using System.Net.Http;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Engine.Net;

/// <summary>The connections that all web requests share.</summary>
static class Connections {
    static readonly ConcurrentDictionary<string, (IPEndPoint Address, X509Certificate2 Trusted)> routes = new(StringComparer.OrdinalIgnoreCase);
    static readonly ConcurrentDictionary<string, byte[]> keys = new(StringComparer.OrdinalIgnoreCase);      // of hosts that nobody else vouches for
    static volatile HttpClient client = Make();

    /// <summary>The option of a question that says where its server is.</summary>
    public static readonly HttpRequestOptionsKey<IPAddress> ServerAddress = new(nameof(ServerAddress));

    public static HttpClient Client => client;

    public static void Route(string host, string toAddress, X509Certificate2 trusted) {
        routes[host] = (IPEndPoint.Parse(toAddress), trusted);
        client = Make();                                // open connections of the old one lead to the old place
    }

    public static void TrustKey(string host, byte[] publicKey) => keys[host] = publicKey;

    public static void ForgetRoutes() {
        keys.Clear();
        if (routes.IsEmpty) return;
        routes.Clear();
        client = Make();
    }

    static HttpClient Make() => new(new SocketsHttpHandler {
        AllowAutoRedirect = false,                      // requests count and judge their redirects
        UseCookies = false,
        PooledConnectionLifetime = TimeSpan.FromMinutes(5),
        ConnectCallback = Connect,
        SslOptions = { RemoteCertificateValidationCallback = IsTrusted }
    }) { Timeout = Timeout.InfiniteTimeSpan };

    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken cancelled) {
        EndPoint to = routes.TryGetValue(context.DnsEndPoint.Host, out var route) ? route.Address
            : context.InitialRequestMessage.Options.TryGetValue(ServerAddress, out var address) ? new IPEndPoint(address, context.DnsEndPoint.Port)
            : context.DnsEndPoint;
        var socket = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        try {
            await socket.ConnectAsync(to, cancelled).ConfigureAwait(false);
            return new NetworkStream(socket, ownsSocket: true);
        } catch {
            socket.Dispose();
            throw;
        }
    }

    static ReadOnlySpan<byte> KeyOf(X509Certificate2 certificate) => certificate.PublicKey.ExportSubjectPublicKeyInfo();

    // By its signature alone: there is a key, and no certificate of whoever has it.
    static bool IsIssuedBy(X509Certificate2 certificate, byte[] publicKey) {
        try {
            var parts = new AsnReader(certificate.RawDataMemory, AsnEncodingRules.DER).ReadSequence();
            var content = parts.ReadEncodedValue();
            parts.ReadEncodedValue();
            byte[] signature = parts.ReadBitString(out _);
            using var issuer = RSA.Create();
            issuer.ImportSubjectPublicKeyInfo(publicKey, out _);
            return issuer.VerifyData(content.Span, signature, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        } catch (Exception e) when (e is AsnContentException or CryptographicException) { return false; }
    }

    public static bool IsTrusted(object sender, X509Certificate? certificate, X509Chain? chain, SslPolicyErrors errors) {
        if (errors == SslPolicyErrors.None) return true;
        if (certificate is not X509Certificate2 shown) return false;
        string host = ((SslStream)sender).TargetHostName;
        if (keys.TryGetValue(host, out var key) && (KeyOf(shown).SequenceEqual(key) || IsIssuedBy(shown, key))) return true;
        if (errors != SslPolicyErrors.RemoteCertificateChainErrors || !routes.TryGetValue(host, out var route)) return false;
        using var own = new X509Chain { ChainPolicy = { TrustMode = X509ChainTrustMode.CustomRootTrust, RevocationMode = X509RevocationMode.NoCheck } };
        // Whoever renews a certificate keeps the key.
        own.ChainPolicy.CustomTrustStore.Add(KeyOf(shown).SequenceEqual(KeyOf(route.Trusted)) ? shown : route.Trusted);
        return own.Build(shown);
    }
}
