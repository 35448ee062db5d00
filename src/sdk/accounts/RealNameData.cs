using System.Text.Json.Serialization;

namespace Zk;

/// <summary>What the service knows of a player's age, and how long she may play.</summary>
public class RealNameData {
    /// <summary>It knows who the player is.</summary>
    [JsonPropertyName("id_card_check")] public bool IdCardCheck;
    [JsonPropertyName("is_adult")] public bool IsAdult;
    [JsonPropertyName("online_minutes")] public int OnlineMinutes;
    /// <summary>The player must not play now.</summary>
    [JsonPropertyName("force_logout")] public bool ForceLogout;
    [JsonPropertyName("msg")] public string? Msg;
    [JsonPropertyName("left_minutes")] public int LeftMinutes;
    [JsonPropertyName("left_msg")] public string? LeftMsg;
}
