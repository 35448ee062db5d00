using System.Globalization;
using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using Engine.Assets;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

// Where the feed comes from, and what it has to say to be accepted.
public static partial class AndroidQaCdnUpdates {
    internal const string Schema = "tq5-android-cdn/v1";
    internal const int Revision = 2689684;
    const string Older = "Stale feed would downgrade the installed patch";

    /// <summary>Says which content a game came with, to servers that have patches for several releases.</summary>
    internal const string BaseHeader = "Base-Tree";

    static string RevisionText => Revision.ToString(CultureInfo.InvariantCulture);

    static readonly HashSet<string> settings = ["latest_version", "cdn_list", "enable_update", "FirstDownloadDynamicRes"];

    /// <summary>"na" or "asia", as the built-in text "RodavadEzovCdnRegion" says; "na" without it.</summary>
    public static string Region =>
        Asset.BuiltIn<TextAsset>("RodavadEzovCdnRegion")?.Text.Trim().ToLowerInvariant() switch {
            null or "na" => "na",
            "asia" => "asia",
            _ => throw new InvalidOperationException("Unsupported Android CDN region")
        };

    /// <summary>Where content may come from, each with "/" at its end.</summary>
    public static List<string> ContentRoots(string region) {
        string folder = FolderOf(region);
        var servers = LauncherConfig.ContentServers.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        return [.. servers.Where(IsSafe).Select(server => $"{server.TrimEnd('/')}/{folder}")];
    }

    /// <summary>Below a server; with "/" at its end.</summary>
    internal static string FolderOf(string region) => region switch {
        "na" => $"android/rodavadezov{Revision}/na/",
        "asia" => $"android/rodavadezov{Revision}/test54/",
        _ => throw new ArgumentException("Unsupported Android CDN region", nameof(region))
    };

    /// <summary>The feed that belongs to a content root.</summary>
    internal static string FeedOf(string root, string region) =>
        region == "na" ? root.TrimEnd('/') + "-full-en-r1/clientconfig.json" : root + "clientconfig.json";

    // Without encryption only from this machine, for whoever develops.
    static bool IsSafe(string server) {
        if (Uri.TryCreate(server, UriKind.Absolute, out var address) && (address.Scheme == "https" || address.Scheme == "http" && address.IsLoopback))
            return true;
        Log.Error($"[AndroidCdnUpdate] {server} is left out: a content server begins with https://");
        return false;
    }

    public static List<string> ActiveRoots(string region) => ContentRoots(region);

    /// <summary>Where the feed is asked for, one address after the other.</summary>
    public static List<string> ConfigUrls {
        get {
            string region = Region;
            return [.. ContentRoots(region).Select(root => FeedOf(root, region))];
        }
    }

    /// <summary>Where files come from as long as no feed names a place; without "/" at its end, and empty when no server is set.</summary>
    public static string FallbackContentRoot {
        get {
            try { return ContentRoots(Region).FirstOrDefault("").TrimEnd('/'); } catch (InvalidOperationException e) {
                Log.Error("[AndroidCdnUpdate] " + e.Message);       // the game does without
                return "";
            }
        }
    }

    /// <summary>A feed may name places from where it lies itself, so that it is right wherever it is offered. Gives it with whole addresses.</summary>
    internal static string WithPlaces(string feed, string address) {
        try {
            var all = JsonNode.Parse(feed);
            if (all?["data"]?["client_config"]?["cdn_list"] is not JsonArray places) return feed;
            string server = address[..address.IndexOf('/', address.IndexOf("://", StringComparison.Ordinal) + 3)];     // as the settings write it
            foreach (var place in places)
                if ((string?)place?["cdn_url"] is { Length: > 0 } url && Uri.TryCreate(url, UriKind.Relative, out var from))
                    place["cdn_url"] = server + new Uri(new(address), from).AbsolutePath;
            return all.ToJsonString();
        } catch (Exception e) when (e is JsonException or InvalidOperationException or ArgumentException or FormatException) {
            return feed;                                // the check says why
        }
    }

    /// <summary>The feed is for this program and its content, and asks for nothing but an update. The reason says what is wrong with it.</summary>
    public static bool Validate(string json, string region, string expectedBaseTree, string installedVersion, out string reason) {
        try {
            using var feed = JsonDocument.Parse(json);
            reason = FindFault(feed.RootElement, region, expectedBaseTree, installedVersion);
        } catch (Exception e) when (e is JsonException or InvalidOperationException or ArgumentException) { reason = e.Message; }
        return reason.Length == 0;
    }

    static string FindFault(JsonElement feed, string region, string expectedBaseTree, string installedVersion) {
        if (TextOf(feed, "schema") != Schema || TextOf(feed, "region") != region || TextOf(feed, "platform") != "android"
            || TextOf(feed, "application_identifier") != App.Options.Identifier || Member(feed, "resource_revision")?.GetRawText() != RevisionText
            || expectedBaseTree is not { Length: 64 } || TextOf(feed, "base_tree_sha256") != expectedBaseTree)
            return "Android channel or installed base does not match";

        if (Member(feed, "data") is not { } data || Member(data, "client_config") is not { ValueKind: JsonValueKind.Object } config
            || !LauncherUtils.ParseVersion(TextOf(config, "latest_version"), out uint major, out uint minor, out uint patch) || (major, minor) != (1, 1))
            return "Incompatible Android engine or game version";
        if (LauncherUtils.ParseVersion(installedVersion, out uint ownMajor, out uint ownMinor, out uint ownPatch)
            && (ownMajor, ownMinor) == (major, minor) && ownPatch > patch || PatchManifestRuntime.IsOutdated(patch))
            return Older;
        if (Member(config, "FirstDownloadDynamicRes") is { } first && (first.ValueKind != JsonValueKind.String || first.GetString() != "all"))
            return "This complete-art channel requires the full patch before login";

        if (Member(config, "cdn_list") is not { ValueKind: JsonValueKind.Array } places || places.GetArrayLength() == 0) return "No Android CDN content origin";
        var roots = ContentRoots(region);
        foreach (var place in places.EnumerateArray())
            if (TextOf(place, "cdn_url") is not { Length: > 0 } address || !roots.Contains(address.TrimEnd('/') + "/"))
                return "Content origin is outside the selected Android region";

        if (region == "na") {
            if (Member(config, "DM_EnableMultiRange") is { ValueKind: not JsonValueKind.False }) return "Unsupported NA multi-range setting";
            if (Member(config, "DM_MaxMultiRangeCount") is { } count && count.GetRawText() != "1") return "Unsupported NA range count";
        }
        foreach (var setting in config.EnumerateObject())
            if (!settings.Contains(setting.Name) && !(region == "na" && setting.Name is "DM_EnableMultiRange" or "DM_MaxMultiRangeCount"))
                return "Client configuration contains a non-update setting";
        return "";
    }

    static JsonElement? Member(JsonElement of, string name) => of.ValueKind == JsonValueKind.Object && of.TryGetProperty(name, out var value) ? value : null;
    static string? TextOf(JsonElement of, string name) => Member(of, name) is { ValueKind: JsonValueKind.String } text ? text.GetString() : null;

    static string? LatestVersionIn(string feed) {
        using var json = JsonDocument.Parse(feed);      // it was accepted before
        return json.RootElement.GetProperty("data").GetProperty("client_config").GetProperty("latest_version").GetString();
    }
}
