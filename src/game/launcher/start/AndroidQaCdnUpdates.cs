using System.Collections;
using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Net;

namespace Client.Game;

/// <summary>
/// The delivery feed, which says what version is out there: a file on the content server, or beside the content when no
/// server is set. Without that file, the installed version is the newest.
/// </summary>
public static class AndroidQaCdnUpdates {
    const string FeedName = "delivery-feed.json";
    const int NotFound = 404;

    /// <summary>The feed as it was delivered; none before <see cref="Prepare"/> has succeeded.</summary>
    public static string? PreparedConfig { get; private set; }

    /// <summary>How the last attempt went, for the player.</summary>
    public static string LastResult => s_result.Shown;
    static StartText s_result = "";

    public static IEnumerator Prepare() {
        PreparedConfig = null;
        string server = LauncherConfig.GetBuildConfig("content_server").TrimEnd('/');
        string? feed = null;
        if (server.Length > 0) {
            using var request = new WebRequest($"{server}/{FeedName}") { TimeoutSeconds = 10 };
            request.Send();
            yield return request;
            if (request.Succeeded) feed = request.Text;
            else if (request.Status != NotFound) {
                Fail(new("The update server {0} can't be reached. Check your connection, or play with what is installed.", server));
                yield break;
            }
        } else feed = ReadShipped();
        if (VersionIn(feed ??= FeedOf(GameVersionProxy.LocalVersion())) == null) Fail("The update server names no version. Try again later, or play with what is installed.");
        else (PreparedConfig, s_result) = (feed, "The update feed was read");
    }

    static void Fail(StartText why) {
        s_result = why;
        Log.Warning($"[AndroidCdnUpdate] {why}");
    }

    static string? ReadShipped() {
        string file = Path.Combine(Folders.Shipped, FeedName);
        try { return File.Exists(file) ? File.ReadAllText(file) : null; }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return e.Message; }      // no feed, as it will be told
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
            using var json = Json.Parse(feed);
            return json.RootElement.GetProperty("data").GetProperty("client_config").GetProperty("latest_version").GetString();
        } catch (Exception e) when (e is JsonException or KeyNotFoundException or InvalidOperationException) { return null; }
    }
}
