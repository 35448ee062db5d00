using System.Text.Json;
using Client.Base;
using Engine;

namespace Zk;

/// <summary>
/// Where the law asks for it, players tell who they are before they come in, and minors play no longer than they may. The service
/// decides; what players see of it hangs on the events. Main thread.
/// </summary>
public static class RealNameManager {
    const string TAG = "RealNameManager";
    const int Period = 180_000;

    /// <summary>How long the player may still play, whenever the words for it change.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? ShowRemainTimeEvent;
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? VerifyRetEvent;
    /// <summary>The player must tell who she is, and <see cref="Verify"/> passes it on.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? ShowRealNameEvent;
    /// <summary>The player must leave the game.</summary>
    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? ShowExitGameEvent;

    public static bool Enable = true;

    sealed record Waiting(ZkHttpData LoginData, Dictionary<string, string?> UserData, Action<ZkHttpData, Dictionary<string, string?>> Continue) {
        public bool IsAdult;                            // of who wants to come in, while somebody else may still play
    }

    static readonly Attempts verifications = new();
    static Waiting? login;
    static Timer? timer;
    static bool _isAdult;
    static string? _leftMsg;

    // ---- at the sign-in

    /// <summary>Lets the sign-in go on, or ends it, or asks who the player is.</summary>
    public static void CheckRealNameInformation(ZkHttpData loginData, Dictionary<string, string?> userData,
        Action<ZkHttpData, Dictionary<string, string?>> action) {
        if (!Enable) {
            action(loginData, userData);
            return;
        }
        if (RealNameManager.login != null) {
            Log.E(TAG, "RealName flow already in progress, ignore new request. Please check the Process");
            return;
        }
        verifications.Drop();                           // it was about somebody else
        var login = RealNameManager.login = new(loginData, userData, action);
        Log.I(TAG, "GetRealNameInformation() URL:" + Router.ReportOnline);
        Report(ZkSDKLogin.Token, answer => {
            if (RealNameManager.login != login) return;
            try {
                var known = Read<RealNameData>(answer);
                login.IsAdult = known?.IsAdult ?? false;
                if (known == null) Fail(answer.ErrorMessage, answer.Data);
                else if (known is { ForceLogout: true, IdCardCheck: false } && ShowRealNameEvent is { } ask) ask(new());
                else if (known.ForceLogout) {
                    Fail(known.Msg, "");
                    ShowExitGameEvent.Tell(new(ResultCode.SUCCESS, known.Msg, "true"));
                } else Continue();
            } catch (Exception e) {
                Log.E(TAG, "CheckRealNameInformation error : " + e.Message);
                Fail(e.Message, "");
            }
        });
    }

    /// <summary>Asks the service whether this is somebody, and lets a sign-in that waits for it go on.</summary>
    public static void Verify(string name, string idNum) {
        if (!Enable) {
            Log.E(TAG, "RealName doesn't enable");
            return;
        }
        var verification = verifications.Begin();
        Log.I(TAG, "Verify() URL:" + Router.RealNameVerify);
        ZkHttp.Post(Router.RealNameVerify, new Dictionary<string, string?> { ["name"] = name, ["id_num"] = idNum }.Encoded(), answer => {
            Log.I(TAG, "On Post Callback : " + answer.Outcome());
            if (!verification.IsOpen) return;
            bool isKnown = false;
            try { isKnown = Judge(answer, verification); } catch (Exception e) {
                Log.E(TAG, "Verify error : " + e.Message);
                Refuse(e.Message, answer.Data, verification);
            }
            ZkSDKAnalytics.ReportCustomizeEvent("user_info_identiy_result", new() { ["is_success"] = isKnown });
        });
    }

    /// <summary>Forgets the sign-in that waits.</summary>
    public static void CancelLogin() {
        login = null;
        verifications.Drop();
    }

    static bool Judge(AsyncResult answer, Attempt verification) {
        var told = answer.Code == ResultCode.SUCCESS ? ZkSDKLogin.Envelope(answer.Data) : null;
        if (told is not { code: 200 } || !told.DataCheck()) {
            Refuse(told == null ? answer.ErrorMessage : told.message, told == null ? answer.Data : told.data, verification);
            return false;
        }
        VerifyRetEvent.Tell(new(ResultCode.SUCCESS, told.message, told.data));
        var known = SdkJson.Read<VerifyData>(told.data!) ?? throw new JsonException("The answer is empty");
        if (!verification.IsOpen) return true;          // whoever heard of it has signed out
        if (login != null) login.IsAdult = known.IsAdult; else _isAdult = known.IsAdult;
        if (known.ForceLogout) {
            Fail(known.Msg, "");
            ShowExitGameEvent.Tell(new(ResultCode.SUCCESS, known.Msg, "true"));
        } else if (known.Status != 0) {
            Refuse(told.message, told.data, verification);
            return false;
        } else {
            if (login != null) Continue(); else StartReportOnline();
            VerifyRetEvent.Tell(new(ResultCode.SUCCESS, told.message, told.data));
        }
        return true;
    }

    static void Continue() {
        var login = RealNameManager.login!;
        (RealNameManager.login, _isAdult, _leftMsg) = (null, login.IsAdult, null);
        login.Continue.Tell(login.LoginData, login.UserData);
    }

    static void Fail(string? message, string? data) {
        if (login != null) ZkSDKLogin.OnLoginRet(ResultCode.ERROR, message, data, LoginType.Login);
        CancelLogin();
    }

    // Whoever hears of it may try again at once: the sign-in then waits for that.
    static void Refuse(string? message, string? data, Attempt verification) {
        VerifyRetEvent.Tell(new(ResultCode.ERROR, message, data ?? ""));
        if (verification.IsOpen) Fail(message, "");
    }

    // ---- while a minor plays

    /// <summary>Tells the service every few minutes that the player is there. Adults play as long as they like.</summary>
    public static void StartReportOnline() {
        StopReportOnline();                             // of whoever played before
        if (!Enable || _isAdult) return;
        Log.I(TAG, "StartReportOnline()");
        timer = new(static state => ReportOnline(state));
        timer.Change(0, Period);
    }

    public static void StopReportOnline() {
        if (!Enable) return;
        Log.I(TAG, "StopReportOnline()");
        timer?.Dispose();
        timer = null;
    }

    public static void LogOut() {
        (_isAdult, _leftMsg) = (false, null);
        CancelLogin();
        StopReportOnline();
    }

    /// <summary>One report for the timer that is given. Any thread.</summary>
    public static void ReportOnline(object? state) {
        if (!_isAdult) ZkSDKProxy.Enqueue(() => {
            if (state != timer) return;
            Log.I(TAG, "StartReportOnline() URL:" + Router.ReportOnline);
            Report(ZkSDKLogin.PlayersToken, answer => { if (state == timer) TakeReport(answer); });           // not for who has signed in since
        });
    }

    static void TakeReport(AsyncResult answer) {
        if (answer.Code != ResultCode.SUCCESS) {
            Log.E(TAG, "Start report online net error:" + answer.ErrorMessage);
            return;
        }
        try {
            if (Read<RealNameData>(answer) is not { } known || (_isAdult = known.IsAdult)) return;
            if (known.ForceLogout) ShowExitGameEvent.Tell(new(ResultCode.SUCCESS, known.Msg, "false"));
            else if (known.LeftMsg != _leftMsg) {
                _leftMsg = known.LeftMsg;
                ShowRemainTimeEvent.Tell(new(ResultCode.SUCCESS, known.LeftMsg, ""));
            }
        } catch (Exception e) { Log.E(TAG, "Start report online parse error:" + e.Message); }
    }

    // ---- requests

    static void Report(string token, Action<AsyncResult> complete) => ZkHttp.Post(Router.ReportOnline, new() { ["logout"] = "0" }, token, answer => {
        Log.I(TAG, "On Post Callback : " + answer.Outcome());
        complete(answer);
    });

    // None unless the service has said yes.
    static T? Read<T>(AsyncResult answer) where T : class {
        if (answer.Code != ResultCode.SUCCESS) return null;
        return ZkSDKLogin.Envelope(answer.Data) is { code: 200 } told && told.DataCheck() ? SdkJson.Read<T>(told.data!) : null;
    }
}
