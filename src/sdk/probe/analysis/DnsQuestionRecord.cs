using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>What a name server was asked.</summary>
public sealed class DnsQuestionRecord {
    [JsonPropertyName("name")] public string? Name { get; set; }
    [JsonPropertyName("type")] public string? Type { get; set; }
}
