using System.Collections;
using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Net;
using Version;

namespace Vexmoor;

/// <summary>
/// The update of earlier builds. It asks the version service, reads the signed list of versions, fetches what is new, and only then
/// counts as the newer version. Nothing starts it by itself; whoever does runs <see cref="StartVersionUpdate"/> as a routine
/// while the older resource manager is on. The first end is the end.
/// </summary>
public sealed partial class VersionUpdateSystem {
    public enum UpdateState {
        None = -1, StartReq, WaitForReq, ReqSuccess, ResUpdate, NeedForceUpdate, ReqFailed,
        ParseInfo, ParseInfoFail, ServerInfoError, ReqVersionTree, AnalyzeInfo,
        ReqManifestInfo, WaitForDown, Downloading, VerifyFailed, Verify, Unzip, UnzipFailed, SaveInfo, Finish, PatchDownLoadTips, WiFiTips, NetUnReachable,
        ResManifestError, ResManifestLoading, OpenPcError, DiskSpaceError
    }

    const int MaxReqCount = 3, TimeOut = 20;

    static readonly Wait pause = Wait.RealSeconds(1);

    AppVersion waitUpdateVersion;                       // all zero: none
    bool isOver;
    int runs;
    List<Action> jobs = [];                             // what calls off the downloads of the present run

    public UpdateState VersionUpdateState { get; private set; } = UpdateState.None;

    /// <summary>What went wrong; told at the end.</summary>
    public UpdateState ErrorState { get; private set; } = UpdateState.None;

    /// <summary>An error, or a question: then it goes on when the action is called, which comes with what is to be shown.</summary>
    public event Action<UpdateState, Action?, string[]?>? ErrorEvent;

    public event Action<UpdateState>? UpdateEvent;
    public event Action? FinishEvent;

    /// <summary>Kilobytes a second, kilobytes so far, and all of them.</summary>
    public event Action<float, float, long>? UpdatingEvent;

    /// <summary>Without data, those of the mapping server are waited for. A run that is still under way ends without a word, and so do its downloads.</summary>
    public IEnumerator StartVersionUpdate(MappingDataJson? mappingData) {
        int mine = ++runs;
        var begun = jobs = [];
        var open = new Stack<IEnumerator>([Run(mappingData)]);
        try {
            while (mine == runs && open.TryPeek(out var steps)) {
                if (!steps.MoveNext()) open.Pop();
                else if (steps.Current is IEnumerator below) open.Push(below);
                else yield return steps.Current;
            }
        } finally {
            foreach (var callOff in begun) callOff();
            while (open.TryPop(out var left)) (left as IDisposable)?.Dispose();
        }
    }

    IEnumerator Run(MappingDataJson? mappingData) {
        (waitUpdateVersion, isOver, VersionUpdateState, ErrorState) = (default, false, UpdateState.None, UpdateState.None);
        while (mappingData == null) {
            yield return null;
            mappingData = MappingServerManager.Instance.GetServerMappingData();
        }
        yield return ReqPackageData(mappingData);
        if (!isOver) yield return Update();
    }

    void Announce(UpdateState state) {
        VersionUpdateState = state;
        UpdateEvent.Tell(state);
    }

    void Fail(UpdateState state, string why) {
        GS_Debug.LogError("[VersionUpdate] " + why);
        ErrorState = state;
        Announce(state);
    }

    void Finish() {
        isOver = true;
        Announce(UpdateState.Finish);
        if (ErrorState == UpdateState.None || ErrorEvent == null) FinishEvent.Tell(); else ErrorEvent.Tell(ErrorState, null, null);
    }

    // ---- the version service ----

    // First the service, then the files that stand in for it.
    IEnumerator ReqPackageData(MappingDataJson mapping) {
        VersionManager.Instance.SetCurVersionReport(VersionManager.Instance.localAppVersion.GetShowVersion());
        Announce(UpdateState.StartReq);
        var services = (mapping.version_url ?? []).ConvertAll(static url => url.TrimEnd());
        string region = mapping.package_env ?? "";
        for (int i = 0; i < MaxReqCount && services.Count > 0; i++) {
            using var request = new WebRequest(services[Math.Min(i, services.Count - 1)], "POST") {
                Body = Encoding.UTF8.GetBytes(FormatBody()), TimeoutSeconds = TimeOut
            };
            foreach (var (name, value) in FormatHeader(region)) request.SetHeader(name, value);
            Announce(UpdateState.WaitForReq);
            request.Send();
            yield return request;
            if (request is { Succeeded: true, Bytes: not { Length: > 0 } }) {
                Fail(UpdateState.ParseInfoFail, "response pack data is null");
                Finish();
                yield break;
            }
            if (Take(request, region, services)) yield break;
            if (ErrorState == UpdateState.ServerInfoError) yield return pause;
        }
        Announce(UpdateState.StartReq);
        foreach (string url in services.Where(static url => url.EndsWith("patchlist.json", StringComparison.Ordinal))) {
            using var request = new WebRequest(url) { TimeoutSeconds = TimeOut };
            Announce(UpdateState.WaitForReq);
            request.Send();
            yield return request;
            if (Take(request, region, services)) yield break;
            yield return pause;
        }
        if (services.Count == 0) Fail(UpdateState.ReqFailed, "there is no version service");
        Finish();
    }

    // True when the answer decides.
    bool Take(WebRequest request, string region, List<string> services) {
        if (!request.Succeeded) {
            Fail(UpdateState.ReqFailed, $"{request.Address}: {request.Error}");
            return false;
        }
        Announce(UpdateState.ReqSuccess);
        HotFixResult result;
        try { result = Json.Read<HotFixResult>(request.Text ?? "", request.Address); } catch (JsonException e) {
            Fail(UpdateState.ParseInfoFail, e.Message);
            return false;
        }
        if (result.code == 0 && result.data != null) {
            Decide(result.data, services);
            return true;
        }
        UpdateErrorHandleUtil.ReqVersionErrorLog(result.code, region);
        Fail(UpdateState.ServerInfoError, $"{request.Address}: {result.errmsg}");
        return false;
    }

    void Decide(HotFixData data, List<string> services) {
        ErrorState = UpdateState.None;
        var installed = VersionManager.Instance.localAppVersion;
        if (!string.IsNullOrEmpty(data.force_version) && new AppVersion(data.force_version) > installed) {
            Fail(UpdateState.NeedForceUpdate, $"this build is older than {data.force_version}");
            Finish();
            return;
        }
        // An answer may name servers, but no strangers.
        var hosts = services.Concat(CdnUrlManager.Instance.GetCdnUrls()).Select(HostOf).ToHashSet();
        var servers = (data.cdn_list ?? []).Select(static url => url.TrimEnd()).Where(url => url.Length > 0 && hosts.Contains(HostOf(url))).ToList();
        if (servers.Count > 0) CdnNetManager.Instance.SetConnectCdnUrl(servers);
        else {
            GS_Debug.LogError("error cdn url list");
            Announce(UpdateState.ParseInfoFail);        // those that are known stay, and the version still counts
        }
        var wanted = new AppVersion(data.hotfix_version);
        if (wanted <= installed) {
            Finish();
            return;
        }
        waitUpdateVersion = wanted;
        VersionManager.Instance.SetTargetVersionReport(wanted.GetShowVersion());
        Announce(UpdateState.ResUpdate);
    }

    static string HostOf(string url) => Uri.TryCreate(url, UriKind.Absolute, out var address) ? address.Authority : "";

    static string FormatBody() => Json.Write(new {
        region = MappingServerManager.Instance.ZoneCode, channel = MappingServerManager.Instance.ChannelCode, device_id = App.Device.DeviceId,
        current_version = VersionManager.Instance.localAppVersion.GetShowVersion()
    });

    // The service knows its clients by a word of the build's settings.
    static Dictionary<string, string> FormatHeader(string region) {
        string timestamp = DateTimeOffset.UtcNow.ToUnixTimeSeconds().ToString(CultureInfo.InvariantCulture);
        return new() {
            ["Content-Type"] = "application/json", ["User-Agent"] = "Mozilla/5.0", ["region"] = region,
            ["timestamp"] = timestamp, ["sign"] = GetSign(timestamp, LauncherConfig.GetBuildConfig("version_token"))
        };
    }

    public static string GetSign(string timestamp, string token) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(timestamp + token)));

    sealed class HotFixResult {
        public int code { get; set; }
        public string? errmsg { get; set; }
        public HotFixData? data { get; set; }
    }

    sealed class HotFixData {
        public string? hotfix_version { get; set; }
        public string? force_version { get; set; }
        public string[]? cdn_list { get; set; }
    }
}
