using System.Text.Json.Serialization;

namespace ZkNetProbe;

/// <summary>The same step as events tell it.</summary>
public sealed class TransformResultItem {
    [JsonPropertyName("avg")] public double Avg { get; set; }
    [JsonPropertyName("hop")] public int Hop { get; set; }
    [JsonPropertyName("ip")] public string? Ip { get; set; }
    [JsonPropertyName("loss")] public double Loss { get; set; }
    [JsonPropertyName("max")] public double Max { get; set; }
    [JsonPropertyName("min")] public double Min { get; set; }
    [JsonPropertyName("response_num")] public int ResponseNum { get; set; }
    [JsonPropertyName("stddev")] public double Stddev { get; set; }
    [JsonPropertyName("stdev")] public double Stdev { get; set; }

    public TransformResultItem(ResultItem result) {
        Avg = result.Avg;
        Hop = result.Hop;
        Ip = result.Ip;
        Loss = result.Loss;
        Max = result.Max;
        Min = result.Min;
        ResponseNum = result.ResponseNum;
        Stddev = result.Stddev;
        Stdev = result.Stdev;
    }
}
