using Engine;

namespace Zk;

/// <summary>Signs in with the number of this very phone, which its network vouches for.</summary>
public sealed class OneKeyLogin : ISDKCallback {
    public const string SDKID = "OneKeyLogin", FUN_NAME = "login",
        SHOW_OTHER_LOGIN_TYPE = "showOtherLoginType", CLOSE_PAGE = "closePage", SHOW_PAGE = "showPage";

    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? AuthFailedEvent;
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? ShowOtherPageEvent;
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? ClosePageEvent;
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? ShowPageEvent;

    public static readonly OneKeyLogin Instance = new();

    static LoginFlow? last;                             // that was begun here

    static OneKeyLogin() => ZkSDKProxy.RegisterCallback(SDKID, Instance);

    public static void DoLogin() {
        last = ZkSDKLogin.Begin(LoginType.Login, LoginChannel.PhoneNumber);
        if (PackageConfigManager.IsEnableAliPhoneAuth()) {
            ZkSDKLogin.AskModule(SDKID, SdkJson.Write(new {
                privacyUrl = PrivacyManager.GetPrivacyPolicy(), termsOfServiceUrl = PrivacyManager.GetTermsOfService()
            }));
        } else Calls.Answer(static () => OnAuthCallback(new(ResultCode.ERROR, "SDK not available", null)));
    }

    public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        Log.I($"OneKeyLogin on received callback : {moduleName} function : {functionName} code : {result.code}");
        if (Is(FUN_NAME)) {
            if (!ZkSDKLogin.IsEarlierFailure(SDKID, result)) OnAuthCallback(result);
        } else if (Is(SHOW_OTHER_LOGIN_TYPE)) {
            ZkSDKLogin.HasSeveralOpen(SDKID);           // there comes no other answer
            ShowOtherPageEvent.Tell(new());
        }
        else if (Is(CLOSE_PAGE)) ClosePageEvent.Tell(new());
        else if (Is(SHOW_PAGE)) ShowPageEvent.Tell(new());

        bool Is(string name) => functionName.Equals(name, StringComparison.OrdinalIgnoreCase);
    }

    /// <summary>A failure is told to <see cref="AuthFailedEvent"/>, too: the player may want another way.</summary>
    public static void OnAuthCallback(ZkSDKBaseRet result) {
        if (last is not { } flow || flow != ZkSDKLogin.Open) return;
        string? token = null;
        if (result.code == ResultCode.SUCCESS) {
            try { token = SdkJson.ReadTexts(result.data ?? "").GetValueOrDefault("channel_token"); }
            catch (System.Text.Json.JsonException e) { Log.E(SDKID, "The answer can't be read: " + e.Message); }
        }
        if (!string.IsNullOrEmpty(token)) {
            ZkSDKLogin.OnAuthSuccess(LoginChannel.PhoneNumber, new() {
                identity = token, token = "", email = "", name = "", credential = "", channel_token = token
            });
            return;
        }
        if (result.code != ResultCode.SUCCESS) AuthFailedEvent.Tell(result);
        if (ZkSDKLogin.Open == flow) ZkSDKLogin.Refuse(result.code == ResultCode.SUCCESS ? ResultCode.ERROR : result.code, result.msg ?? "", LoginType.Login);
    }
}
