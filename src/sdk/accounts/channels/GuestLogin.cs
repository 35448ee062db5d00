using Client.Net;

namespace Zk;

/// <summary>Signs in without asking. Who was signed in before stays who she is; all others are guests, one for each installation.</summary>
public sealed class GuestLogin : Login {
    public override void DoLogin(LoginChannel channel, bool clearToken) {
        if (clearToken) ZkSDKLogin.Forget();
        if (DeviceTools.GetDeviceId() is { Length: > 0 } device)
            ZkSDKLogin.OnAuthSuccess(LoginChannel.Guest, new() { identity = WorldServer.Seat.Of(device), token = ZkSDKLogin.Token, email = "", name = "" });
        else Fail(ResultCode.ERROR, LanguageManager.Instance.LoginFailed());            // without a name of their own all guests would share one account
    }
}
