using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>The same as events tell it.</summary>
public sealed class TransFormUserData {
    [JsonPropertyName("channel")] public string? UserChannel { get; set; }
    [JsonPropertyName("last_login_time")] public string? UserLastLoginTime { get; set; }
    [JsonPropertyName("login_channel")] public string? UserLoginChannel { get; set; }
    [JsonPropertyName("name")] public string? UserName { get; set; }
    [JsonPropertyName("uid")] public string? UserUid { get; set; }
    [JsonPropertyName("user_id")] public string? UserId { get; set; }

    public TransFormUserData(UserData? data) {
        UserChannel = data?.UserChannel;
        UserLastLoginTime = data?.UserLastLoginTime;
        UserLoginChannel = data?.UserLoginChannel;
        UserName = data?.UserName;
        UserUid = data?.UserUid;
        UserId = data?.UserId;
    }
}
