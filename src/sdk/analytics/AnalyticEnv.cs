using System.Globalization;

namespace Zk;

/// <summary>Device and package, in the records of analytics. The order is that of the record.</summary>
public sealed class AnalyticEnv {
    public string? device_battery_s;
    public List<AnalyticBluetoothInfo> device_bluetooth_m = [];
    public string? device_brand;
    public AnalyticCpuInfo? device_cpu_m;
    public string? device_emulator_if, device_lang_code, game_lang;
    public AnalyticDeviceInfo? device_m;
    public string? device_os, device_platform, device_ratio, device_ua;
    public int game_version;
    public string? game_version_name, kafka_topic, miniprogram_sdk_version, miniprogram_type, net, net_carrier;
    public AnalyticWifiInfo? net_wifi_m;
    public string? package_bundle_id, package_code, package_game_code, package_sdk_version, local_ip;
    public AnalyticGpuInfo? gpu_m;
    public string? source_meta, source_meta_type;

    /// <summary>Where all records of this game go.</summary>
    public static string Topic => $"tc_{Env.gameCode}_{Env.reportType}_event";

    /// <summary>As everything is at this moment.</summary>
    public static AnalyticEnv Now() => new() {
        device_battery_s = DeviceTools.BatteryLevel().ToString(CultureInfo.InvariantCulture) + "%",
        device_brand = DeviceTools.GetDeviceBrand(),
        device_cpu_m = new(),
        device_emulator_if = DeviceTools.IsRunOnEmulator().ToString(),
        device_lang_code = DeviceTools.GetLanguage(),
        game_lang = Env.LangCode,
        device_m = new(),
        device_os = DeviceTools.GetDeviceOS(),
        device_platform = "Android",
        device_ratio = DeviceTools.GetRatio(),
        device_ua = DeviceTools.GetDeviceUA(),
        game_version = DeviceTools.GetVersionCode(),
        game_version_name = DeviceTools.GetVersionName(),
        kafka_topic = Topic,
        miniprogram_type = "",
        net = DeviceTools.GetNetworkState(),
        net_carrier = DeviceTools.GetOperatorName(),
        net_wifi_m = new(DeviceTools.GetWifiMac(), DeviceTools.GetWifiSsid()),
        package_bundle_id = DeviceTools.GetBundleID(),
        package_code = Env.packageCode,
        package_game_code = Env.gameCode,
        package_sdk_version = DeviceTools.SDKVersion(),
        local_ip = DeviceTools.GetLocalIPAddress(),
        gpu_m = new(),
        source_meta = "sdk",
        source_meta_type = "client"
    };
}
