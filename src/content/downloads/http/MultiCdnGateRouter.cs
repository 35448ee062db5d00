using System.Net;
using System.Net.Http.Headers;
using System.Security.Authentication;
using System.Text;
using WebRequest = Engine.Net.WebRequest;

namespace ZkAsset;

/// <summary>
/// Sends content requests over a fixed set of long-lived HTTP clients, the gates, in turn. Each gate lets a limited number of
/// requests wait for their headers. The caller gets the answer as soon as its head is there, whatever its status, and disposes it.
/// </summary>
public sealed class MultiCdnGateRouter : IDisposable {
    const int RetryPause = 120;                         // milliseconds
    static readonly string[] transientMarks = ["REFUSED_STREAM", "GOAWAY", "STREAM_CLOSED", "http2 error", "timeout"];

    readonly (HttpClient Client, SemaphoreSlim Permits)[] _slots;
    int _rr;

    public static MultiCdnGateRouter SharedInstance { get; } = new(4, 28);

    public MultiCdnGateRouter(int connections, int streamsPerConn) : this(connections, streamsPerConn, _ => NewHandler()) { }

    internal MultiCdnGateRouter(int connections, int streamsPerConn, Func<int, HttpMessageHandler> handler) {
        _slots = new (HttpClient, SemaphoreSlim)[connections];
        for (int i = 0; i < connections; i++)
            _slots[i] = (new HttpClient(handler(i)) { Timeout = Timeout.InfiniteTimeSpan }, new SemaphoreSlim(streamsPerConn, streamsPerConn));
    }

    static HttpMessageHandler NewHandler() => WebRequest.NewHandler(static handler => {
        handler.MaxConnectionsPerServer = 256;
        handler.SslOptions.EnabledSslProtocols = SslProtocols.Tls12 | SslProtocols.Tls13;
    });

    /// <summary>GET of a file, or of one range of it.</summary>
    public async Task<HttpResponseMessage> ReqDataAsync(string url, RangeHeaderValue? range, CancellationToken ct) {
        var (client, permits) = _slots[(uint)Interlocked.Increment(ref _rr) % (uint)_slots.Length];
        await permits.WaitAsync(ct).ConfigureAwait(false);
        try {
            try {
                return await Send(client, url, range, ct).ConfigureAwait(false);
            } catch (Exception e) when (IsRetryable(e)) {
                await Task.Delay(RetryPause, ct).ConfigureAwait(false);
                return await Send(client, url, range, ct).ConfigureAwait(false);
            }
        } finally { permits.Release(); }
    }

    /// <summary>GET of several ranges at once; the caller takes the answer apart.</summary>
    public Task<HttpResponseMessage> ReqMultiRangeAsync(string url, IReadOnlyList<RangeItemHeaderValue> ranges, CancellationToken ct) =>
        ReqDataAsync(url, RangeOf(ranges), ct);

    internal static RangeHeaderValue RangeOf(IReadOnlyList<RangeItemHeaderValue> ranges) {
        var range = new RangeHeaderValue { Unit = "bytes" };
        foreach (var item in ranges) range.Ranges.Add(item);
        return range;
    }

    static async Task<HttpResponseMessage> Send(HttpClient client, string url, RangeHeaderValue? range, CancellationToken ct) {
        using var request = new HttpRequestMessage(HttpMethod.Get, url) {
            Version = HttpVersion.Version20,
            VersionPolicy = HttpVersionPolicy.RequestVersionOrLower
        };
        request.Headers.Range = range;
        return await client.SendAsync(request, HttpCompletionOption.ResponseHeadersRead, ct).ConfigureAwait(false);
    }

    /// <summary>Whether an error, or one behind it, names a passing fault of the connection.</summary>
    public static bool IsRetryable(Exception ex) {
        var text = new StringBuilder();                 // without the stack, whose method names would match too
        for (Exception? e = ex; e != null; e = e.InnerException) text.Append(e.GetType()).Append(": ").AppendLine(e.Message);
        string all = text.ToString();
        return transientMarks.Any(mark => all.Contains(mark, StringComparison.OrdinalIgnoreCase));
    }

    /// <summary>The clients live as long as the program.</summary>
    public void Dispose() { }
}
