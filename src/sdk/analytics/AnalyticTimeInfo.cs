namespace Zk;

/// <summary>When and where an event happened. The order is that of the record.</summary>
public sealed class AnalyticTimeInfo(long time, string? text) {
    public string record_time = text ?? DateTool.CurrentTimeString();
    public long record_timestamp = time;
    public string time_zone_name = DateTool.TimeZoneName(), time_zone_offset = DateTool.TimeZoneOffset(),
        time_zone_utc_offset = DateTool.TimeZoneOffsetString();
}
