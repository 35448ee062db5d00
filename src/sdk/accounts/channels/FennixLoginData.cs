namespace Zk;

/// <summary>What the publisher's sign-in page has answered.</summary>
public sealed class FennixLoginData {
    public string? Action, Token, UserId;
    public bool Success;
    public LoginData? LoginData;
}
