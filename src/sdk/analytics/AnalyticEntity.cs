namespace Zk;

/// <summary>The record of an event, as servers get it. The order is that of its JSON.</summary>
public struct AnalyticEntity {
    public AnalyticIdInfo ids;
    public AnalyticTimeInfo times;
    public AnalyticEnv envs;
    public AnalyticAdInfo ads;
    public string? event_env;
    public Dictionary<string, object?> event_value;
    public long event_id;
    public string event_name, topic;
}
