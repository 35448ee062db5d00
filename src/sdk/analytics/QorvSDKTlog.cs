using System.Globalization;

namespace Zk;

/// <summary>What every line of the operators' event log begins with.</summary>
public static class QorvSDKTlog {
    /// <summary>The record; the order of members is that of its JSON.</summary>
    public struct SdkTlog {
        public EnvInfo env;
        public IdInfo ids;
    }

    /// <summary>Device and package. The facade fills in what only the game knows.</summary>
    public sealed class EnvInfo {
        public string device_battery_s = DeviceTools.BatteryLevel().ToString(CultureInfo.InvariantCulture) + "%",
            device_brand = DeviceTools.GetDeviceBrand(), device_brandtype = DeviceTools.GetModel(),
            device_emulator_if = DeviceTools.IsRunOnEmulator().ToString();
        public AnalyticCpuInfo device_cpu_m = new();
        public string device_gyroscope = "False", device_platform = "Android";
        public AnalyticDeviceInfo device_m = new();
        public string device_os = DeviceTools.GetDeviceOS(), device_ratio = DeviceTools.GetRatio(),
            device_ua = DeviceTools.GetDeviceUA(), device_lang_code = DeviceTools.GetLanguage(),
            kafka_topic = $"tc_{Env.gameCode}_event", client_ip = DeviceTools.GetLocalIPAddress(),
            net = DeviceTools.GetNetworkState(), net_carrier = DeviceTools.GetOperatorName();
        public AnalyticWifiInfo net_wifi_m = new(DeviceTools.GetWifiMac(), DeviceTools.GetWifiSsid());
        public string[]? device_bluetooth_m;
        public string package_bundle_id = DeviceTools.GetBundleID();
        public string? package_game_code = Env.gameCode, package_game_region, package_path;
        public string package_sdk_version = DeviceTools.SDKVersion(), source_meta = "sdk", source_meta_type = "client";
        public string? game_version, game_version_name;
        public string game_lang = Env.LangCode;
    }

    /// <summary>Device, player and role.</summary>
    public sealed class IdInfo(string device, string eventLife, string mac) {
        public string device_id = device, distinct_id = device, event_life_id = eventLife, mac_address = mac,
            server_id = "", server_name = "", role_id = "", role_name = "";
        public int role_level;
        public string union_id = "", user_id = "", user_name = "", android_id = "", device_serial = "", imei = "", oaid = "", idfa = "", idfv = "";
        public AnalyticCaidInfo caidInfo = new();
    }

    /// <summary>As everything is at this moment.</summary>
    public static SdkTlog GetBaseTlog() {
        var (role, user) = (ZkSDKAnalytics.GetRoleInfo(), ZkSDKAnalytics.GetUserInfo());
        int.TryParse(role.GetValueOrDefault("role_level"), NumberStyles.Integer, CultureInfo.InvariantCulture, out int level);
        return new() {
            env = new(),
            ids = new(DeviceTools.GetDeviceId(), DeviceTools.GetEventLifeId(), DeviceTools.GetMacAddress()) {
                android_id = DeviceTools.GetAndroidId(), device_serial = DeviceTools.GetSerial(), role_level = level,
                server_id = role.GetValueOrDefault("server_id", ""),
                server_name = role.GetValueOrDefault("server_name", ""),
                role_id = role.GetValueOrDefault("role_id", ""), role_name = role.GetValueOrDefault("role_name", ""),
                union_id = user.GetValueOrDefault("union_id", ""), user_id = user.GetValueOrDefault("user_id", ""),
                user_name = user.GetValueOrDefault("user_name", "")
            }
        };
    }
}
