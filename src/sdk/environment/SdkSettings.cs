using Client.Content;

namespace Zk;

/// <summary>
/// What a deployment sets for the platform's services, in the settings file beside its content. The values here are those of
/// the practice server, and open nothing else. The secret ones are never logged.
/// </summary>
public static class SdkSettings {
    /// <summary>Players have accounts: "on" or "off".</summary>
    public static bool HasAccounts => Get("sdk", "off") == "on";

    /// <summary>Where the system's browser finds the pages for players, if not at the hosts of the build.</summary>
    public static string PagesHost => Get("sdk_pages", "");

    /// <summary>Secret: signs the headers of all requests. 32 upper-case hexadecimal digits.</summary>
    public static string HeaderSignKey => Get("sdk_sign_key", "0123456789ABCDEF0123456789ABCDEF");

    /// <summary>Secret: encrypts what the page of the customer service is told. 32 lower-case hexadecimal digits, like the next one.</summary>
    public static string CustomerServiceKey => Get("sdk_service_key", "00000000000000000000000000000001");

    /// <summary>Secret: the same for the pages on which players sign in, or close their account.</summary>
    public static string LoginKey => Get("sdk_login_key", "00000000000000000000000000000003");

    /// <summary>Where analytics go; empty: nowhere.</summary>
    public static string AnalyticsUrl => Get("sdk_analytics_url", "");

    /// <summary>The account at the service that resolves names, and its two secrets.</summary>
    public static string HttpDnsAccount => Get("httpdns_account", "000000");
    /// <summary>Secret.</summary>
    public static string HttpDnsSecret => Get("httpdns_secret", "00000000000000000000000000000004");
    /// <summary>Secret.</summary>
    public static string HttpDnsAesSecret => Get("httpdns_aes_secret", "00000000000000000000000000000005");

    /// <summary>Secret: signs requests to the operators' service.</summary>
    public static string OperatorsKey => Get("token", "00000000000000000000000000000006");

    /// <summary>The publisher's page with its policies and terms.</summary>
    public static string SiteLink => Get("site_link", "https://www.bay.test");

    /// <summary>The identifiers of the editions for Vietnam and for the world, each in a store and elsewhere.</summary>
    public static string[] VietnamPackages => Get("packages_vietnam", "test.bay.vn test.bay.vn.direct").Split(' ');
    /// <summary>The same for the edition for the world.</summary>
    public static string[] GlobalPackages => Get("packages_global", "test.bay.global test.bay.global.direct").Split(' ');

    /// <summary>The publisher's web services: client, secret and code of the application.</summary>
    public static string PublisherClient => Get("publisher_client", "practice");
    /// <summary>Secret.</summary>
    public static string PublisherSecret => Get("publisher_secret", "practice");
    /// <summary>Part of the "X-UA" header.</summary>
    public static string PublisherAppCode => Get("publisher_app", "practice");

    /// <summary>The application at a service that collects crashes, and the host of it, for scripts that ask: this build sends no crashes anywhere.</summary>
    public static string CrashAppId => Get("crash_app_id", "0000000000");
    /// <summary>A host without a scheme.</summary>
    public static string CrashHost => Get("crash_host", "");

    static string Get(string key, string practice) => LauncherConfig.GetBuildConfig(key, practice);
}
