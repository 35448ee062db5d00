using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>The ways to a host.</summary>
public sealed class AliTraceData : AliData {
    [JsonPropertyName("host")] public string? Host { get; set; }
    [JsonPropertyName("max_paths")] public int MaxPaths { get; set; }
    [JsonPropertyName("paths")] public List<PathItem?>? Paths { get; set; } = [];

    /// <summary>One of the ways has reached the host.</summary>
    public bool IsNetDetectionSuccess() =>
        ErrorCode == 0 && (Paths ?? []).Any(static path => path?.Result?.Any(hop => hop != null && hop.Ip == path.HostIp) == true);
}
