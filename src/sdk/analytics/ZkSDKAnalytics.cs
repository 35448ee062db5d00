using System.Globalization;
using Client.Base;

namespace Zk;

/// <summary>Records what happens in the game for its makers.</summary>
public static class ZkSDKAnalytics {
    static string serverId = "", serverName = "", roleId = "", roleName = "", userId = "", unionId = "", userName = "";
    static int roleLevel;

    /// <summary>The channel by which the player has signed in.</summary>
    public static string ChannelId { get; private set; } = "";

    public static void Init() => Report("", 0, null, false);
    public static void OnDestroy() { }

    /// <summary>An event with its values as JSON.</summary>
    public static void ReportCustomizeEvent(string eventName, long eventId, string json) => ReportCustomizeEvent(eventName, eventId, SdkJson.Read<Dictionary<string, object?>>(json) ?? []);
    public static void ReportCustomizeEvent(string eventName, long eventId, Dictionary<string, object?> body) => Report(eventName, eventId, body, false);
    public static void ReportCustomizeEvent(string eventName, Dictionary<string, object?> body) => ReportCustomizeEvent(eventName, 0, body);

    public static void ReportRegisterEvent(string method, bool isSuccess) => Report("reg", 30001, null, true);
    public static void ReportLoginEvent(string method, bool isSuccess, string code, string message, string token) => Report("login", 30002, null, true);
    public static void ReportCreateGameRole(string gameRoleID) => Report("game_play_role_create", 30002, null, true);
    public static void ReportUpdateLevelEvent(int level) => Report("gameplay_role_level_up", 6000105, null, true);
    public static void ReportEnterGameEvent(Dictionary<string, object?>? extra) => Report("int_client_start", 10004, extra, true);

    /// <summary>One event; the time is that of the call unless another is given.</summary>
    public static void Report(string eventName, long eventId, Dictionary<string, object?>? eventValue, bool realTimeReport, long time = -1, string? timeString = null) => StandIn.Answer("Analytics", 0);

    /// <summary>The role that plays.</summary>
    public static void SetUserInfo(string? serverId, string? serverName, string? roleId, string? roleName, int roleLevel) =>
        (ZkSDKAnalytics.serverId, ZkSDKAnalytics.serverName, ZkSDKAnalytics.roleId, ZkSDKAnalytics.roleName, ZkSDKAnalytics.roleLevel) = (serverId ?? "", serverName ?? "", roleId ?? "", roleName ?? "", roleLevel);

    /// <summary>The account that has signed in.</summary>
    public static void SetUserInfo(string? unionId, string? userId, string? userName, string? channel) {
        (ZkSDKAnalytics.unionId, ZkSDKAnalytics.userId, ZkSDKAnalytics.userName, ChannelId) = (unionId ?? "", userId ?? "", userName ?? "", channel ?? "");
        ZkSDKAdvert.SetCustomUserInfo(SdkJson.Write(new { union_id = unionId, user_id = userId, user_name = userName }));
    }

    public static Dictionary<string, string> GetRoleInfo() => new() {
        ["role_id"] = roleId, ["role_name"] = roleName, ["role_level"] = roleLevel.ToString(CultureInfo.InvariantCulture), ["server_id"] = serverId, ["server_name"] = serverName
    };

    public static Dictionary<string, string> GetUserInfo() => new() { ["user_id"] = userId, ["user_name"] = userName, ["channel_id"] = ChannelId, ["union_id"] = unionId };
}
