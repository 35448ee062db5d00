using System.Net;
using System.Net.Sockets;
using Engine;
using WebRequest = Engine.Net.WebRequest;

namespace Client.Sdk;

/// <summary>Requests that don't rely on the usual look-up of names.</summary>
public static class HttpDnsUtil {
    const int limitSeconds = 5;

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
            callback(body ?? "");
        }
    }

    /// <summary>This kit sends no requests of its own: there is no answer, and the usual way is taken.</summary>
    public static Task<HttpResponseMessage?> HttpGetTask(string url, HttpRequestMessage httpRequestMessage, CancellationToken cancellationToken) => Task.FromResult<HttpResponseMessage?>(null);

    /// <summary>Nor does it send requests that bring something.</summary>
    public static Task<HttpResponseMessage?> HttpPostTask(string url, HttpRequestMessage httpRequestMessage, CancellationToken cancellationToken) => Task.FromResult<HttpResponseMessage?>(null);
}
