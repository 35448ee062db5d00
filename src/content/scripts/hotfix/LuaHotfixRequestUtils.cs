namespace Client.Content;

/// <summary>Fetches one small file from whichever of several addresses has it.</summary>
public static class LuaHotfixRequestUtils {
    public delegate Task<HttpResponseMessage?> HttpdnsGetTaskDelegate(string url, HttpRequestMessage request, CancellationToken cancel);

    const int RoundPause = 300;                         // milliseconds

    static readonly Lazy<HttpClient> s_httpClient = new(static () => new(Engine.Net.WebRequest.NewHandler()) { Timeout = Timeout.InfiniteTimeSpan });

    /// <summary>Sends requests past the name servers of the provider, where that is set.</summary>
    public static HttpdnsGetTaskDelegate? _httpdnsGetTask;

    /// <summary>Starts the download. The callback runs once, on another thread, with the bytes or with none. Time-outs are in milliseconds.</summary>
    public static void DownloadBytesTask(
        List<string>? urls, Action<bool, byte[]?> onComplete, int timeout, int retryCount,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) =>
        _ = DownloadBytesTaskAsync(urls, onComplete, timeout, retryCount, headers, body);

    public static async Task DownloadBytesTaskAsync(
        List<string>? urls, Action<bool, byte[]?> onComplete, int timeout, int retryCount,
        Dictionary<string, string>? headers = null, Dictionary<string, string>? body = null) {
        byte[]? data = null;
        try { data = await Download(urls, timeout, retryCount, headers, body).ConfigureAwait(false); }
        catch (Exception e) {                               // a server that can't be reached, for example
            LuaHotfixLogger.LogError($"[LuaHotfixRequestUtils] DownloadBytesTaskAsync exception: {e.Message}\n{e.StackTrace}", true);
        }
        try { onComplete(data != null, data); } catch (Exception e) { LuaHotfixLogger.LogException(e, true); }
    }

    static async Task<byte[]?> Download(
        List<string>? urls, int timeout, int retryCount, Dictionary<string, string>? headers, Dictionary<string, string>? body) {
        if (urls is not { Count: > 0 }) {
            LuaHotfixLogger.LogError("[LuaHotfixRequestUtils] URL list is empty", true);
            return null;
        }
        for (int round = 1; round <= retryCount; round++) {
            for (int i = 0; i < urls.Count; i++) {
                using var response = await GetTask(urls[i], timeout, headers, body).ConfigureAwait(false);
                if (response is { IsSuccessStatusCode: true }) return await ReadAll(response, timeout).ConfigureAwait(false);
                string status = response == null ? "" : response.StatusCode + ", ";
                LuaHotfixLogger.LogWarning($"[LuaHotfixRequestUtils] URL[{i}] failed, {status}trying next URL", true);
                LuaHotfixLogger.LogWarning("[LuaHotfixRequestUtils] failed url: " + urls[i], false);
            }
            if (round == retryCount) break;
            LuaHotfixLogger.LogWarning($"[LuaHotfixRequestUtils] All {urls.Count} URLs failed in round {round}, waiting 300ms before retry", true);
            LuaHotfixLogger.LogWarning("[LuaHotfixRequestUtils] failed urls: " + string.Join('\n', urls), false);
            await Task.Delay(RoundPause).ConfigureAwait(false);
        }
        LuaHotfixLogger.LogError($"[LuaHotfixRequestUtils] All {urls.Count} URLs failed after {retryCount} retry rounds", true);
        LuaHotfixLogger.LogError("[LuaHotfixRequestUtils] failed urls: " + string.Join('\n', urls), false);
        return null;
    }

    // Each piece may take as long as the answer itself, then the server counts as silent.
    static async Task<byte[]> ReadAll(HttpResponseMessage response, int timeout) {
        using var silence = new CancellationTokenSource();
        using var from = await response.Content.ReadAsStreamAsync(silence.Token).ConfigureAwait(false);
        var all = new MemoryStream();
        byte[] block = new byte[1 << 14];
        while (true) {
            if (timeout > 0) silence.CancelAfter(timeout);
            int count = await from.ReadAsync(block, silence.Token).ConfigureAwait(false);
            if (count == 0) return all.ToArray();
            all.Write(block, 0, count);
            if (all.Length > LargestFile) throw new InvalidDataException("the answer doesn't end");
        }
    }

    const int LargestFile = 64 << 20;

    // ---- single requests ----

    /// <summary>The answer of a server, whatever its status; none when there is nobody to ask.</summary>
    public static async Task<HttpResponseMessage?> GetTask(string url, int timeout, Dictionary<string, string>? headers, Dictionary<string, string>? body) =>
        (LuaHotfixConfig.UseHttpDns ? await HttpDnsGetTask(url, timeout, headers, body).ConfigureAwait(false) : null)
        ?? await NormalGetTask(url, timeout, headers, body).ConfigureAwait(false);

    public static Task<HttpResponseMessage?> HttpDnsGetTask(string url, int timeout, Dictionary<string, string>? headers, Dictionary<string, string>? body) =>
        _httpdnsGetTask is { } send ? Get(nameof(HttpDnsGetTask), url, timeout, headers, body, send) : Task.FromResult<HttpResponseMessage?>(null);

    public static Task<HttpResponseMessage?> NormalGetTask(string url, int timeout, Dictionary<string, string>? headers, Dictionary<string, string>? body) =>
        Get(nameof(NormalGetTask), url, timeout, headers, body, static async (_, request, cancel) =>
            await s_httpClient.Value.SendAsync(request, HttpCompletionOption.ResponseHeadersRead, cancel).ConfigureAwait(false));

    static async Task<HttpResponseMessage?> Get(
        string name, string url, int timeout, Dictionary<string, string>? headers, Dictionary<string, string>? body, HttpdnsGetTaskDelegate send) {
        if (string.IsNullOrEmpty(url)) {
            LuaHotfixLogger.LogError($"[LuaHotfixRequestUtils] {name} url is null/empty", true);
            return null;
        }
        string address = FormatGetUrl(url, body);
        using var request = new HttpRequestMessage(HttpMethod.Get, address);
        foreach (var (key, value) in headers ?? []) request.Headers.TryAddWithoutValidation(key, value);
        using var cancel = new CancellationTokenSource();
        if (timeout > 0) cancel.CancelAfter(timeout);
        return await send(address, request, cancel.Token).ConfigureAwait(false);
    }

    /// <summary>The address with these values in its query.</summary>
    public static string FormatGetUrl(string url, Dictionary<string, string>? body) =>
        body is not { Count: > 0 } ? url : url + (url.Contains('?') ? '&' : '?')
            + string.Join('&', body.Select(static pair => $"{Uri.EscapeDataString(pair.Key)}={Uri.EscapeDataString(pair.Value)}"));
}
