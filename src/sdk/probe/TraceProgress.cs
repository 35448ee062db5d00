namespace ZkNetProbe;

/// <summary>After each step on the way to a host.</summary>
public sealed class TraceProgress {
    public int current_hop { get; set; }
    public int max_hops { get; set; }
    public TraceHop? last_hop { get; set; }
    public float percentage => max_hops >= 1 ? (float)current_hop / max_hops * 100 : 0;
}
