using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>Connects over KCP, a reliable protocol over UDP. All its clients share one configuration.</summary>
public sealed class KcpNetworkProvider(KcpConfig? config = null) : INetworkProvider {
    readonly KcpConfig _config = config ?? new KcpConfig();

    public INetClient CreateNetClient() => new KcpClient(_config);
}
