namespace Zk;

/// <summary>An answer on its way: which module and function it comes from, and the <see cref="ZkSDKBaseRet"/> as JSON.</summary>
sealed class ZkSDKNativeRet {
    public string? sdkId, funcName, data;

    public bool DataCheck() => sdkId != null && funcName != null && data != null;
}
