/*
 * Asks the servers about the player under the current token, or answers with an error when nobody
 * is signed in.
 */
using Client.Base;
using Engine;

namespace Zk;

/// <summary>What the servers know of the player.</summary>
public static class UserInfoService {
    public static void QueryUserInfo(Action<AsyncResult>? complete) {
        if (ZkSDKLogin.IsLogin()) ZkHttp.Get(FormFields.WithQuery(Router.UserInfoUrl, ("token", ZkSDKLogin.Token)), null, complete);
        else complete.Answer(new(ResultCode.ERROR, "Login First", ""));
    }
}
