namespace Kestrix.GameHost;

/// <summary>The players of a host. Accounts and figures tell when they come and go.</summary>
public sealed class PlayerCounts {
    readonly Dictionary<string, BaseAvatar> _avatars = [];

    public int Accounts { get; internal set; }

    /// <summary>Accounts that have been through the login queue.</summary>
    public int QueuedAccounts { get; internal set; }

    public int Avatars => _avatars.Count;

    internal List<BaseAvatar> All => [.. _avatars.Values];

    internal void Add(BaseAvatar avatar) => _avatars.Add(avatar.Id, avatar);

    internal void Remove(BaseAvatar avatar) {
        if (_avatars.GetValueOrDefault(avatar.Id) == avatar) _avatars.Remove(avatar.Id);
    }
}
