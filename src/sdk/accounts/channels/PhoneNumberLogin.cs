namespace Zk;

/// <summary>Signs in with the number of a phone and the code that was sent there.</summary>
public sealed class PhoneNumberLogin : Login {
    public override void DoLogin(LoginChannel channel, bool clearToken) {
        if (clearToken) ZkSDKLogin.Forget();
        if (Typed("phoneNum") is not { Length: > 0 } number || Typed("code") is not { Length: > 0 } code) Fail(ResultCode.ERROR, "Empty phone number or code");
        else ZkSDKLogin.OnAuthSuccess(LoginChannel.PhoneNumber, new() { identity = number, channel_token = code });
    }
}
