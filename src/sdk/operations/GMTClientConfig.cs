namespace Client.Sdk;

/// <summary>What the operators' service tells a client.</summary>
public sealed class GMTClientConfig {
    /// <summary>200 for success.</summary>
    public long code;
    public string? message;
    public long current_time;
    public GMTClientConfigData? data;
}
