using Client.Base;

namespace Zk;

/// <summary>Signs players in.</summary>
public static class ZkSDKLogin {
    /// <summary>Every sign-in ends here, however it went.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? LoginRetEvent;
    /// <summary>The same for a further way to sign in to the account.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? BindRetEvent;

    /// <summary>Secret: lets the player in; empty when nobody has signed in.</summary>
    public static string Token = "";
    public static Account? currentAccount;

    public static void Init() { }
    public static Account? GetCurrentAccount() => currentAccount;
    public static bool IsLogin() => Token.Length > 0;
    public static void Logout() => (Token, currentAccount) = ("", null);

    public static void DoLogin(LoginChannel channel, bool clearToken, Dictionary<string, string>? extra) => LoginRetEvent?.Invoke(Refusal);
    public static void DoBind(LoginChannel channel, Dictionary<string, string>? extra = null) => BindRetEvent?.Invoke(Refusal);
    public static void GetAccountLoginChannel(Action<AccountLoginChannels> callback) => callback(StandIn.Answer("The platform's accounts", new AccountLoginChannels { ResultCode = ResultCode.ERROR }));

    static ZkSDKBaseRet Refusal => StandIn.Answer("The platform's accounts", new ZkSDKBaseRet(ResultCode.ERROR, LanguageManager.Instance.LoginFailed(), ""));
}
