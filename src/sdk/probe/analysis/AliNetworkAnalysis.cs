using System.Text.Json;
using Engine;
using Zk;
using static ZkNetProbe.INetworkAnalysis;
using Log = Zk.Log;

namespace ZkNetProbe;

/// <summary>
/// Has a vendor's component examine connections, where the package asks for that, and tells analytics what it found. Any thread; the
/// callbacks come on the main thread, and not at all before <see cref="Init"/>.
/// </summary>
public static partial class AliNetworkAnalysis {
    const string TAG = "AliNetworkAnalysis", Secure = "https://";

    static readonly string[] refusals = [
        "LogProducerSendUnauthorized", "LogProducerParametersInvalid", "LOG_PRODUCER_SEND_UNAUTHORIZED", "LOG_PRODUCER_PARAMETERS_INVALID"
    ];

    internal static bool _isInitialized;

    /// <summary>The component; whoever brings another one sets it before the start.</summary>
    public static INetworkAnalysis Plugin { get; set; } = new DesktopNetworkAnalysis();

    /// <summary>Starts the component. Its keys are short-lived, and come from the platform's servers.</summary>
    public static void Init() {
        if (IsOff()) return;
        RequestAccessKey();
        Plugin.Initialize(new(PackageConfigManager.GetConfigString("aliAnalysisProjectId"), DeviceTools.GetDeviceId()));
        Plugin.RegisterCredentialsCallback(CredentialsCallback);
        _isInitialized = true;
        SetUserInfo(ZkSDKLogin.GetCurrentAccount());
    }

    /// <summary>Who plays.</summary>
    public static void SetUserInfo(Account? account) {
        if (account == null || IsOff()) return;
        Plugin.SetUserInfo(new(account.accountId ?? "", new() {
            ["name"] = $"{account.name}", ["loginChannel"] = $"{account.channel}",
            ["lastLoginTime"] = $"{account.lastLoginTime}"
        }));
    }

    static bool IsOff() {
        if (PackageConfigManager.IsEnableAliNetWorkAnalysis()) return false;
        Log.I(TAG, "no sdk : AliNetworkAnalysis");
        return true;
    }

    // ---- keys

    internal static void CredentialsCallback(string feature, string result) { if (refusals.Contains(result)) RequestAccessKey(); }

    static void RequestAccessKey() => MainThread.Post(static () => ZkHttp.Get(Router.AliNetAnalysisTokenUrl, null, static answer => {
        if (answer.Code != ResultCode.SUCCESS) {
            Log.W(TAG, "RequestAccessKey failed");
            return;
        }
        try {
            var told = SdkJson.ReadTexts(SdkJson.Read<ZkHttpData>(answer.Data ?? "")?.data ?? "");
            Plugin.SetCredentials(new(
                AccessKeyId: told["access_key_id"] ?? "",
                AccessKeySecret: told["access_key_secret"] ?? "",
                SecurityToken: told["security_token"] ?? ""));
        } catch (Exception e) when (e is JsonException or KeyNotFoundException) { Log.E(TAG, "RequestAccessKey parse error:" + e.Message); }
    }));

    // ---- questions

    /// <summary>How a web server answers.</summary>
    public static void Http(string url, Action<AliHttpData?>? callback) => Ask<AliHttpData>("Http", Kind.HTTP, ProcessUrl(url, true), 0, ReportHttp, callback);

    /// <summary>Echoes of a host; the first callback gets their mean time, or the greatest number for none.</summary>
    public static void Ping(string url, Action<int>? callback, Action<AliPingData?>? pingCallBack) =>
        Ask<AliPingData>("Ping", Kind.PING, HostOf(url), 0, ReportPing, data => Tell(data, callback, pingCallBack));

    /// <summary>The same for connections to a port.</summary>
    public static void TcpPing(string url, int port, Action<int>? callback, Action<AliTcpPingData?>? pingCallBack) =>
        Ask<AliTcpPingData>("TcpPing", Kind.TCPPING, HostOf(url), port, ReportTcpPing, data => Tell(data, callback, pingCallBack));

    /// <summary>Nobody can do that here, which it says at once.</summary>
    public static void UdpPing(string url, int port, string payload, Action<int>? callback, Action<AliUdpPingData?>? pingCallBack) {
        if (!IsReady("UdpPing")) return;
        Log.I(TAG, "UdpPing not support in current platform");
        callback.Tell(-1);
        pingCallBack.Tell(null);
    }

    /// <summary>What is known of a host's name.</summary>
    public static void Dns(string url, Action<AliDnsData?>? callback) => Ask<AliDnsData>("Dns", Kind.DNS, HostOf(url), 0, ReportDns, callback);

    /// <summary>The way to a host.</summary>
    public static void Mtr(string url, Action<AliTraceData?>? callback) => Ask<AliTraceData>("Mtr", Kind.MTR, HostOf(url), 0, ReportTrace, callback);

    static void Ask<T>(string operation, Kind kind, string domain, int port, Action<T?> report, Action<T?>? callback) where T : AliData {
        if (!IsReady(operation) || IsOff()) return;
        MainThread.Post(() => Plugin.Send(new(kind, domain, answer => {
            Log.I(TAG, $"{operation}->completeCallback. type: {answer.Type}, error: {answer.Error}");
            T? data;
            try { data = SdkJson.Read<T>(answer.Content); } catch (JsonException e) {
                Log.E(TAG, $"{operation} error:{e.Message}");
                return;
            }
            MainThread.Post(() => {
                report(data);
                callback.Tell(data);
            });
        }, port)));
    }

    static bool IsReady(string operation) {
        if (!_isInitialized) Log.W(TAG, $"AliNetworkAnalysis {operation} called before SDK initialized");
        return _isInitialized;
    }

    static void Tell<T>(T? data, Action<int>? callback, Action<T?>? pingCallBack) where T : AliEchoData {
        callback.Tell(data is null or { ResponseNum: 0, Avg: 0 } ? int.MaxValue : double.IsPositiveInfinity(data.Avg) ? int.MinValue : (int)data.Avg);
        pingCallBack.Tell(data);
    }

    /// <summary>With "https://" in front, unless it has a scheme; or without that.</summary>
    public static string ProcessUrl(string url, bool needTitle) =>
        url.StartsWith(Secure, StringComparison.OrdinalIgnoreCase)
            ? needTitle ? url : url[Secure.Length..]
            : needTitle && !url.Contains("://") ? Secure + url : url;

    /// <summary>The host of an address; the empty text when it has none.</summary>
    public static string GetHostByUrl(string url) =>
        Uri.TryCreate(url.Contains("://") ? url : "http://" + url, UriKind.Absolute, out var address) ? address.Host : "";

    static string HostOf(string url) => GetHostByUrl(ProcessUrl(url, false));
}
