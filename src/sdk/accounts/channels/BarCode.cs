using Engine;

namespace Zk;

/// <summary>Reads a QR code with the platform's camera.</summary>
public static class BarCode {
    const string _sdkid = "BarCodeSDK", Function = "showBarCode";

    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? BarCodeResultEvent;

    static BarCode() => ZkSDKProxy.RegisterCallback(_sdkid, new BarCodeCallback());

    public static void ShowBarCode() => ZkSDKProxy.Call(_sdkid, Function, "{}");

    static void OnSDKCallback(string functionName, ZkSDKBaseRet result) {
        Log.I("BarCode Result", $"OnSDKCallback() sdkId:{_sdkid}, functionName:{functionName} result:{result.code}");
        if (functionName == Function) BarCodeResultEvent.Tell(result);
    }

    sealed class BarCodeCallback : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnSDKCallback(functionName, result);
    }
}
