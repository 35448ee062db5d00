namespace Kestrix.GameHost;

public static class IAvatarEntityExtensions {
    /// <summary>The entity's client has lost its connection.</summary>
    public static void OnLoseClientInternal(this IAvatarEntity avatarEntity) => avatarEntity.OnLoseClientInternal();

    /// <summary>Gets a proof for that caller from the services, and hands it to the client.</summary>
    public static void RequireAuthForClientInternal(this IAvatarEntity avatarEntity, string callerId, bool relogin, bool reconnect, Action<bool> cb) =>
        ((AvatarEntity)avatarEntity).RequireAuthForClient(callerId, relogin, reconnect, cb);
}
