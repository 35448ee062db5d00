using Client.Net;
using Engine;

namespace Zk;

/// <summary>
/// Signs players in: a way to sign in finds out who somebody is, the servers check it, the player may have to agree to something or tell
/// an age, and then the game hears of it. There is one sign-in or bind at a time, and each has one result. Main thread.
/// </summary>
public static partial class ZkSDKLogin {
    const string TAG = "ZkSDKLogin";

    /// <summary>Every sign-in ends here, however it went.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? LoginRetEvent;
    /// <summary>The same for a further way to sign in to the account.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? BindRetEvent;
    /// <summary>Players in Vietnam tell who they are before they come in.</summary>
    public static event OnZkSDKRetEventHandler<VnBanshuRealNameData>? VNShowRealNameEvent;

    /// <summary>What the last flow was for.</summary>
    public static LoginType loginType { get; private set; }
    /// <summary>Accounts that sign in are remembered on this device.</summary>
    public static bool enableRecordAccount = true;

    /// <summary>Secret: lets the player in; empty when nobody has signed in.</summary>
    public static string Token { get; private set; } = "";
    /// <summary>The last one that has signed in in this run.</summary>
    public static Account? currentAccount { get; private set; }

    /// <summary>The sign-in or bind that has no result yet.</summary>
    internal static LoginFlow? Open { get; private set; }

    // Calls of the platform's modules since each has answered last.
    static readonly Dictionary<string, int> asked = [];

    static string TokenKey => WorldServer.Seat.Of(Env.apiHost + "token");

    /// <summary>Nobody is signed in until somebody asks.</summary>
    public static void Init() {
        (Token, currentAccount, Open) = ("", null, null);
        asked.Clear();
        ZkSDKProxy.RegisterCallback(Login.FUN_NAME, new LoginCallback());
    }

    public static Account? GetCurrentAccount() => currentAccount;

    // ---- begin

    /// <summary>Signs in this way as soon as the player has agreed to what the region asks for.</summary>
    public static void DoLogin(LoginChannel channel, bool clearToken, Dictionary<string, string>? extra) =>
        WhenAgreed(Begin(LoginType.Login, channel), clearToken, extra);

    /// <summary>Signs in whoever was there last, or else a guest.</summary>
    public static void AutoLogin() => DoLogin(LoginChannel.Guest, false, null);

    /// <summary>Signs in whose token it is.</summary>
    public static void LoginWithToken(string token) {
        var flow = Begin(LoginType.Login, LoginChannel.Guest);
        Token = token;
        WhenAgreed(flow, false, null);
    }

    static void WhenAgreed(LoginFlow flow, bool clearToken, Dictionary<string, string>? extra) {
        if (Privacy.ZkSDKRegionAgreement.CheckNeedShowPrivacy(SignIn)) Log.I(TAG, "DoLogin waiting for privacy agreement.");
        else SignIn();

        void SignIn() {
            if (flow != Open) return;
            ZkSDKAnalytics.ReportCustomizeEvent("login_call", []);
            Start(flow.Channel, clearToken, extra);
        }
    }

    /// <summary>Gives the account one more way to sign in.</summary>
    public static void DoBind(LoginChannel channel, Dictionary<string, string>? extra = null) {
        Begin(LoginType.Bind, channel);
        Start(channel, false, extra);
    }

    /// <summary>Ends the sign-in or bind that is on its way, if there is one.</summary>
    public static void Cancel(long code = ResultCode.CANCER) { if (Open is { } flow) OnLoginRet(code, "", "", flow.Type); }

    internal static LoginFlow Begin(LoginType type, LoginChannel channel) {
        Cancel(ResultCode.ERROR);
        if (Open is { } between) GoBack(between);       // whoever heard of that end has begun it, and this one takes its place
        loginType = type;
        return Open = new(type, channel, Token, currentAccount);
    }

    /// <summary>Ends the open sign-in or bind within the call that began it, maybe.</summary>
    internal static void Refuse(long code, string message, LoginType type) {
        var flow = Open;
        Calls.Answer(() => { if (Open == flow) OnLoginRet(code, message, "", type); });
    }

    static void Start(LoginChannel channel, bool clearToken, Dictionary<string, string>? extra) => Serve(channel, "DoLogin", way => {
        way.extraInfo = extra;
        way.DoLogin(channel, clearToken);
    });

    // Whatever goes wrong there ends the flow.
    static void Serve(LoginChannel channel, string operation, Action<Login> work) {
        var (type, flow) = (channel.GetLoginClass() ?? typeof(Login), Open!);
        try {
            if (Activator.CreateInstance(type) is Login way) {
                way.loginType = flow.Type;
                work(way);
                return;
            }
            Log.E(TAG, $"class : {type} method : {operation} not found");
        } catch (Exception e) { Log.E(TAG, $"{channel} failed: {e}"); }
        if (flow == Open) Refuse(ResultCode.ERROR, LanguageManager.Instance.LoginFailed(), flow.Type);
    }

    // ---- who it is

    /// <summary>Lets a module of the platform find it out.</summary>
    internal static void AskModule(string module, string parameters = "") {
        Expect(module);
        ZkSDKProxy.Call(module, Login.FUN_NAME, parameters);
    }

    /// <summary>Notes that a module is about to be asked.</summary>
    internal static void Expect(string module) => asked[module] = asked.GetValueOrDefault(module) + 1;

    /// <summary>
    /// Notes that a module has answered, in whatever way. Calls before that are no longer waited for: it may never answer those that were replaced.
    /// </summary>
    internal static bool HasSeveralOpen(string module) => asked.Remove(module, out int open) && open > 1;

    /// <summary>True when a module has failed for a sign-in before the last one.</summary>
    internal static bool IsEarlierFailure(string module, ZkSDKBaseRet result) {
        if (!HasSeveralOpen(module) || result.IsSuccess()) return false;
        Log.I(TAG, "It was about an earlier sign-in");
        return true;
    }

    sealed class LoginCallback : ISDKCallback {
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnAuthCallback(moduleName, functionName, result);
    }

    /// <summary>Takes what a module of the platform has found out.</summary>
    public static void OnAuthCallback(string sdkId, string functionName, ZkSDKBaseRet result) {
        Log.I(TAG, $"OnSDKCallback() sdkId:{sdkId}, functionName:{functionName} result:{result.code}");
        if (!Enum.TryParse<LoginChannel>(sdkId, out var channel)) {
            Log.E(TAG, "sdkId is not a login channel :" + sdkId);
            return;
        }
        if (!IsEarlierFailure(channel.GetSdkId(), result) && Open?.Channel == channel) Serve(channel, "OnAuthResult", way => way.OnAuthResult(channel, result));
    }

    /// <summary>Shows the servers what a way to sign in has found out.</summary>
    public static void OnAuthSuccess(LoginChannel channel, LoginData data) {
        if (Open is not { } flow) return;
        string number = Number(channel);
        var form = ZkHttp.GetDeviceCommonParam().MergeWith(new() { ["channel_id"] = number }).MergeWith(data.BuildParam()!)!.Encoded();
        ZkHttp.Post(flow.Type == LoginType.Login ? Router.LoginUrl : Router.BindUrl, form, answer => {
            Log.D(TAG, "On Post Callback : " + answer.Outcome());
            ReportVerification(answer, number, form);
            if (flow != Open) return;
            if (answer.Code != ResultCode.SUCCESS) OnLoginRet(answer.Code, answer.ErrorMessage, answer.Data, flow.Type);
            else if (flow.Type == LoginType.Login) OnSDKLoginCallback(answer.Data);
            else OnSDKBindCallback(answer.Data);
        });
        ZkSDKAnalytics.ReportCustomizeEvent("login_auth_success", new() { ["channel"] = number });
    }

    public static void OnAuthFailed(LoginChannel channel, string code, string msg, string stack) =>
        ZkSDKAnalytics.ReportCustomizeEvent("login_auth_failed", new() { ["channel"] = Number(channel), ["code"] = code, ["msg"] = msg, ["stack"] = stack });

    static string Number(LoginChannel channel) => channel.ToString("D");

    // The form without what lets somebody in.
    static void ReportVerification(AsyncResult answer, string channel, Dictionary<string, string> form) {
        if (Envelope(answer.Data) is not { } told) return;
        bool isOk = answer.Code == ResultCode.SUCCESS;
        string secret = form["channel_token"];
        var shown = form.Where(field => field.Key is not ("credential" or "channel_token" or "client_channel_code")
            && (secret.Length == 0 || field.Value != secret)).ToDictionary();
        ZkSDKAnalytics.ReportCustomizeEvent(isOk ? "login_verify_success" : "login_verify_failed", new() {
            ["code"] = isOk ? 200 : -1, ["channel"] = channel, ["msg"] = told.message, ["stack"] = "", ["postbody"] = shown
        });
    }

    // ---- the result

    /// <summary>Ends the sign-in or bind and tells everybody. A second result for the same one is not told.</summary>
    public static void OnLoginRet(long code, string? msg, string? data, LoginType type) {
        if (Open is not { } flow || flow.Type != type) return;
        Open = null;
        if (type == LoginType.Login) {
            RealNameManager.CancelLogin();
            if (code != ResultCode.SUCCESS) GoBack(flow);
        }
        var (listeners, name) = type == LoginType.Login ? (LoginRetEvent, "OnLoginRet") : (BindRetEvent, "OnBindRet");
        if (listeners == null) Log.I(TAG, $"No callback for {name} !");
        else listeners.Tell(new(code, msg ?? "", data ?? ""), $"{name} failed :");
        if (type == LoginType.Login && code == ResultCode.CANCER)
            ZkSDKAnalytics.ReportCustomizeEvent("login_cancel", 3000204, new Dictionary<string, object?>());
    }

    // Whoever was signed in before it still is.
    static void GoBack(LoginFlow flow) {
        if (flow.Type != LoginType.Login) return;
        Token = flow.Token;
        if (currentAccount != flow.Account) SetPlayer(flow.Account);
    }

    // ---- signed in

    /// <summary>Secret: of whoever is signed in, also while somebody else is on the way in; empty for nobody.</summary>
    internal static string PlayersToken => Open is { } flow ? flow.Token : HasToken() ? Token : "";

    /// <summary>Somebody has signed in, perhaps in an earlier run.</summary>
    public static bool IsLogin() {
        if (Token.Length == 0) Log.I(TAG, "get token form preference:");
        return HasToken();
    }

    // The game asks again and again, such as for each new line to the town.
    static bool HasToken() {
        if (Token.Length == 0) Token = Preference.SecrurityGet(TokenKey, "") is { Length: > 0 } kept ? kept : Preference.Get(TokenKey, "") ?? "";
        return Token.Length > 0;
    }

    /// <summary>Signs out, and ends what is on its way.</summary>
    public static void Logout() {
        Cancel(ResultCode.ERROR);
        Open = null;                                    // whoever has heard of that end may have begun anew
        Forget();
    }

    /// <summary>Signs out for the sign-in that is on its way.</summary>
    internal static void Forget() {
        Keep("");
        Preference.Save(TokenKey, "");
        if (Open is { } flow) flow.Token = "";
        ZkSDKAnalytics.ReportCustomizeEvent("logout_result", 3000302, new Dictionary<string, object?> {
            ["logout_error_code"] = ResultCode.SUCCESS, ["logout_result"] = "success"
        });
        RealNameManager.LogOut();
    }

    static void Keep(string token) {
        Token = token;
        Preference.SecuritySave(TokenKey, token);
    }

    /// <summary>Nobody is signed in for a while, as far as others know. The answer brings back who was.</summary>
    internal static Action StepAside() {
        Cancel(ResultCode.ERROR);
        var (token, player) = (Token, currentAccount);
        Leave("", null);
        return () => {
            Cancel(ResultCode.ERROR);
            Leave(token, player);
        };

        static void Leave(string token, Account? player) {
            RealNameManager.LogOut();
            Privacy.ZkSDKRegionAgreement.Forget();
            (Open, Token) = (null, token);
            SetPlayer(player);
        }
    }

    // ---- accounts on this device

    public static int LocalAccountCount() => new AccountService().TotalCount();

    /// <summary>Up to that many, the last one first.</summary>
    public static Account[] LocalAccounts(int count) => [.. new AccountService().QueryWithCount(count)];

    public static void DeleteAccountWithAccountId(string accountId) => new AccountService().DeleteModel(new() { accountId = accountId });
}
