using Engine;
using Engine.Assets;

namespace Client.Game;

/// <summary>How the program loads code and content on one platform.</summary>
[Stored]
public sealed partial class AssetSettingItem {
    public string FTPPath = "", VersionPath = "";
    public bool UseLocalCode, UseResources;
}

[Stored]
public sealed partial class AssetSettingKeyAndValue {
    public string key = "";
    public AssetSettingItem value = new();
}

/// <summary>How assets are loaded, for each platform by its name.</summary>
public sealed partial class AssetLoadingSetting : Asset {
    /// <summary>The first entry of a name counts.</summary>
    [Stored] public List<AssetSettingKeyAndValue> settings = [
        .. new[] { "Editor", nameof(Platform.Android), nameof(Platform.Windows), nameof(Platform.IPhone), nameof(Platform.Linux), nameof(Platform.MacOS) }
            .Select(static name => new AssetSettingKeyAndValue { key = name })
    ];

    /// <summary>That of the running platform.</summary>
    public AssetSettingItem? GetPlatformSetting() => GetPlatformSetting(App.Device.Platform.ToString());

    /// <summary>None, with an error in the log, when there is no such entry.</summary>
    public AssetSettingItem? GetPlatformSetting(string platform) {
        if (Find(platform) is { } item) return item;
        Log.Error($"未找到{platform}的配置");
        return null;
    }

    /// <summary>Writes an entry that is there. Its version path stays.</summary>
    public void SetItem(string platform, AssetSettingItem item) {
        if (Find(platform) is { } own) (own.FTPPath, own.UseLocalCode, own.UseResources) = (item.FTPPath, item.UseLocalCode, item.UseResources);
    }

    AssetSettingItem? Find(string platform) => settings.Find(entry => entry.key == platform)?.value;
}
