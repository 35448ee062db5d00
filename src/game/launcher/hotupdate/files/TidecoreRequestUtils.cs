/*
 * Downloads an answer into memory, going from one server to the next and pausing between rounds.
 * DownloadBytesCoroutine waits frame by frame while DownloadBytesTaskAsync does the work
 * elsewhere: GetTask asks a server, by way of the delegate if UseHttpDns is set, and ReadBody
 * gathers the bytes. The callback gets null when the download fails, also when that was by an
 * exception. The static switches are read anew for each request.
 */
using System.Collections;
using Client.Content;
using Engine;

namespace Vexmoor.Tidecore;

/// <summary>Fetches small files, and parts of large ones, from whichever of several servers has them. Time-outs are in milliseconds.</summary>
public static class TidecoreRequestUtils {
    public delegate Task<HttpResponseMessage?> HttpdnsGetTaskDelegate(string url, HttpRequestMessage request, CancellationToken cancel);

    /// <summary>
    /// A block is 65536 bytes; the largest answer is 536870912 bytes, or 512 MiB.
    /// </summary>
    const int RoundPauseMs = 300, Block = 1 << 16;
    const long LargestAnswer = 512 << 20;

    /// <summary>
    /// One client serves all plain requests, so connections can be reused. Its own time limit is
    /// off because each request brings its own; otherwise the default of HttpClient would apply as
    /// well.
    /// </summary>
    static readonly Lazy<HttpClient> s_httpClient = new(static () => new(Engine.Net.WebRequest.NewHandler()) { Timeout = Timeout.InfiniteTimeSpan });

    /// <summary>Sends requests past the name servers of the provider, where that is set.</summary>
    public static HttpdnsGetTaskDelegate? _httpdnsGetTask;
    public static bool UseHttpDns;

    public static bool HasHttpDnsDelegate => _httpdnsGetTask != null;
    internal static string PathName => UseHttpDns && HasHttpDnsDelegate ? "httpDns" : "normal";

    // ---- for frame routines ----

    /// <summary>Ends when the callback has heard of the outcome, which comes with the bytes or with none.</summary>
    public static IEnumerator DownloadBytesCoroutine(List<string>? urls, Action<bool, byte[]?>? onComplete,
        int timeout, int retryCount, Dictionary<string, string>? headers) {
        // Set on the thread that ends the download and read by the frame routine. It is written
        // after the callback has returned, so what the callback stored is there when the routine
        // goes on. The volatile access keeps that order between the threads.
        bool isDone = false;
        DownloadBytesTask(urls, (success, bytes) => {
            onComplete.Tell(success, bytes);
            Volatile.Write(ref isDone, true);
        }, timeout, retryCount, headers);
        while (!Volatile.Read(ref isDone)) yield return null;
    }

    /// <summary>Both ends are included.</summary>
    public static IEnumerator DownloadRangeBytesCoroutine(List<string>? urls, long rangeStart, long rangeEnd,
        Action<bool, byte[]?>? onComplete, int timeout, int retryCount) {
        TidecoreLogger.Log($"[TidecoreRequestUtils] DownloadRange bytes={rangeStart}-{rangeEnd}, via={PathName}, sourceCount={urls?.Count ?? 0}");
        // The range is an ordinary header, so it goes along with each server and round.
        return DownloadBytesCoroutine(urls, onComplete, timeout, retryCount, new() { ["Range"] = $"bytes={rangeStart}-{rangeEnd}" });
    }

    // ---- on other threads ----

    public static void DownloadBytesTask(List<string>? urls, Action<bool, byte[]?> onComplete,
        int timeout, int retryCount, Dictionary<string, string>? headers) =>
        _ = DownloadBytesTaskAsync(urls, onComplete, timeout, retryCount, headers);

    public static async Task DownloadBytesTaskAsync(List<string>? urls, Action<bool, byte[]?> onComplete,
        int timeout, int retryCount, Dictionary<string, string>? headers) {
        byte[]? body = null;
        // DownloadBytesTask drops the task, so an exception that got past here would go unnoticed
        // and the waiting routine would never end.
        try {
            body = await Download(urls, timeout, retryCount, headers).ConfigureAwait(false);
        } catch (Exception e) {                             // a server that can't be reached, for example
            TidecoreLogger.LogError($"[TidecoreRequestUtils] DownloadBytesTaskAsync exception: {e.Message}\n{e.StackTrace}");
        }
        // Outside the try, so a fault in the callback isn't logged as one of the download.
        onComplete(body != null, body);
    }

    static async Task<byte[]?> Download(List<string>? urls, int timeout, int retryCount, Dictionary<string, string>? headers) {
        if (urls is not { Count: > 0 }) {
            TidecoreLogger.LogError("[TidecoreRequestUtils] Download source list is empty");
            return null;
        }
        AndroidQaCdnUpdates.KnowServers(urls);
        // The count is of rounds, the first included: with 3 servers and a count of 2 there are at
        // most 6 requests and one pause. With 0 nobody is asked and the result is null.
        for (int round = 1; round <= retryCount; round++) {
            for (int i = 0; i < urls.Count; i++) {
                using var response = await GetTask(urls[i], timeout, headers).ConfigureAwait(false);
                // The await matters: without it the response would be disposed while its body is
                // still being read.
                if (response is { IsSuccessStatusCode: true }) return await ReadBody(response, timeout).ConfigureAwait(false);
                string status = response == null ? "" : $" {response.StatusCode}";
                TidecoreLogger.LogWarning($"[TidecoreRequestUtils] Download source {i + 1}/{urls.Count} failed{status}, trying next source");
            }
            // After the last round a pause would only delay the bad news.
            if (round == retryCount) break;
            TidecoreLogger.LogWarning($"[TidecoreRequestUtils] All {urls.Count} download sources failed in round {round}, waiting 300ms before retry");
            await Task.Delay(RoundPauseMs).ConfigureAwait(false);
        }
        TidecoreLogger.LogError($"[TidecoreRequestUtils] All {urls.Count} download sources failed after {retryCount} retry rounds");
        return null;
    }

    // Each piece may take as long as the answer itself; then the server counts as silent.
    static async Task<byte[]> ReadBody(HttpResponseMessage response, int timeout) {
        using var silence = new CancellationTokenSource();
        if (timeout > 0) silence.CancelAfter(timeout);
        using var from = await response.Content.ReadAsStreamAsync(silence.Token).ConfigureAwait(false);
        var all = new MemoryStream();
        byte[] block = new byte[Block];
        for (int count; (count = await from.ReadAsync(block, silence.Token).ConfigureAwait(false)) > 0;) {
            // Each piece starts the clock again. With 10000 ms, a body whose pieces come 9 seconds
            // apart still arrives in full, however long it takes in all.
            if (timeout > 0) silence.CancelAfter(timeout);
            // Checked before the block is added, so what is gathered never exceeds the limit.
            if (all.Length + count > LargestAnswer) throw new InvalidDataException("the answer doesn't end");
            all.Write(block, 0, count);
        }
        return all.ToArray();
    }

    // ---- single requests ----

    /// <summary>The answer of a server, whatever its status; none when there is nobody to ask.</summary>
    public static async Task<HttpResponseMessage?> GetTask(string url, int timeout, Dictionary<string, string>? headers) {
        if (UseHttpDns) {
            // Null from there means no delegate, no address or no answer in time, and then the
            // plain client is asked. An answer with an error status is still an answer and is
            // returned.
            if (await HttpDnsGetTask(url, timeout, headers).ConfigureAwait(false) is { } response) return response;
            TidecoreLogger.LogWarning("[TidecoreRequestUtils] HttpDns failed, fallback to normal");
        }
        return await NormalGetTask(url, timeout, headers).ConfigureAwait(false);
    }

    public static async Task<HttpResponseMessage?> HttpDnsGetTask(string url, int timeout, Dictionary<string, string>? headers) {
        if (_httpdnsGetTask is not { } send) return null;
        if (string.IsNullOrEmpty(url)) {
            TidecoreLogger.LogError("[TidecoreRequestUtils] HttpDnsGetTask request target is null/empty");
            return null;
        }
        using var request = RequestOf(url, headers);
        using var cancel = new CancellationTokenSource();
        var answer = send(url, request, cancel.Token);
        // The race against the delay ends the wait even if the delegate doesn't heed its token. A
        // time-out below 1 means waiting without a limit.
        if (timeout < 1 || await Task.WhenAny(answer, Task.Delay(timeout)).ConfigureAwait(false) == answer) return await answer.ConfigureAwait(false);
        cancel.Cancel();
        TidecoreLogger.LogWarning($"[TidecoreRequestUtils] HttpDns timed out after {timeout}ms");
        return null;
    }

    public static async Task<HttpResponseMessage?> NormalGetTask(string url, int timeout, Dictionary<string, string>? headers) {
        if (string.IsNullOrEmpty(url)) {
            TidecoreLogger.LogError("[TidecoreRequestUtils] NormalGetTask request target is null/empty");
            return null;
        }
        using var request = RequestOf(url, headers);
        using var cancel = new CancellationTokenSource();
        if (timeout > 0) cancel.CancelAfter(timeout);
        // This returns once the headers are in, so the limit set here doesn't cover the body.
        // ReadBody has its own for that.
        return await s_httpClient.Value.SendAsync(request, HttpCompletionOption.ResponseHeadersRead, cancel.Token).ConfigureAwait(false);
    }

    static HttpRequestMessage RequestOf(string url, Dictionary<string, string>? headers) {
        var request = new HttpRequestMessage(HttpMethod.Get, url);
        // Values go in without a format check, and a header that the collection doesn't take is
        // left out without an exception.
        foreach (var (name, value) in headers ?? []) request.Headers.TryAddWithoutValidation(name, value);
        return request;
    }
}
