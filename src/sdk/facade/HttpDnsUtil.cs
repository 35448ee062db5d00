using System.Net;
using System.Net.Sockets;
using Engine;
using Vexmoor;
using WebRequest = Engine.Net.WebRequest;

namespace Client.Sdk;

/// <summary>Names of hosts, for scripts and for those whose usual look-up has failed.</summary>
public static class HttpDnsUtil {
    const int limitSeconds = 5;
    const int longestHoldUp = 1000;                     // milliseconds, for those who wait in the middle of a frame

    // ---- addresses

    /// <summary>Calls back with the address of a host, or of host:port, before this returns. What can't be found stays as it is written.</summary>
    public static void ResolveDomainResultAsync(string? domain, Action<string?>? callback) {
        if (string.IsNullOrEmpty(domain)) callback.Answer(null); else FallbackToSystemDns(domain, callback);
    }

    /// <summary>Finds the addresses of several hosts; each result stands in the place of its question.</summary>
    public static void ResolveGateAddressResultAsync(string[]? gateAddress, Action<string[]>? callback) {
        string[] found = [.. gateAddress ?? []];
        Parallel.For(0, found.Length, i => found[i] = string.IsNullOrEmpty(found[i]) ? "" : AddressOf(found[i]));
        callback.Answer(found);
    }

    /// <summary>Asks the system, and waits a second at most. IPv4 goes first, since servers may have nothing else.</summary>
    public static void FallbackToSystemDns(string domain, Action<string>? callback) => callback.Answer(AddressOf(domain));

    public static bool _isIPAddress(string? address) => !string.IsNullOrEmpty(address) && IPAddress.TryParse(address.Split(':')[0], out _);

    static string AddressOf(string domain) {
        string[] parts = domain.Split(':');
        string host = parts[0];
        if (_isIPAddress(domain) || parts.Length > 2 || host.Length == 0 || host[0] == '[') return domain;       // addresses already, IPv6 among them
        try {
            var asked = Dns.GetHostAddressesAsync(host);
            IPAddress[] known = Task.WaitAny([asked], longestHoldUp) < 0 ? [] : asked.GetAwaiter().GetResult();
            if ((known.FirstOrDefault(static a => a.AddressFamily == AddressFamily.InterNetwork) ?? known.FirstOrDefault()) is { } address)
                return parts.Length == 1 ? address.ToString() : new IPEndPoint(address, 0).ToString()[..^1] + parts[1];
            GS_Debug.LogError("DNS解析失败, 未返回有效IP");
        } catch (Exception e) when (e is SocketException or ArgumentException) { GS_Debug.LogError("DNS解析异常, 错误: " + e.Message); }
        GS_Debug.LogError("host: " + host);
        return domain;
    }

    // ---- requests

    /// <summary>
    /// Fetches an address through the first IPv4 address of its host, and calls back with the body, or with the empty text.
    /// The certificate must still be that of the host. Main thread.
    /// </summary>
    public static async void ReqBodyAsync(string url, Action<string?> callback) {
        try {
            var addresses = await Dns.GetHostAddressesAsync(new Uri(url).DnsSafeHost, AddressFamily.InterNetwork);
            var request = new WebRequest(url) { ServerAddress = addresses.FirstOrDefault(), TimeoutSeconds = limitSeconds };
            request.Completed += () => Answer(request.Succeeded ? request.Text : null, request.Error);
            request.Send();
        } catch (Exception e) when (e is SocketException or UriFormatException or ArgumentException) { Answer(null, e.Message); }

        void Answer(string? body, string? error) {
            if (body == null) Log.Warning($"{url} can't be fetched: {error}");
            callback.Tell(body ?? "");
        }
    }

    /// <summary>This kit sends no requests of its own: there is no answer, and the usual way is taken.</summary>
    public static Task<HttpResponseMessage?> HttpGetTask(string? url,
        HttpRequestMessage? httpRequestMessage = null, CancellationToken cancellationToken = default) =>
        Task.FromResult<HttpResponseMessage?>(null);

    /// <summary>Nor does it send requests that bring something.</summary>
    public static Task<HttpResponseMessage?> HttpPostTask(string? url,
        HttpRequestMessage? httpRequestMessage = null, CancellationToken cancellationToken = default) =>
        Task.FromResult<HttpResponseMessage?>(null);

    /// <summary>Sends a message to an address that the platform's own look-up of names gives; none where that is not in use. Any thread.</summary>
    public static Task<HttpResponseMessage?> GetWithHttpDnsTask(string url, HttpRequestMessage httpRequestMessage,
        CancellationToken cancellationToken = default) =>
        Zk.ZkHttp.DoHttpDnsRequestFormGameTask(url, true, [], null, httpRequestMessage, cancellationToken);

    /// <summary>The same for one that brings something.</summary>
    public static Task<HttpResponseMessage?> PostWithHttpDnsTask(string url, HttpRequestMessage httpRequestMessage,
        CancellationToken cancellationToken = default) =>
        Zk.ZkHttp.DoHttpDnsRequestFormGameTask(url, false, [], null, httpRequestMessage, cancellationToken);
}
