namespace Kestrix.GameHost;

/// <summary>What becomes of a figure whose client is gone. Its hook may change it.</summary>
public struct LoseConnectionBehavior() {
    /// <summary>So long its player can come back to it.</summary>
    public int DelayDestroySeconds = AvatarEntity.AVATAR_LOSE_CONNECTION_TIMEOUT_SECONDS;
}
