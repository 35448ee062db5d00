using MessagePack;

namespace Kestrix.Common.Entity;

/// <summary>Asks the micro-service gate for a new authorisation before the old one ends.</summary>
[MessagePackObject(keyAsPropertyName: true)]
public sealed class ClientRefreshAuthRequest {
    public string? Id;
    public byte[]? OldAuth;
}
