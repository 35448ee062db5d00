namespace Vexmoor.Runtime.Resource.JobManagerSystem;

/// <summary>The present download speed, written once a second by whoever watches the network.</summary>
public static class JobDefine {
    /// <summary>KiB a second.</summary>
    public static float DownSpeed { get; set; }

    /// <summary>Mbit a second.</summary>
    public static float Bandwidth { get; set; }
}
