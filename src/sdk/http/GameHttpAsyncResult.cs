namespace Zk;

/// <summary>How a request of the game ended, and what it cost.</summary>
public sealed class GameHttpAsyncResult {
    internal const string Source = "game";

    /// <summary>None when nothing was sent.</summary>
    public AsyncResult? Result { get; set; }
    /// <summary>Of the answer, in bytes.</summary>
    public long Size { get; set; }
    /// <summary>Without its query.</summary>
    public string? Url { get; set; }
    public string? DataSource { get; set; }
    /// <summary>Milliseconds.</summary>
    public long CostTime { get; set; }
    /// <summary>The status of the answer; 0 for none.</summary>
    public long Code { get; set; }
    public string DataType { get; set; } = Source;

    public override string ToString() =>
        $"result:{Result?.Description()} size:{Size} url:{Url} DataSource:{DataSource} costTime:{CostTime} dataType:{DataType} code:{Code}";
}
