/*
 * Holds the addresses of the agreement texts, the player's area and region codes, and the tests
 * that tell the editions apart. SetPolicies takes a list, looks up the two known names in it and
 * saves their addresses through Preference, from where Init reads them back at a later start. The
 * two codes live in memory only and are empty until somebody sets them. The editions are worked
 * out anew at each call from the bundle ID, the language and the country.
 */
namespace Zk;

/// <summary>What players agree to and where it stands, where the player is, and which edition of the game this is.</summary>
public static class PrivacyManager {
    const string PolicyName = "privacy_policy", TermsName = "terms_of_service";

    static string? _privacyPolicy, _termsOfService;
    static List<Policies> _policies = [];
    static string _areaCode = "", _regionCode = "";

    public static void Init() => (_privacyPolicy, _termsOfService) = (Get(PolicyName, ""), Get(TermsName, ""));

    /// <summary>Takes the texts that count from now on; an empty list changes nothing.</summary>
    public static void SetPolicies(List<Policies>? policies) {
        if (policies is not { Count: > 0 }) return;
        // Must come before the two calls of Kept, which look their names up in this list.
        _policies = policies;
        _privacyPolicy = Kept(PolicyName);
        _termsOfService = Kept(TermsName);

        static string? Kept(string name) {
            string? url = GetPolicyUrlByName(name);
            // A name that the list lacks leaves the saved address alone, though the field becomes
            // null. With only terms_of_service in the list, the old privacy_policy address stays
            // saved, and the next Init loads it again.
            if (!string.IsNullOrEmpty(url)) Save(name, url);
            return url;
        }
    }

    /// <summary>
    /// The name must match exactly, case included; the first of several entries with that name
    /// wins, and null means there is none.
    /// </summary>
    public static string? GetPolicyUrlByName(string name) => _policies.Find(p => p.PolicyName == name)?.PolicyUrl;

    public static string GetPrivacyPolicy() => SdkSettings.SiteLink;
    public static string GetTermsOfService() => SdkSettings.SiteLink;
    public static string GetDefaultPrivacyPolicy() => SdkSettings.SiteLink;
    public static string GetDefaultTermsOfService() => SdkSettings.SiteLink;
    public static void InitPrivacyAndTerms() { }

    public static string? Get(string key, string? defaultValue) => Preference.Get(key, defaultValue);
    public static void Save(string key, string? value) => Preference.Save(key, value);

    /// <summary>What tells this device from others.</summary>
    public static Dictionary<string, string> GetIdParams() => new() {
        ["device_id"] = DeviceTools.GetDeviceId(), ["android_id"] = DeviceTools.GetAndroidId(),
        ["device_serial"] = DeviceTools.GetSerial(), ["distinct_id"] = DeviceTools.GetDistinctId(),
        ["mac_address"] = DeviceTools.GetMacAddress(), ["event_life_id"] = DeviceTools.GetEventLifeId(), ["imei"] = "",
        ["oaid"] = "", ["union_id"] = "", ["user_id"] = "", ["user_name"] = "",
        ["server_id"] = "", ["server_name"] = "", ["role_id"] = "", ["role_name"] = "", ["role_level"] = "0"
    };

    public static void SetAreaCode(string areaCode) => _areaCode = areaCode;
    public static string GetAreaCode() => _areaCode;
    public static void SetRegionCode(string regionCode) => _regionCode = regionCode;
    public static string GetRegionCode() => _regionCode;

    // ---- editions

    public static bool IsTq5VietnamPackage() => SdkSettings.VietnamPackages.Contains(DeviceTools.GetBundleID());
    public static bool IsTq5CnPackage() => false;
    /// <summary>
    /// One sign of Korea is enough, but only in a world package: with the country "kr" and the
    /// language English this is true, and IsTq5GlobalPackage is false.
    /// </summary>
    public static bool IsTq5KoreaPackage() =>
        IsWorldPackage && (Is(Env.LangCode, LangCode.Korean) || Is(DeviceTools.GetCountry(), "KR") || Is(DeviceTools.GetGooglePayCountryCode(), "KR"));
    public static bool IsTq5GlobalPackage() => IsWorldPackage && !IsTq5KoreaPackage() && !IsTq5VietnamPackage();

    static bool IsWorldPackage => SdkSettings.GlobalPackages.Contains(DeviceTools.GetBundleID());
    static bool Is(string one, string other) => one.Equals(other, StringComparison.OrdinalIgnoreCase);
}
