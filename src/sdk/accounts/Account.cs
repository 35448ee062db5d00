namespace Zk;

/// <summary>An account that has signed in on this device.</summary>
public sealed class Account {
    [PrimaryKey] public string accountId { get; set; } = "";
    /// <summary>Secret: lets the player in.</summary>
    public string? token { get; set; }
    public string? name { get; set; }
    /// <summary>When it last signed in, in seconds since 1970.</summary>
    public string? lastLoginTime { get; set; }
    /// <summary>The number of a <see cref="LoginChannel"/>.</summary>
    public string? channel { get; set; }
}
