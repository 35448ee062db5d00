namespace Zk;

/// <summary>Takes answers of the platform's modules, on the main thread.</summary>
public interface ISDKCallback {
    void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result);
}
