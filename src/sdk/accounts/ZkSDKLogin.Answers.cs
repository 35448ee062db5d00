/*
 * Turns the servers' answers to a sign-in or a bind into a result for OnLoginRet. A good sign-in
 * sets Token and notes the account, then passes the Vietnamese real-name check or, where that
 * doesn't apply, the one of RealNameManager; ContinueLoginAction keeps the token and reports
 * success at the end. A bind has no such checks and only swaps the token if the answer brings a
 * new one. Listeners may sign out while they hear a result, so Token or the open flow is compared
 * again afterwards.
 */
using System.Globalization;
using System.Text.Json;
using Engine;
using Microsoft.Data.Sqlite;

namespace Zk;

// What the servers say, up to the result.
public static partial class ZkSDKLogin {
    /// <summary>None for what isn't an answer of the platform's services.</summary>
    internal static ZkHttpData? Envelope(string? text) {
        try { return string.IsNullOrEmpty(text) ? null : SdkJson.Read<ZkHttpData>(text); } catch (JsonException) { return null; }
    }

    static void OnSDKLoginCallback(string? text) {
        if (Envelope(text) is not { } answer || !answer.DataCheck()) {
            Log.E(TAG, "OnLoginData() json error:");
            ZkSDKAnalytics.ReportLoginEvent("", false, "1", "http json error", "");
            OnLoginRet(ResultCode.ERROR, "http json error", "", LoginType.Login);
        } else if (answer.code != 200) {
            ZkSDKAnalytics.ReportLoginEvent("", false, answer.code.ToString(CultureInfo.InvariantCulture), answer.message ?? "", "");
            OnLoginRet(answer.code, answer.message, answer.data, LoginType.Login);
        } else try {
            var userData = SdkJson.ReadTexts(answer.data!);
            ZkSDKNotification.RegisterUserNotificationIfNeeded();
            // Has to run before the real-name checks, because RealNameManager sends its question
            // with Token.
            SaveAccount(userData);
            // True means that the Vietnamese check has taken the sign-in over, or has already
            // ended it, so the other check must not start as well.
            if (!CheckVnBanshuNeedRealNameCheck(answer.data!)) RealNameManager.CheckRealNameInformation(answer, userData, ContinueLoginAction);
        } catch (Exception e) when (e is JsonException or FormatException) {
            Log.E(TAG, "The answer to the sign-in can't be read: " + e.Message);
            OnLoginRet(ResultCode.ERROR, "http json error", "", LoginType.Login);
        }
    }

    static void ContinueLoginAction(ZkHttpData answer, Dictionary<string, string?> userData) {
        Keep(TokenOf(userData));
        // Read before OnLoginRet, whose listeners may change Token; the comparison at the end
        // needs the value from before.
        string token = Token, method = userData.GetValueOrDefault("channel_id") ?? "";
        OnLoginRet(ResultCode.SUCCESS, answer.message, answer.data, LoginType.Login);
        ZkSDKAnalytics.ReportLoginEvent(method, true, "", "", "");
        if (userData.GetValueOrDefault("is_register") == "true") ZkSDKAnalytics.ReportRegisterEvent(method, true);
        if (Token == token) RealNameManager.StartReportOnline();           // unless a listener has signed out
    }

    /// <summary>
    /// An answer without a token, or with an empty one, leaves the current token in force.
    /// </summary>
    static string TokenOf(Dictionary<string, string?> userData) => userData.GetValueOrDefault("token") is { Length: > 0 } token ? token : Token;

    // Its token counts from here on, since the next questions are about this player. It is kept only when all have been answered.
    static void SaveAccount(Dictionary<string, string?> userData) {
        Token = TokenOf(userData);
        // With recording off, the token is never decoded, so its form doesn't matter. With
        // recording on, a token that hasn't three parts throws a FormatException, which
        // OnSDKLoginCallback turns into a failed sign-in. A token without an account_id just
        // leaves nothing noted.
        if (!enableRecordAccount || SdkJson.ReadTexts(LoginToken.DecodeJWTPayload(Token)).GetValueOrDefault("account_id") is not { Length: > 0 } id) return;
        var account = new Account {
            accountId = id, token = Token, name = userData.GetValueOrDefault("account_name") ?? "", channel = userData.GetValueOrDefault("channel_id") ?? "",
            lastLoginTime = DateTimeOffset.UtcNow.ToUnixTimeSeconds().ToString(CultureInfo.InvariantCulture)
        };
        PrivacyManager.SetAreaCode(userData.GetValueOrDefault("area_code") ?? "");
        try {
            new AccountService().InsertOrReplaceModel(account);
        } catch (Exception e) when (e is SqliteException or IOException or UnauthorizedAccessException) {
            // Only logged: the sign-in goes on, and SetPlayer still runs, even if the database
            // can't be written.
            Log.E(TAG, "The account can't be noted on this device: " + e.Message);
        }
        SetPlayer(account);
    }

    // Events and reports name the same player.
    static void SetPlayer(Account? account) {
        currentAccount = account;
        ZkNetProbe.AliNetworkAnalysis.SetUserInfo(account);
        ZkSDKAnalytics.SetUserInfo("", account?.accountId, account?.name, account?.channel);
    }

    /// <summary>
    /// The sign-in is checked again here, since the player may have signed out while the request
    /// was under way.
    /// </summary>
    static void OnSDKBindCallback(string? text) {
        if (Envelope(text) is not { } answer || !answer.DataCheck()) {
            Log.E(TAG, "OnSDKBindData() json error:");
            OnLoginRet(ResultCode.ERROR, "http json error", "", LoginType.Bind);
        } else if (!IsLogin()) OnLoginRet(ResultCode.ERROR, LanguageManager.Instance.LoginFirst(), "", LoginType.Bind);
        else if (answer.code != 200) OnLoginRet(answer.code, answer.message, answer.data, LoginType.Bind);
        else {
            string before = Token;
            OnLoginRet(ResultCode.SUCCESS, answer.message, answer.data, LoginType.Bind);
            // If a listener has signed out or changed the player, Token differs from before and
            // the new one is dropped, as it belongs to whoever made the bind.
            if (Token == before && NewToken(answer.data!) is { Length: > 0 } token) Keep(token);
        }
    }

    /// <summary>
    /// Unreadable data counts as no token: the bind has been reported as a success by then, and the
    /// old token stays.
    /// </summary>
    static string? NewToken(string data) { try { return SdkJson.ReadTexts(data).GetValueOrDefault("token"); } catch (JsonException) { return null; } }

    // ---- Vietnam

    /// <summary>A sign-in that waits for the player's real name.</summary>
    public sealed class VnBanshuRealNameData {
        /// <summary>Secret.</summary>
        public string RealNameToken = "";
        /// <summary>The answer to the sign-in, as it counts afterwards. It holds the token, too.</summary>
        public string CallBackJsonData = "";
    }

    static bool CheckVnBanshuNeedRealNameCheck(string data) {
        if (!PackageConfigManager.IsEnableVnBanshu()) {
            Log.I(TAG, "CheckVnBanshuNeedRealNameCheck not enableVNBanshu");
            return false;
        }
        VnBanshuRealNameData question;
        try {
            var told = SdkJson.ReadObject(data);
            // Only a plain false together with a token leads to the question. A missing field
            // returns false here; an is_adult that isn't a boolean, such as "false" in quotes,
            // throws an InvalidOperationException and ends the same way.
            if (told["is_adult"] is not { } adult || adult.GetValue<bool>() || told["token"] is not { } token) return false;
            // Changed before the text is written out: {"is_adult":false,"token":"t"} is handed on
            // with true, and this method would not ask about it again.
            told["is_adult"] = true;
            question = new() { RealNameToken = token.ToString(), CallBackJsonData = told.ToJsonString() };
        } catch (Exception e) when (e is JsonException or InvalidOperationException) { return false; }
        Log.I(TAG, "CheckVnBanshuNeedRealNameCheck data:");
        // Remembered because a listener may end this sign-in or begin another during the event;
        // only the one that is still open may be failed below.
        var flow = Open;
        bool isAsked = VNShowRealNameEvent.Ask(question, static (show, question) => { show(question); return true; }, false);
        if (!isAsked && flow == Open) OnLoginRet(ResultCode.ERROR, "", "", LoginType.Login);           // nobody can ask the player
        return true;
    }
}
