using System.Collections;
using Client.Content;
using Engine;
using Engine.Net;
using Tq5.Security;
using TQ5.EdgeGuard;

namespace Client.Net;

/// <summary>
/// The way of all requests to the operator's web services: one place that answers is found first, and the list of game servers is brought up to date.
/// </summary>
public static class RegionalBootstrap {
    const string Region = "na";

    static readonly PerRun<Places> known = new(Begin);

    sealed record Places(string Web, string Content);

    static Places Known => known.Value;

    static Places Begin() {
        var places = new Places(DeploymentOrigins.Web[0], DeploymentOrigins.Content);
        SealedFallbackRuntime.Initialize(Region, places.Web, [places.Content]);
        EdgeSetBootstrap.Configure(Trust(), places.Content);
        return places;
    }

    // Lists of game servers are signed like patches. Without a key there are no lists.
    static OriginsTrust? Trust() {
        try {
            byte[] key = PatchKey.GetSpki();
            string digest = Sha256Util.ToHex(Sha256Util.Hash(key));
            Guard.NaSpkiSha256 = digest;
            return new(Region, Guard.NaKeyId, Convert.ToBase64String(key), digest);
        } catch (Exception e) when (e is IOException or PatchManifestException) {
            Log.Warning($"Lists of game servers can't be checked: {e.Message}");
            return null;
        }
    }

    /// <summary>The place of the game's web service.</summary>
    public static string WebOrigin => Known.Web;

    /// <summary>The place of pictures and signed lists.</summary>
    public static string ContentOrigin => Known.Content;

    /// <summary>The same steps, once the way is clear.</summary>
    public static IEnumerator WrapLogin(IEnumerator legacy, Action? failed = null) {
        _ = Known;
        return SealedFallbackRuntime.WrapLogin(EdgeSetBootstrap.Before(legacy), null, failed);
    }

    public static string? RewriteUrl(string? url) {
        _ = Known;
        return SealedFallbackRuntime.RewriteUrl(url);
    }

    public static string? NormalizeForGuard(string? url) => SealedFallbackRuntime.NormalizeForGuard(url, Known.Web);

    public static string? NormalizeImageForGuard(string? url) => SealedFallbackRuntime.NormalizeForGuard(url, Known.Content);

    public static void ConfigureLoginRequest(WebRequest request) {
        _ = Known;
        SealedFallbackRuntime.ConfigureLoginRequest(request);
    }
}
