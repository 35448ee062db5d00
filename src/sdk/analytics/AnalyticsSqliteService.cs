namespace Zk;

/// <summary>The events that wait to be sent.</summary>
public sealed class AnalyticsSqliteService(string persistantDir) : SqliteService<TrackEventInfo>(persistantDir) {
    static readonly string name = CryptoUtil.GetMD5("AnalyticsV2");

    public override string DbName() => name;

    /// <summary>The newest ones.</summary>
    public List<TrackEventInfo> QueryLimit(int limit) => Query("ORDER BY RecordTimeStamp DESC LIMIT $0", limit);
}
