using System.Text.Json.Serialization;

namespace Zk;

/// <summary>The ways to sign in that an account has, and those that it could have.</summary>
public sealed class AccountLoginChannels {
    public long ResultCode;
    public string? AccountId;
    [JsonPropertyName("binded")] public List<AccountBindedChannels>? BindedChannels;
    [JsonPropertyName("remaining")] public List<AccountRemainChannels>? RemainingChannels;
    public string ErrorMessage = "";
}

/// <summary>A way to sign in, and the name that the account has there.</summary>
public sealed class AccountBindedChannels {
    [JsonPropertyName("account_name")] public string? AccountName;
    [JsonPropertyName("channel_id")] public int ChannelId;
}

/// <summary>A way to sign in that the account could have.</summary>
public sealed class AccountRemainChannels {
    [JsonPropertyName("channel_id")] public int ChannelId;
}
