using Engine;

namespace Zk;

/// <summary>The way to the modules of a platform. Each is named by its id, its functions by name, and their parameters are JSON.</summary>
public abstract class SDKBridge {
    /// <summary>Starts the platform. Its answers go to the scene object of that name.</summary>
    public abstract void InitSDK(string objectName, string data);
    /// <summary>Asks for something whose answer comes later.</summary>
    public abstract void Call(string moduleName, string functionName, string paramsJson);
    /// <summary>The same for every module of a type.</summary>
    public abstract void CallGroup(string sdkType, string functionName, string paramsJson);
    public abstract bool Callbool(string moduleName, string functionName, string paramsJson);
    public abstract int CallInt(string moduleName, string functionName, string paramsJson);
    public abstract string? CallString(string moduleName, string functionName, string paramsJson);
    /// <summary>A setting of the package; the empty text when it is missing.</summary>
    public abstract string GetConfigString(string configKey);

    public void EnableLog(bool enable) => Call("CommonSDK", "enableLog", SdkJson.Write(new { enableLog = enable }));

    public string Md5(string data) => CryptoUtil.GetMD5(data);
    public byte[] Base64Decode(string data) => CryptoUtil.Base64Decode(data);

    // Left to the program itself.
    public string Base64Encode(byte[] data) => "";
    public string ReadAssets(string path) => "";
    public string ReadFile(string fileName) => "";
    public string SaveFile(string fileName) => "";
    public void SaveUserDefaults(string key, string value) { }
    public string GetUserDefaults(string key, string def) => "";

    /// <summary>Opens a page in the platform's browser. What is given in extra wins.</summary>
    public void OpenWebview(string url, string title, Dictionary<string, string>? param, bool isPortrait) =>
        Call("CommonSDK", "openWebview", SdkJson.Write(new Dictionary<string, string> {
            ["url"] = url, ["title"] = title, ["isPortrait"] = isPortrait ? "true" : "false"
        }.MergeWith(param)));

    /// <summary>Opens a page in the system's browser.</summary>
    public void OpenBrowser(string url) => _ = App.OpenAddress(url);
}
