using System.Text.Json.Serialization;

namespace Zk;

/// <summary>A way to sign in, and the name that the account has there.</summary>
public sealed class AccountBindedChannels {
    [JsonPropertyName("account_name")] public string? AccountName;
    [JsonPropertyName("channel_id")] public int ChannelId;
}
