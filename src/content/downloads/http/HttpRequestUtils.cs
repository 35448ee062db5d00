/*
 * What HttpDnsRequest doesn't deliver is asked for again elsewhere: whole answers through
 * Tq5WebRequest, ranges through MultiCdnGateRouter. The two coroutines keep a failed first try to
 * themselves, so the caller's callback hears either a success or the outcome of the second try.
 * Both range methods end in Ask, which hands over the response itself, and the caller disposes it.
 */
using System.Collections;
using System.Net.Http.Headers;
using ZkAsset;

namespace Client.Content;

/// <summary>Where requests of the game begin. With the setting "use_http_dns" they try the platform's kit first.</summary>
public static class HttpRequestUtils {
    // ---- whole answers, from the first of several addresses that gives one; routines for the main thread ----

    public static IEnumerator DownloadBytesCoroutine(
        IReadOnlyList<string>? urls, Action<bool, byte[]?> onComplete, int timeout = HttpDnsRequest.DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) {
        if (LauncherConfig.UseHttpDns) {
            byte[]? data = null;
            // The flag is ignored and null alone means failure, so an empty array counts as an
            // answer. The second try gets the full timeout and retryCount again, which can make a
            // failing call last for both.
            yield return HttpDnsRequest.DownloadBytesCoroutine(urls, (_, bytes) => data = bytes, timeout, retryCount, headers, body);
            if (data != null) {
                onComplete(true, data);
                yield break;
            }
        }
        yield return Tq5WebRequest.DownloadBytesCoroutine(urls, onComplete, timeout, retryCount, headers, body);
    }

    public static IEnumerator DownloadTextCoroutine(
        IReadOnlyList<string>? urls, Action<bool, string?> onComplete, int timeout = HttpDnsRequest.DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) {
        if (LauncherConfig.UseHttpDns) {
            string? text = null;
            yield return HttpDnsRequest.DownloadTextCoroutine(urls, (_, answer) => text = answer, timeout, retryCount, headers, body);
            if (text != null) {
                onComplete(true, text);
                yield break;
            }
        }
        yield return Tq5WebRequest.DownloadTextCoroutine(urls, onComplete, timeout, retryCount, headers, body);
    }

    // ---- ranges of large files: the answer as soon as its head is there, whatever its status; any thread ----

    public static Task<HttpResponseMessage> ReqDataAsync(string url, RangeHeaderValue? range, CancellationToken ct) => Ask(url, range, ct);

    public static Task<HttpResponseMessage> ReqMultiRangeAsync(string url, IReadOnlyList<RangeItemHeaderValue> ranges, CancellationToken ct) =>
        Ask(url, MultiCdnGateRouter.RangeOf(ranges), ct);

    static async Task<HttpResponseMessage> Ask(string url, RangeHeaderValue? range, CancellationToken ct) {
        if (LauncherConfig.UseHttpDns) {
            var answer = await HttpDnsRequest.SharedInstance.ReqDataAsync(url, range, ct).ConfigureAwait(false);
            // Anything but a success, such as a 404, leads to the router, whose answer goes back
            // whatever its status. An exception, cancellation included, isn't caught here and ends
            // the call without a second try.
            if (answer is { IsSuccessStatusCode: true }) return answer;
            answer?.Dispose();
        }
        return await MultiCdnGateRouter.SharedInstance.ReqDataAsync(url, range, ct).ConfigureAwait(false);
    }
}
