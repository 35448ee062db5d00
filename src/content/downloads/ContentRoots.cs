using Engine.Assets;

namespace Client.Content;

/// <summary>
/// Where the delivery network begins: its servers, which the build setting "content_server" names with blanks between them,
/// and the folder of this build's region there. Plain http is only for a server on this machine.
/// </summary>
public static class ContentRoots {
    const string BasePath = "/android/rodavadezov2689684/", FeedName = "clientconfig.json";

    /// <summary>"na" or "asia", as this build says.</summary>
    public static string Region => (Asset.BuiltIn<TextAsset>("RodavadEzovCdnRegion")?.Text.Trim().ToLowerInvariant() ?? "na") switch {
        "na" => "na",
        "asia" => "asia",
        _ => throw new InvalidOperationException("Unsupported Android CDN region")
    };

    /// <summary>In the order they are tried; each ends with "/".</summary>
    public static List<string> Of(string region) {
        string folder = region switch { "na" => "na/", "asia" => "test54/", _ => throw new ArgumentException("Unsupported Android CDN region", nameof(region)) };
        var roots = new List<string>();
        foreach (string server in LauncherConfig.GetBuildConfig("content_server").Split(' ', StringSplitOptions.RemoveEmptyEntries)) {
            if (Uri.TryCreate(server, UriKind.Absolute, out var address) && (address.Scheme == Uri.UriSchemeHttps || address.Scheme == Uri.UriSchemeHttp && address.IsLoopback))
                roots.Add(server.TrimEnd('/') + BasePath + folder);
            else AssetLogger.ReleaseLogError($"[ContentRoots] {server} is passed over: content comes by https only");
        }
        return roots;
    }

    /// <summary>Where each root says what is new.</summary>
    public static List<string> ConfigUrls {
        get {
            string region = Region;
            return Of(region).ConvertAll(root => region == "na" ? $"{root.TrimEnd('/')}-full-en-r1/{FeedName}" : root + FeedName);
        }
    }

    /// <summary>The first root, without "/" at its end; empty when no server is set.</summary>
    public static string Fallback => Of(Region).FirstOrDefault("").TrimEnd('/');
}
