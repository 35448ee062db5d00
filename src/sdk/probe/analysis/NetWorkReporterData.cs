namespace ZkNetProbe;

/// <summary>A server that is watched, and how much it may disappoint before its way is followed.</summary>
public sealed class NetWorkReporterData {
    public int MaxMtrTimes = 3;
    /// <summary>Milliseconds; more than that is slow.</summary>
    public int PingDelay = 200;
    /// <summary>How many slow ones make a trace.</summary>
    public int NeedMtrCount = 3;
    /// <summary>Counts where <see cref="PingType"/> says nothing.</summary>
    public bool UseTcpPing = true;
    /// <summary>One of <see cref="PingTypeEnmu"/>, or -1.</summary>
    public int PingType = -1;
    public string Payload = "";
    public int Port;
    /// <summary>Seconds between two pings.</summary>
    public int TimeDelay = 60;
    /// <summary>From 0 to 1; more than that is a failure.</summary>
    public float PackageLoss = 0.1f;
    public string? Url;
    /// <summary>Slow ones since the last trace for slowness, and all traces.</summary>
    public int CurDelayCount, CurMtrCount;

    public enum PingTypeEnmu { ping, tcpPing, udpPing }

    public int GetPingType() => PingType is >= 0 and <= 2 ? PingType : (int)(UseTcpPing ? PingTypeEnmu.tcpPing : PingTypeEnmu.ping);
}
