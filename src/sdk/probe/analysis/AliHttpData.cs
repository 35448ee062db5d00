using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>How a web server answers. Times are milliseconds.</summary>
public sealed class AliHttpData : AliData {
    [JsonPropertyName("allByteTime")] public double AllByteTime { get; set; }
    [JsonPropertyName("dnsTime")] public double DnsTime { get; set; }
    [JsonPropertyName("domain")] public string? Domain { get; set; }
    [JsonPropertyName("firstByteTime")] public double FirstByteTime { get; set; }
    [JsonPropertyName("headers")] public Dictionary<string, string>? Headers { get; set; }
    [JsonPropertyName("httpCode")] public int HttpCode { get; set; }
    [JsonPropertyName("receiveBytes")] public double ReceiveBytes { get; set; }
    [JsonPropertyName("remoteAddr")] public string? RemoteAddr { get; set; }
    [JsonPropertyName("requestTime")] public double RequestTime { get; set; }
    [JsonPropertyName("sslTime")] public double SslTime { get; set; }
    [JsonPropertyName("startDate")] public long StartDate { get; set; }
    [JsonPropertyName("tcpTime")] public double TcpTime { get; set; }
    [JsonPropertyName("url")] public string? Url { get; set; }
    [JsonPropertyName("waitDnsTime")] public double WaitDnsTime { get; set; }

    public bool IsNetDetectionSuccess() => ErrorCode == 0;
}
