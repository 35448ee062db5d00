/*
 * Passes requests to watch battery or network to the common module and turns its answers into
 * typed events. The answers arrive in OnSDKCallback, either through the receivers registered here
 * or from a caller elsewhere. News of the network also goes to ZkSDKRegionAgreement, after the
 * event.
 */
using Engine;
using Zk.Privacy;

namespace Zk;

/// <summary>News of battery and network, once somebody has asked the platform to watch them.</summary>
public static class DeviceExtension {
    const string TAG = "DeviceExtension", moduleName = "CommonSDK";

    // Once all services have started, their common receiver brings the same news.
    static DeviceExtension() {
        // Runs before the first use of a static member, so the receivers are in place before a
        // request made here goes out. They are registered by function; ZkSDKProxy prefers a
        // receiver registered for the module, and then doesn't ask these.
        foreach (string function in (ReadOnlySpan<string>)["OnBatteryStateChanged", "OnNetworkStateChanged"])
            ZkSDKProxy.RegisterCallback(function, new Receiver());
    }

    public static event OnZkSDKRetEventHandler<BatteryState>? OnBatteryStateChanged;
    public static event OnZkSDKRetEventHandler<NetworkState>? OnNetworkTypeChanged;

    public static void RegisterBatteryMonitor() => ZkSDKProxy.Call(moduleName, "registerBatteryMonitor", "");
    public static void UnRegisterBatteryMonitor() => ZkSDKProxy.Call(moduleName, "unRegisterBatteryMonitor", "");
    public static void RegisterNetworkMonitor() => ZkSDKProxy.Call(moduleName, "registerNetworkMonitor", "");
    public static void UnRegisterNetworkMonitor() => ZkSDKProxy.Call(moduleName, "unRegisterNetworkMonitor", "");

    /// <summary>Takes what the platform's common module tells.</summary>
    public static void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        // The parameter hides the constant of the same name, hence the class name in front.
        if (moduleName != DeviceExtension.moduleName) return;
        try {
            if (functionName == "OnBatteryStateChanged") OnBatteryStateChanged.Tell(SdkJson.Read<BatteryState>(result.data ?? ""));
            else if (functionName == "OnNetworkStateChanged") {
                // The data must be an object of whole numbers with a "type". If it is missing, the
                // indexer throws, the error is logged below, and neither the event nor the
                // agreement hears of the change.
                int type = SdkJson.Read<Dictionary<string, int>>(result.data ?? "")!["type"];
                OnNetworkTypeChanged.Tell((NetworkState)type);
                ZkSDKRegionAgreement.CheckNetWorkStatusChange(type);
            }
        } catch (Exception e) { Log.E(TAG, "error info : " + e); }
    }

    sealed class Receiver : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnSDKCallback(moduleName, functionName, result);
    }
}
