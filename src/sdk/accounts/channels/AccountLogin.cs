/*
 * Hands a typed name and password to ZkSDKLogin.OnAuthSuccess, which posts them for the open
 * sign-in; missing or empty ones fail without a request.
 */
namespace Zk;

/// <summary>Signs in with the name of an account and its password.</summary>
public sealed class AccountLogin : Login {
    public override void DoLogin(LoginChannel channel, bool clearToken) {
        // Comes before the checks, so a failed attempt doesn't bring back the earlier token.
        if (clearToken) ZkSDKLogin.Forget();
        if (extraInfo == null) Fail(ResultCode.ERROR, "Config Error");
        else if (Typed("username") is not { Length: > 0 } name || Typed("password") is not { Length: > 0 } password)
            Fail(ResultCode.ERROR, "Empty username or password");
        else ZkSDKLogin.OnAuthSuccess(LoginChannel.Account, new() { identity = name, credential = password });
    }
}
