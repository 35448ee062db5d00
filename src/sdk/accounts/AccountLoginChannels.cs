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
