namespace ZkNetProbe;

/// <summary>How a port takes connections.</summary>
public sealed class AliTcpPingData : AliEchoData;
