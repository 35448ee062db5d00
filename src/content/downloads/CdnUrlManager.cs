using System.Text.Json;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// Knows the servers that patches come from, which of them is in use, and where files lie there. Asked from any thread; the list is set on the main thread.
/// </summary>
public class CdnUrlManager : Singleton<CdnUrlManager> {
    volatile List<string> _cdnUrls = [];                // never changed, only replaced
    int _urlIndex;
    string _internalUrl = "", _userId = "", _deviceId = "";

    /// <summary>Where the delivery network says what is new.</summary>
    public List<string> BuildConfigUrl => AndroidQaCdnUpdates.ConfigUrls;

    public string VersionStr => LauncherConfig.VersionStr;

    /// <summary>Learns where to go as long as there is no list. On the main thread, at every start.</summary>
    public override bool Init() {
        _internalUrl = FallbackUrl;
        return base.Init();
    }

    // ---- the list ----

    /// <summary>Takes the servers of a JSON text, by their weight. False for a text without any.</summary>
    public bool SetConnectCdnUrl(string urlStr) {
        _cdnUrls = [];
        try {
            using var json = JsonDocument.Parse(urlStr);
            var entries = json.RootElement.ValueKind switch {
                JsonValueKind.Object => [json.RootElement],
                JsonValueKind.Array => json.RootElement.EnumerateArray().Where(static entry => entry.ValueKind == JsonValueKind.Object),
                _ => Enumerable.Empty<JsonElement>()
            };
            var bases = entries.Select(static entry => (
                Url: entry.TryGetProperty("cdn_url", out var url) ? url.GetString() ?? "" : "",
                Weight: entry.TryGetProperty("weight", out var weight) ? weight.GetInt32() : 0)).ToList();
            if (bases.Count == 0) {
                AssetLogger.ReleaseLogError("Cdn列表为空，解析出的CDN数量为0");
                return false;
            }
            SetConnectCdnUrl(bases.OrderByDescending(static entry => entry.Weight).Select(static entry => entry.Url));
            return true;
        } catch (Exception e) when (e is JsonException or InvalidOperationException or FormatException) {
            AssetLogger.ReleaseLogError($"Cdn列表解析失败: {e}");
            return false;
        }
    }

    /// <summary>Takes these servers, the preferred one first.</summary>
    public void SetConnectCdnUrl(IEnumerable<string> urls) {
        _internalUrl = FallbackUrl;
        _cdnUrls = [.. urls.Select(static url => $"{url.TrimEnd('/')}/{LauncherConfig.ZoneName}")];
        Volatile.Write(ref _urlIndex, 0);
    }

    /// <summary>All servers, or the one that is left without a list.</summary>
    public List<string> GetCdnUrls() => _cdnUrls is { Count: > 0 } urls ? urls : [GetReachableCdnUrl()];

    // ---- the server in use ----

    public string GetReachableCdnUrl() {
        var urls = _cdnUrls;
        int index = Volatile.Read(ref _urlIndex);
        return index < urls.Count ? urls[index] : _internalUrl;
    }

    static string FallbackUrl => $"{AndroidQaCdnUpdates.FallbackContentRoot}/{LauncherConfig.ZoneName}";

    /// <summary>Moves on to the next server.</summary>
    public void SwitchToNextCdn() => SwitchFrom(Volatile.Read(ref _urlIndex));

    /// <summary>The server of this address failed. When another job has moved on from it already, that counts for this one too.</summary>
    public void SwitchToNextCdn(string failedUrl) {
        int index = Volatile.Read(ref _urlIndex);
        var urls = _cdnUrls;
        if (index >= urls.Count || failedUrl.StartsWith(urls[index] + "/", StringComparison.Ordinal)) SwitchFrom(index);
    }

    void SwitchFrom(int index) {
        var urls = _cdnUrls;
        int next = index + 1 >= Math.Min(urls.Count, DownloadConst.JobMaxRetry + 1) ? 0 : index + 1;
        if (Interlocked.CompareExchange(ref _urlIndex, next, index) == index && index < urls.Count) ReportEventUtil.OnCdnNetReachError(index, 0, urls[index]);
    }

    // ---- addresses of files ----

    /// <summary>Of a patch file on the server in use.</summary>
    public string GetRemotePatchMetaUrl(string fileName, uint gameVersion, uint patchVersion) =>
        UrlOf(GetReachableCdnUrl(), fileName, gameVersion, patchVersion);

    /// <summary>The same on every server of the list.</summary>
    public List<string> GetRemotePatchMetaUrls(string fileName, uint gameVersion, uint patchVersion) =>
        _cdnUrls.ConvertAll(server => UrlOf(server, fileName, gameVersion, patchVersion));

    static string UrlOf(string server, string fileName, uint gameVersion, uint patchVersion) => $"{server}/{gameVersion}/P{patchVersion}/Package/{fileName}";

    // ---- who asks ----

    public void SetUserId(string userId) => AssetLogger.ReleaseLog("[SetUserId] _userId: " + Masked(_userId = userId));
    public void SetDeviceId(string deviceId) => AssetLogger.ReleaseLog("[SetDeviceId] _deviceId: " + Masked(_deviceId = deviceId));

    static string Masked(string id) => id.Length <= 4 ? "****" : "****" + id[^4..];

    public void ResetUrlCache() { }
}
