namespace Kestrix.Base;

/// <summary>Faults that tests inject into the TCP transport, by "address:port". All off and empty by default.</summary>
public static class KestrixMockConfig {
    public static bool SEnableMockState { get; set; }

    public static readonly Dictionary<string, bool> _ipPorts2DisConnect = [];

    /// <summary>Presence marks an endpoint whose sends leave in swapped pairs.</summary>
    public static readonly Dictionary<string, uint> _ipPorts2DisOrder = [];

    public static readonly Dictionary<string, uint> _ipPorts2DelayTime = [];

    public static bool NeedDisconnect(string ip, int port) => _ipPorts2DisConnect.GetValueOrDefault($"{ip}:{port}");

    public static bool IsInOrder(string ip, int port) => !_ipPorts2DisOrder.ContainsKey($"{ip}:{port}");

    /// <summary>Milliseconds by which each send is held back.</summary>
    public static uint IsDelay(string ip, int port) => _ipPorts2DelayTime.GetValueOrDefault($"{ip}:{port}");
}
