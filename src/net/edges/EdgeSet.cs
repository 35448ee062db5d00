/*
 * Holds the digests and terms of one parsed list; EdgeSetVerifier builds it before comparing
 * region, key, version and dates, so an instance alone doesn't prove that those were accepted.
 */
namespace TQ5.EdgeGuard;

/// <summary>A signed list of endpoints whose signature was right.</summary>
public sealed class EdgeSet(IEnumerable<string> digests, string region, string keyId, long version, DateTime published, DateTime expires, EdgeMode mode) {
    /// <summary>
    /// Compared ordinally, so digests match in the lowercase that EdgeDigest.Of makes.
    /// </summary>
    readonly HashSet<string> digests = new(digests, StringComparer.Ordinal);

    public string Region { get; } = region;
    public string KeyId { get; } = keyId;

    /// <summary>Grows with each list.</summary>
    public long Version { get; } = version;

    public DateTime PublishedUtc { get; } = published;
    public DateTime ExpiresUtc { get; } = expires;
    public EdgeMode Mode { get; } = mode;
    public int Count => digests.Count;

    public bool Contains(string? digest) => digest != null && digests.Contains(digest);
}
