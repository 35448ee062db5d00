using System.Security.Cryptography;
using System.Text.Json;

namespace Zk;

/// <summary>Signs in on the publisher's page, which opens in a browser and answers here.</summary>
public sealed class FennixLogin : Login {
    const string TAG = "FennixLogin";

    static string givenId = "", givenSecret = "";
    LoginFlow? flow;

    /// <summary>The game at the publisher.</summary>
    public static string ClientId { get; private set; } = "";
    /// <summary>Secret.</summary>
    public static string ClientSecret { get; private set; } = "";

    /// <summary>Takes both from the package, or what was given by hand where it has none.</summary>
    public static void Init() {
        ClientId = PackageConfigManager.GetConfigString("fennixClientId") is { Length: > 0 } id ? id : givenId;
        ClientSecret = PackageConfigManager.GetConfigString("fennixClientSecret") is { Length: > 0 } secret ? secret : givenSecret;
    }

    public static void SetFennixClientId(string clientId, string clientSecret) {
        (givenId, givenSecret) = (clientId ?? "", clientSecret ?? "");
        Init();
    }

    /// <summary>False, with a line in the log, when the publisher doesn't know this game.</summary>
    internal static bool HasClient(string tag) {
        Init();
        if (ClientId.Length > 0 && ClientSecret.Length > 0) return true;
        Log.E(tag, "login with fennix but no clientId");
        return false;
    }

    public override void DoLogin(LoginChannel channel, bool clearToken) {
        if (!HasClient(TAG)) {
            Fail(ResultCode.ERROR, LanguageManager.Instance.LoginFailed());
            return;
        }
        if (clearToken) ZkSDKLogin.Forget();
        flow = ZkSDKLogin.Open;
        string platform = DeviceTools.IsIOS() ? "ios" : DeviceTools.IsAndroid() ? "android" : "pc";
        ZkSDKWebHandle.OnMessageRetEvent += OnFennixLoginJsCallBack;
        Log.I(TAG, $"Fennix login url: {Router.FennixLoginUrl} platform: {platform} "
            + $"bundleId: {DeviceTools.GetBundleID()} appCode: {Env.gameCode} channelCode: {Env.packageCode} lang: {Env.LangCode} version:");
        ZkSDKImpl.OpenWebview(PublisherPage.Address(Router.FennixLoginUrl, platform), "Fennix", [], false);
    }

    void OnFennixLoginJsCallBack(ZkSDKJSCallbackRet message) {
        bool isLate = flow != ZkSDKLogin.Open;
        bool isAnswer = message.funcName is "fennixLogin" or ZkSDKWebHandle.Closed or ZkSDKWebHandle.Unopened;
        if (!isLate && (!isAnswer || !message.IsOf(Router.FennixLoginUrl))) return;
        ZkSDKWebHandle.OnMessageRetEvent -= OnFennixLoginJsCallBack;
        if (isLate) return;
        if (message.funcName is ZkSDKWebHandle.Closed or ZkSDKWebHandle.Unopened) {
            Fail(message.funcName == ZkSDKWebHandle.Closed ? ResultCode.CANCER : ResultCode.ERROR, "");
            return;
        }
        Log.I(TAG, "Fennix login data: ");
        var answer = Decode(message.data ?? "") is { } text ? GetLoginData(text) : null;
        if (answer is { Success: true }) {
            ZkSDKLogin.OnAuthSuccess(LoginChannel.Fennix, answer.LoginData!);
            return;
        }
        ZkSDKLogin.OnAuthFailed(LoginChannel.Fennix, "1", answer == null ? "request queryString error" : "login failed", "");
        Fail(ResultCode.ERROR, "");
    }

    // None for what was not written with our key.
    static string? Decode(string data) {
        try {
            return CryptoUtil.AesDecrypt(CryptoUtil.HexStringToByteArray(data), SignKey);
        } catch (Exception e) when (e is FormatException or CryptographicException) {
            Log.E(TAG, "The answer of the page can't be read: " + e.Message);
            return null;
        }
    }

    /// <summary>None when something is missing.</summary>
    public static FennixLoginData? GetLoginData(string text) {
        try {
            var answer = SdkJson.ReadObject(text);
            var data = SdkJson.ReadTexts(answer["data"]?.ToJsonString() ?? "");
            return new() {
                Success = (bool)answer["success"]!,
                UserId = data["user_id"],
                Action = data["action"],
                LoginData = new() { identity = data["user_id"], channel_token = data["token"] }
            };
        } catch (Exception e) when (e is JsonException or InvalidOperationException or ArgumentNullException or KeyNotFoundException) {
            Log.E(TAG, $"Error parsing Fennix login data:  exception:{e.Message}");
            return null;
        }
    }
}
