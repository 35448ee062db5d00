using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>A step on the way to a host.</summary>
public sealed class ResultItem {
    [JsonPropertyName("avg")] public double Avg { get; set; }
    [JsonPropertyName("hop")] public int Hop { get; set; }
    [JsonPropertyName("ip")] public string? Ip { get; set; }
    [JsonPropertyName("loss")] public double Loss { get; set; }
    [JsonPropertyName("max")] public double Max { get; set; }
    [JsonPropertyName("min")] public double Min { get; set; }
    [JsonPropertyName("responseNum")] public int ResponseNum { get; set; }
    [JsonPropertyName("stddev")] public double Stddev { get; set; }
    [JsonPropertyName("stdev")] public double Stdev { get; set; }
}
