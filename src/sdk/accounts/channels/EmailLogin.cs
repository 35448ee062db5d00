namespace Zk;

/// <summary>Signs in with an e-mail address and a password.</summary>
public sealed class EmailLogin : Login {
    public override void DoLogin(LoginChannel channel, bool clearToken) {
        if (clearToken) ZkSDKLogin.Forget();
        if (extraInfo == null) Fail(ResultCode.ERROR, "Config Error");
        else if (Typed("email") is not { Length: > 0 } email || Typed("password") is not { Length: > 0 } password)
            Fail(ResultCode.ERROR, "Empty email or password");
        else ZkSDKLogin.OnAuthSuccess(LoginChannel.Unknown, new() { identity = email.Replace(" ", ""), credential = password });  // so the servers know it
    }
}
