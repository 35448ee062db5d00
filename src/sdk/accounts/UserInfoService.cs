using Client.Base;

namespace Zk;

/// <summary>What the servers know of the player.</summary>
public static class UserInfoService {
    public static void QueryUserInfo(Action<AsyncResult>? complete) {
        if (ZkSDKLogin.IsLogin()) ZkHttp.Get(FormFields.WithQuery(Router.UserInfoUrl, ("token", ZkSDKLogin.Token)), null, complete);
        else Answers.Give(complete, new(ResultCode.ERROR, "Login First", ""));
    }
}
