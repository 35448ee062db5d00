using System.Net;
using System.Net.Sockets;
using Engine;

namespace Client.Sdk;

/// <summary>Requests that don't rely on the usual look-up of names.</summary>
public static class HttpDnsUtil {
    static readonly TimeSpan limit = TimeSpan.FromSeconds(5);

    /// <summary>
    /// Fetches an address through the first IPv4 address of its host, and calls back with the body, or with the empty text.
    /// The certificate must still be that of the host.
    /// </summary>
    public static async void ReqBodyAsync(string url, Action<string?> callback) {
        string body = "";
        try {
            using var way = new SocketsHttpHandler { ConnectCallback = Connect };
            using var client = new HttpClient(way) { Timeout = limit };
            body = await client.GetStringAsync(url).ConfigureAwait(false);
        } catch (Exception e) when (e is HttpRequestException or OperationCanceledException or UriFormatException or InvalidOperationException) {
            Log.Warning($"{url} can't be fetched: {e.Message}");
        }
        callback(body);
    }

    static async ValueTask<Stream> Connect(SocketsHttpConnectionContext context, CancellationToken cancel) {
        var addresses = await Dns.GetHostAddressesAsync(context.DnsEndPoint.Host, AddressFamily.InterNetwork, cancel).ConfigureAwait(false);
        var socket = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        try {
            await socket.ConnectAsync(addresses[0], context.DnsEndPoint.Port, cancel).ConfigureAwait(false);
            return new NetworkStream(socket, ownsSocket: true);
        } catch {
            socket.Dispose();
            throw;
        }
    }
}
