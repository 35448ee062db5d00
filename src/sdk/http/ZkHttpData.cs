namespace Zk;

/// <summary>What every service of the platform answers.</summary>
public sealed class ZkHttpData {
    /// <summary>200 for success.</summary>
    public int code;
    public string? message;
    public long current_time;
    /// <summary>The answer proper. What isn't a text stands here as JSON.</summary>
    public string? data;

    /// <summary>Message and data are there; they may be empty.</summary>
    public bool DataCheck() => message != null && data != null;
}
