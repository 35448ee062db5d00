/*
 * Answers questions about the device from three sources: the platform's module through ZkSDKProxy,
 * the engine's App and Screen, and constants. Texts from the platform pass through the two
 * GetStringFromNative methods, one of which keeps the answer in a static field handed over by ref.
 * Free memory, free disk space and battery level use the other one and are asked for at each call.
 * The emulator check rests on engine facts alone and comes in two forms, one kept for the run and
 * one made anew.
 */
using System.Globalization;
using Engine;

namespace Zk;

/// <summary>Facts about the device, the program and this run. What the platform has once told is kept; what it doesn't know is asked for again.</summary>
public class DeviceTools {
    /// <summary>
    /// The module name goes first in each call to ZkSDKProxy here. The version is what SDKVersion
    /// and GetZkSDKVersion return, whereas GetSdkVersion asks the platform.
    /// </summary>
    const string moduleName = "CommonSDK", Version = "1.4.26.1";

    /// <summary>
    /// Null or empty means not known yet, so these can be handed to GetStringFromNative without
    /// being set first. The device id and the ratio are filled by their own getters instead.
    /// </summary>
    static string? model, country, androidId, serial, networkState, wifiSsid, wifiMac, operatorName, versionName, macAddress,
        distinctId, deviceUA, adChannel, deviceBrand, cpuName,
        physicalMemory, diskSize, deviceOS, installTime, deviceLang, _deviceGooglePayCountryCode, _oaid, sdkVersion, deviceId, deviceRatio;
    /// <summary>
    /// Zero stands for not known yet, as null or empty does for the texts.
    /// </summary>
    static int versionCode, cpuNum;
    static readonly string eventLifeId = Guid.NewGuid().ToString("N");
    /// <summary>
    /// Worked out at the first call of IsRunOnEmulator, not when the class loads, so App.Device
    /// isn't needed before then. Lazy runs this once, so the log line appears once as well.
    /// </summary>
    static readonly Lazy<bool> _isRunningOnEmulator = new(static () => {
        bool isEmulator = IsLikelyRecoveryEmulator();
        Engine.Log.Info($"[RecoveryAndroid] Emulator status resolved without the proprietary SDK bridge: {isEmulator}");
        return isEmulator;
    });

    // ---- told by the platform

    public static string GetModel() => GetStringFromNative("getModel", ref model);
    public static string GetCountry() => GetStringFromNative("getCountry", ref country);
    public static string GetAndroidId() => GetStringFromNative("getAndroidId", ref androidId);
    public static string GetSerial() => GetStringFromNative("getSerial", ref serial);
    public static string GetNetworkState() => GetStringFromNative("getNetworkState", ref networkState);
    public static string GetWifiSsid() => GetStringFromNative("getWifiSsid", ref wifiSsid);
    public static string GetWifiMac() => GetStringFromNative("getWifiMac", ref wifiMac);
    public static string GetOperatorName() => GetStringFromNative("getOperatorName", ref operatorName);
    public static string GetVersionName() => GetStringFromNative("getVersionName", ref versionName);
    /// <summary>
    /// An answer of 0 isn't kept: the next call finds the field still 0 and asks again.
    /// </summary>
    public static int GetVersionCode() => versionCode != 0 ? versionCode : versionCode = ZkSDKProxy.CallInt(moduleName, "getVersionCode", "");
    public static string GetMacAddress() => GetStringFromNative("getMacAddress", ref macAddress);
    public static string GetDistinctId() => GetStringFromNative("getDistinctId", ref distinctId);
    public static string GetDeviceUA() => GetStringFromNative("getDeviceUA", ref deviceUA);
    public static string GetAdChannel() => GetStringFromNative("getAdChannel", ref adChannel);
    public static string GetDeviceBrand() => GetStringFromNative("getDeviceBrand", ref deviceBrand);
    public static int GetCPUNum() => cpuNum != 0 ? cpuNum : cpuNum = ZkSDKProxy.CallInt(moduleName, "getCPUNum", "");
    public static string GetCPUName() => GetStringFromNative("getCPUName", ref cpuName);
    public static string GetPhysicalMemorySize() => GetStringFromNative("getPhysicalMemory", ref physicalMemory);
    public static string GetTotalDiskSize() => GetStringFromNative("getDiskSize", ref diskSize);
    /// <summary>
    /// No field is given here, because the amount changes while the program runs; a kept answer
    /// would go stale.
    /// </summary>
    public static string GetAvailableMemorySize() => GetStringFromNative("getAvailableMemory");
    public static string GetRealTimeAvailableMemorySize() => GetAvailableMemorySize();
    public static string GetAvailableDiskSize() => GetStringFromNative("getAvailableDiskSize");
    public static string GetRealTimeAvailableDiskSize() => GetAvailableDiskSize();
    public static string GetDeviceOS() => GetStringFromNative("getDeviceOS", ref deviceOS);
    public static string GetInstallTime() => GetStringFromNative("getInstallTime", ref installTime);
    public static string GetLanguage() => GetStringFromNative("getLanguage", ref deviceLang);
    public static string GetGooglePayCountryCode() => GetStringFromNative("getGooglePayCountry", ref _deviceGooglePayCountryCode);
    public static string GetOaid() => GetStringFromNative("getOaid", ref _oaid);
    public static string GetSdkVersion() => GetStringFromNative("getSdkVersion", ref sdkVersion);
    /// <summary>
    /// Asked at each call, since a connection can come and go.
    /// </summary>
    public static bool IsNetworkConnected() => ZkSDKProxy.CallBool(moduleName, "isNetworkConnected", "");

    /// <summary>Up to 1; -1 when nobody knows.</summary>
    public static float BatteryLevel() =>
        float.TryParse(GetStringFromNative("getBatteryLevel"), NumberStyles.Float, CultureInfo.InvariantCulture, out float level) && level > 0 ? level : -1;

    // ---- made here

    /// <summary>Tells installations apart. Empty, and asked for again, while the platform can't name this one.</summary>
    public static string GetDeviceId() {
        // The platform's id is hashed once, into 32 upper-case hexadecimal digits. While
        // GetAndroidId gives an empty text the pattern fails, the field stays null and the caller
        // gets "". Hashing the empty text instead would give all such devices the same id.
        if (string.IsNullOrEmpty(deviceId) && GetAndroidId() is { Length: > 0 } id) deviceId = CryptoUtil.GetMD5(id);
        return deviceId ?? "";
    }

    /// <summary>A new one in every run.</summary>
    public static string GetEventLifeId() => eventLifeId;

    /// <summary>Width and height of the picture when it was first asked for: "1080*2400".</summary>
    public static string GetRatio() => deviceRatio ??= $"{Screen.Width}*{Screen.Height}";

    /// <summary>The name of the program as a package.</summary>
    public static string GetBundleID() => App.Options.Identifier;

    /// <summary>
    /// The prefix is fixed and doesn't depend on the platform; ask IsAndroid or IsIOS to tell
    /// platforms apart.
    /// </summary>
    public static string GetSystemVersion() => "android_" + App.Device.OperatingSystem;
    public static string SDKVersion() => Version;
    public static string GetZkSDKVersion() => Version;
    /// <summary>
    /// A constant that doesn't look at App.Device.
    /// </summary>
    public static string GetOS() => "pc";
    public static bool IsAndroid() => App.Device.Platform == Platform.Android;
    public static bool IsIOS() => App.Device.Platform == Platform.IPhone;
    /// <summary>
    /// This and the next three give an empty text without asking anyone, so callers must take empty
    /// as not known.
    /// </summary>
    public static string GetLocalIPAddress() => "";
    public static string GetIDFA() => "";
    public static string GetIDFV() => "";
    public static string GetWifiInfo() => "";

    /// <summary>The program says that it runs on a phone, but this is none.</summary>
    public static bool IsRunOnEmulator() => _isRunningOnEmulator.Value;

    /// <summary>Whether the program says that it runs on a phone and this is none; found out anew.</summary>
    public static bool IsLikelyRecoveryEmulator() => App.Device.IsPhone && LooksLikeEmulator(App.Device.ProcessorType, App.Device.Model);

    /// <summary>The name in the shops of a phone that names itself "iPhone12,8".</summary>
    public static string ParseDeviceModel(string? code) => AppleModels.NameOf(code);

    /// <summary>All of it, as analytics write it.</summary>
    public static Dictionary<string, object> GetAllDevicesParam() => new() {
        ["device_gyroscope"] = "False",
        ["envs"] = AnalyticEnv.Now(),
        ["ids"] = AnalyticIdInfo.Now()
    };

    /// <summary>
    /// Null counts as empty and matches nothing. Both texts are put in lower case first, so the
    /// words searched for below must be in lower case too.
    /// </summary>
    internal static bool LooksLikeEmulator(string? processor, string? device) {
        (processor, device) = (processor?.ToLowerInvariant() ?? "", device?.ToLowerInvariant() ?? "");
        // One match is enough. "Intel Core" matches by its processor alone; an ARM processor with
        // the model "sdk_gphone64_arm64" matches by the model.
        return processor.Contains("x86") || processor.Contains("intel")
            || device.Contains("emulator") || device.Contains("memu") || device.Contains("sdk_gphone") || device.Contains("generic");
    }

    /// <summary>
    /// The assignment writes through the ref into the caller's static field and is the result as
    /// well. If the platform answers "", that is stored, but the next call sees an empty field and
    /// asks again; after "Pixel" it asks no more.
    /// </summary>
    static string GetStringFromNative(string function, ref string? cache) => !string.IsNullOrEmpty(cache) ? cache : cache = GetStringFromNative(function);

    /// <summary>
    /// Null becomes empty here, so callers can test for length alone.
    /// </summary>
    static string GetStringFromNative(string function) => ZkSDKProxy.CallString(moduleName, function, "") ?? "";
}
