namespace ZkNetProbe;

/// <summary>After each probe of a run.</summary>
public sealed class PingProgress {
    public int current { get; set; }
    public int total { get; set; }
    public PingReply? last_reply { get; set; }
    public float percentage => total >= 1 ? (float)current / total * 100 : 0;
}
