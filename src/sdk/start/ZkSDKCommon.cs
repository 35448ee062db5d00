using System.Text.Json;
using Client.Base;
using Engine;
using ZkNetProbe;

namespace Zk;

/// <summary>Pages of the customer service, and tests of the connection.</summary>
public static class ZkSDKCommon {
    static readonly CommonCallback callback = new();
    static bool _enableAliNetworkProbe = true;

    /// <summary>How long an echo took, in milliseconds, whoever has asked for it.</summary>
    public static event OnZkSDKRetEventHandler<int>? PingCallBack;

    /// <summary>From now on the news of battery and network reach those who wait for them.</summary>
    public static void Init() => ZkSDKProxy.RegisterCallback("CommonSDK", callback);

    public static void OpenCustomService() {
        Log.I("OpenCustomService:" + Router.CustomServiceUrl);
        ZkSDKImpl.OpenWebview(OperatorPage.Address(Router.CustomServiceUrl, SdkSettings.CustomerServiceKey), "", [], false);
    }

    /// <summary>Opens a page with questions for the role that plays.</summary>
    public static void OpenQuestionnaire(string url, string questId, string ext) {
        var role = ZkSDKAnalytics.GetRoleInfo();
        string id = role["role_id"], server = role["server_id"], name = role["role_name"];
        if (id.Length == 0 || server.Length == 0 || name.Length == 0) {
            Log.E("Missing accountId or role info");
            return;
        }
        var page = new UriBuilder(url);
        string query = $"uid={Uri.EscapeDataString(id)}-{Uri.EscapeDataString(server)}-{Uri.EscapeDataString(questId)}"
            + $"&userName={Uri.EscapeDataString(name)}&ext={Uri.EscapeDataString(ext)}";
        page.Query = page.Query.Length > 1 ? $"{page.Query.TrimStart('?')}&{query}" : query;
        ZkSDKImpl.OpenWebview(page.Uri.AbsoluteUri, "", [], false);
    }

    // ---- tests of the connection; while they are switched off each answers nothing at once

    public static void SetEnableAliNetworkProbe(bool enable) => _enableAliNetworkProbe = enable;

    public static void Ping(string url, Action<AliPingData?>? pingCallBack) {
        if (IsOn(pingCallBack)) AliNetworkAnalysis.Ping(url, CallBackPing, pingCallBack);
    }
    public static void TcpPing(string url, int port, Action<AliTcpPingData?>? pingCallBack) {
        if (IsOn(pingCallBack)) AliNetworkAnalysis.TcpPing(url, port, CallBackPing, pingCallBack);
    }
    public static void UdpPing(string url, int port, string payload, Action<AliUdpPingData?>? pingCallBack) {
        if (IsOn(pingCallBack)) AliNetworkAnalysis.UdpPing(url, port, payload, CallBackPing, pingCallBack);
    }
    /// <summary>Follows the way to a host.</summary>
    public static void Trace(string url, Action<AliTraceData?>? traceCallBack = null) { if (IsOn(traceCallBack)) AliNetworkAnalysis.Mtr(url, traceCallBack); }
    public static void Dns(string url, Action<AliDnsData?>? dnsCallBack) { if (IsOn(dnsCallBack)) AliNetworkAnalysis.Dns(url, dnsCallBack); }
    public static void Http(string url, Action<AliHttpData?>? httpCallBack) { if (IsOn(httpCallBack)) AliNetworkAnalysis.Http(url, httpCallBack); }

    public static void CallBackPing(int ping) => PingCallBack.Tell(ping);

    static bool IsOn<T>(Action<T?>? done) where T : class {
        if (!_enableAliNetworkProbe) done.Answer(null);
        return _enableAliNetworkProbe;
    }

    // ---- answers

    public static void OnCommonSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        if (moduleName == "CommonSDK" && functionName == "executeTraceRoute") {
            if (result.code != ResultCode.SUCCESS) return;
            try {
                if (SdkJson.Read<TraceResult>(result.data ?? "") is { } way) NetworkProbeManager.Instance.ReportTrace(way);
            } catch (JsonException e) {
                Log.E("The way to a host can't be read: " + e.Message);
            }
        }
        DeviceExtension.OnSDKCallback(moduleName, functionName, result);
    }

    sealed class CommonCallback : ISDKCallback {
        public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnCommonSDKCallback(moduleName, functionName, result);
    }
}
