namespace Kestrix.GameHost;

/// <summary>The players of a host. Accounts and figures tell when they come and go.</summary>
public sealed class PlayerCounts {
    readonly Dictionary<string, BaseAvatar> avatars = [];

    public int Accounts { get; internal set; }

    /// <summary>Accounts that have been through the login queue.</summary>
    public int QueuedAccounts { get; internal set; }

    public int Avatars => avatars.Count;

    internal List<BaseAvatar> All => [.. avatars.Values];

    internal void Add(BaseAvatar avatar) => avatars[avatar.Id] = avatar;

    internal void Remove(BaseAvatar avatar) {
        if (avatars.GetValueOrDefault(avatar.Id) == avatar) avatars.Remove(avatar.Id);
    }
}
