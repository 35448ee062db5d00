namespace ZkNetProbe;

/// <summary>How a host answers echoes.</summary>
public sealed class AliPingData : AliEchoData;
