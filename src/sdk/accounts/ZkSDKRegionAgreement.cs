using System.Text.Json;
using Engine;

namespace Zk.Privacy;

/// <summary>
/// Lets players sign in once they have agreed to what their region asks for.
/// It is asked until they have, and then never again on this device. Main thread.
/// </summary>
public sealed class ZkSDKRegionAgreement : ISDKCallback {
    const string TAG = "ZkSDKRegionAgreement", SDKID = "RegionAgreement", Preferred = "agreePrivacy";
    const int MaxRequestTimes = 1;

    public static bool IsEnableRegionAgreement = true;

    static readonly List<(LoginFlow? Flow, Action GoOn)> _loginActions = [];        // sign-ins that wait
    static readonly ZkSDKRegionAgreement _agreementCallback = new();
    static string _agreementStr = "";
    static RegionAgreementData _agreementData = new();
    static readonly PerRun<bool> isAnswered = new();
    static bool _isRequesting;
    static int _requestTime;

    static ZkSDKRegionAgreement() => ZkSDKProxy.RegisterCallback(SDKID, _agreementCallback);

    /// <summary>The service has said what the region asks for.</summary>
    public static bool HaveRequestedAgreement { get => isAnswered.Value; private set => isAnswered.Value = value; }

    public static bool IsAgreedAgreement() => string.Equals(Preference.Get(Preferred, "false"), "true", StringComparison.OrdinalIgnoreCase);

    /// <summary>It is asked anew, maybe elsewhere.</summary>
    internal static void Forget() {
        (HaveRequestedAgreement, _agreementData, _agreementStr, _requestTime) = (false, new(), "", 0);
        _loginActions.Clear();
    }

    /// <summary>False when the player may sign in at once; the action must then be run by the caller. Otherwise it runs when the player has agreed.</summary>
    public static bool CheckNeedShowPrivacy(Action action) {
        string? reason = !IsEnableRegionAgreement ? "IsDisabledRegionAgreement"
            : !PackageConfigManager.IsEnableRegionAgreement() ? "IsNotEnablePrivacyPage"
            : IsAgreedAgreement() ? "Is Already agree"
            : HaveRequestedAgreement && !_agreementData.NeedAgree ? "HaveRequestedAgreement and don't need showAgreement"
            : null;
        if (reason != null) {
            Log.I(TAG, "CheckNeedShowPrivacy " + reason);
            return false;
        }
        _loginActions.Add((ZkSDKLogin.Open, action));
        if (_isRequesting) Log.I(TAG, "CheckNeedShowPrivacy _isRequesting and showAgreement"); else Init();
        return true;
    }

    /// <summary>The connection has changed: a question that failed is asked again.</summary>
    public static void CheckNetWorkStatusChange(int status) {
        if (HaveRequestedAgreement || _isRequesting || status is not (1 or 2 or 3) || IsAgreedAgreement()) return;
        Log.I(TAG, "CheckNetWorkStatusChange and Available");
        Init();
    }

    /// <summary>Asks what the region wants, unless that is known.</summary>
    public static void Init() {
        if (!IsEnableRegionAgreement || IsAgreedAgreement()) {
            Log.I(TAG, IsEnableRegionAgreement ? "Init Is Already agree" : "IsEnableRegionAgreement disabled");
            CheckContinueLogin(true, "");
        } else if (HaveRequestedAgreement && !_agreementData.NeedAgree) {
            Log.I(TAG, "ZkSDKRegionAgreement Init return HaveRequestedAgreement");
            ShowAgreement();
        } else if (_isRequesting) Log.I(TAG, "ZkSDKRegionAgreement Init return isRequesting");
        else {
            _isRequesting = true;
            string language = DeviceTools.GetLanguage() is { Length: > 0 } own ? own : LangCode.English;       // of the device: the game's is another matter
            ZkHttp.Get(Router.RegionAgreementUrl, new() { ["LangCode"] = language }, TakeAnswer);
        }
    }

    static void TakeAnswer(AsyncResult answer) {
        _isRequesting = false;
        var told = answer.Code == ResultCode.SUCCESS ? ZkSDKLogin.Envelope(answer.Data) : null;
        if (told is { code: 200 }) {
            try {
                _agreementData = SdkJson.Read<RegionAgreementData>(told.data ?? "") ?? throw new JsonException("empty");
                (_agreementStr, HaveRequestedAgreement) = (told.data!, true);
                Log.I(TAG, "ZkSDKRegionAgreement Init: data" + _agreementStr);
            } catch (JsonException e) {
                Fail("ZkSDKRegionAgreementInit exception error" + e.Message);
                return;
            }
            ShowAgreement();
        } else if (answer.Code == ResultCode.SUCCESS && told == null) Fail("ZkSDKRegionAgreementInit error empty Http Data");
        else {
            Log.W(TAG, "ZkSDKRegionAgreementInit error and retry: " + (told?.message ?? answer.ErrorMessage));
            if (_requestTime++ <= MaxRequestTimes) CoroutineRunner.RunOnMainThread(Init);
            else CheckContinueLogin(false, "ZkSDKRegionAgreementInit failed MaxRequestTimes");
        }
    }

    /// <summary>Shows what there is to agree to. Without anything to show the sign-ins go on.</summary>
    public static void ShowAgreement() {
        if (_agreementStr.Length == 0) CheckContinueLogin(false, "ZkSDKRegionAgreement ShowAgreement error _agreementStr=");
        else if (!_agreementData.NeedAgree) CheckContinueLogin(true, "");
        else {
            Log.I(TAG, "ZkSDKRegionAgreement ShowAgreement: agreementStr=" + _agreementStr);
            ZkSDKProxy.Call(SDKID, "showAgreement", SdkJson.Write(new { data = _agreementStr }));
        }
    }

    /// <summary>The player has agreed, or there is nobody who could ask.</summary>
    public void OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) {
        if (functionName == "Agree") AgreePrivacy(result);
        else if (functionName == "showAgreement" && result.code != ResultCode.SUCCESS) Fail(result.msg ?? "");
    }

    /// <summary>Tells the service that the player has agreed. Only then it counts.</summary>
    public static void AgreePrivacy(ZkSDKBaseRet result) {
        if (!_agreementData.NeedAgree) return;
        Dictionary<string, string?> form;
        try { form = SdkJson.ReadTexts(result.data ?? ""); } catch (JsonException e) {
            Fail("ZkSDKRegionAgreement AgreePrivacy: " + e.Message);
            return;
        }
        ZkHttp.Post(Router.RegionAgreementSaveUrl, form.Encoded(), answer => {
            Log.I(TAG, "On AgreePrivacy Post Callback : " + answer.Outcome());
            if (answer.Code == ResultCode.SUCCESS && ZkSDKLogin.Envelope(answer.Data) is { code: 200 }) {
                ZkSDKProxy.Call(SDKID, "closeAgreement", "");
                Preference.Save(Preferred, "true");
                CheckContinueLogin(true, "");
            } else {
                ZkSDKProxy.Call(SDKID, "showToast", SdkJson.Write(new { msg = LanguageManager.Instance.NetworkError() }));
                CheckContinueLogin(false, "AgreePrivacy false");
            }
        });
    }

    static void Fail(string message) {
        Log.E(TAG, message);
        CheckContinueLogin(false, message);
    }

    /// <summary>Lets the sign-ins that wait go on, in their order, or ends them.</summary>
    public static void CheckContinueLogin(bool isSuccess, string errorMsg) {
        (LoginFlow? Flow, Action GoOn)[] waiting = [.. _loginActions];
        _loginActions.Clear();
        if (isSuccess) foreach (var (_, goOn) in waiting) goOn.Tell();
        else if (ZkSDKLogin.Open is { } open && Array.Exists(waiting, one => one.Flow == open))
            ZkSDKLogin.OnLoginRet(ResultCode.ERROR, errorMsg, "", LoginType.Login);
    }
}
