using System.Collections.Concurrent;
using System.Formats.Asn1;
using System.Globalization;
using System.Net;
using System.Net.Http;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;

namespace Engine.Net;

/// <summary>The connections that all web requests share.</summary>
static class Connections {
    static readonly ConcurrentDictionary<string, (DnsEndPoint To, X509Certificate2 Trusted)> routes = new(StringComparer.OrdinalIgnoreCase);
    static readonly ConcurrentDictionary<string, byte[]> keys = new(StringComparer.OrdinalIgnoreCase);      // of hosts that nobody else vouches for
    static readonly HttpClient usual = Make(usesProxy: true);
    static volatile HttpClient direct = Make(usesProxy: false);     // a proxy would look for the host that was asked for

    /// <summary>The option of a question that says where its server is.</summary>
    public static readonly HttpRequestOptionsKey<IPAddress> ServerAddress = new(nameof(ServerAddress));

    /// <summary>The answer as soon as its head is there.</summary>
    public static Task<HttpResponseMessage> Send(HttpRequestMessage question, CancellationToken cancelled) =>
        (LeadsElsewhere(question) ? direct : usual).SendAsync(question, HttpCompletionOption.ResponseHeadersRead, cancelled);

    static bool LeadsElsewhere(HttpRequestMessage question) =>
        question.Options.TryGetValue(ServerAddress, out _) || question.RequestUri is { IsAbsoluteUri: true } address && routes.ContainsKey(address.Host);

    public static void Route(string host, string to, X509Certificate2 trusted) {
        int colon = to.LastIndexOf(':');
        var place = new DnsEndPoint(to[..colon].Trim('[', ']'), int.Parse(to.AsSpan(colon + 1), CultureInfo.InvariantCulture));
        bool isSame = routes.TryGetValue(host, out var known) && known.To.Equals(place);
        routes[host] = (place, trusted);
        if (!isSame) direct = Make(usesProxy: false);   // open connections of the old one lead to the old place
    }

    public static void TrustKey(string host, byte[] publicKey) => keys[host] = publicKey;

    public static void ForgetRoutes() {
        keys.Clear();
        if (routes.IsEmpty) return;
        routes.Clear();
        direct = Make(usesProxy: false);
    }

    static HttpClient Make(bool usesProxy) => new(new SocketsHttpHandler {
        UseProxy = usesProxy,
        AllowAutoRedirect = false,                      // requests count and judge their redirects
        UseCookies = false,
        PooledConnectionLifetime = TimeSpan.FromMinutes(5),
        ConnectCallback = Connect,
        SslOptions = { RemoteCertificateValidationCallback = IsTrusted }
    }) { Timeout = Timeout.InfiniteTimeSpan };

    // Looked up for each connection: a server at home gets another address now and then.
    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken cancelled) {
        var to = routes.TryGetValue(context.DnsEndPoint.Host, out var route) ? route.To : context.DnsEndPoint;
        IPAddress[] known = route.To == null && context.InitialRequestMessage.Options.TryGetValue(ServerAddress, out var address)
            ? [address] : await Reach.Find(to.Host, cancelled).ConfigureAwait(false);
        return new NetworkStream(await Reach.Connect(known, to.Port, cancelled).ConfigureAwait(false), ownsSocket: true);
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
