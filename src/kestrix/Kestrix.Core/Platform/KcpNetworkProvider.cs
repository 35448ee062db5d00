using Kestrix.Net;

namespace Kestrix.Core.Platform;

/// <summary>Connects over KCP, which is reliable UDP. All its clients share one configuration.</summary>
public sealed class KcpNetworkProvider(KcpConfig? config = null) : INetworkProvider {
    readonly KcpConfig _config = config ?? new KcpConfig();

    public INetClient CreateNetClient() => new KcpClient(_config);
}
