/*
 * Hands out TCP clients, a new one per call, all with the same keep-alive choice.
 */
using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>Connects over TCP.</summary>
public sealed class DefaultNetworkProvider(bool enableKeepAlive) : INetworkProvider {
    readonly bool enableKeepAlive_ = enableKeepAlive;

    public INetClient CreateNetClient() => new TcpClient(enableKeepAlive_);
}
