/*
 * Passes each call on to one SDKBridge, a DesktopSDKBridge unless another is put into m_bridge.
 * Calls to modules and groups go through Logged, which writes the log line and returns the bridge;
 * starting, settings and pages go to the bridge directly.
 */
namespace Zk;

/// <summary>Hands every call to the platform of this program. It works from the first use on; the log names calls, never their parameters.</summary>
static class ZkSDKImpl {
    internal static SDKBridge? m_bridge = new DesktopSDKBridge();

    /// <summary>
    /// Read anew for each call, so a replaced bridge counts from the next call on.
    /// </summary>
    static SDKBridge Bridge => m_bridge ?? throw new InvalidOperationException("Bridge not found");

    public static void InitSDK(string objectName, string data) => Bridge.InitSDK(objectName, data);

    public static void Call(string moduleName, string functionName, string paramsJson) =>
        Logged("Call", moduleName, functionName).Call(moduleName, functionName, paramsJson);
    /// <summary>
    /// On the desktop bridge a missing module gives 0 here, false from CallBool and null from
    /// CallString, while a module without the function throws by default.
    /// </summary>
    public static int CallInt(string moduleName, string functionName, string paramsJson) =>
        Logged("CallInt", moduleName, functionName).CallInt(moduleName, functionName, paramsJson);
    public static bool CallBool(string moduleName, string functionName, string paramsJson) =>
        Logged("CallBool", moduleName, functionName).Callbool(moduleName, functionName, paramsJson);
    public static string? CallString(string moduleName, string functionName, string paramsJson) =>
        Logged("CallString", moduleName, functionName).CallString(moduleName, functionName, paramsJson);
    public static void CallGroup(string sdkType, string functionName, string paramsJson) =>
        Logged("Call", sdkType, functionName).CallGroup(sdkType, functionName, paramsJson);

    public static string GetConfigString(string configKey) => Bridge.GetConfigString(configKey);
    public static void OpenWebview(string url, string title, Dictionary<string, string>? extra, bool isPortrait) =>
        Bridge.OpenWebview(url, title, extra, isPortrait);
    public static void OpenUrl(string url) => Bridge.OpenBrowser(url);

    /// <summary>
    /// The line is written before the bridge is fetched, so a call that fails for want of one is
    /// still in the log.
    /// </summary>
    static SDKBridge Logged(string call, string module, string function) {
        Log.D($"[ZkSDK.{call}] module:[{module}],func [{function}]");
        return Bridge;
    }
}
