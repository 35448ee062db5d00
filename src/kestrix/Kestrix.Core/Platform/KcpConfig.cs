namespace Kestrix.Core.Platform;

/// <summary>How a KCP connection is tuned.</summary>
public sealed class KcpConfig {
    /// <summary>1: repeats grow by half, not by double, of the waiting time.</summary>
    public int NodeLay { get; } = 1;

    /// <summary>Milliseconds between two updates.</summary>
    public int Interval { get; } = 10;

    /// <summary>A segment that so many later ones have overtaken is repeated at once.</summary>
    public int Resend { get; } = 2;

    /// <summary>1: no congestion control.</summary>
    public int NC { get; } = 1;

    public int MTU { get; } = 996;

    /// <summary>In segments.</summary>
    public int SendWindowSize { get; } = 64;

    /// <summary>In segments.</summary>
    public int ReceiveWindowSize { get; } = 64;

    /// <summary>Announced to the gate in the handshake.</summary>
    public RdcMode RedundancyMode { get; set; } = RdcMode.Auto;
}
