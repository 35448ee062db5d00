namespace ZkNetProbe;

/// <summary>How a port answers datagrams.</summary>
public sealed class AliUdpPingData : AliEchoData;
