using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>How a host answered a number of probes. Each value has two names: the one that it bears in JSON, and a usual one.</summary>
public sealed class PingResult {
    public string? host { get; set; }
    public int total_count { get; set; }
    public int success_count { get; set; }
    public int lost_count { get; set; }
    public float lost_rate { get; set; }
    public long min_time { get; set; }
    public long max_time { get; set; }
    public double average_time { get; set; }
    public List<PingReply> replies { get; set; } = [];
    public DateTime start_time { get; set; }
    public DateTime end_time { get; set; }
    public string? error_message { get; set; }
    public bool is_success { get; set; }

    /// <summary>As the caller gave it.</summary>
    [JsonIgnore] public string? Host { get => host; set => host = value; }
    [JsonIgnore] public int TotalCount { get => total_count; set => total_count = value; }
    [JsonIgnore] public int SuccessCount { get => success_count; set => success_count = value; }
    [JsonIgnore] public int LostCount { get => lost_count; set => lost_count = value; }
    /// <summary>From 0 to 1.</summary>
    [JsonIgnore] public float LostRate { get => lost_rate; set => lost_rate = value; }
    /// <summary>Milliseconds, like the next two.</summary>
    [JsonIgnore] public long MinTime { get => min_time; set => min_time = value; }
    [JsonIgnore] public long MaxTime { get => max_time; set => max_time = value; }
    [JsonIgnore] public double AverageTime { get => average_time; set => average_time = value; }
    /// <summary>In the order they were sent.</summary>
    [JsonIgnore] public List<PingReply> Replies { get => replies; set => replies = value; }
    [JsonIgnore] public DateTime StartTime { get => start_time; set => start_time = value; }
    [JsonIgnore] public DateTime EndTime { get => end_time; set => end_time = value; }
    /// <summary>Why it failed.</summary>
    [JsonIgnore] public string? ErrorMessage { get => error_message; set => error_message = value; }
    /// <summary>At least one probe was answered.</summary>
    [JsonIgnore] public bool IsSuccess { get => is_success; set => is_success = value; }
}
