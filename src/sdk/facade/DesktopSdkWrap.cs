using Client.Base;
using Engine;
using Microsoft.Data.Sqlite;
using Zk;

namespace Client.Sdk;

/// <summary>The platform of a desktop whose services have started: players sign in there.</summary>
public sealed class DesktopSdkWrap : QorvSDKProxy {
    /// <summary>With "useAuto" whoever was signed in comes in again, and a guest only when there was nobody.</summary>
    public override void StartLogin(int loginType, bool useAuto, LoginCallback? callback) {
        var channel = (LoginChannel)loginType;
        Begin(callback);
        if (useAuto) ZkSDKLogin.IsLogin();
        ZkSDKLogin.DoLogin(channel, !useAuto && channel == LoginChannel.Guest, null);
    }

    /// <summary>Signs in with what the player has typed.</summary>
    public void StartAccountLogin(string account, string password, LoginCallback? callback) {
        Begin(callback);
        ZkSDKLogin.DoLogin(LoginChannel.Account, false, new() { ["username"] = account, ["password"] = password });
    }

    public override void LoginWithToken(string token, LoginCallback? callback) {
        Begin(callback);
        ZkSDKLogin.LoginWithToken(token);
    }

    public override void BindAccount(int loginType, BindCallback? callback) {
        ZkSDKLogin.Cancel(ResultCode.ERROR);
        _bindCallback = callback;
        ZkSDKLogin.DoBind((LoginChannel)loginType);
    }

    public override void StartLogout(LogoutCallback? callback) {
        ZkSDKLogin.Logout();
        callback.Each(one => one(true));
    }

    /// <summary>None while they can't be read.</summary>
    public override QorvAccount[]? GetHistoryAccount(int count) {
        try {
            return [.. ZkSDKLogin.LocalAccounts(count).Select(static a => new QorvAccount {
                accountId = a.accountId, token = a.token, name = a.name, lastLoginTime = a.lastLoginTime,
                loginType = int.TryParse(a.channel, out int channel) ? channel : -1
            })];
        } catch (Exception e) when (IsStoreFailure(e)) { return null; }
    }

    public override void DelHistoryAccount(string accountId) {
        try { ZkSDKLogin.DeleteAccountWithAccountId(accountId); } catch (Exception e) when (IsStoreFailure(e)) { }
    }

    // This platform has no library that works on files. Whoever asks hears so at once.
    public override void ReqStartDownFile(string url, string savePath, string hash, Action<float, float>? progressCallback, Action<bool>? callback) =>
        callback.Answer(false);
    public override void VerifyZipFile(string path, string hash, Action<bool>? callback) => callback.Answer(false);
    public override void ReqUnzipFile(string savePath, string zipPath, Action<bool>? callback) => callback.Answer(false);

    // Whoever waits for the sign-in before this one hears of its end first.
    static void Begin(LoginCallback? callback) {
        ZkSDKLogin.Cancel(ResultCode.ERROR);
        _loginCallback = callback;
    }

    static bool IsStoreFailure(Exception e) {
        if (e is not (SqliteException or IOException or UnauthorizedAccessException)) return false;
        Engine.Log.Warning("The accounts of this device can't be read: " + e.Message);
        return true;
    }
}
