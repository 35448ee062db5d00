namespace Kestrix.GameHost.AOI;

/// <summary>How far a pull watcher has come with one entity, and how that entity looked when it came into view.</summary>
public sealed class AppealData(string entityId, PullUpdateCollector collector) {
    /// <summary>The last update that has been read.</summary>
    public long ReadUntilIndex { get; set; }
    public string EntityId { get; set; } = entityId;
    public byte[]? EntityProperties { get; set; }
    public int EntityPropertiesLength { get; set; }
    public PullUpdateCollector Collector { get; set; } = collector;
}
