using Client.Net;
using Client.Scripts;
using Zk;

namespace Client.Sdk;

// Who plays. Results go to the functions of the scripts' global table GameLogic.
public sealed partial class QorvSDKUtil {
    const string LuaClass = "GameLogic";

    static string? _userId;

    /// <summary>The game signs in at its own web service.</summary>
    public bool IsLoginWithSDK() => false;
    public bool IsUseSDK() => false;

    // ---- sign-in

    /// <summary>
    /// Signs in with a name and a password: at the platform, where it runs, else at the game's own web service.
    /// GameLogic.LoginCallBack hears how it ended.
    /// </summary>
    public void StartAccountLogin(string account, string password) {
        if (_proxy is DesktopSdkWrap platform) {
            platform.StartAccountLogin(account, password, SDKLoginCallback);
            return;
        }
        // While one sign-in runs there, others are ignored.
        HttpNetworkManager.Instance.RequestRecoveryOfficialSdkTicket(account, password, (isOk, ticket) =>
            SDKLoginCallback(isOk && !string.IsNullOrWhiteSpace(ticket)
                ? new() { isSuccess = true, uid = account, token = ticket, name = account, loginType = (int)LoginChannel.Account }
                : ISDKInterface.LoginCallbackInfo.DefaultError));
    }

    /// <summary>Signs in by a way of the platform; see <see cref="LoginChannel"/>.</summary>
    public void StartLogin(int loginType, bool useAuto) => TryGetProxy()?.StartLogin(loginType, useAuto, SDKLoginCallback);
    public void LoginWithToken(string token) => TryGetProxy()?.LoginWithToken(token, SDKLoginCallback);
    /// <summary>Gives the account one more way to sign in. GameLogic.BindAccountCallback hears how it ended.</summary>
    public void BindAccount(int loginType) => TryGetProxy()?.BindAccount(loginType, SDKBindAccountCallback);
    /// <summary>GameLogic.LogoutCallBack hears of the end.</summary>
    public void StartLogout() => TryGetProxy()?.StartLogout(LogoutCallback);
    public void DelHistoryAccount(string accountId) => TryGetProxy()?.DelHistoryAccount(accountId);
    public void NotifyAccountLoginCallback(string roleId) { }

    public void SDKLoginCallback(ISDKInterface.LoginCallbackInfo loginInfo) {
        if (string.IsNullOrEmpty(loginInfo.uid)) loginInfo.uid = "0";
        if (string.IsNullOrEmpty(loginInfo.token)) loginInfo.token = "0";
        _userId = loginInfo.uid;                        // scripts may ask for it while they hear of it
        Tell("LoginCallBack", loginInfo);
    }

    public void SDKBindAccountCallback(ISDKInterface.BindCallbackInfo bindInfo) {
        (bindInfo.uid, bindInfo.token, bindInfo.code) = ("0", "0", 0);
        Tell("BindAccountCallback", bindInfo);
        _userId = "0";
    }

    public void LogoutCallback(bool isSuccess) => Tell("LogoutCallBack", isSuccess ? 1 : 0);

    public void OnSDKLoginSetUserInfoId(string uid) => _userId = uid;

    /// <summary>The scripts' table that hears of results; none before there is one. Whoever takes it gives it back with Dispose.</summary>
    public LuaTable? GetGlobalLuaTb() => LA_LuaManager.Instance.GetLuaGlobalEnv()?.Global.Get<object>(LuaClass) as LuaTable;

    // The table may be a new one after every restart. False when it has no such function.
    internal bool Tell(string function, params object[] results) {
        using var table = GetGlobalLuaTb();
        return LA_LuaManager.Instance.CallLuaFunction(table, function, results) != null;
    }

    // What the platform may call. The log names no secrets.
    public void NativeLoginCallback(string? token) => Engine.Log.Info($"[QorvSDKUtil] native login callback received (token length={token?.Length ?? 0})");
    public void NativePermissionDeniedCallback(string permission) => Engine.Log.Info($"[QorvSDKUtil] NativePermissionDeniedCallback callback {permission}");
    public void NativePermissionGrantCallback(string permission) => Engine.Log.Info($"[QorvSDKUtil] NativePermissionGrantCallback callback {permission}");

    // ---- the account

    public string GetUserId() => _userId ?? "";
    public string GetAccountName() => _proxy?.GetAccountName() ?? "";
    public string GetOpenId() => _proxy?.GetOpenId() ?? "";
    public string GetAreaCode() => _proxy?.GetAreaCode() ?? "";
    public string GetAccountCountryCode() => _proxy?.GetAccountCountryCode() ?? "";
    /// <summary>Those that have signed in on this device, the last one first.</summary>
    public ISDKInterface.QorvAccount[] GetHistoryAccount(int count) => _proxy?.GetHistoryAccount(count) ?? [];
    /// <summary>Which ways to sign in the account has. There is no answer without the platform's services.</summary>
    public void GetAccountBindChannel(ISDKInterface.GetBindChannelCallback? callback) => _proxy?.GetAccountBindChannel(callback);

    /// <summary>The publisher's page with its policies and terms.</summary>
    public string GetPrivacyPolicy() => SdkSettings.SiteLink;
    /// <summary>The publisher's page with its policies and terms.</summary>
    public string GetTermsOfService() => SdkSettings.SiteLink;
}
