using Client.Net;
using Engine;
using Zk;

namespace Client.Sdk;

/// <summary>
/// Where players come in, if this build has accounts. What must be asked of the player goes to GameLogic.AccountScreen(what, text), and the
/// answer comes back here: "agreement", "agreed", "realName", "verified", "refused", "remaining", "exit", "message", "noBrowser".
/// </summary>
public static class AccountDesk {
    static readonly AgreementModule agreement = new();
    static readonly PerRun<WorldTicket?> ticket = new();

    /// <summary>Players can sign in.</summary>
    public static bool IsOpen => QorvSDKUtil._proxy != null;

    /// <summary>Somebody is on the way in, and waits for whatever is asked.</summary>
    public static bool IsSigningIn => ZkSDKLogin.Open != null;

    /// <summary>Who is signed in, also when that was in an earlier run; empty for nobody.</summary>
    public static string PlayerName {
        get {
            if (!IsOpen || LoginToken.AccountOf(ZkSDKLogin.PlayersToken) is not { } id) return "";
            return QorvSDKUtil.Instance.GetHistoryAccount(100).FirstOrDefault(account => account.accountId == id)?.name
                ?? (ZkSDKLogin.currentAccount is { } current && current.accountId == id ? current.name : null) ?? "";
        }
    }

    /// <summary>Shows servers of worlds who is signed in; none for nobody.</summary>
    internal static WorldTicket? Ticket() {
        string token = IsOpen ? ZkSDKLogin.PlayersToken : "";
        if (ticket.Value?.Text == token) return ticket.Value;
        return ticket.Value = LoginToken.AccountOf(token) is { } account ? new(account, PlayerName, token) : null;
    }

    /// <summary>The player agrees to what was shown.</summary>
    public static void Agree() => agreement.Agree();

    /// <summary>Tells who the player is.</summary>
    public static void Verify(string name, string number) => RealNameManager.Verify(name, number);

    /// <summary>The player doesn't want to sign in now.</summary>
    public static void Cancel() => ZkSDKLogin.Cancel();

    /// <summary>Opens the page on which an account is closed for good. GameLogic.LogoutCallBack hears when it is.</summary>
    public static void CloseAccount() => ZkSDKLogOff.ShowLogOff(null);

    /// <summary>Opens the customer service.</summary>
    public static void OpenService() => ZkSDKCommon.OpenCustomService();

    /// <summary>Players can't sign in until the next start.</summary>
    internal static void Close() {
        QorvSDKUtil._proxy?.UninitSDK();                // or it would hear of sign-ins that another one has begun
        QorvSDKUtil._proxy = null;
    }

    /// <summary>Starts the services where the settings ask for them. Without them the game has no accounts.</summary>
    internal static void Start() {
        if (!SdkSettings.HasAccounts) return;
        Close();                                        // of before a restart
        Dictionary<string, object?> pages = SdkSettings.PagesHost is { Length: > 0 } host ? new() { ["webHost"] = host, ["fennixLoginHost"] = host } : [];
        var proxy = new DesktopSdkWrap();
        QorvSDKUtil._proxy = proxy;
        QorvSDKProxy._initCallback = HearStart;
        proxy.StartRegisterSDKCallback();
        Hear();
        DesktopSDKBridge.Add(agreement);
        if (ZkSDK.Initialized) {
            Env.InitSDKConfig(pages);                   // they may be elsewhere by now
            QorvSDKProxy.OnInitSDKCallback(new(ResultCode.SUCCESS, "", ""));
            AskToAgree();
        } else {
            QorvSDKUtil.Instance.InitHttpDns();         // the package says whether it is used
            ZkSDK.InitSDK(pages);
        }
    }

    /// <summary>Whoever hasn't agreed is asked on each title.</summary>
    internal static void AskToAgree() { if (IsOpen && ZkSDK.Initialized) Zk.Privacy.ZkSDKRegionAgreement.Init(); }

    static void HearStart(bool isOk) {
        QorvSDKUtil.Instance.InitSDKCallback(isOk);
        if (!isOk) Close();
    }

    /// <summary>False when scripts should have shown it, and can't.</summary>
    internal static bool Show(string what, string? text = "") =>
        !IsOpen || Calls.Ask(() => QorvSDKUtil.Instance.Tell("AccountScreen", what, text ?? ""), false);

    // ---- what the services want of the player

    static bool hears;
    static ZkSDKBaseRet? verdict;

    static void Hear() {
        if (hears) return;
        hears = true;
        RealNameManager.ShowRealNameEvent += static _ => { if (!Show("realName")) ZkSDKLogin.Cancel(ResultCode.ERROR); };
        RealNameManager.ShowRemainTimeEvent += static told => Show("remaining", told.msg);
        RealNameManager.ShowExitGameEvent += static told => {
            verdict = null;
            Show("exit", told.msg);
        };
        // The first word only says that there is an answer. What it comes to stands a moment later.
        RealNameManager.VerifyRetEvent += static told => {
            if (verdict == null) MainThread.Post(TellVerdict);
            verdict = told;
        };
        ZkSDKLogin.LoginRetEvent += static _ => WorldTicket.Change();
        ZkSDKWebHandle.OnMessageRetEvent += static message => {
            if (message.funcName == "logOffSuccess" && IsOpen) ForgetAccount();
            if (message.funcName == ZkSDKWebHandle.Unopened) MainThread.Post(static () => Show("noBrowser"));          // after what has failed by that
        };
    }

    static void TellVerdict() {
        if (verdict is not { } told) return;
        verdict = null;
        Show(told.code == ResultCode.SUCCESS ? "verified" : "refused", told.msg);
    }

    static void ForgetAccount() {
        if (ZkSDKLogOff.Account is { Length: > 0 } id) {
            QorvSDKUtil.Instance.DelHistoryAccount(id);
            WorldTicket.Close(id);
        }
        // Signed out by then, so that scripts can sign in anew.
        if (ZkSDKLogOff.IsOfPlayer) MainThread.Post(static () => QorvSDKUtil.Instance.LogoutCallback(true));
    }
}
