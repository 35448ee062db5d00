namespace Zk;

/// <summary>Device, player and role, in the records of analytics. The order is that of the record.</summary>
public sealed class AnalyticIdInfo(string device, string eventLife, string mac) {
    public string? device_id = device, distinct_id = device, event_life_id = eventLife, mac_address = mac,
        server_id = "", server_name = "", role_id = "", role_name = "";
    public int role_level;
    public string? union_id = "", user_id = "", user_name = "", android_id = "", device_serial = "", imei = "", oaid = "", idfa = "", idfv = "";
    public string? channel_id = ZkSDKAnalytics.ChannelId, shumei_id = ShuMei.ShuMeDeviceId;
    public AnalyticCaidInfo caidInfo = new();

    /// <summary>Whoever plays at this moment.</summary>
    public static AnalyticIdInfo Now() {
        var (role, user) = (ZkSDKAnalytics.GetRoleInfo(), ZkSDKAnalytics.GetUserInfo());
        return new(DeviceTools.GetDeviceId(), DeviceTools.GetEventLifeId(), DeviceTools.GetMacAddress()) {
            oaid = DeviceTools.GetOaid(),
            server_id = role["server_id"], server_name = role["server_name"], role_id = role["role_id"],
            role_name = role["role_name"], role_level = int.Parse(role["role_level"]),
            union_id = user["union_id"], user_id = user["user_id"], user_name = user["user_name"],
            android_id = DeviceTools.GetAndroidId(), device_serial = DeviceTools.GetSerial()
        };
    }
}
