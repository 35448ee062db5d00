using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>One way to a host.</summary>
public sealed class PathItem {
    [JsonPropertyName("bindFailed")] public int BindFailed { get; set; }
    [JsonPropertyName("exceptionNum")] public int ExceptionNum { get; set; }
    [JsonPropertyName("host")] public string? Host { get; set; }
    [JsonPropertyName("host_ip")] public string? HostIp { get; set; }
    [JsonPropertyName("interface")] public string? Interface { get; set; }
    [JsonPropertyName("lastHop")] public int LastHop { get; set; }
    [JsonPropertyName("method")] public string? Method { get; set; }
    [JsonPropertyName("path")] public string? Path { get; set; }
    [JsonPropertyName("protocol")] public string? Protocol { get; set; }
    [JsonPropertyName("result")] public List<ResultItem?>? Result { get; set; } = [];
    [JsonPropertyName("timestamp")] public long Timestamp { get; set; }
    [JsonPropertyName("trace_id")] public string? TraceId { get; set; }
    [JsonPropertyName("type")] public string? Type { get; set; }
}
