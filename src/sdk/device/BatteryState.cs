namespace Zk;

/// <summary>What the platform tells of its battery.</summary>
public struct BatteryState {
    /// <summary>0 to 1; -1 when nobody knows.</summary>
    public float level;
    /// <summary>1 while it is charged.</summary>
    public int isCharging;
}
