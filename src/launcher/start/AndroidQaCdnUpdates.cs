using System.Collections;
using System.Text.Json;
using Engine;

/// <summary>The delivery feed, which says what version is out there. Here it is a file beside the content; without it, the installed version is the newest.</summary>
public static class AndroidQaCdnUpdates {
    const string FeedName = "delivery-feed.json";

    /// <summary>The feed as it was delivered; none before <see cref="Prepare"/> has succeeded.</summary>
    public static string? PreparedConfig { get; private set; }

    /// <summary>How the last attempt went, for the player.</summary>
    public static string LastResult { get; private set; } = "";

    public static IEnumerator Prepare() {
        PreparedConfig = null;
        string file = Path.Combine(Folders.Shipped, FeedName);
        try {
            string feed = File.Exists(file) ? File.ReadAllText(file) : FeedOf(GameVersionProxy.LocalVersion());
            if (VersionIn(feed) == null) LastResult = $"{FeedName} names no version";
            else (PreparedConfig, LastResult) = (feed, "The update feed was read");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { LastResult = e.Message; }
        yield break;
    }

    /// <summary>Same engine and game, and at least the patch that the feed asks for.</summary>
    public static bool IsPreparedVersionInstalled(string installedVersion) =>
        PreparedConfig != null
        && LauncherUtils.ParseVersion(VersionIn(PreparedConfig), out uint engine, out uint game, out uint patch)
        && LauncherUtils.ParseVersion(installedVersion, out uint ownEngine, out uint ownGame, out uint ownPatch)
        && (engine, game) == (ownEngine, ownGame) && ownPatch >= patch;

    static string FeedOf(string version) => "{\"data\":{\"client_config\":{\"latest_version\":\"" + version + "\"}}}";

    static string? VersionIn(string feed) {
        try {
            using var json = JsonDocument.Parse(feed);
            return json.RootElement.GetProperty("data").GetProperty("client_config").GetProperty("latest_version").GetString();
        } catch (Exception e) when (e is JsonException or KeyNotFoundException or InvalidOperationException) { return null; }
    }
}
