namespace Zk;

/// <summary>An event as it waits on the disk.</summary>
public sealed class TrackEventInfo {
    /// <summary>Given by the database.</summary>
    [PrimaryKey(AutoIncrement = true)] public int Id { get; set; }
    /// <summary>The whole record as JSON.</summary>
    public string? EntityString { get; set; }
    /// <summary>Nanoseconds since 1970; the newest goes first.</summary>
    public long RecordTimeStamp { get; set; }
    /// <summary>For those who look into the table.</summary>
    public string? EventName { get; set; }
}
