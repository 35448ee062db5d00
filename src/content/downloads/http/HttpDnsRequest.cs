/*
 * Sends HTTP requests through delegates set from outside, in two forms. Coroutines download bytes,
 * text or Base64 text and upload a file; the downloads pass through AskInRounds, which tries the
 * addresses until one brings a whole body, and Decode makes text of it. They yield each frame
 * while a task runs. Async methods serve ranges: ReqDataAsync takes a permit from one of several
 * semaphores, sends, and tries once more after a passing fault. SetGetTask and SetPostTask have to
 * be called first, since both forms find their delegates in static fields.
 */
using System.Collections;
using System.Net;
using System.Net.Http.Headers;
using System.Text;
using Engine;
using ZkAsset;

namespace Client.Content;

/// <summary>Sends a prepared request to an address, and gives the answer, or none.</summary>
public delegate Task<HttpResponseMessage?> GetTaskDelegate(string url, HttpRequestMessage httpRequestMessage, CancellationToken cancellationToken);

/// <summary>Likewise, for requests that bring something.</summary>
public delegate Task<HttpResponseMessage?> PostTaskDelegate(string url, HttpRequestMessage httpRequestMessage, CancellationToken cancellationToken);

/// <summary>
/// Requests that go through functions of the platform's kit, which may look up host names in its own way. Without such a
/// function no request gets an answer. Routines ask a list of addresses in rounds; their callback runs once, on the main thread.
/// </summary>
public sealed class HttpDnsRequest : IDisposable {
    public const int DefaultTimeout = 5000;
    const int ResendPause = 120;                        // milliseconds
    const string Tag = "[HttpDnsRequest]";

    /// <summary>
    /// The log lines of AskInRounds name roundPause as 300ms, so the two have to change together.
    /// uploadPause lies between two tries of an upload.
    /// </summary>
    static readonly Wait uploadPause = Wait.RealSeconds(0.2f), roundPause = Wait.RealSeconds(0.3f);
    /// <summary>
    /// Volatile, since job threads read what another thread may have set.
    /// </summary>
    static volatile GetTaskDelegate? _getTask;
    static volatile PostTaskDelegate? _postTask;

    /// <summary>
    /// Each slot lets streamsPerConn requests wait for their answers at once; the defaults allow 4
    /// * 28 = 112 in all. Only ReqDataAsync takes permits, the routines don't.
    /// </summary>
    readonly SemaphoreSlim[] _slots;
    int _rr;

    public static HttpDnsRequest SharedInstance { get; } = new();

    public HttpDnsRequest(int connections = 4, int streamsPerConn = 28) {
        // At least one slot is needed, since ReqDataAsync takes its counter modulo their number.
        _slots = new SemaphoreSlim[connections];
        for (int i = 0; i < connections; i++) _slots[i] = new SemaphoreSlim(streamsPerConn, streamsPerConn);
    }

    // ---- the functions of the kit ----

    public static void SetGetTask(GetTaskDelegate? func) => _getTask = func;
    public static void SetPostTask(PostTaskDelegate? func) => _postTask = func;

    public static Task<HttpResponseMessage?> HttpGetTask(string url, HttpRequestMessage message, CancellationToken cancellationToken) =>
        _getTask.Ask(one => one(url, message, cancellationToken), Task.FromResult<HttpResponseMessage?>(null));

    public static Task<HttpResponseMessage?> HttpPostTask(string url, HttpRequestMessage message, CancellationToken cancellationToken) =>
        _postTask.Ask(one => one(url, message, cancellationToken), Task.FromResult<HttpResponseMessage?>(null));

    // ---- routines ----

    public static IEnumerator DownloadBytesCoroutine(
        string url, Action<bool, byte[]?> onComplete, int timeout = DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) =>
        DownloadBytesCoroutine([url], onComplete, timeout, retryCount, headers, body);

    /// <summary>What the first address gives that answers. The body is sent as the query of the address; 0 milliseconds mean no limit.</summary>
    public static IEnumerator DownloadBytesCoroutine(
        IReadOnlyList<string>? urls, Action<bool, byte[]?> onComplete, int timeout = DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) {
        if (urls is not { Count: > 0 }) {
            AssetLogger.ReleaseLogError($"{Tag} URL list is empty");
            onComplete(false, null);
            yield break;
        }
        byte[]? data = null;
        // An iterator can't have out parameters, so the bytes come back through a callback that
        // sets the local. They stay null when every address failed or retryCount is 0.
        yield return AskInRounds(urls, "", timeout, retryCount, headers, body, bytes => data = bytes);
        if (data == null) AssetLogger.ReleaseLogError($"{Tag} All {urls.Count} URLs failed after {retryCount} retry rounds, urls: {_FormatUrlPaths(urls)}");
        onComplete(data != null, data);
    }

    public static IEnumerator DownloadTextCoroutine(
        string url, Action<bool, string?> onComplete, int timeout = DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) =>
        DownloadTextCoroutine([url], onComplete, timeout, retryCount, headers, body);

    public static IEnumerator DownloadTextCoroutine(
        IReadOnlyList<string>? urls, Action<bool, string?> onComplete, int timeout = DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) =>
        DownloadBytesCoroutine(urls, (success, data) => Decode(success, data, onComplete, "UTF8", TextOf), timeout, retryCount, headers, body);

    public static IEnumerator DownloadBase64ConfigCoroutine(
        string url, Action<bool, string?> onComplete, int timeout = DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) =>
        DownloadBase64ConfigCoroutine([url], onComplete, timeout, retryCount, headers, body);

    /// <summary>A text that is sent wrapped in Base64.</summary>
    public static IEnumerator DownloadBase64ConfigCoroutine(
        IReadOnlyList<string>? urls, Action<bool, string?> onComplete, int timeout = DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) =>
        DownloadBytesCoroutine(
            urls, (success, data) => Decode(success, data, onComplete, "Base64", static bytes => TextOf(Convert.FromBase64String(TextOf(bytes)))),
            timeout, retryCount, headers, body);

    /// <summary>A text from one address.</summary>
    public static IEnumerator GetCoroutine(
        string? url, Action<bool, string?> onComplete, int timeoutMs = 10_000, int retryCount = 3, Dictionary<string, string>? headers = null) {
        // On failure the text is a message here but null further down, so the callback has to go
        // by its first argument.
        if (string.IsNullOrEmpty(url)) {
            onComplete(false, "URL is empty");
            yield break;
        }
        byte[]? data = null;
        yield return AskInRounds([url], "GET ", timeoutMs, retryCount, headers, null, bytes => data = bytes);
        if (data == null) AssetLogger.ReleaseLogError($"{Tag} GET failed after {retryCount} retry rounds, urls: {_FormatUrlPaths([url])}");
        Decode(data != null, data, onComplete, "UTF8", TextOf);
    }

    // Every address once in each round. What comes goes to the callback; nothing comes when all fail.
    static IEnumerator AskInRounds(
        IReadOnlyList<string> urls, string kind, int timeout, int retryCount, Dictionary<string, string>? headers,
        Dictionary<string, string>? body, Action<byte[]> onData) {
        // The first round counts as a try: 2 addresses and 3 rounds make at most 6 requests, with
        // 2 pauses.
        for (int round = 1; round <= retryCount; round++) {
            for (int i = 0; i < urls.Count; i++) {
                // The body goes into the address that is asked, but not into the name for the log.
                string url = LuaHotfixRequestUtils.FormatGetUrl(urls[i], body), named = $"{Tag} {kind}URL[{i}] path:{PathOf(urls[i])}";
                // HttpClient refuses to send a message twice, so each try gets a new one. It has
                // no address of its own; the delegate is given that beside it.
                using var message = new HttpRequestMessage(HttpMethod.Get, (Uri?)null);
                // Headers that belong to content, such as Content-Type, aren't taken by a request
                // and drop out here without an error.
                foreach (var (name, value) in headers ?? []) message.Headers.TryAddWithoutValidation(name, value);
                using var limit = new CancellationTokenSource();
                if (timeout > 0) limit.CancelAfter(timeout);
                // Waiting goes in two steps: until the answer or the limit, then, after the
                // warning, until the task has really ended. The task still uses message and limit,
                // which are disposed at the end of this turn of the loop. A delegate therefore has
                // to heed its token for the next address to get its turn.
                var answer = Begin(() => HttpGetTask(url, message, limit.Token),
                    fault => AssetLogger.ReleaseLogError($"{named} create request exception: {fault}"));
                while (!answer.IsCompleted && !limit.IsCancellationRequested) yield return null;
                if (!answer.IsCompleted) AssetLogger.ReleaseLogWarning($"{named} timeout({timeout}ms), trying next URL");
                while (!answer.IsCompleted) yield return null;
                // Result doesn't block, as the task has ended; a failed or cancelled one counts as
                // no answer.
                using var response = answer.IsCompletedSuccessfully ? answer.Result : null;
                // An answer that came after the limit is dropped even if it is good: the token is
                // cancelled already, and reading the body with it would fail.
                if (response == null) AssetLogger.ReleaseLogWarning($"{named} failed, trying next URL");
                else if (limit.IsCancellationRequested) AssetLogger.ReleaseLogWarning($"{named} abandoned after timeout, response disposed");
                else if (!response.IsSuccessStatusCode) AssetLogger.ReleaseLogWarning($"{named} failed {(int)response.StatusCode}, trying next URL");
                else {
                    // The time starts anew, so by default an address may take 5 seconds to answer
                    // and 5 more for its body.
                    if (timeout > 0) limit.CancelAfter(timeout);        // a server that falls silent in the middle counts as one that fails
                    var reading = response.Content.ReadAsByteArrayAsync(limit.Token);
                    while (!reading.IsCompleted) yield return null;
                    if (reading.IsCompletedSuccessfully) {
                        onData(reading.Result);
                        yield break;
                    }
                    AssetLogger.ReleaseLogWarning($"{named} failed, trying next URL");
                }
            }
            // No pause after the last round, since nothing follows it.
            if (round == retryCount) break;
            AssetLogger.ReleaseLogWarning(kind.Length > 0 ? $"{Tag} GET failed in round {round}, waiting 300ms before retry, urls: {_FormatUrlPaths(urls)}"
                : $"{Tag} All {urls.Count} URLs failed in round {round}, waiting 300ms before retry, urls: {_FormatUrlPaths(urls)}");
            yield return roundPause;
        }
    }

    /// <summary>
    /// A delegate may throw before it gives a task. That becomes an empty answer here, so that the
    /// routine goes on to its next try instead of ending without its callback.
    /// </summary>
    static Task<HttpResponseMessage?> Begin(Func<Task<HttpResponseMessage?>> ask, Action<string> onFault) {
        try { return ask(); } catch (Exception e) {
            onFault(e.Message);
            return Task.FromResult<HttpResponseMessage?>(null);
        }
    }

    /// <summary>Sends a file as the only part of a form, and gives the answer's text.</summary>
    public static IEnumerator UploadFileCoroutine(
        string? url, string filePath, Action<bool, string?> onComplete, int timeout = DefaultTimeout, int retryCount = 3,
        Dictionary<string, string>? headers = null) {
        if (string.IsNullOrEmpty(url) || !File.Exists(filePath)) {
            onComplete(false, string.IsNullOrEmpty(url) ? "URL is empty" : "File not found: " + filePath);
            yield break;
        }
        var reading = File.ReadAllBytesAsync(filePath);
        while (!reading.IsCompleted) yield return null;
        if (!reading.IsCompletedSuccessfully) {
            onComplete(false, reading.Exception?.InnerException?.Message);
            yield break;
        }
        for (int attempt = 1; attempt <= retryCount; attempt++) {
            // Disposing the message disposes its content too, so each try wraps the same bytes
            // anew.
            var part = new ByteArrayContent(reading.Result);
            part.Headers.ContentType = new MediaTypeHeaderValue("application/octet-stream");
            using var message = new HttpRequestMessage(HttpMethod.Post, (Uri?)null) {
                Content = new MultipartFormDataContent { { part, "file", Path.GetFileName(filePath) } }
            };
            // What the request refuses, such as Content-Language, is offered to the form instead.
            foreach (var (name, value) in headers ?? [])
                if (!message.Headers.TryAddWithoutValidation(name, value)) message.Content.Headers.TryAddWithoutValidation(name, value);
            using var limit = new CancellationTokenSource();
            if (timeout > 0) limit.CancelAfter(timeout);
            var answer = Begin(() => HttpPostTask(url, message, limit.Token), fault => AssetLogger.ReleaseLogError($"{Tag} Upload: {fault}"));
            while (!answer.IsCompleted && !limit.IsCancellationRequested) yield return null;
            if (!answer.IsCompleted) AssetLogger.ReleaseLogWarning($"{Tag} Upload timeout({timeout}ms): {url}");
            while (!answer.IsCompleted) yield return null;
            using var response = answer.IsCompletedSuccessfully ? answer.Result : null;
            if (response == null) AssetLogger.ReleaseLogWarning($"{Tag} Upload failed ({attempt}/{retryCount}): null response");
            else if (limit.IsCancellationRequested) AssetLogger.ReleaseLogWarning($"{Tag} Upload abandoned after timeout, response disposed: {url}");
            else if (!response.IsSuccessStatusCode) AssetLogger.ReleaseLogWarning($"{Tag} Upload failed ({attempt}/{retryCount}): {(int)response.StatusCode}");
            else {
                // Here the limit runs on from the sending: unlike in AskInRounds, the request and
                // the reading of its answer share one timeout.
                var text = response.Content.ReadAsStringAsync(limit.Token);
                while (!text.IsCompleted) yield return null;
                if (text.IsCompletedSuccessfully) {
                    onComplete(true, text.Result);
                    yield break;
                }
                if (limit.IsCancellationRequested) AssetLogger.ReleaseLogWarning($"{Tag} Upload read response timeout({timeout}ms): {url}");
            }
            if (attempt < retryCount) yield return uploadPause;
        }
        // Also reached at once when retryCount is 0.
        onComplete(false, $"Upload failed after {retryCount} attempts");
    }

    internal static void DecodeText(string tag, bool success, byte[]? data, Action<bool, string?> onComplete) =>
        Decode(success, data, onComplete, "UTF8", TextOf, tag);

    /// <summary>
    /// Throws for bytes that aren't UTF-8, where the usual encoding would put in replacement
    /// characters; Decode turns that into a failure.
    /// </summary>
    static string TextOf(byte[] data) => strictUtf8.GetString(data);
    static readonly UTF8Encoding strictUtf8 = new(false, throwOnInvalidBytes: true);

    /// <summary>
    /// Null stands for failure, so an empty body gives an empty text and success. The callback runs
    /// outside the try, or its own exceptions could be logged as decode errors.
    /// </summary>
    static void Decode(bool success, byte[]? data, Action<bool, string?> onComplete, string form, Func<byte[], string> decode, string tag = Tag) {
        string? text = null;
        if (success && data != null)
            try { text = decode(data); } catch (Exception e) when (e is FormatException or ArgumentException) {
                AssetLogger.ReleaseLogError($"{tag} {form} decode error: {e.Message}");
            }
        onComplete(text != null, text);
    }

    /// <summary>Addresses for the log, without their hosts.</summary>
    public static string _FormatUrlPaths(IReadOnlyList<string> urls) => string.Join(", ", urls.Select(static (url, i) => $"[{i}]{PathOf(url)}"));

    /// <summary>
    /// Of a full address something like "/a/b?x=1" remains; what doesn't parse as one is given back
    /// whole.
    /// </summary>
    internal static string PathOf(string url) => Uri.TryCreate(url, UriKind.Absolute, out var address) ? address.PathAndQuery : url;

    // ---- ranges, for download jobs; any thread ----

    /// <summary>GET of a file, or of one range of it. The answer belongs to the caller; there is none without a function of the kit.</summary>
    public async Task<HttpResponseMessage?> ReqDataAsync(string url, RangeHeaderValue? range, CancellationToken ct) {
        // Takes the slots in turn: with 4 of them 1, 2, 3, 0 and so on. When the counter overflows
        // to a negative number, the cast to uint keeps the index in range.
        var permits = _slots[(uint)Interlocked.Increment(ref _rr) % (uint)_slots.Length];
        // Waits outside the try, because a cancelled wait takes no permit, and finally must not
        // release one then.
        await permits.WaitAsync(ct).ConfigureAwait(false);
        try {
            try {
                return await Send(url, range, ct).ConfigureAwait(false);
            } catch (Exception e) when (IsRetryable(e)) {
                // One more try, with the permit still held; a second fault goes to the caller. An
                // error status isn't looked at here and comes back within the answer.
                await Task.Delay(ResendPause, ct).ConfigureAwait(false);
                return await Send(url, range, ct).ConfigureAwait(false);
            }
        } finally { permits.Release(); }
    }

    /// <summary>GET of several ranges at once.</summary>
    public Task<HttpResponseMessage?> ReqMultiRangeAsync(string url, IReadOnlyList<RangeItemHeaderValue> ranges, CancellationToken ct) =>
        ReqDataAsync(url, MultiCdnGateRouter.RangeOf(ranges), ct);

    async Task<HttpResponseMessage?> Send(string url, RangeHeaderValue? range, CancellationToken ct) {
        using var request = new HttpRequestMessage(HttpMethod.Get, url) { Version = HttpVersion.Version20 };
        request.Headers.Range = range;
        // Awaited instead of passing the task on, since the using would otherwise dispose the
        // request while it is being sent.
        return await SendWithHttpDnsAsync(url, request, ct).ConfigureAwait(false);
    }

    public Task<HttpResponseMessage?> SendWithHttpDnsAsync(string url, HttpRequestMessage req, CancellationToken ct) => HttpGetTask(url, req, ct);

    /// <summary>A passing fault of the connection.</summary>
    public static bool IsRetryable(Exception ex) => MultiCdnGateRouter.IsRetryable(ex);

    /// <summary>The gates live as long as the program.</summary>
    public void Dispose() { }
}
