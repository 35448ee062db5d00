/*
 * Stands between the events of the platform's services and the callbacks of the game.
 * StartRegisterSDKCallback subscribes; from then on an answer to a sign-in or a bind is read from
 * JSON into a record and handed to the callback kept for its kind. Those callbacks, the last
 * account and the file listeners are static, so a derived platform such as DesktopSdkWrap can set
 * a callback that another proxy answers. Here sign-in and binding just answer with an error;
 * derived classes do the work. News of files goes through Loom to the main thread. UninitSDK has
 * to run on the proxy that registered.
 */
using System.Globalization;
using System.Text.Json;
using Client.Base;
using Engine;
using Vexmoor;
using Zk;
using Log = Engine.Log;

namespace Client.Sdk;

/// <summary>Turns what the platform's services tell into the records of the game. Whoever starts the services makes one. Main thread.</summary>
public class QorvSDKProxy : ISDKInterface {
    /// <summary>Work on files whose end somebody waits for.</summary>
    public enum CheckCallbackType { ReqDown, VerifyZip, Unzip }

    /// <summary>How far a download is, 0 to 1, and its speed.</summary>
    public delegate void DownProgressCall(float progress, float speed);
    /// <summary>
    /// The type is a CheckCallbackType as a number: 0 for a download, 1 for a check, 2 for
    /// unpacking.
    /// </summary>
    public delegate void CheckCallBack(int type, bool success);

    const string Tag = "[QorvSDKProxy] ";

    /// <summary>
    /// What the last answers said about the account. AccountOf writes both, and an answer that
    /// lacks one leaves the earlier value standing.
    /// </summary>
    static string? _accountName, _openId;
    static bool _isEmulator;
    static ISDKInterface? _sdkWrap;
    static event DownProgressCall? OnDownCallBack;
    static event CheckCallBack? OnCheckCallBack;
    static BatteryStateCallback? _batteryStateChanged;

    Dictionary<string, string?>? _env;

    /// <summary>The start of the services has ended.</summary>
    public static bool _sdkInit { get; private set; }

    // Who hears of results. A host that starts the services sets them.
    internal static InitCallback? _initCallback;
    /// <summary>
    /// One place, not a list: a new sign-in replaces whoever stood here, which is why
    /// DesktopSdkWrap cancels the running one first. It stays set after an answer, until it is
    /// replaced or UnregisterCallbacks clears it.
    /// </summary>
    internal static LoginCallback? _loginCallback;
    internal static BindCallback? _bindCallback;
    internal static LogoutCallback? _logoutCallback;

    /// <summary>The last news of the battery.</summary>
    public QorvBatteryState batteryState = new() { level = -1 };

    /// <summary>A label for whoever holds it.</summary>
    public string? name { get; set; }

    // ---- start and end

    public override void InitSDK(string sdkEnv, InitCallback? callback) {
        // Starts no services and reads nothing from sdkEnv. The success below goes straight to the
        // given callback, while _initCallback and _sdkInit wait for OnInitSDKCallback. The wrap is
        // kept for ReqAudioPermission.
        _sdkWrap = new AndroidSdkWrap();
        _sdkWrap.InitNativeSDK();
        callback.Each(one => one(true));
    }

    public override void OnStart() => RegisterCallBack();

    /// <summary>News of downloads reach this class. On this platform they are told directly.</summary>
    public void RegisterCallBack() => RegisterDownProgressCallback(OnQorvSDKCalBack);

    /// <summary>
    /// An assignment, not an addition: the last one registered is the one that hears of progress.
    /// </summary>
    public static void RegisterDownProgressCallback(DownProgressCall callback) => NativeLib.DownProgress = callback;

    public override object? GetSDKInitData() => null;

    /// <summary>Settings of the platform as a JSON object.</summary>
    public void PreSetSdkEnv(string? sdkEnv) {
        if (string.IsNullOrEmpty(sdkEnv)) return;
        // The parse comes before the assignment, so a text that can't be read leaves the earlier
        // settings in place.
        try { _env = SdkJson.ReadTexts(sdkEnv); } catch (JsonException e) { GS_Debug.LogError($"{Tag}set sdk env, json error, {e.Message}"); }
    }

    /// <summary>
    /// Call it once for each proxy. A second call subscribes again, every answer is then told
    /// twice, and one UnregisterCallbacks takes away just one of the two.
    /// </summary>
    public void StartRegisterSDKCallback() {
        ZkSDK.InitRetEvent += OnInitSDKCallback;
        ZkSDKLogin.LoginRetEvent += OnLoginCallback;
        ZkSDKLogin.BindRetEvent += OnBindCallback;
        DeviceExtension.OnBatteryStateChanged += OnBatteryStateCallback;
    }

    /// <summary>
    /// The handlers for sign-in, binding and battery belong to an instance, so they come off only
    /// when the proxy that added them calls this. The fields cleared below are static: listeners
    /// set through other proxies go too. The account name, the open id and _sdkInit stay.
    /// </summary>
    public void UnregisterCallbacks() {
        ZkSDK.InitRetEvent -= OnInitSDKCallback;
        ZkSDKLogin.LoginRetEvent -= OnLoginCallback;
        ZkSDKLogin.BindRetEvent -= OnBindCallback;
        DeviceExtension.OnBatteryStateChanged -= OnBatteryStateCallback;
        (OnDownCallBack, OnCheckCallBack, _batteryStateChanged) = (null, null, null);
        (_initCallback, _loginCallback, _bindCallback, _logoutCallback) = (null, null, null, null);
    }

    public void UninitSDK() {
        UnregisterCallbacks();
        UnregisterDeviceMonitor();
    }

    public static void RegisterDeviceMonitor() => DeviceExtension.RegisterBatteryMonitor();
    public static void UnregisterDeviceMonitor() => DeviceExtension.UnRegisterBatteryMonitor();

    public static void OnInitSDKCallback(ZkSDKBaseRet msg) {
        // Set after a failure as well: it says that the start has ended, not that it went well.
        _sdkInit = true;
        bool success = msg.IsSuccess();
        Log.Info($"{Tag}init sdk callback {success} {msg.code} {msg.msg}");
        // Found out before the callbacks run, so that one of them can already ask CheckIsEmulator.
        _isEmulator = DeviceTools.IsRunOnEmulator();
        _initCallback.Each(one => one(success));
        if (success) RegisterDeviceMonitor(); else GS_Debug.LogError(Tag + "init sdk failed msg ");
    }

    // ---- accounts

    /// <summary>The game signs in through its own web service, so this answers at once.</summary>
    public override void StartLogin(int loginType, bool useAuto, LoginCallback? callback) =>
        Calls.Answer(() => callback.Each(one => one(LoginCallbackInfo.DefaultError)));
    /// <summary>
    /// The error record has code 0 and loginType -1, so whoever receives it must look at isSuccess
    /// and not at the code.
    /// </summary>
    public virtual void LoginWithToken(string token, LoginCallback? callback) => Calls.Answer(() => callback.Each(one => one(LoginCallbackInfo.DefaultError)));
    public override void BindAccount(int loginType, BindCallback? callback) => Calls.Answer(() => callback.Each(one => one(BindCallbackInfo.DefaultError)));
    /// <summary>
    /// Answers the given callback directly; _logoutCallback is left alone.
    /// </summary>
    public override void StartLogout(LogoutCallback? callback) => callback.Each(one => one(true));

    /// <summary>A sign-in without an account has failed, whatever its code says: everybody would share one.</summary>
    public void OnLoginCallback(ZkSDKBaseRet msg) {
        Log.Info(string.Create(CultureInfo.InvariantCulture, $"{Tag}login time is {Time.Real}, code: {msg.code}, success: {msg.IsSuccess()}, msg: {msg.msg}"));
        // This record stands when there is no data or it can't be read: isSuccess is false, but
        // the code of the message is kept.
        var info = LoginCallbackInfo.DefaultError with { code = msg.code };
        if (Read(msg, "login callback error ") is { } data) {
            // Must come before the record is built, because it refreshes _accountName, which the
            // record takes as its name. With neither an account_id nor an account in the token it
            // gives null, and the record gets uid "1" and isSuccess false.
            string? account = AccountOf(data);
            info = new() {
                isSuccess = msg.IsSuccess() && account != null,
                uid = account ?? "1", token = data.GetValueOrDefault("token") ?? "-1", name = _accountName, code = msg.code,
                banTime = Number(data, "ban_expires_at", 0, "login callback error banTime parse error"),
                loginType = (int)Number(data, "channel_id", -1, "login callback error loginType parse error")
            };
        }
        _loginCallback.Each(one => one(info));
    }

    public void OnBindCallback(ZkSDKBaseRet msg) {
        Log.Info(string.Create(CultureInfo.InvariantCulture,
            $"{Tag}Bind callback time is {Time.Real}, code: {msg.code}, success: {msg.IsSuccess()}, msg: {msg.msg}"));
        var info = BindCallbackInfo.DefaultError;
        // A success whose data can't be read keeps 8003 from the default, so it doesn't go out
        // with the code of a success.
        if (msg.code != ResultCode.SUCCESS) info.code = msg.code;
        if (Read(msg, "Bind callback error ") is { } data) {
            // Called for what it stores: uid below is taken from _openId. An answer that names no
            // account thus reports the last one known and, unlike a sign-in, may still succeed.
            AccountOf(data);
            info = new() {
                isSuccess = msg.IsSuccess(), uid = _openId ?? "1", token = data.GetValueOrDefault("token") ?? "-1", code = msg.code,
                loginType = (int)Number(data, "channel_id", -1, "Bind Callback loginType parse error")
            };
        }
        _bindCallback.Each(one => one(info));
    }

    public void OnLogoutCallback(ZkSDKBaseRet msg) => _logoutCallback.Each(one => one(msg.IsSuccess()));
    public void OnLogOffCallback(ZkSDKBaseRet msg) => OnLogoutCallback(msg);

    // What the platform tells besides, and this game has no use for.
    public void OnShowAgreementCallback(ZkSDKBaseRet msg) { }
    public void OnQueryAccountInfoCallback(ZkSDKBaseRet msg) { }
    public void OnLoginPanelShowCallback(ZkSDKBaseRet msg) { }
    public void OnSendStringDataCallback(ZkSDKBaseRet msg) { }
    public void OnSendBytesDataCallback(ZkSDKBaseRet msg) { }
    public void OnShareCallback(ZkSDKBaseRet msg) { }
    public void OnExitCallback(ZkSDKBaseRet msg) { }
    public void OnSmsSendCallback(ZkSDKBaseRet msg) { }

    /// <summary>
    /// Null means that no list can be had, and DesktopSdkWrap answers the same when its store
    /// fails, so callers must expect it.
    /// </summary>
    public virtual QorvAccount[]? GetHistoryAccount(int count) => null;
    public virtual void DelHistoryAccount(string accountId) { }
    public override string GetAccountCountryCode() => "";
    public string? GetAccountName() => _accountName;
    /// <summary>
    /// Asks the sign-in service for its current account, not _openId, which holds what the last
    /// answer said; the two can differ.
    /// </summary>
    public string GetOpenId() => ZkSDKLogin.currentAccount?.accountId ?? "";
    public override string GetAreaCode() => PrivacyManager.GetAreaCode();
    public string GetPrivacyPolicy() => PrivacyManager.GetPrivacyPolicy();
    public string GetTermsOfService() => PrivacyManager.GetTermsOfService();

    /// <summary>Asks which ways to sign in the account has.</summary>
    public void GetAccountBindChannel(GetBindChannelCallback? callback) =>
        ZkSDKLogin.GetAccountLoginChannel(channelInfo => AccountBindChannelCallback(channelInfo, callback));

    /// <summary>
    /// A missing list stays null, so the receiver can tell it from an empty one.
    /// </summary>
    public void AccountBindChannelCallback(AccountLoginChannels channelInfo, GetBindChannelCallback? callback) => callback.Each(one => one(new() {
        resultCode = channelInfo.ResultCode, accountId = channelInfo.AccountId, errorMsg = channelInfo.ErrorMessage,
        bindedChannels = channelInfo.BindedChannels?.ConvertAll(static c => c.ChannelId),
        remainingChannels = channelInfo.RemainingChannels?.ConvertAll(static c => c.ChannelId)
    }));

    // A failure may come without data; its code still counts.
    static Dictionary<string, string?>? Read(ZkSDKBaseRet msg, string failure) {
        // Only a failure may skip the parser. A success with empty data still goes through it.
        if (string.IsNullOrEmpty(msg.data) && !msg.IsSuccess()) return null;
        try { return SdkJson.ReadTexts(msg.data ?? ""); } catch (JsonException e) {
            GS_Debug.LogError(Tag + failure + e.Message);
            return null;
        }
    }

    // Keeps what the answer says, for those who ask later.
    static string? AccountOf(Dictionary<string, string?> data) {
        _accountName = data.GetValueOrDefault("account_name") ?? _accountName;
        // An empty account_id counts as missing, and the account is then looked for in the token.
        string? account = data.GetValueOrDefault("account_id") is { Length: > 0 } id ? id : LoginToken.AccountOf(data.GetValueOrDefault("token"));
        _openId = account ?? _openId;
        return account;
    }

    /// <summary>
    /// A missing key and a bad value end differently. Without channel_id the result is -1; "12"
    /// gives 12; "1.5", " 12" or a number too large for a long gives 0 and an error line.
    /// </summary>
    static long Number(Dictionary<string, string?> data, string key, long missing, string failure) {
        if (data.GetValueOrDefault(key) is not { } text) return missing;
        if (long.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long number)) return number;
        GS_Debug.LogError(Tag + failure);
        return 0;
    }

    // ---- the device

    public string GetEventLifeId() => DeviceTools.GetEventLifeId();
    public string GetDeviceId() => "";
    public bool CheckIsEmulator() => _isEmulator;
    public bool IsGlobalPackage() => false;
    public override void ReqPermission(string permission) { }
    /// <summary>
    /// False until some proxy has run InitSDK, then whatever the wrap made there says.
    /// </summary>
    public bool ReqAudioPermission() => _sdkWrap?.ReqRecordAudioPermission() ?? false;

    public void OnBatteryStateCallback(BatteryState kBatteryState) {
        // Stored before the listeners are told, so one that reads batteryState sees the new value.
        // Any isCharging other than 1 counts as not charging.
        batteryState = new() { level = kBatteryState.level, isCharging = kBatteryState.isCharging == 1 };
        _batteryStateChanged.Each(one => one(batteryState));
    }

    public void RegisterBatteryStateCallback(BatteryStateCallback callback) => _batteryStateChanged += callback;
    public void UnregisterBatteryStateCallback(BatteryStateCallback callback) => _batteryStateChanged -= callback;

    /// <summary>The value as text; an error line when it is missing.</summary>
    public static string TryGetExtInfo(Dictionary<string, object?> info, string key) {
        // The invariant culture keeps 1.5 as "1.5" on every device. A key that is there with a
        // null value gives "" without an error line.
        if (info.TryGetValue(key, out object? value)) return Convert.ToString(value, CultureInfo.InvariantCulture) ?? "";
        GS_Debug.LogError($"{Tag}TryGetExtInfo error, {key} id is null");
        return "";
    }

    // ---- work on files, which the platform's library tells about

    public virtual void ReqStartDownFile(string url, string savePath, string hash, Action<float, float>? progressCallback, Action<bool>? callback) {
        // Progress carries no mark of its download, so with two requests both listeners hear all
        // of it. Each call adds a listener that stays until UnregisterCallbacks. No download is
        // started here.
        OnDownCallBack += (progress, speed) => progressCallback.Tell(progress, speed);
        BindCallBack(CheckCallbackType.ReqDown, callback);
    }

    /// <summary>
    /// Just notes who waits; the result arrives through OnNativeCheckCallBack.
    /// </summary>
    public virtual void VerifyZipFile(string path, string hash, Action<bool>? callback) => BindCallBack(CheckCallbackType.VerifyZip, callback);
    public virtual void ReqUnzipFile(string savePath, string zipPath, Action<bool>? callback) => BindCallBack(CheckCallbackType.Unzip, callback);

    /// <summary>Calls back whenever work of this kind has ended.</summary>
    public void BindCallBack(CheckCallbackType callbackType, Action<bool>? callback) => OnCheckCallBack += (type, success) => {
        // All kinds share one event, so each listener picks out its own: type 1 reaches those who
        // wait for VerifyZip and passes the others by.
        if (type == (int)callbackType) callback.Tell(success);
    };

    /// <summary>Any thread.</summary>
    public static void OnQorvSDKCalBack(float progress, float speed) => Loom.QueueOnMainThread(() => OnDownCallBack.Each(one => one(progress, speed)));

    /// <summary>Any thread.</summary>
    public static void OnNativeCheckCallBack(int type, bool success) => Loom.QueueOnMainThread(() => OnCheckCallBack.Each(one => one(type, success)));
}
