namespace Zk;

/// <summary>The module that knows a device again. It is used only where the package asks for it.</summary>
public sealed class ShuMei : ISDKCallback {
    const string TAG = "ShuMei", SdkId = "ShuMeiSDK";

    static readonly ShuMei _shuMei = new();

    /// <summary>The number that the module has given to this device; empty until then.</summary>
    public static string? ShuMeDeviceId { get; private set; } = "";

    public static void Init() {
        if (!PackageConfigManager.IsEnableShuMei()) return;
        ZkSDKProxy.RegisterCallback("OnGetDeviceId", _shuMei);
        ZkSDKProxy.Call(SdkId, "init", SdkJson.Write(new { url = Router.ShuMeiUrl, configUrl = Router.ShuMeiConfigUrl }));
    }

    public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) { if (functionName == "OnGetDeviceId") OnGetDeviceId(result); }

    public static void OnGetDeviceId(ZkSDKBaseRet result) {
        Log.D(TAG, "receive shumei device info : " + result.data);
        ShuMeDeviceId = result.data;
    }
}
