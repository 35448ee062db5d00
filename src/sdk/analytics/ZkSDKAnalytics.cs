/*
 * Turns moments of the game, such as a sign-in, a new level or a pause, into named and numbered
 * events. Init starts AndroidAnalytics, records the start of the game and registers for what the
 * platform tells. The event methods build their values and pass them through Report to
 * AndroidAnalytics; some also tell the advertising modules. SendAnalytics is the way out: it posts
 * stored events in one request, and Judge turns the reply into a result for the handler. The
 * static fields hold who plays, for GetRoleInfo and GetUserInfo to hand out.
 */
using System.Globalization;
using System.Text;
using System.Text.Json;
using Engine;

namespace Zk;

/// <summary>Records what happens in the game for its makers.</summary>
public static class ZkSDKAnalytics {
    const string TAG = "ZkSDKAnalytics";

    /// <summary>
    /// None of these becomes null: both SetUserInfo overloads store the empty text instead, so the
    /// dictionaries made from them need no checks.
    /// </summary>
    static string serverId = "", serverName = "", roleId = "", roleName = "", userId = "", unionId = "", userName = "";
    static int roleLevel;
    static readonly PerRun<bool> hasStarted = new();

    /// <summary>The channel by which the player has signed in.</summary>
    public static string ChannelId { get; private set; } = "";

    /// <summary>From now on events are sent. The first start on a machine is an event of its own. Only the first call in a run counts.</summary>
    public static void Init() {
        if (hasStarted.Value) return;
        // Set before the work begins, so a call that comes while Init is still busy returns at
        // once too.
        hasStarted.Value = true;
        // This goes before InstallActive, whose events are already handed to AndroidAnalytics.
        AndroidAnalytics.Init();
        InstallActive();
        foreach (string function in (ReadOnlySpan<string>)["onResume", "onPause", "OnDataReport"])
            ZkSDKProxy.RegisterCallback(function, new LifeCycleCallback());
        // WatchPause unsubscribes before it subscribes, so the bridge's own call of it in InitSDK
        // does not make each pause count twice.
        DesktopSDKBridge.WatchPause();
    }

    public static void OnDestroy() => AndroidAnalytics.OnDestroy();

    public static void InstallActive() {
        Report("int_active", 10003, null, true);
        if (Preference.Get("analytics_install", "false") == "true") return;
        Report("int_package_install", 10002, new() { ["install_time"] = DeviceTools.GetInstallTime() }, true);
        // Saved only after the report: if the program ends in between, the install event is
        // repeated at the next start rather than lost.
        Preference.Save("analytics_install", "true");
    }

    // ---- from the platform

    public static void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        // Only the function's name decides, because pauses come under the bridge's own name, which
        // belongs to no module. Other functions are ignored.
        if (functionName == "onResume") ApplicationResume();
        else if (functionName == "onPause") ApplicationPause();
        else if (functionName == "OnDataReport") CheckReceiveAnalysisData(result);
    }

    public static void ApplicationResume() => Report("switch_app_resume", 80001, null, false);
    public static void ApplicationPause() => Report("switch_app_stop", 80002, null, false);

    /// <summary>Takes over what the platform has noted by itself, and tells it to forget that.</summary>
    public static void CheckReceiveAnalysisData(ZkSDKBaseRet result) {
        try {
            // Missing data and null entries are passed over. The list is made once because it is
            // walked twice, for the reports and for the ids.
            var noted = (SdkJson.Read<NativeReportData?[]>(result.data ?? "") ?? []).OfType<NativeReportData>().ToList();
            foreach (var one in noted)
                Report(one.EventName ?? "", one.EventId, SdkJson.Read<Dictionary<string, object?>>(one.EventData ?? ""), false, one.Time, one.TimeString);
            // Reached only when every entry has been reported. If one throws, nothing is cleared,
            // so the platform still holds the whole list, including entries already reported. The
            // ids are JSON text inside the JSON parameters, hence the two writes.
            ZkSDKProxy.Call("CommonSDK", "checkClearData", SdkJson.Write(new { data = SdkJson.Write(noted.Select(static one => one.Id)) }));
        } catch (Exception e) { Log.E(TAG, "CheckReceiveAnalysisData:" + e.Message); }
    }

    /// <summary>The player is still there. Any thread.</summary>
    public static void HeartBeatOnline(object? state) => Report("heart_beat_online", 70001, null, false);

    // ---- events

    /// <summary>An event with its values as JSON.</summary>
    public static void ReportCustomizeEvent(string eventName, long eventId, string json) =>
        ReportCustomizeEvent(eventName, eventId, SdkJson.Read<Dictionary<string, object?>>(json) ?? []);
    public static void ReportCustomizeEvent(string eventName, long eventId, Dictionary<string, object?> body) => Report(eventName, eventId, body, false);
    /// <summary>
    /// Events without a number of their own go out with the id 0.
    /// </summary>
    public static void ReportCustomizeEvent(string eventName, Dictionary<string, object?> body) => ReportCustomizeEvent(eventName, 0, body);

    public static void ReportRegisterEvent(string method, bool isSuccess) {
        Report("reg", 30001, new() { ["register_method"] = method, ["is_success"] = isSuccess }, true);
        // A failed registration is recorded as an event, but advertising counts only those that
        // succeed.
        if (isSuccess) ZkSDKAdvert.ReportRegisterEvent(method);
    }

    /// <summary>The player has seen something in the shop.</summary>
    public static void ReportViewContentEvent(string contentType, string contentName, string contentID) {
        var values = new Dictionary<string, object?> { ["type"] = contentType, ["name"] = contentName, ["content_id"] = contentID };
        Report("shop_content_exposure", 6000901, values, true);
        ZkSDKAdvert.ReportViewContentEvent(values);
    }

    public static void ReportEnterGameEvent(Dictionary<string, object?>? extra) => Report("int_client_start", 10004, extra, true);

    public static void ReportLoginEvent(string method, bool isSuccess, string code, string message, string token) {
        var values = new Dictionary<string, object?> { ["method"] = method, ["is_success"] = isSuccess };
        (string, string)[] details = [("message", message), ("code", code), ("token", token)];
        // Empty details are left out instead of being sent as empty values: with only a code of
        // "7", the event holds method, is_success and code.
        foreach (var (key, value) in details) if (!string.IsNullOrEmpty(value)) values[key] = value;
        Report("login", 30002, values, true);
        if (isSuccess) ZkSDKAdvert.ReportLoginEvent(method, true);
    }

    public static void ReportCreateGameRole(string gameRoleID) {
        var values = new Dictionary<string, object?> { ["role_id"] = gameRoleID };
        Report("game_play_role_create", 30002, values, true);
        // This advertising call takes finished JSON, so the values are converted here;
        // ReportViewContentEvent hands over its dictionary and has it converted there.
        ZkSDKAdvert.ReportCreateGameRole(SdkJson.Write(StringUtils.ConvertDictionary(values)));
    }

    public static void ReportUpdateLevelEvent(int level) {
        var values = new Dictionary<string, object?> { ["new_role_level"] = level };
        Report("gameplay_role_level_up", 6000105, values, true);
        ZkSDKAdvert.ReportUpdateLevelEvent(SdkJson.Write(StringUtils.ConvertDictionary(values)));
    }

    /// <summary>One event, sent at once or with the next batch; its time is that of the call unless another is given. Any thread, and it never fails.</summary>
    public static void Report(string eventName, long eventId, Dictionary<string, object?>? eventValue,
        bool realTimeReport, long time = -1, string? timeString = null) =>
        AndroidAnalytics.Report(eventName, eventId, eventValue, realTimeReport, time, timeString);

    // ---- sending

    /// <summary>Sends these events in one request; the handler is called once. What can't be read is left out. Any thread.</summary>
    public static void SendAnalytics(IEnumerable<TrackEventInfo> events, Action<AnalyticsEventArgs> handler) {
        // The records are joined as raw text into one array, so a single broken one would spoil
        // the whole request. They are therefore checked one by one first.
        string[] records = [.. events.Select(static info => info.EntityString ?? "").Where(IsObject)];
        string url = Router.AnalyticUrl;
        if (records.Length == 0 || url.Length == 0) {
            // Here the handler runs inside the call, on the caller's thread. Having nothing to
            // send counts as success, even without an address; records without an address are an
            // error.
            handler(new(records.Length == 0 ? ResultCode.SUCCESS : ResultCode.ERROR, ""));
            return;
        }
        byte[] body = Encoding.UTF8.GetBytes(SdkJson.Write(new { data = CryptoUtil.Encode($"[{string.Join(',', records)}]") }));
        // The body is already built on the caller's thread; only the request itself is moved to
        // the main thread.
        MainThread.Post(() => ZkHttp.PostRaw(url, new() { ["Content-Type"] = "application/json" }, body, answer => handler(Judge(answer)), false));
    }

    /// <summary>
    /// An empty object is refused as well, without a line in the log.
    /// </summary>
    static bool IsObject(string record) {
        try { return SdkJson.ReadObject(record).Count > 0; } catch (JsonException e) {
            Log.W(TAG, "A stored event can't be read: " + e.Message);
            return false;
        }
    }

    /// <summary>
    /// Two codes must agree: the status of the web request and the code inside the JSON, both 200.
    /// Success is then told as ResultCode.SUCCESS, which is 0.
    /// </summary>
    static AnalyticsEventArgs Judge(AsyncResult answer) {
        if (!answer.IsSuccess() || string.IsNullOrEmpty(answer.Data)) return new(ResultCode.ERROR, "");
        try {
            if (SdkJson.Read<ZkHttpData>(answer.Data) is { data: { } data } told) {
                if (told.code == 200 && told.DataCheck()) return new(ResultCode.SUCCESS, data);
                // A code of 0 in the reply would read as success to the handler, so it becomes
                // ERROR; another code, say 500, is passed on as it is.
                return new(told.code == ResultCode.SUCCESS ? ResultCode.ERROR : told.code, data);
            }
        } catch (JsonException) { }
        // Also reached when the JSON is readable but is null or has no data.
        return new(ResultCode.ERROR, "Json parse failed");
    }

    /// <summary>
    /// A static class can't implement an interface, so this object stands in for it. The
    /// implementation is explicit so that the name OnSDKCallback inside it means the outer static
    /// method; a public method of that name would call itself.
    /// </summary>
    sealed class LifeCycleCallback : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnSDKCallback(moduleName, functionName, result);
    }

    // ---- who plays

    /// <summary>The role that plays.</summary>
    public static void SetUserInfo(string? serverId, string? serverName, string? roleId, string? roleName, int roleLevel) {
        // The parameters hide the fields of the same names, so the class name is needed to reach
        // the fields.
        ZkSDKAnalytics.serverId = serverId ?? "";
        ZkSDKAnalytics.serverName = serverName ?? "";
        ZkSDKAnalytics.roleId = roleId ?? "";
        ZkSDKAnalytics.roleName = roleName ?? "";
        ZkSDKAnalytics.roleLevel = roleLevel;
    }

    /// <summary>The account that has signed in.</summary>
    public static void SetUserInfo(string? unionId, string? userId, string? userName, string? channel) {
        (ZkSDKAnalytics.unionId, ZkSDKAnalytics.userId, ZkSDKAnalytics.userName, ChannelId) = (unionId ?? "", userId ?? "", userName ?? "", channel ?? "");
        // Advertising gets the values as they were given, not the stored ones, and is not told the
        // channel.
        ZkSDKAdvert.SetCustomUserInfo(SdkJson.Write(new { union_id = unionId, user_id = userId, user_name = userName }));
    }

    /// <summary>
    /// A new dictionary for each call, so the caller may change it. Before a role is set, the level
    /// is "0" and the rest is empty.
    /// </summary>
    public static Dictionary<string, string> GetRoleInfo() => new() {
        ["role_id"] = roleId,
        ["role_name"] = roleName,
        ["role_level"] = roleLevel.ToString(CultureInfo.InvariantCulture),
        ["server_id"] = serverId,
        ["server_name"] = serverName
    };

    public static Dictionary<string, string> GetUserInfo() => new() {
        ["user_id"] = userId, ["user_name"] = userName, ["channel_id"] = ChannelId, ["union_id"] = unionId
    };
}
