using Engine;
using Engine.Assets;

namespace Zk;

/// <summary>Settings that come with a build. A file beside its content replaces the one of the program.</summary>
static class SdkResources {
    /// <summary>
    /// What is in "ZkSDK/ZkSDKConfig", say; none when there is neither a file nor an asset of that name. Throws a JsonException that names the file.
    /// </summary>
    public static T? Read<T>(string name) where T : class {
        string file = Path.Combine(Folders.Shipped, name + ".json");
        string? text = File.Exists(file) ? File.ReadAllText(file) : Asset.BuiltIn<TextAsset>(name)?.Text;
        return string.IsNullOrEmpty(text) ? null : SdkJson.ReadSettings<T>(text, name + ".json");
    }
}
