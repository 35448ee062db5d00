namespace Client.Net;

/// <summary>The key that signs lists of game servers: its region and id, the key itself, and its digest.</summary>
public sealed record OriginsTrust(string Region, string KeyId, string SpkiBase64, string SpkiSha256);

/// <summary>Further places where a region's service may be found.</summary>
public sealed record AuthorizedOrigins {
    public AuthorizedOrigins(string region, IEnumerable<string> origins) => (Region, Origins) = (region, [.. origins]);

    public string Region { get; }
    public IReadOnlyList<string> Origins { get; }
}
