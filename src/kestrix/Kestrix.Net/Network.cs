namespace Kestrix.Net;

/// <summary>Holds the transport that new connections use.</summary>
public static class Network {
    public static INetworkProvider? Instance { get; private set; }

    public static void InitWithProvider(INetworkProvider provider) => Instance = provider;

    /// <summary>Switches the transport; clients made before keep theirs.</summary>
    public static void UpdateProvider(INetworkProvider provider) => Instance = provider;
}
