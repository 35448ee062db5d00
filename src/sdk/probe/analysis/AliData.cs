/*
 * Holds the fields that diagnosis answers have in common, each bound to its JSON key by an
 * attribute, so a property can be renamed without changing the format. Derived types such as
 * AliDnsData add their own and judge success by ErrorCode.
 */
using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>What every answer of a diagnosis says of itself.</summary>
public abstract class AliData {
    [JsonPropertyName("aliyunId")] public string? AliyunId { get; set; }
    [JsonPropertyName("appKey")] public string? AppKey { get; set; }
    [JsonPropertyName("deviceId")] public string? DeviceId { get; set; }
    /// <summary>The kind of network.</summary>
    [JsonPropertyName("interface")] public string? Interface { get; set; }
    [JsonPropertyName("ipaAppId")] public string? IpaAppId { get; set; }
    [JsonPropertyName("method")] public string? Method { get; set; }
    [JsonPropertyName("sdkBuild")] public string? SdkBuild { get; set; }
    [JsonPropertyName("sdkVer")] public string? SdkVer { get; set; }
    [JsonPropertyName("src")] public string? Src { get; set; }
    [JsonPropertyName("trace_id")] public string? TraceId { get; set; }
    /// <summary>
    /// Stays 0 when the answer lacks the key, where the text fields stay null.
    /// </summary>
    [JsonPropertyName("ts")] public long Ts { get; set; }
    [JsonPropertyName("userEx")] public UserData? UserEx { get; set; }
    /// <summary>0 when it ran.</summary>
    [JsonPropertyName("errCode")] public int ErrorCode { get; set; }
    [JsonPropertyName("errMsg")] public string? ErrorMsg { get; set; }
}
