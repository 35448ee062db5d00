namespace Zk;

/// <summary>The page on which players close their account for good.</summary>
public static class ZkSDKLogOff {
    static string? shownFor;

    static ZkSDKLogOff() => ZkSDKWebHandle.OnMessageRetEvent += OnLogOffEvent;

    static string Player => LoginToken.AccountOf(ZkSDKLogin.Token) ?? ZkSDKLogin.currentAccount?.accountId ?? "";

    /// <summary>Whose account the page closes. Somebody else may play by the time it says so.</summary>
    internal static string Account => shownFor ?? Player;

    internal static bool IsOfPlayer => Account == Player;

    public static void ShowLogOff(Dictionary<string, string>? roleInfo) {
        shownFor = Player;
        Log.I("ShowLogOff:" + Router.LogOffUrl);
        ZkSDKImpl.OpenWebview(OperatorPage.Address(Router.LogOffUrl, Login.SignKey), "", [], false);
        ZkSDKAnalytics.ReportCustomizeEvent("logoff_button_click", 3000401, new Dictionary<string, object?>());
    }

    /// <summary>The page says that the account is gone.</summary>
    public static void OnLogOffEvent(ZkSDKJSCallbackRet message) {
        if (message.funcName != "logOffSuccess") return;
        Log.I("LogOff Success");
        if (IsOfPlayer) ZkSDKLogin.Logout();
        ZkSDKAnalytics.ReportCustomizeEvent("logoff_result", 3000403, new Dictionary<string, object?> { ["logoff_result"] = "success" });
    }
}
