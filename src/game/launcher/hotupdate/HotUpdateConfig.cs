using System.Globalization;
using Client.Content;

namespace Vexmoor.Tidecore;

/// <summary>
/// Settings of code updates: those of the build,
/// and on top of them what the delivery network sent to this part of the program alone. Main thread.
/// </summary>
public static class HotUpdateConfig {
    static Dictionary<string, string>? _buildConfig;

    public static string ChannelName => GetBuildConfig("Channel");
    public static string ZoneName => GetBuildConfig("ZoneCode");

    /// <summary>The empty text when nobody has set it.</summary>
    public static string GetBuildConfig(string key) => _buildConfig?.GetValueOrDefault(key) ?? LauncherConfig.GetBuildConfig(key);

    /// <summary>False, and nothing changes, for a text that isn't a JSON object.</summary>
    public static bool SetBuildConfig(string content) {
        var values = new Dictionary<string, string>();
        if (!TryParseJsonToDict(content, values)) return false;
        _buildConfig ??= [];
        foreach (var (key, value) in values) _buildConfig[key] = value;
        return true;
    }

    public static bool TryParseJsonToDict(string json, Dictionary<string, string> dict) => LauncherConfig.TryParseJsonToDict(json, dict);

    /// <summary>Where the network says which version there is.</summary>
    public static List<string> BuildConfigUrl => [
        .. GetBuildConfig("client_config").Split(';', StringSplitOptions.RemoveEmptyEntries)
            .Select(static root => $"{root}/{ZoneName}/{ChannelName}/clientconfig.json?inline=true".TrimEnd())
    ];

    /// <summary>The folder of a version, below each server.</summary>
    public static string GetVersionBaseCDN(uint hotUpdateVersion, uint mainVersion) => GetVersionBaseCDN(hotUpdateVersion, mainVersion, ZoneName);

    internal static string GetVersionBaseCDN(uint hotUpdateVersion, uint mainVersion, string zone) =>
        string.Create(CultureInfo.InvariantCulture, $"{zone}/hotfix/{hotUpdateVersion}/{GetPlatformName()}/{mainVersion}");

    /// <summary>Assemblies run on every desktop, so that Linux takes those of Windows.</summary>
    public static string GetPlatformName() => IsMacOS ? "StandaloneOSX" : IsAndroid ? "Android" : IsIOS ? "iOS" : "StandaloneWindows64";

    public static bool IsAndroid => OperatingSystem.IsAndroid();
    public static bool IsIOS => OperatingSystem.IsIOS();
    public static bool IsWindows => OperatingSystem.IsWindows();
    public static bool IsMacOS => OperatingSystem.IsMacOS();
}
