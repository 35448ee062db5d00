using System.Text.Json.Serialization;

namespace Zk;

/// <summary>How this device is reached when the game doesn't run.</summary>
public sealed class NotificationData {
    [JsonPropertyName("token")] public string? Token;
    [JsonPropertyName("token_type")] public string? TokenType;
    [JsonPropertyName("raw_token")] public string? RawToken;
}
