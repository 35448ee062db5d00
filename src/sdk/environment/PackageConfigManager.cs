namespace Zk;

/// <summary>Switches of the package. They are off until the platform has started and read its settings.</summary>
public static class PackageConfigManager {
    public const string TAG = "PackageConfigManager";

    /// <summary>The empty text when the key is missing.</summary>
    public static string GetConfigString(string key) => ZkSDKProxy.GetConfigString(key);

    public static bool IsEnableHttpDns() => IsOn("enableHttpDns");
    public static bool IsEnableHotUpdate() => IsOn("enableHotUpdate");
    public static bool IsEnableGoogleLogin() => IsOn("enableGoogleLogin");
    public static bool IsEnableFirebase() => IsOn("enableFirebase");
    public static bool IsEnableFacebook() => IsOn("enableFacebook");
    public static bool IsEnableLine() => IsOn("enableLine");
    public static bool IsEnableOverseaShare() => IsOn("enableOverseaShare");
    public static bool IsEnableBarCode() => IsOn("enableBarCode");
    public static bool IsEnableAliNetWorkAnalysis() => IsOn("enableAliNetWorkAnalysis");
    public static bool IsEnableAliPhoneAuth() => IsOn("enableAliPhoneAuth");
    public static bool IsEnableNotification() => IsOn("enableFirebaseMessaging");
    public static bool IsEnableShuMei() => IsOn("enableShuMei");
    public static bool IsEnableWechat() => IsOn("enableWechat");
    public static bool IsEnableVnBanshu() => IsOn("enableVnBanshu");

    /// <summary>Every package asks for the agreement of its region.</summary>
    public static bool IsEnableRegionAgreement() => true;

    static bool IsOn(string key) => GetConfigString(key).Equals("true", StringComparison.OrdinalIgnoreCase);
}
