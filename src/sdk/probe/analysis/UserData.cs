using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>Who played when a diagnosis was made.</summary>
public sealed class UserData {
    [JsonPropertyName("user.channel")] public string? UserChannel { get; set; }
    [JsonPropertyName("user.lastLoginTime")] public string? UserLastLoginTime { get; set; }
    [JsonPropertyName("user.loginChannel")] public string? UserLoginChannel { get; set; }
    [JsonPropertyName("user.name")] public string? UserName { get; set; }
    [JsonPropertyName("user.uid")] public string? UserUid { get; set; }
    [JsonPropertyName("userId")] public string? UserId { get; set; }
}
