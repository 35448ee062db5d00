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

/// <summary>
/// The connections of all web requests. They go by the player's proxy, and past it to where a route leads, and to machines of our own to which it doesn't lead:
/// so does the line to a town.
/// </summary>
static class Connections {
    const int Patience = 3000;                          // milliseconds that a machine past the proxy may be silent: there may be no other way at all

    static readonly ConcurrentDictionary<string, (DnsEndPoint To, X509Certificate2 Trusted)> routes = new(StringComparer.OrdinalIgnoreCase);
    static readonly ConcurrentDictionary<string, byte[]> keys = new(StringComparer.OrdinalIgnoreCase);      // of hosts that nobody else vouches for
    static readonly ConcurrentDictionary<string, bool> refused = new(StringComparer.OrdinalIgnoreCase);     // of these, to which the proxy doesn't lead
    static readonly HttpClient client = new(NewHandler(static handler => {
        handler.AllowAutoRedirect = false;              // requests count and judge their redirects
        handler.UseCookies = false;
    })) { Timeout = Timeout.InfiniteTimeSpan };
    static volatile int routeChanges;

    /// <summary>So long a proxy may take to open the way to a machine of our own. Tests wait less.</summary>
    internal static TimeSpan PatienceWithProxy { get; set; } = TimeSpan.FromSeconds(5);

    /// <summary>The option of a question that says where its server is.</summary>
    public static readonly HttpRequestOptionsKey<IPAddress> ServerAddress = new(nameof(ServerAddress));

    /// <summary>The answer as soon as its head is there.</summary>
    public static Task<HttpResponseMessage> Send(HttpRequestMessage question, CancellationToken cancelled) =>
        client.SendAsync(question, HttpCompletionOption.ResponseHeadersRead, cancelled);

    public static void Route(string host, string to, X509Certificate2 trusted) {
        int colon = to.LastIndexOf(':');
        var place = new DnsEndPoint(to[..colon].Trim('[', ']'), int.Parse(to.AsSpan(colon + 1), CultureInfo.InvariantCulture));
        bool isSame = routes.TryGetValue(host, out var known) && known.To.Equals(place);
        routes[host] = (place, trusted);
        if (!isSame) routeChanges++;
    }

    public static void TrustKey(string host, byte[] publicKey) => keys[host] = publicKey;

    public static void ForgetRoutes() {
        keys.Clear();
        refused.Clear();
        if (routes.IsEmpty) return;
        routes.Clear();
        routeChanges++;
    }

    /// <summary>For a client of one's own, which may set more.</summary>
    public static HttpMessageHandler NewHandler(Action<SocketsHttpHandler>? prepare) => new Ways(prepare);

    sealed class Ways(Action<SocketsHttpHandler>? prepare) : HttpMessageHandler {
        readonly HttpMessageInvoker byProxy = Make(true, prepare);
        readonly Lazy<HttpMessageInvoker> byProxyInTime = new(() => Make(true, handler => {
            prepare.Tell(handler);
            handler.ConnectTimeout = PatienceWithProxy;
        }));
        readonly Lock making = new();
        HttpMessageInvoker? direct;                     // a proxy would look for the host that was asked for
        int madeAt;

        static HttpMessageInvoker Make(bool usesProxy, Action<SocketsHttpHandler>? prepare) {
            var handler = new SocketsHttpHandler {
                UseProxy = usesProxy,
                PooledConnectionLifetime = TimeSpan.FromMinutes(5),
                ConnectCallback = Connect,
                SslOptions = { RemoteCertificateValidationCallback = IsTrusted }
            };
            prepare.Tell(handler);
            return new(handler);
        }

        // After a change of routes, open connections lead to the old places.
        HttpMessageInvoker Direct {
            get {
                lock (making) {
                    if (direct == null || madeAt != routeChanges) (madeAt, direct) = (routeChanges, Make(false, prepare));
                    return direct;
                }
            }
        }

        protected override async Task<HttpResponseMessage> SendAsync(HttpRequestMessage question, CancellationToken cancelled) {
            string host = question.RequestUri!.Host;
            bool hasOtherWay = keys.ContainsKey(host) && HasProxy(question.RequestUri);
            if (!question.Options.TryGetValue(ServerAddress, out _) && !routes.ContainsKey(host) && !refused.ContainsKey(host))
                try { return await (hasOtherWay ? byProxyInTime.Value : byProxy).SendAsync(question, cancelled).ConfigureAwait(false); }
                catch (Exception e) when (hasOtherWay && !cancelled.IsCancellationRequested && LeadsNowhere(e, question)) { refused[host] = true; }
            try { return await Direct.SendAsync(question, cancelled).ConfigureAwait(false); } catch (HttpRequestException) {
                refused.TryRemove(host, out _);         // she may be in another network by now
                throw;
            }
        }
    }

    static bool HasProxy(Uri to) => !HttpClient.DefaultProxy.IsBypassed(to) && HttpClient.DefaultProxy.GetProxy(to) != null;

    // A proxy that is gone, silent, or no proxy at all. What has a content may have arrived, unless it was refused before.
    static bool LeadsNowhere(Exception e, HttpRequestMessage question) =>
        e is HttpRequestException {
            HttpRequestError: HttpRequestError.ProxyTunnelError or HttpRequestError.ConnectionError or HttpRequestError.NameResolutionError
        }
            || question.Content == null && e is HttpRequestException or OperationCanceledException { InnerException: TimeoutException };

    // Looked up for each connection: a server at home gets another address now and then.
    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken cancelled) {
        var to = routes.TryGetValue(context.DnsEndPoint.Host, out var route) ? route.To : context.DnsEndPoint;
        IPAddress[] known = route.To == null && context.InitialRequestMessage.Options.TryGetValue(ServerAddress, out var address)
            ? [address] : await Reach.Find(to.Host, cancelled).ConfigureAwait(false);
        using var limit = CancellationTokenSource.CreateLinkedTokenSource(cancelled);
        if (refused.ContainsKey(to.Host)) limit.CancelAfter(Patience);
        try { return new NetworkStream(await Reach.Connect(known, to.Port, limit.Token).ConfigureAwait(false), ownsSocket: true); }
        catch (OperationCanceledException) when (!cancelled.IsCancellationRequested) {
            throw new TimeoutException($"The proxy doesn't lead to {to.Host}, and past it nobody answers");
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

    static bool IsTrusted(object sender, X509Certificate? certificate, X509Chain? chain, SslPolicyErrors errors) {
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
