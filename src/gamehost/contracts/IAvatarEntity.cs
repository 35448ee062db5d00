namespace Kestrix.GameHost;

/// <summary>An entity that a client can play: an account or a figure.</summary>
public interface IAvatarEntity {
    /// <summary>The client's connection is gone.</summary>
    void OnLoseClientInternal();
    void DisconnectClient(DisconnectClientReason reason, byte[]? customData);
    bool VerifyAuth(string auth);
    IClientProxy? Client { get; }
}
