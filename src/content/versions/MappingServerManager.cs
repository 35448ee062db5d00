using System.Globalization;
using System.Text;
using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Net;
using Vexmoor;
using Vexmoor.Base;

namespace Version;

/// <summary>Where the services of a zone are.</summary>
public sealed class MappingDataJson {
    public List<string>? version_url, server_list, bigarea_list, ms_gate;
    public string? sdk_env, package_env, notice_url, use_gpm;
}

public static class MappingConfig {
    public const string FileName = "clientconfig.json";

    /// <summary>The servers that have the file, in the order they are tried; a setting of the build, with blanks between them.</summary>
    public static List<string> MappingList => [.. LauncherConfig.GetBuildConfig("mapping_servers").Split(' ', StringSplitOptions.RemoveEmptyEntries)];
}

/// <summary>Fetches the addresses of all services for this zone and channel. Failures are logged; nobody hears of them otherwise.</summary>
public class MappingServerManager : Singleton<MappingServerManager>, IDisposable {
    public delegate void MappingDataHandler(MappingDataJson data);

    /// <summary>Fetches an address in another way and calls back once with the body; with an empty text when that fails too.</summary>
    public delegate void BindMappingDataError(string url, Action<string?> completed);

    const int RetryCount = 3, TimeOut = 5000;

    int retryIndex, urlIndex;                           // finished rounds; the present server
    string? mappingUrl;
    readonly PerRun<MappingDataJson?> _msgData = new();

    public string GameCode = "", ChannelCode = "", ZoneCode = "";
    public List<string> MappingList = [];
    public string FileName = MappingConfig.FileName;
    /// <summary>1 when no server has answered.</summary>
    public int errcode = -1;

    /// <summary>The other way is tried at this moment.</summary>
    public bool InProcessing { get; private set; }

    /// <summary>New data, on the main thread.</summary>
    public event MappingDataHandler? OnMappingData;
    public event BindMappingDataError? OnBindMappingDataErrorEvent;

    public void Init(string gameCode, string zoneCode, string channel) {
        (GameCode, ZoneCode, ChannelCode, mappingUrl) = (gameCode, zoneCode, channel, null);
        (MappingList, FileName, InProcessing) = (MappingConfig.MappingList, MappingConfig.FileName, false);
        base.Init();
    }

    /// <summary>The last data; none before it came.</summary>
    public MappingDataJson? GetServerMappingData() => _msgData.Value;

    /// <summary>The zone as a part of addresses.</summary>
    public string GetCdnMapPath() => string.IsNullOrEmpty(mappingUrl) ? mappingUrl = ZoneCode : mappingUrl;

    public MappingDataJson? OnAnalysisMappingData(string data) {
        try { return _msgData.Value = Json.Read<MappingDataJson>(data); }
        catch (JsonException e) { GS_Debug.LogError("MappingData Analysis Error:{0}", e.Message); }
        return _msgData.Value = null;
    }

    public void Dispose() {
        _msgData.Value = null;
        MappingList.Clear();
        GC.SuppressFinalize(this);
    }

    public virtual void RaiseMappingDataEvent(MappingDataJson data) => MainThread.Post(() => OnMappingData.Each(one => one(data)));

    internal string GetReqUrl() => $"{MappingList[urlIndex].TrimEnd()}/{GetCdnMapPath()}/{ChannelCode}/{FileName}?inline=true".TrimEnd();

    // ---- from the servers ----

    /// <summary>Begins to fetch; returns at once. Main thread.</summary>
    public void ReqMappingData() {
        (retryIndex, urlIndex) = (0, 0);
        if (MappingList.Count > 0) _ = Fetch();
    }

    async Task Fetch() {
        errcode = -1;
        for (bool retries = true; retries;) {
            string url = GetReqUrl();
            var request = await Ask(url);
            if (request.TimedOut) GS_Debug.LogError("req time out ！");
            else if (!request.Succeeded) GS_Debug.LogError($" {url} Request Mapping Data Error: {request.Error}");
            else if (request.Text is { Length: > 0 } body)
                try {
                    if (Take(body) != null) return;
                } catch (FormatException e) {           // it answers, but not with this file: asking again won't help
                    GS_Debug.LogError("Request Mapping Data Error: " + e.Message);
                    break;
                }
            retries = ResetRetry();
            if (retries) await Task.Delay(100);
            else GS_Debug.LogError("Request Mapping Data Failed, Max Retry");
        }
        errcode = 1;
        await OnErrorUrlUseHttpDnsReq();
    }

    static Task<WebRequest> Ask(string url) {
        var done = new TaskCompletionSource<WebRequest>();
        var request = new WebRequest(url) { TimeoutSeconds = 15 };
        request.SetHeader("X-Request-Time", DateTime.UtcNow.ToString("yyyy-MM-ddTHH:mm:ssZ", CultureInfo.InvariantCulture));
        request.Completed += () => done.SetResult(request);
        request.Send();
        return done.Task;
    }

    MappingDataJson? Take(string body) {
        var data = OnAnalysisMappingData(Encoding.UTF8.GetString(Convert.FromBase64String(body.Trim())));
        if (data != null) RaiseMappingDataEvent(data);
        return data;
    }

    /// <summary>Goes to the next server; false when every round is over.</summary>
    bool ResetRetry() {
        if (++urlIndex < MappingList.Count) return true;
        urlIndex = 0;
        if (++retryIndex < RetryCount) return true;
        retryIndex = 0;
        return false;
    }

    // ---- in another way ----

    async Task OnErrorUrlUseHttpDnsReq() {
        if (InProcessing) return;
        InProcessing = true;
        (retryIndex, urlIndex) = (0, 0);
        try {
            while (urlIndex < MappingList.Count) {
                if (OnBindMappingDataErrorEvent is not { } ask) {
                    await Task.Delay(TimeOut);
                    continue;
                }
                string url = GetReqUrl();
                var answer = new TaskCompletionSource();
                try {
                    ask(url, result => {
                        OnHttpDnsResult(url, result);
                        answer.TrySetResult();
                    });
                    await Task.WhenAny(answer.Task, Task.Delay(TimeOut));
                } catch (Exception e) { GS_Debug.LogError("Mapping Url Resolve Error: " + e.Message); }
                if (_msgData.Value != null) return;
                if (ResetRetry()) continue;
                GS_Debug.LogError("HttpDNS Request Mapping Data Failed, Max Retry");
                return;
            }
        } catch (Exception e) { GS_Debug.LogError("OnErrorUrlUseHttpDnsReq Error: " + e.Message);
        } finally { InProcessing = false; }
    }

    void OnHttpDnsResult(string url, string? result) {
        if (string.IsNullOrEmpty(result)) {
            GS_Debug.LogError("Mapping Url Resolve Error: Result is Null or Empty");
            return;
        }
        try {
            if (Take(result) != null) GS_Debug.Log("Mapping Url Resolve Success:");
            else GS_Debug.LogError("Mapping Url Resolve Error: Mapping Data is Null" + url);
        } catch (FormatException e) { GS_Debug.LogError("Mapping Url Resolve Error: " + e.Message); }
    }
}
