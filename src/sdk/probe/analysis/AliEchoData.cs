using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>How a host answers echoes of any kind. Times are milliseconds.</summary>
public abstract class AliEchoData : AliData {
    [JsonPropertyName("avg")] public double Avg { get; set; }
    [JsonPropertyName("count")] public int Count { get; set; }
    [JsonPropertyName("exceptionNum")] public int ExceptionNum { get; set; }
    [JsonPropertyName("host")] public string? Host { get; set; }
    [JsonPropertyName("host_ip")] public string? HostIp { get; set; }
    /// <summary>From 0 to 1.</summary>
    [JsonPropertyName("loss")] public double Loss { get; set; }
    [JsonPropertyName("max")] public double Max { get; set; }
    [JsonPropertyName("min")] public double Min { get; set; }
    [JsonPropertyName("port")] public int Port { get; set; }
    [JsonPropertyName("responseNum")] public int ResponseNum { get; set; }
    [JsonPropertyName("stddev")] public double Stddev { get; set; }

    /// <summary>It answers, within that time and with no greater loss.</summary>
    public bool IsNetDetectionSuccess(int avg, double loss) => ErrorCode == 0 && Avg > 0 && Avg <= avg && Loss <= loss;
}
