using Client.Base;

namespace Zk;

/// <summary>Short ways to ask the platform's services. Main thread; so is every answer.</summary>
public static class ZkHttp {
    public static void Get(string url, Dictionary<string, string>? header, Action<AsyncResult>? complete) => Fail(complete);
    public static void Post(string url, Dictionary<string, string> param, Action<AsyncResult>? complete) => Fail(complete);
    public static void Post(string url, Dictionary<string, string> param, string token, Action<AsyncResult>? complete) => Fail(complete);
    public static void Post(string url, Dictionary<string, string> header, Dictionary<string, string> param, Action<AsyncResult>? complete) => Fail(complete);
    public static void PostRaw(string url, Dictionary<string, string> header, byte[] data, Action<AsyncResult>? complete, bool isNeedReport = true) => Fail(complete);

    /// <summary>What most forms tell of the device.</summary>
    public static Dictionary<string, string> GetDeviceCommonParam() => new() {
        ["device_os"] = DeviceTools.GetSystemVersion(), ["bundle_id"] = DeviceTools.GetBundleID(), ["device_net"] = DeviceTools.GetNetworkState(), ["device_ua"] = DeviceTools.GetDeviceUA(),
        ["device_ratio"] = DeviceTools.GetRatio(), ["device_carrier"] = DeviceTools.GetOperatorName(), ["android_id"] = DeviceTools.GetAndroidId(), ["device_serial"] = DeviceTools.GetSerial()
    };

    public static string DictionaryToString(object keyValues) => SdkJson.Write(keyValues);

    static void Fail(Action<AsyncResult>? complete) => complete?.Invoke(StandIn.Answer("Requests of the platform's services", new AsyncResult(ResultCode.ERROR, LanguageManager.Instance.NetworkError(), "")));
}
