using System.Text.Json.Serialization;

namespace Zk;

/// <summary>A way to sign in that the account could have.</summary>
public sealed class AccountRemainChannels {
    [JsonPropertyName("channel_id")] public int ChannelId;
}
