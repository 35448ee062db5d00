namespace Zk;

/// <summary>One sign-in or bind, from its start to its one result. It keeps who was signed in before, in case it fails.</summary>
sealed class LoginFlow(LoginType type, LoginChannel channel, string token, Account? account) {
    public readonly LoginType Type = type;
    public readonly LoginChannel Channel = channel;
    public string Token = token;
    public readonly Account? Account = account;
}
