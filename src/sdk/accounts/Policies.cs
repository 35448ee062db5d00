using System.Text.Json.Serialization;

namespace Zk;

/// <summary>A text that players agree to, and where it stands.</summary>
public sealed class Policies {
    [JsonPropertyName("policy_name")] public string? PolicyName { get; set; }
    [JsonPropertyName("policy_url")] public string? PolicyUrl { get; set; }
}
