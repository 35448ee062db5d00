namespace Zk;

/// <summary>Tells modules of the group "Advert" what advertising is counted by. A desktop has none unless somebody adds one.</summary>
public static class ZkSDKAdvert {
    public static void SetCustomUserInfo(string userInfo) => Tell("setCustomUserInfo", userInfo);
    public static void ReportRegisterEvent(string method) => Tell("onEventRegister", SdkJson.Write(new { register_method = method }));
    public static void ReportViewContentEvent(Dictionary<string, object?> param) => Tell("onEventViewContent", param);
    public static void ReportLoginEvent(string method, bool isSuccess) { if (isSuccess) Tell("onEventLogin", SdkJson.Write(new { method })); }
    public static void ReportCreateGameRole(string data) => Tell("onEventCreateGameRole", data);
    public static void ReportUpdateLevelEvent(string data) => Tell("onEventUpdateLevel", data);

    /// <summary>The name of the event is written into the given values.</summary>
    public static void ReportCustomizeEvent(string eventName, Dictionary<string, object?> param) {
        param["event_name"] = eventName;
        Tell("onEventCustomize", param);
    }

    static void Tell(string function, Dictionary<string, object?> param) => Tell(function, SdkJson.Write(StringUtils.ConvertDictionary(param)));
    static void Tell(string function, string parameters) => ZkSDKProxy.CallGroup("Advert", function, parameters);
}
