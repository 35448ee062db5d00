namespace Kestrix.GameHost;

/// <summary>How many players a host has. Accounts and figures count themselves.</summary>
public sealed class PlayerCounts {
    public int Accounts { get; internal set; }

    /// <summary>Accounts that have been through the login queue.</summary>
    public int QueuedAccounts { get; internal set; }

    public int Avatars { get; internal set; }
}
