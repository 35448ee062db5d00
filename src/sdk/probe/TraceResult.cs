using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>The way to a host. Each value has two names: the one that it bears in JSON, and a usual one.</summary>
public sealed class TraceResult {
    public string? host { get; set; }
    public string? resolved_address { get; set; }
    public List<TraceHop> hops { get; set; } = [];
    public int total_hops { get; set; }
    public DateTime start_time { get; set; }
    public DateTime end_time { get; set; }
    public bool is_complete { get; set; }
    public string? error_message { get; set; }

    /// <summary>As the caller gave it.</summary>
    [JsonIgnore] public string? Host { get => host; set => host = value; }
    [JsonIgnore] public string? ResolvedAddress { get => resolved_address; set => resolved_address = value; }
    [JsonIgnore] public List<TraceHop> Hops { get => hops; }
    [JsonIgnore] public int TotalHops { get => total_hops; set => total_hops = value; }
    [JsonIgnore] public DateTime StartTime { get => start_time; set => start_time = value; }
    [JsonIgnore] public DateTime EndTime { get => end_time; set => end_time = value; }
    /// <summary>It reached the host.</summary>
    [JsonIgnore] public bool IsComplete { get => is_complete; set => is_complete = value; }
    /// <summary>Why it failed.</summary>
    [JsonIgnore] public string? ErrorMessage { get => error_message; set => error_message = value; }
}
