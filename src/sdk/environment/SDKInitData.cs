namespace Zk;

/// <summary>Where a player is, and what has to be agreed to there.</summary>
public sealed class SDKInitData {
    public string? RegionCode { get; set; }
    public string? AreaCode { get; set; }
    public List<Policies>? Policies { get; set; }
}
