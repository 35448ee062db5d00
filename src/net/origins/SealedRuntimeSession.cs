using System.Collections;
using Engine;
using Engine.Net;

namespace Client.Net;

/// <summary>Knows all places of the operator's services, and moves requests from one to another.</summary>
public sealed class SealedRuntimeSession {
    readonly EngineOriginPreflight preflight;
    readonly string primary;
    readonly List<string> ownedOrigins;

    public SealedRuntimeSession(string region, string primaryOrigin, IEnumerable<string> imageOrigins) {
        primary = primaryOrigin;
        preflight = new(region, primaryOrigin);
        var images = imageOrigins.Where(static o => !string.IsNullOrEmpty(o));
        ownedOrigins = [.. EngineOriginPreflight.CompiledOrigins(region, primaryOrigin).Concat(images).Distinct()];
    }

    /// <summary>Whether an address lies at this place, and not at one that only begins with the same letters.</summary>
    public static bool MatchesOrigin(string url, string origin) =>
        url.StartsWith(origin, StringComparison.Ordinal) && (url.Length == origin.Length || url[origin.Length] is '/' or '?' or '#');

    /// <summary>An address of the operator at the place that is used now; any other stays.</summary>
    public string? RewriteUrl(string? url) => Move(url, preflight.CurrentOrigin);

    /// <summary>An address of the operator as it would be at the usual place, for lists of what is allowed.</summary>
    public string? NormalizeForGuard(string? url, string? legacyOrigin = null) {
        legacyOrigin ??= primary;
        if (url == null || !ownedOrigins.Contains(legacyOrigin)) return url;
        return MatchesOrigin(url, preflight.CurrentOrigin) ? legacyOrigin + url[preflight.CurrentOrigin.Length..] : Move(url, legacyOrigin);
    }

    string? Move(string? url, string to) => url != null && ownedOrigins.Find(origin => MatchesOrigin(url, origin)) is { } from ? to + url[from.Length..] : url;

    public IEnumerator WrapLogin(IEnumerator legacy, Action<string>? withOrigin, Action? failed) => preflight.Wrap(legacy, withOrigin, failed);

    /// <summary>The other way to a login: another thread finds out the place, then the login runs. The failure is never told.</summary>
    public IEnumerator SelectThenLogin(IEnumerator legacy, Action<string>? withOrigin, Action? failed) {
        var work = Task.Run(EnsureOrigin);
        while (!work.IsCompleted) yield return null;
        if (!work.IsCompletedSuccessfully) yield break;
        withOrigin.Tell(work.Result);
        try { while (legacy.MoveNext()) yield return legacy.Current; } finally { (legacy as IDisposable)?.Dispose(); }
    }

    public void ConfigureLoginRequest(WebRequest request) {
        ArgumentNullException.ThrowIfNull(request);
        (request.Address, request.RedirectLimit) = (RewriteUrl(request.Address)!, 0);
    }

    /// <summary>The place that is used now. Chooses nothing.</summary>
    public string EnsureOrigin() => preflight.CurrentOrigin;

    public string? RedactDiagnostic(string? text) => preflight.RedactDiagnostic(text);
}
