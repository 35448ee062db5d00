using System.Net;

namespace Client.Net;

/// <summary>Asks an address for its health within two time-outs in milliseconds, and answers the status.</summary>
public delegate int SealedHealthProbe(Uri health, int connectTimeout, int totalTimeout);

/// <summary>Checks the places of a region's service, and chooses one of them once.</summary>
public sealed class SealedLoginSession {
    public const int RequestedConnectTimeoutMilliseconds = 4000, RequestedTotalTimeoutMilliseconds = 8000;
    const int MostCandidates = 4;
    const string Scheme = "https://";

    readonly List<string> candidates;
    readonly bool hasHint;
    readonly Lock selectionLock = new();
    bool selectionAttempted;
    string? selectedOrigin;

    public SealedLoginSession(string region, string primaryOrigin, AuthorizedOrigins? authorization = null) {
        if (region is not ("na" or "asia")) throw new ArgumentException("Invalid region", nameof(region));
        if (!IsCanonicalOrigin(primaryOrigin)) throw new ArgumentException("Invalid primary origin", nameof(primaryOrigin));
        if (authorization != null && authorization.Region != region) throw new ArgumentException("Invalid authorization region", nameof(authorization));
        hasHint = authorization is { Origins.Count: > 0 };
        candidates = [.. (authorization?.Origins ?? []).Where(IsCanonicalOrigin).Prepend(primaryOrigin).Distinct().Take(MostCandidates)];
    }

    public IReadOnlyList<string> Candidates => candidates;

    /// <summary>The first healthy one when others than the usual one are known; none when no one answers. Later calls give the same.</summary>
    public string? SelectOrigin(SealedHealthProbe? probe) {
        lock (selectionLock) {
            if (selectionAttempted) return selectedOrigin;
            if (hasHint) ArgumentNullException.ThrowIfNull(probe);
            selectionAttempted = true;
            return selectedOrigin = hasHint ? candidates.Find(origin => IsHealthy(probe!, origin)) : candidates[0];
        }
    }

    public static bool IsHealthy(SealedHealthProbe probe, string origin) {
        try {
            return probe(new Uri(origin + "/sdk/health"), RequestedConnectTimeoutMilliseconds, RequestedTotalTimeoutMilliseconds) is >= 200 and < 300;
        } catch (Exception e) {
            Engine.Log.Info($"A web service didn't answer: {e.GetType().Name}");
            return false;
        }
    }

    /// <summary>"https://" and the name of a host, in small letters, and nothing else.</summary>
    public static bool IsCanonicalOrigin(string? origin) {
        if (origin == null || !origin.StartsWith(Scheme, StringComparison.Ordinal)) return false;
        string host = origin[Scheme.Length..];
        var labels = host.Split('.');
        bool isName = host.Length is >= 1 and <= 253 && labels.Length >= 2 && labels.All(IsDnsLabel);
        return isName && !IPAddress.TryParse(host, out _) && Uri.CheckHostName(host) == UriHostNameType.Dns;
    }

    public static bool IsDnsLabel(string label) =>
        label.Length is >= 1 and <= 63 && label[0] != '-' && label[^1] != '-' && !label.AsSpan().ContainsAnyExcept("abcdefghijklmnopqrstuvwxyz0123456789-");
}
