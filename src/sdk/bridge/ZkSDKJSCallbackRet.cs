namespace Zk;

/// <summary>What a page in the platform's browser tells the program.</summary>
public sealed class ZkSDKJSCallbackRet {
    public string? funcName, data;
}
