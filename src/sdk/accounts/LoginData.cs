namespace Zk;

/// <summary>What a way to sign in knows of the player, to be shown to the servers. Mostly secrets, and never encoded.</summary>
public sealed class LoginData {
    /// <summary>Who it is there: a name, a number, an installation.</summary>
    public string? identity;
    public string? token, email, name;
    /// <summary>A password.</summary>
    public string? credential;
    /// <summary>What the other side has given out for this once.</summary>
    public string? channel_token;
    public Dictionary<string, string?>? additional;

    /// <summary>These three are there; they may be empty.</summary>
    public bool IsAvailable => identity != null && email != null && name != null;

    /// <summary>As fields of a form.</summary>
    public Dictionary<string, string?> BuildParam() => new Dictionary<string, string?> {
        ["identity"] = identity,
        ["client_channel_code"] = token,
        ["email"] = email,
        ["account_name"] = name,
        ["credential"] = credential ?? "",
        ["channel_token"] = channel_token ?? ""
    }.MergeWith(additional);
}
