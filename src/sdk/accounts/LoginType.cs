namespace Zk;

/// <summary>What a proof of the player is for.</summary>
public enum LoginType {
    Login = 0,
    /// <summary>The account gets one more way to sign in.</summary>
    Bind = 1
}
