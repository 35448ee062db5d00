namespace Kestrix.Net;

/// <summary>A transport: makes a fresh client for every connection.</summary>
public interface INetworkProvider {
    INetClient CreateNetClient();
}
