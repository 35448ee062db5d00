using System.Globalization;

/// <summary>Switches of the build, looked up by name.</summary>
public static class LauncherConfig {
    static readonly Dictionary<string, string> _buildConfig = [];

    /// <summary>The empty text when the key is missing.</summary>
    public static string GetBuildConfig(string key) => _buildConfig.GetValueOrDefault(key, "");

    /// <summary>The given value when the key is missing or its text doesn't fit.</summary>
    public static T GetBuildConfig<T>(string key, T missing) where T : IParsable<T> =>
        T.TryParse(GetBuildConfig(key), CultureInfo.InvariantCulture, out var value) ? value : missing;

    public static void UpdateBuildConfig(string key, string value) => _buildConfig[key] = value;
}
