/*
 * Sends the account requests that stand beside the usual sign-in: registration, codes by phone,
 * password resets, identity details for Vietnam and the list of an account's channels. A request
 * builds its fields, goes out through ZkHttp and hands its outcome to the caller's callback. Only
 * registration and the identity check act on the open sign-in: they note the flow before the
 * request and compare it with Open when the answer comes, so a late answer can't end or complete a
 * newer one.
 */
using System.Globalization;
using System.Text.Json;
using Client.Base;
using Engine;

namespace Zk;

// What players ask for beside signing in. Every answer goes to "complete".
public static partial class ZkSDKLogin {
    /// <summary>Makes an account and signs in with it.</summary>
    public static void DoRegister(LoginChannel channel, string username, string password, Action<AsyncResult>? complete) {
        // Ends any sign-in or bind still open with ERROR. If the registration fails, OnLoginRet
        // puts back the player who was signed in before.
        var flow = Begin(LoginType.Login, channel);
        var form = ZkHttp.GetDeviceCommonParam().MergeWith(new() { ["channel_id"] = Number(channel), ["identity"] = username, ["credential"] = password });
        ZkHttp.Post(Router.AccountRegister, form!.Encoded(), answer => {
            Log.I(TAG, "OnAccountRegister() result:" + answer.Outcome());
            // A cancel or another sign-in may have come meanwhile. The account may exist all the
            // same, so complete is told below in either case.
            if (flow == Open) {
                if (answer.Code == ResultCode.SUCCESS) OnSDKLoginCallback(answer.Data);
                else OnLoginRet(ResultCode.ERROR, answer.ErrorMessage, "", LoginType.Login);
            }
            var told = Envelope(answer.Data);
            // Two layers can fail: the request, which gives ERROR, and the service, whose own code
            // is passed on. An envelope with code 409 and message "taken" gives 409 and "taken";
            // code 200 becomes ResultCode.SUCCESS.
            if (answer.Code != ResultCode.SUCCESS || told == null) complete.Tell(new(ResultCode.ERROR, answer.ErrorMessage ?? "", ""));
            else complete.Tell(told.code == 200 ? new(ResultCode.SUCCESS, "", "") : new(told.code, told.message ?? "", ""));
        });
    }

    public static void DoAccountRegister(string username, string password, Action<AsyncResult>? complete) =>
        DoRegister(LoginChannel.Account, username, password, complete);
    public static void DoEmailRegister(string email, string password, Action<AsyncResult>? complete) =>
        DoRegister(LoginChannel.Email, email, password, complete);

    /// <summary>Sends a code to a phone, to sign in with it.</summary>
    public static void SendCapcha(string phoneNum, Action<AsyncResult>? complete) =>
        Ask(Router.SmsCodeUrl, ZkHttp.GetDeviceCommonParam().MergeWith(new() { ["phone"] = phoneNum }), answer => complete.Tell(Told(answer)));

    /// <summary>Sends a code to whoever has forgotten a password.</summary>
    public static void DoSendForgetPasswordCode(string identity, Action<AsyncResult>? complete) =>
        Ask(Router.ForgetPasswordCodeUrl, ZkHttp.GetDeviceCommonParam().MergeWith(new() { ["identity"] = identity }), complete);

    /// <summary>Sets a new password with that code.</summary>
    public static void DoVerifyForgetPassword(string identity, string newPassword, string code, Action<AsyncResult>? complete) =>
        Ask(Router.ForgetPasswordUrl, ZkHttp.GetDeviceCommonParam().MergeWith(new() {
            ["password"] = newPassword, ["code"] = code, ["identity"] = identity
        }), complete);

    public static void SendVNBanshuCapcha(string userName, string phoneNum, Action<AsyncResult>? complete) {
        string url = FormFields.WithQuery(Router.VnSmsCodeUrl, ("username", userName), ("mobile", phoneNum));
        ZkHttp.Get(url, null, answer => {
            Log.I(TAG, "SendVNBanshuCapcha Callback : " + answer.Outcome());
            complete.Tell(Told(answer));
        });
    }

    /// <summary>Tells who the player is, and goes on with the sign-in that waits for it.</summary>
    public static void VnBanshuRealNameVerify(string name, int gender, string birthday,
        string phone, string email, string phoneCode,
        Action<AsyncResult>? complete, VnBanshuRealNameData? callbackData) {
        // Null when no sign-in is open: the details are still sent and complete hears the result,
        // but nothing goes on afterwards.
        var flow = Open;
        var form = new Dictionary<string, string?> {
            ["region"] = "VN",
            ["calling_code"] = "84",
            ["name"] = name,
            ["gender"] = gender.ToString(CultureInfo.InvariantCulture),
            ["birthday"] = birthday,
            ["phone"] = phone,
            ["email"] = email,
            ["phone_code"] = phoneCode
        };
        ZkHttp.Post(Router.ForeignRealNameVerifyUrl, form.Encoded(), callbackData?.RealNameToken ?? "", answer => {
            Log.I(TAG, "VnBanshuRealNameVerify Callback : " + answer.Outcome());
            complete.Tell(Told(answer));
            // Checked after complete has run, as that callback may itself cancel the sign-in or
            // begin another.
            if (flow == null || flow != Open || answer.Code != ResultCode.SUCCESS) return;
            var told = Envelope(answer.Data) ?? new();
            // Swaps in the data that callbackData has carried along, while code and message stay
            // those of this answer, so that OnSDKLoginCallback can read it like an answer to a
            // login request.
            told.data = callbackData?.CallBackJsonData ?? "";
            OnSDKLoginCallback(SdkJson.Write(told));
        });
    }

    /// <summary>Asks which ways to sign in the account has.</summary>
    public static void GetAccountLoginChannel(Action<AccountLoginChannels>? callback) {
        // IsLogin also loads a token kept from an earlier run, so this works before any sign-in in
        // this one.
        if (!IsLogin()) {
            const string message = "GetAccountLoginChannel while isNotLogin";
            callback.Answer(new() { ResultCode = ResultCode.ERROR, ErrorMessage = message });
            Log.E(TAG, message);
            return;
        }
        ZkHttp.Get(Router.AccountLoginChannels, null, answer => {
            Log.I(TAG, "On GetAccountLoginChannel Callback : " + answer.Outcome());
            callback.Tell(ChannelsIn(answer));
        });
    }

    static AccountLoginChannels ChannelsIn(AsyncResult answer) {
        const string failure = "GetAccountLoginChannel request error";
        try {
            if (answer.Code != ResultCode.SUCCESS || Envelope(answer.Data) is not { code: 200, data: { } data })
                return new() { ResultCode = ResultCode.ERROR, ErrorMessage = failure };
            // The text "null" is valid JSON but reads as no object; throwing JsonException sends
            // it to the same handler as malformed text.
            var channels = SdkJson.Read<AccountLoginChannels>(data) ?? throw new JsonException("empty");
            channels.ResultCode = ResultCode.SUCCESS;
            // After a restart currentAccount is null though a kept token counts as signed in, so
            // the id then comes from the token.
            channels.AccountId = currentAccount?.accountId ?? LoginToken.AccountOf(Token) ?? throw new FormatException("nobody's token");
            return channels;
        } catch (Exception e) when (e is JsonException or FormatException) {
            Log.E(TAG, "GetAccountLoginChannel failed:" + e.Message);
            return new() { ResultCode = ResultCode.ERROR, ErrorMessage = failure + e.Message };
        }
    }

    /// <summary>
    /// Passes the answer on as it came: for password resets SUCCESS means that the request went
    /// through, and the service's own code is still inside Data. Told is what unpacks it.
    /// </summary>
    static void Ask(string url, Dictionary<string, string> form, Action<AsyncResult>? complete) => ZkHttp.Post(url, form!.Encoded(), answer => {
        Log.D(TAG, "On Post Callback : " + answer.Outcome());
        complete.Tell(answer);
    });

    // What the service itself says, once the request has gone through.
    static AsyncResult Told(AsyncResult answer) => answer.Code != ResultCode.SUCCESS ? new(ResultCode.ERROR, answer.ErrorMessage ?? "", "")
        : Envelope(answer.Data) is { } told ? new(told.code == 200 ? ResultCode.SUCCESS : told.code, told.message ?? "", "") : new(ResultCode.ERROR, "", "");
}
