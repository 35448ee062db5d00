using System.Net.Http.Headers;
using System.Security.Authentication;
using Engine.Net;

namespace Zk;

/// <summary>
/// Sends requests to an address that somebody has looked up, while the server is still held to its name: it stands in the Host header,
/// and the certificate must be made for it. No redirect is followed. Whatever goes wrong is logged and stands in the result.
/// </summary>
public static class HttpDnsClient {
    const string TAG = "HttpDnsClient", Form = "application/x-www-form-urlencoded", Raw = "application/json";
    const long LongestAnswer = 32 << 20;

    static readonly TimeSpan limit = TimeSpan.FromSeconds(10);                       // for the whole answer

    /// <summary>The answer of any status as text, or as Base64. A message that is given brings its own headers.</summary>
    public static Task<AsyncResult> GetWithIpAsync(string host, string url,
        Dictionary<string, string>? headers = null, bool returnBytes = false, HttpRequestMessage? httpRequestMessage = null) =>
        Read(host, url, HttpMethod.Get, httpRequestMessage ?? Message(headers, null), returnBytes, "succes");

    /// <summary>Sends a form. A message that is given brings its own.</summary>
    public static Task<AsyncResult> PostWithIpAsync(string host, string url, Dictionary<string, string> body,
        Dictionary<string, string>? headers = null, bool returnDirect = false, HttpRequestMessage? httpRequestMessage = null) =>
        Read(host, url, HttpMethod.Post, httpRequestMessage ?? Message(headers, new FormUrlEncodedContent(body)), false, "");

    /// <summary>Sends a form that is already written.</summary>
    public static Task<AsyncResult> PostWithIpAsync(string host, string url, byte[] body,
        Dictionary<string, string>? headers = null, bool returnDirect = false) =>
        Read(host, url, HttpMethod.Post, Message(headers, new ByteArrayContent(body), Form), false, "");

    /// <summary>Sends JSON.</summary>
    public static Task<AsyncResult> PostRawWithIpAsync(string host, string url, byte[] body, Dictionary<string, string>? headers = null) =>
        Read(host, url, HttpMethod.Post, Message(headers, new ByteArrayContent(body), Raw), false, "");

    /// <summary>The answer itself, which the caller reads and releases; none when there is none. With a token of the caller there is no other limit.</summary>
    public static Task<HttpResponseMessage?> GetHttpResponseMessageWithIpAsync(string host, string url,
        Dictionary<string, string>? headers = null, bool returnBytes = false, HttpRequestMessage? httpRequestMessage = null,
        CancellationToken cancellationToken = default) =>
        Head(host, url, HttpMethod.Get, httpRequestMessage ?? Message(headers, null), cancellationToken);

    /// <summary>The same for a form. The message stays the caller's.</summary>
    public static Task<HttpResponseMessage?> PostHttpResponseMessageWithIpAsync(string host, string url, Dictionary<string, string> body,
        Dictionary<string, string>? headers = null, bool returnDirect = false, HttpRequestMessage? httpRequestMessage = null,
        CancellationToken cancellationToken = default) =>
        Head(host, url, HttpMethod.Post, httpRequestMessage ?? Message(headers, new FormUrlEncodedContent(body)), cancellationToken);

    /// <summary>With "https://" in front where a scheme is missing.</summary>
    public static string ProcessDomain(string url) => Uri.TryCreate(url, UriKind.Absolute, out _) ? url : "https://" + url;

    /// <summary>Ready to be a header: nothing but visible ASCII, all else percent-encoded.</summary>
    internal static string HeaderText(string? value) =>
        string.Concat((value ?? "").EnumerateRunes().Select(static rune =>
            rune.Value is >= ' ' and <= '~' ? rune.ToString() : Uri.EscapeDataString(rune.ToString())));

    static HttpRequestMessage Message(Dictionary<string, string>? headers, HttpContent? content, string? type = null) {
        var message = new HttpRequestMessage { Content = content };
        if (type != null) content!.Headers.ContentType = new MediaTypeHeaderValue(type);
        foreach (var (name, value) in headers ?? []) message.Headers.TryAddWithoutValidation(name, HeaderText(value));
        return message;
    }

    static async Task<AsyncResult> Read(string host, string url, HttpMethod method, HttpRequestMessage message, bool asBase64, string success) {
        using var _ = message;
        using var time = new CancellationTokenSource(limit);
        try {
            using var answer = await Send(host, url, method, message, time.Token);
            await answer.Content.LoadIntoBufferAsync(LongestAnswer, time.Token);
            string body = asBase64 ? Convert.ToBase64String(await answer.Content.ReadAsByteArrayAsync()) : await answer.Content.ReadAsStringAsync();
            return new((long)answer.StatusCode, success, body);
        } catch (Exception e) {
            Tell(host, url, method, e);
            return new(ResultCode.ERROR, LanguageManager.Instance.NetworkError(), "");
        }
    }

    static async Task<HttpResponseMessage?> Head(string host, string url, HttpMethod method, HttpRequestMessage message, CancellationToken cancelled) {
        using var time = new CancellationTokenSource(limit);
        try { return await Send(host, url, method, message, cancelled.CanBeCanceled ? cancelled : time.Token); } catch (Exception e) {
            Tell(host, url, method, e);
            return null;
        }
    }

    static Task<HttpResponseMessage> Send(string host, string url, HttpMethod method, HttpRequestMessage message, CancellationToken cancelled) {
        (message.Method, message.RequestUri) = (method, new Uri(ProcessDomain(url)));
        message.Headers.Host = host;                    // last: the caller's headers may name another one
        Log.D(TAG, $"Sending {method} request to url: {NetworkService.CutUrlParam(url)} with Host: {host}");
        return WebRequest.SendMessage(message, cancelled);
    }

    static void Tell(string host, string url, HttpMethod method, Exception e) {
        if (e.InnerException is AuthenticationException refused) Log.E(TAG, $"Certificate validation failed for {host}: {refused.Message}");
        string late = e is OperationCanceledException ? ",it could be timeout, please check your CancellationToken limit if you have it" : "";
        string shown = NetworkService.CutUrlParam(url);
        Log.E(TAG, method == HttpMethod.Get ? $"HTTP Request Error! URL: {shown}\u3000with Host: {host},Message: {e.Message}{late}"
            : $"PostWithIpAsync URL: {shown} with Host: {host} error {e.Message}{late}");
    }
}
