using Engine;
using Engine.Assets;

namespace Zk;

/// <summary>Settings that come with a build. A file beside its content replaces the one of the program.</summary>
static class SdkResources {
    /// <summary>The text of "ZkSDK/ZkSDKConfig", say; none when there is neither a file nor an asset of that name.</summary>
    public static string? Text(string name) {
        string file = Path.Combine(Folders.Shipped, name + ".json");
        return File.Exists(file) ? File.ReadAllText(file) : Asset.BuiltIn<TextAsset>(name)?.Text;
    }
}
