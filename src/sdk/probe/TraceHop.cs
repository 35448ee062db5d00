using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>One step on the way to a host. Each value has two names: the one that it bears in JSON, and a usual one.</summary>
public sealed class TraceHop {
    public int hop_number { get; set; }
    public string? address { get; set; }
    public long round_trip_time { get; set; }
    public bool is_timeout { get; set; }
    public List<long> round_trip_times { get; set; } = [];

    /// <summary>From 1.</summary>
    [JsonIgnore] public int HopNumber { get => hop_number; set => hop_number = value; }
    /// <summary>Who answered; "*" when nobody did.</summary>
    [JsonIgnore] public string? Address { get => address; set => address = value; }
    /// <summary>Milliseconds.</summary>
    [JsonIgnore] public long RoundTripTime { get => round_trip_time; set => round_trip_time = value; }
    [JsonIgnore] public bool IsTimeout { get => is_timeout; set => is_timeout = value; }
    /// <summary>Of each try.</summary>
    [JsonIgnore] public List<long> RoundTripTimes { get => round_trip_times; set => round_trip_times = value; }
}
