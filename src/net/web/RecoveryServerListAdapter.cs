namespace Client.Net;

/// <summary>Says which addresses the game's own requests may go to, and answers some of them itself.</summary>
public static class RecoveryServerListAdapter {
    public const string JsonPrefix = "TQ5_RECOVERY_JSON:", GmtClientConfigPath = "/client/config";
    const string Scheme = "https://", OwnResponse = JsonPrefix + """{"code":0,"data":{}}""";

    public static string AuthLoginUrl => RegionalBootstrap.WebOrigin + "/sdk/login";
    public static string ServerListUrl => RegionalBootstrap.WebOrigin + "/serverlist/v2/168/serverlist.json?inline=true&force_refresh=true";

    /// <summary>The answer that needs no server; what follows the prefix isn't encrypted.</summary>
    public static bool TryGetResponse(string? path, out string? response) {
        bool isKnown = path != null && path.Contains(GmtClientConfigPath, StringComparison.OrdinalIgnoreCase);
        response = isKnown ? OwnResponse : null;
        return isKnown;
    }

    /// <summary>Whether the program itself gave this answer. The prefix alone doesn't tell: a server could write it, too.</summary>
    public static bool IsOwnResponse(string? response) => response == OwnResponse;

    /// <summary>The same for the tools of the game's masters.</summary>
    public static bool TryGetGmtResponse(string? path, out string? response) {
        response = path != GmtClientConfigPath ? null
            : """{"code":200,"data":{"features":{"show_open_id":false,"show_tip":false},"resources":{"tip_content":""}}}""";
        return response != null;
    }

    /// <summary>The list of servers, notices, and their pictures. Nothing else is asked for.</summary>
    public static bool IsAllowedNetworkGet(string? path, bool isBytes) {
        if (string.IsNullOrEmpty(path)) return false;
        return isBytes && RecoveryNotice_IsAllowedNoticeImageRequest(path)
            || RegionalBootstrap.NormalizeForGuard(path) == ServerListUrl || RecoveryNotice_IsAllowedNoticeRequest(path);
    }

    public static bool RecoveryNotice_IsAllowedNoticeImageRequest(string? url) =>
        RecoveryNotice_TryGetOwnedHttpsUri(RegionalBootstrap.NormalizeImageForGuard(url), RegionalBootstrap.ContentOrigin[Scheme.Length..], out _);

    public static bool RecoveryNotice_IsAllowedNoticeRequest(string? url) =>
        RecoveryNotice_TryGetOwnedHttpsUri(RegionalBootstrap.NormalizeForGuard(url), RegionalBootstrap.WebOrigin[Scheme.Length..], out var uri)
            && RecoveryNotice_IsNoticePath(uri!.AbsolutePath);

    public static bool RecoveryNotice_IsNoticePath(string? path) =>
        RecoveryNotice_HasSafeUrlCharacters(path) && path!.Split('?')[0] is "/notice-list" or "/notice-detail";

    public static bool RecoveryNotice_HasSafeUrlCharacters(string? value) =>
        !string.IsNullOrEmpty(value) && !value.Any(static c => char.IsControl(c) || char.IsWhiteSpace(c) || c is '#' or '\\');

    /// <summary>An address at this host that is written exactly as it is meant.</summary>
    public static bool RecoveryNotice_TryGetOwnedHttpsUri(string? url, string host, out Uri? uri) {
        uri = null;
        if (!RecoveryNotice_HasSafeUrlCharacters(url) || !url!.StartsWith(Scheme, StringComparison.OrdinalIgnoreCase)) return false;
        if (!Uri.TryCreate(url, UriKind.Absolute, out uri) || !uri.IsWellFormedOriginalString()) return false;
        if (uri.Scheme != "https" || uri.Port != 443 || !Same(uri.Host, host) || uri.UserInfo.Length > 0 || uri.Fragment.Length > 0) return false;
        int path = url.IndexOf('/', Scheme.Length);
        if (path < 0) return false;
        string authority = url[Scheme.Length..path];
        return (Same(authority, host) || Same(authority, host + ":443")) && url[path..].Split('?')[0] == uri.AbsolutePath;

        static bool Same(string a, string b) => a.Equals(b, StringComparison.OrdinalIgnoreCase);
    }
}
