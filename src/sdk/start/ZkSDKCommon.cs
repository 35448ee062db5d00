using Client.Base;

namespace Zk;

/// <summary>Pages of the customer service, and tests of the connection.</summary>
public static class ZkSDKCommon {
    static readonly CommonCallback callback = new();

    /// <summary>From now on the news of battery and network reach those who wait for them.</summary>
    public static void Init() => ZkSDKProxy.RegisterCallback("CommonSDK", callback);

    public static void OpenCustomService() => StandIn.Answer("The customer service", 0);
    public static void OpenQuestionnaire(string url, string questId, string ext) => StandIn.Answer("The customer service", 0);

    /// <summary>Follows the way to a host.</summary>
    public static void Trace(string url) => StandIn.Answer("Tests of the way to a host", 0);

    public static void OnCommonSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => DeviceExtension.OnSDKCallback(moduleName, functionName, result);

    sealed class CommonCallback : ISDKCallback {
        public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnCommonSDKCallback(moduleName, functionName, result);
    }
}
