namespace Client.Content;

/// <summary>How script patches are fetched and kept, as the start of the game has said.</summary>
public static class LuaHotfixConfig {
    static List<string>? _cdnUrls;

    public static string ZoneName { get; private set; } = "";
    public static string ChannelName { get; private set; } = "";
    public static bool UseHttpDns { get; private set; }

    /// <summary>Patches are kept, for a start without a server.</summary>
    public static bool EnableLocalHotfix { get; private set; }

    internal static void Set(string zoneName, string channelName, bool useHttpDns, List<string>? cdnUrls, bool enableLocalHotfix) =>
        (ZoneName, ChannelName, UseHttpDns, _cdnUrls, EnableLocalHotfix) = (zoneName, channelName, useHttpDns, cdnUrls, enableLocalHotfix);

    /// <summary>The servers in the order they are asked. Before they were set, the first that the build names.</summary>
    public static List<string> GetCdnUrls() {
        if (_cdnUrls != null) return _cdnUrls;
        LuaHotfixLogger.LogError("GetCdnUrls is null, return default cdn urls", true);
        return [$"{AndroidQaCdnUpdates.FallbackContentRoot}/{LauncherConfig.ZoneName}"];
    }
}
