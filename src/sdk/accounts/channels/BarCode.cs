/*
 * Opens the platform's scanner through ZkSDKProxy and passes its result to whoever listens to
 * BarCodeResultEvent. A result isn't tied to one call, so listeners unsubscribe themselves once
 * they have theirs.
 */
using Engine;

namespace Zk;

/// <summary>Reads a QR code with the platform's camera.</summary>
public static class BarCode {
    internal const string SDKID = "BarCodeSDK";
    const string Function = "showBarCode";

    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? BarCodeResultEvent;

    /// <summary>
    /// Runs before the event or ShowBarCode is first used; reading the constant SDKID doesn't
    /// trigger it.
    /// </summary>
    static BarCode() => ZkSDKProxy.RegisterCallback(SDKID, new BarCodeCallback());

    public static void ShowBarCode() => ZkSDKProxy.Call(SDKID, Function, "{}");

    static void OnSDKCallback(string functionName, ZkSDKBaseRet result) {
        Log.I("BarCode Result", $"OnSDKCallback() sdkId:{SDKID}, functionName:{functionName} result:{result.code}");
        if (functionName == Function) BarCodeResultEvent.Tell(result);
    }

    sealed class BarCodeCallback : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnSDKCallback(functionName, result);
    }
}
