using Client.Base;
using ZkNetProbe;

namespace Zk;

/// <summary>Pages of the customer service, and tests of the connection.</summary>
public static class ZkSDKCommon {
    static readonly CommonCallback callback = new();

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
        string query = $"uid={Uri.EscapeDataString(id)}-{Uri.EscapeDataString(server)}-{Uri.EscapeDataString(questId)}&userName={Uri.EscapeDataString(name)}&ext={Uri.EscapeDataString(ext)}";
        page.Query = page.Query.Length > 1 ? $"{page.Query.TrimStart('?')}&{query}" : query;
        ZkSDKImpl.OpenWebview(page.Uri.AbsoluteUri, "", [], false);
    }

    /// <summary>Follows the way to a host.</summary>
    public static void Trace(string url) => StandIn.Answer("Tests of the way to a host", 0);

    public static void OnCommonSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        if (moduleName == "CommonSDK" && functionName == "executeTraceRoute") {
            if (result.code != ResultCode.SUCCESS) return;
            try { if (SdkJson.Read<TraceResult>(result.data ?? "") is { } way) NetworkProbeManager.Instance.ReportTrace(way); } catch (System.Text.Json.JsonException e) { Log.E("The way to a host can't be read: " + e.Message); }
        }
        DeviceExtension.OnSDKCallback(moduleName, functionName, result);
    }

    sealed class CommonCallback : ISDKCallback {
        public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnCommonSDKCallback(moduleName, functionName, result);
    }
}
