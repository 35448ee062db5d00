namespace Client.Audio;

/// <summary>The player's volumes, 0 to 100. Each goes by the parameter that it sets.</summary>
public sealed class RTPCInfo {
    public readonly Dictionary<string, float> rtpcValues = new() {
        ["RPTC_Volume_Master"] = 70,
        ["RPTC_Volume_BGM"] = 70,
        ["RPTC_Volume_SFX"] = 70,
        ["RPTC_Volume_VO"] = 70
    };
    public readonly Dictionary<string, bool> rtpcMuteStates = new() {
        ["RPTC_Volume_Master"] = false,
        ["RPTC_Volume_BGM"] = false,
        ["RPTC_Volume_SFX"] = false,
        ["RPTC_Volume_VO"] = false
    };
}
