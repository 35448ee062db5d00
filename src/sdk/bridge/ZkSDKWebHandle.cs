using Engine;

namespace Zk;

/// <summary>What pages in the platform's browser tell the program.</summary>
public static class ZkSDKWebHandle {
    /// <summary>The player has closed the page.</summary>
    public const string Closed = "pageClosed";

    /// <summary>There is no browser that could show the page.</summary>
    public const string Unopened = "pageUnopened";

    static readonly WebviewCallback callback = new();

    static ZkSDKWebHandle() => ZkSDKProxy.RegisterCallback("OnRecieveJSCallback", callback);

    public static event OnZkSDKRetEventHandler<ZkSDKJSCallbackRet>? OnMessageRetEvent;

    public static void OnRecieveJSCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        var message = SdkJson.ReadTexts(result.data ?? "");
        OnMessageRetEvent.Tell(new() { funcName = message["funcName"] ?? "", data = message["data"] ?? "", page = message.GetValueOrDefault("page") });
    }

    sealed class WebviewCallback : ISDKCallback {
        public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnRecieveJSCallback(moduleName, functionName, result);
    }
}
