using System.Text.Json.Serialization;

namespace Zk.Privacy;

/// <summary>Whether the player's region asks for an agreement, and for which.</summary>
public sealed class RegionAgreementData {
    [JsonPropertyName("need_agree")] public bool NeedAgree;
    [JsonPropertyName("agreement_id")] public int AgreementId;
    [JsonPropertyName("region")] public string? Region;
}
