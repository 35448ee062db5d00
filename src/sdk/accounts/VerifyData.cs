using System.Text.Json.Serialization;

namespace Zk;

/// <summary>Whether a name and a number belong together, and what follows for the player.</summary>
public sealed class VerifyData : RealNameData {
    /// <summary>0 when they do.</summary>
    [JsonPropertyName("status")] public int Status;
    [JsonPropertyName("pi")] public string? Pi;
}
