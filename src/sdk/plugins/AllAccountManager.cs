namespace Zk.UI;

/// <summary>The pages for accounts that came as a plug-in. A build without them has the game's own.</summary>
public static class AllAccountManager {
    static EnvType type;

    public static void SetEnvType(EnvType envType) => type = envType;
    public static EnvType GetEnvType() => type;

    public static string ModuleName => type switch {
        EnvType.BanShuVn => "BanShuVnManager",
        EnvType.CnNormal => "CnPageAccountManager",
        EnvType.OverSea => "OverSeaAccountManager",
        _ => "DefaultAccountManger"
    };

    public static void ShowRealNameCheck(string data) => Call("ShowRealNameCheck", data);
    public static void DoLogin() => Call("DoLogin");
    public static void DoNormalLogin() => Call("DoNormalLogin");
    public static void ShowLoginPage() => Call("ShowLoginPage");
    public static void HideLoginPage() => Call("HideLoginPage");
    public static void CheckAgreement() => Call("CheckAgreement");
    public static void OnLoginResult(ZkSDKBaseRet result) => Call("OnLoginResult", SdkJson.Write(result));
    public static bool CheckNeedRealNameCheck(string data) => Ask("CheckNeedRealNameCheck", data);
    public static bool IsNeedShowRealNameCheckView(string data) => Ask("IsNeedShowRealNameCheckView", "");

    static void Call(string function, string parameters = "") {
        if (type != EnvType.Default) UIBridgeImpl.GetInstance().Call(ModuleName, function, parameters);
    }
    static bool Ask(string function, string parameters) => type != EnvType.Default && UIBridgeImpl.GetInstance().Callbool(ModuleName, function, parameters);
}
