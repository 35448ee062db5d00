using System.Collections.Concurrent;
using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text.Json;
using Engine;

namespace Client.Content;

/// <summary>Switches of the build, looked up by name.</summary>
public static class LauncherConfig {
    static readonly ConditionalWeakTable<AppOptions, ConcurrentDictionary<string, string>> _buildConfig = [];      // of each run

    /// <summary>The player goes on with the content that is there.</summary>
    public static bool SkipUpdate;

    public static string ChannelName => GetBuildConfig("Channel");
    public static string ZoneName => GetBuildConfig("ZoneCode");
    public static bool UseHttpDns => GetBuildConfig("use_http_dns", false);
    public static bool EnableLocalLuaHotfix => GetBuildConfig("enable_local_luahotfix", false);
    public static bool EnableUpdate => !SkipUpdate && GetBuildConfig("enable_update", true);

    /// <summary>Every package came with the program.</summary>
    public static bool FullAssets => GetBuildConfig("full_assets", false);

    /// <summary>Takes over the settings of this build: the members of a JSON file beside the content, if there is one.</summary>
    public static void LoadLocalBuildConfig() {
        string file = Path.Combine(Folders.Shipped, "Tq5BuildSetting.json");
        if (!File.Exists(file)) return;
        try {
            using var json = Json.Parse(File.ReadAllText(file));
            foreach (var member in json.RootElement.EnumerateObject()) UpdateBuildConfig(member.Name, member.Value.ToString());
        } catch (Exception e) when (e is IOException or JsonException or InvalidOperationException) { Log.Error($"{file}: {e.Message}"); }
    }

    /// <summary>The empty text when the key is missing.</summary>
    public static string GetBuildConfig(string key) => _buildConfig.GetOrCreateValue(App.Options).GetValueOrDefault(key, "");

    /// <summary>The given value when the key is missing or its text doesn't fit.</summary>
    public static T GetBuildConfig<T>(string key, T missing) where T : IParsable<T> =>
        T.TryParse(GetBuildConfig(key), CultureInfo.InvariantCulture, out var value) ? value : missing;

    public static void UpdateBuildConfig(string key, string value) => _buildConfig.GetOrCreateValue(App.Options)[key] = value;
}
