namespace Zk;

/// <summary>Where the publisher's terms stand, and where the player is.</summary>
public static class PrivacyManager {
    static string _areaCode = "", _regionCode = "";

    public static void Init() { }

    public static string GetPrivacyPolicy() => SdkSettings.SiteLink;
    public static string GetTermsOfService() => SdkSettings.SiteLink;

    public static void SetAreaCode(string areaCode) => _areaCode = areaCode;
    public static string GetAreaCode() => _areaCode;
    public static void SetRegionCode(string regionCode) => _regionCode = regionCode;
    public static string GetRegionCode() => _regionCode;
}
