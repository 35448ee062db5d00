using System.Text.Json.Serialization;

namespace Zk;

/// <summary>An event that the platform has noted by itself.</summary>
public sealed class NativeReportData {
    [JsonPropertyName("id")] public string? Id { get; set; }
    [JsonPropertyName("event_name")] public string? EventName { get; set; }
    [JsonPropertyName("event_id")] public long EventId { get; set; }
    /// <summary>Its values as JSON.</summary>
    [JsonPropertyName("event_data")] public string? EventData { get; set; }
    /// <summary>Milliseconds since 1970.</summary>
    [JsonPropertyName("time")] public long Time { get; set; }
    [JsonPropertyName("time_string")] public string? TimeString { get; set; }
}
