using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>One probe of a run. Each value has two names: the one that it bears in JSON, and a usual one.</summary>
public sealed class PingReply {
    public int index { get; set; }
    public bool success { get; set; }
    public long round_trip_time { get; set; }
    public string? address { get; set; }
    public int ttl { get; set; }
    public string? error_message { get; set; }
    public DateTime timestamp { get; set; }

    /// <summary>Its place in the run, from 0.</summary>
    [JsonIgnore] public int Index { get => index; set => index = value; }
    [JsonIgnore] public bool Success { get => success; set => success = value; }
    /// <summary>Milliseconds.</summary>
    [JsonIgnore] public long RoundTripTime { get => round_trip_time; set => round_trip_time = value; }
    /// <summary>Who answered, or was tried.</summary>
    [JsonIgnore] public string? Address { get => address; set => address = value; }
    [JsonIgnore] public int Ttl { get => ttl; set => ttl = value; }
    /// <summary>Why it failed.</summary>
    [JsonIgnore] public string? ErrorMessage { get => error_message; set => error_message = value; }
    /// <summary>When it ended.</summary>
    [JsonIgnore] public DateTime Timestamp { get => timestamp; set => timestamp = value; }
}
