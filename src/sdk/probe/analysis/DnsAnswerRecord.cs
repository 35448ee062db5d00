using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>A record that a name server has.</summary>
public sealed class DnsAnswerRecord {
    [JsonPropertyName("atype")] public string? Atype { get; set; }
    [JsonPropertyName("name")] public string? Name { get; set; }
    [JsonPropertyName("ttl")] public int Ttl { get; set; }
    [JsonPropertyName("value")] public string? Value { get; set; }
}
