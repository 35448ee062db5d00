/*
 * Carries out one queued request over the network. GetHttp and PostHttp make up to retryCount
 * attempts, each by the name service's delegate if that is in use and then directly, until one way
 * succeeds. Their local Answer takes the first success and completes the head of the queue;
 * failures only lead on to the next way, and the caller hears of one failure at the end. Both
 * finish with GoOn, which needs the queue's count from just before the answer. The name service
 * works with tasks, which HttpDnsSteps polls from a coroutine.
 */
using System.Collections;
using System.Text;
using Engine;
using Engine.Net;
using Engine.Scenes;
using Vexmoor;

namespace Client.Net;

// How a request reaches the network: a few attempts, each perhaps by an address that the platform's own name service gives.
public sealed partial class HttpNetworkManager {
    const float Pause = 0.3f;                           // seconds between two attempts
    /// <summary>
    /// 33,554,432 bytes, or 32 MiB; only the direct GET sets it.
    /// </summary>
    const int MostBytes = 1 << 25;                      // of an answer: lists and pictures are far below
    const int UpgradeRequired = 426;                    // the list of servers comes with it, too

    /// <summary>
    /// With retryCount 3 a request that keeps failing pauses twice, 0.6 seconds in all, besides the
    /// time of the attempts. With 0 it fails without trying.
    /// </summary>
    IEnumerator GetHttp(string path, Dictionary<string, string>? header, Dictionary<string, string>? body, bool isBytes) {
        int before = 0;
        bool isAnswered = false;
        for (int attempt = 0; attempt < retryCount && !isAnswered; attempt++) {
            if (attempt > 0) yield return Wait.RealSeconds(Pause);
            // A path that the adapter allows skips the name service and goes only the direct way.
            if (_bEnableHttpDns && !RecoveryServerListAdapter.IsAllowedNetworkGet(path, isBytes))
                yield return HttpDnsGetBytesCoroutine(path, header, body, Answer);
            if (!isAnswered) yield return NormalGetHttpBytes(path, header, body, Answer);
        }
        if (!isAnswered) {
            before = m_queHttpGet.Count;
            // A request for bytes is failed this way too: its BytesData was never set and stays
            // null.
            InvokeGetCallback(path, false, null);
        }
        GoOn(m_queHttpGet, before);

        // The count is read before the callback is invoked, because that takes the request off the
        // queue and the callback may add others. Once isAnswered is set, a further success can't
        // complete the next request by mistake.
        void Answer(bool isOk, byte[]? bytes) {
            if (!isOk || isAnswered) return;
            (isAnswered, before) = (true, m_queHttpGet.Count);
            if (isBytes) InvokeGetBytesCallback(path, true, bytes); else InvokeGetCallback(path, true, Encoding.UTF8.GetString(bytes ?? []));
        }
    }

    /// <summary>
    /// Not an iterator: the request is built during the call, so an error in the address or a
    /// header is thrown in the step of GetHttp that asked. Exchange then takes the request over and
    /// disposes it.
    /// </summary>
    IEnumerator NormalGetHttpBytes(string path, Dictionary<string, string>? header, Dictionary<string, string>? body, Action<bool, byte[]?> callback) {
        GS_Debug.LogFormat(LogKind.Info, false, "<color=yellow>{0}</color>", path);
        // The query is added first, so RewriteUrl gets the whole address.
        var request = new WebRequest(RegionalBootstrap.RewriteUrl(FormatGetUrl(path, body))!) {
            TimeoutSeconds = DefaultTimeout, RedirectLimit = 0, SizeLimit = MostBytes
        };
        foreach (var (name, value) in header ?? []) request.SetHeader(name, value);
        return Exchange(request, path, callback);
    }

    IEnumerator Exchange(WebRequest sent, string path, Action<bool, byte[]?> callback) {
        using var request = sent;
        request.Send();
        yield return request;
        // A 426 counts as an answer only for the address of the server list, compared after
        // normalizing; for other addresses it is a failure like any other.
        bool isList = request.Status == UpgradeRequired && RegionalBootstrap.NormalizeForGuard(path) == RecoveryServerListAdapter.ServerListUrl;
        if (isList || request.Succeeded) callback(true, request.Bytes);
        else {
            GS_Debug.LogError("http request failure => url:{0}\n error:\n{1}", request.Address, request.Error);
            callback(false, null);
        }
        // The callback has run by now; only the list that came with a 426 ends without this extra
        // step.
        if (!isList) yield return null;
    }

    IEnumerator NormalGetHttp(string path, Dictionary<string, string>? header, Dictionary<string, string>? body, Action<bool, string?> callback) =>
        NormalGetHttpBytes(path, header, body, AsText(callback));

    IEnumerator HttpDnsGetCoroutine(string path, Dictionary<string, string>? header, Dictionary<string, string>? body, Action<bool, string?> callback) =>
        HttpDnsGetBytesCoroutine(path, header, body, AsText(callback));

    /// <summary>
    /// A success without bytes becomes an empty text and a failure becomes null, so the two stay
    /// distinct.
    /// </summary>
    static Action<bool, byte[]?> AsText(Action<bool, string?> callback) => (isOk, bytes) => callback(isOk, isOk ? Encoding.UTF8.GetString(bytes ?? []) : null);

    /// <summary>
    /// Works like GetHttp, but with the name service on, every path tries it first. With retryCount
    /// 3 the same body can then be sent up to six times.
    /// </summary>
    IEnumerator PostHttp(string path, Dictionary<string, string>? header, string? data) {
        int before = 0;
        bool isAnswered = false;
        for (int attempt = 0; attempt < retryCount && !isAnswered; attempt++) {
            if (attempt > 0) yield return Wait.RealSeconds(Pause);
            if (_bEnableHttpDns) yield return HttpDnsPostCoroutine(path, header, data, Answer);
            if (!isAnswered) yield return NormalPostHttp(path, header, data, Answer);
        }
        if (!isAnswered) {
            before = m_queHttpPost.Count;
            InvokePostCallback(path, false, null);
        }
        GoOn(m_queHttpPost, before);

        void Answer(bool isOk, string? text) {
            if (!isOk || isAnswered) return;
            (isAnswered, before) = (true, m_queHttpPost.Count);
            InvokePostCallback(path, true, text);
        }
    }

    IEnumerator NormalPostHttp(string path, Dictionary<string, string>? header, string? data, Action<bool, string?> callback) {
        GS_Debug.Log("HTTP POST body length={0}", data?.Length ?? 0);
        // The path is used as it stands, without RewriteUrl, and null data is sent as an empty
        // body.
        using var request = new WebRequest(path, "POST") { Body = Encoding.UTF8.GetBytes(data ?? ""), TimeoutSeconds = 10 };
        foreach (var (name, value) in header ?? []) request.SetHeader(name, value);
        request.SetHeader("Content-Type", "application/json");
        request.Send();
        yield return request;
        if (request.Succeeded) callback(true, request.Text);
        else {
            GS_Debug.LogError("HTTP POST failed (status={0}, result={1})", request.Status, request.TimedOut ? "time-out" : "failure");
            callback(false, null);
        }
        yield return null;
    }

    // ---- by the platform's own name service ----

    IEnumerator HttpDnsGetBytesCoroutine(string path, Dictionary<string, string>? header, Dictionary<string, string>? body, Action<bool, byte[]?> callback) =>
        HttpDnsSteps(
            "get", FormatGetUrl(path, body), HttpDnsGetTask(path, DefaultHttpDnsTimeout, header, body),
            static content => content.ReadAsByteArrayAsync(), callback);

    /// <summary>
    /// The task is created as an argument, so the request begins when this method is called and not
    /// at the coroutine's first step.
    /// </summary>
    IEnumerator HttpDnsPostCoroutine(string path, Dictionary<string, string>? header, string? data, Action<bool, string?> callback) =>
        HttpDnsSteps("post", path, HttpDnsPostTask(path, DefaultHttpDnsTimeout, header, data), static content => content.ReadAsStringAsync(), callback);

    /// <summary>
    /// Waits by looking once a step, so the main thread is never blocked; Result is read only after
    /// the task has completed. Each way out calls back once, with default after a failure.
    /// </summary>
    IEnumerator HttpDnsSteps<T>(string verb, string url, Task<HttpResponseMessage?> task, Func<HttpContent, Task<T>> read, Action<bool, T?> callback) {
        while (!task.IsCompleted) yield return null;
        if (!task.IsCompletedSuccessfully) { Fail($"task exception => url:{url}\n error:\n{Message(task)}"); yield break; }
        using var response = task.Result;
        // A null response also lands here: Ask gives it when no delegate is set or the address is
        // empty.
        if (response is not { IsSuccessStatusCode: true }) { Fail($"request failure => url:{url}\n error:\n{response?.ReasonPhrase}"); yield break; }
        var content = read(response.Content);
        // The setting is in milliseconds and Time.Real in seconds, so 10000 allows 10 seconds.
        // This limit is for the content alone; the request before it had its own in Ask.
        for (double end = Time.Real + DefaultReadContentTimeout / 1000.0; !content.IsCompleted; ) {
            if (Time.Real >= end) { Fail($"read content timeout => url:{url}"); yield break; }
            yield return null;
        }
        if (content.IsCompletedSuccessfully) callback(true, content.Result); else Fail($"read content exception => url:{url}\n error:\n{Message(content)}");

        void Fail(string what) {
            GS_Debug.LogError($"[HttpNetworkManager] httpdns {verb} {what}");
            callback(false, default);
        }
        // A task wraps its error in an AggregateException, so the inner one has the useful text. A
        // cancelled task has no exception at all, which is how a time-out in Ask shows up.
        static string? Message(Task failed) => failed.Exception?.InnerException?.Message ?? "cancelled";
    }

    Task<HttpResponseMessage?> HttpDnsGetTask(string? url, int timeout, Dictionary<string, string>? headers, Dictionary<string, string>? body) {
        // The local copy keeps the delegate for this request even if the field is changed or
        // cleared meanwhile. The lambda below is needed because C# doesn't convert one delegate
        // type to another with the same signature.
        var get = _httpdnsGetTask;
        return Ask(get == null ? null : (full, request, cancel) => get(full, request, cancel), "HttpDnsGetTask", HttpMethod.Get,
            string.IsNullOrEmpty(url) ? url : FormatGetUrl(url, body), timeout, headers, null);
    }

    Task<HttpResponseMessage?> HttpDnsPostTask(string? url, int timeout, Dictionary<string, string>? headers, string? body) {
        var post = _httpdnsPostTask;
        return Ask(post == null ? null : (full, request, cancel) => post(full, request, cancel),
            "HttpDnsPostTask", HttpMethod.Post, url, timeout, headers, body);
    }

    static async Task<HttpResponseMessage?> Ask(
        Func<string, HttpRequestMessage, CancellationToken, Task<HttpResponseMessage?>>? ask,
        string step, HttpMethod method, string? url, int timeout, Dictionary<string, string>? headers, string? body) {
        if (ask == null) return null;
        if (string.IsNullOrEmpty(url)) {
            GS_Debug.LogError($"[GMTRequestUtils] {step} url is null/empty");
            return null;
        }
        using var request = new HttpRequestMessage(method, url);
        // Content headers such as Content-Type are not accepted here and are dropped without an
        // error; a body gets its type from StringContent.
        foreach (var (name, value) in headers ?? []) request.Headers.TryAddWithoutValidation(name, value);
        if (!string.IsNullOrEmpty(body)) request.Content = new StringContent(body, Encoding.UTF8, "application/json");
        using var limit = new CancellationTokenSource();
        // In milliseconds; a timeout below 1 means no limit.
        if (timeout >= 1) limit.CancelAfter(timeout);
        // Must be awaited here: returning the task itself would dispose the request and the token
        // source while the delegate still uses them.
        return await ask(url, request, limit.Token);
    }
}
