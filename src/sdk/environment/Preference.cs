namespace Zk;

/// <summary>Small texts that the platform keeps between runs.</summary>
public static class Preference {
    const string moduleName = "CommonSDK";

    public static void Save(string key, string? value) => ZkSDKImpl.Call(moduleName, "saveUserDefaults", SdkJson.Write(new { key, value }));

    /// <summary>The default when nothing is kept under the key.</summary>
    public static string? Get(string key, string? defaultValue) =>
        ZkSDKImpl.CallString(moduleName, "getUserDefaults", SdkJson.Write(new { key, defaultValue }));

    /// <summary>Keeps a secret, such as the token of a login, where only this user can read it.</summary>
    public static void SecuritySave(string key, string? value) =>
        ZkSDKImpl.Call(moduleName, "securitySaveUserDefaults", SdkJson.Write(new { key, value = value ?? "" }));

    /// <summary>Reads a secret.</summary>
    public static string? SecrurityGet(string key, string? defaultValue) =>
        ZkSDKImpl.CallString(moduleName, "securityGetUserDefaults", SdkJson.Write(new { key, defaultValue }));
}
