using Client.Net;

namespace Zk;

/// <summary>The addresses of the platform's services and pages.</summary>
public static class Router {
    public static string protocol = "https://";

    public static string LoginUrl => Api("/sdk/login");
    public static string SmsCodeUrl => Api("/sdk/sms-code");
    public static string VnSmsCodeUrl => Api("/sdk/vn-sms-otp");
    public static string ForeignRealNameVerifyUrl => Api("/sdk/idcard/foreign-check");
    public static string BindUrl => Api("/sdk/bind");
    public static string UserInfoUrl => Api("/sdk/user/info");
    public static string GuildInfoUrl => Api("/sdk/discord/guilds");
    public static string ReportOnline => Api("/sdk/anti-addiction/report/online");
    public static string RealNameVerify => Api("/sdk/idcard/check-with-token");
    public static string AccountRegister => Api("/sdk/register");
    public static string ForgetPasswordUrl => Api("/sdk/forget-pwd");
    public static string ForgetPasswordCodeUrl => Api("/sdk/send-code/forget-pwd");
    public static string GetRegionCodeUrl => Api("/sdk/region-code");
    public static string InitUrl => Api("/sdk/init");
    public static string AliNetAnalysisTokenUrl => Api("/sdk/sts/token");
    public static string NotificationTokenRegisterUrl => Api("/sdk/message/token/register");
    public static string ShuMeiUrl => Api("/proxy/shumei/deviceprofile/v4");
    public static string ShuMeiConfigUrl => Api("/proxy/shumei/v3/cloudconf");
    public static string AccountLoginChannels => Api("/sdk/user/login-channels");
    public static string RegionAgreementUrl => Api("/sdk/region-agreement/check");
    public static string RegionAgreementSaveUrl => Api("/sdk/region-agreement/save");

    public static string WebLoginUrl => protocol + Env.webLoginHost + "/base.html";
    public static string LogOffUrl => protocol + Env.webHost + "/log-off";
    public static string CustomServiceUrl => protocol + Env.webHost + "/customer-service";
    public static string FennixLoginUrl => protocol + Env.fennixLoginHost + "/game-login";
    public static string BarCodeAuthUrl => protocol + Env.fennixLoginHost + "/auth";

    /// <summary>Where analytics go; empty: nowhere.</summary>
    public static string AnalyticUrl => SdkSettings.AnalyticsUrl;

    /// <summary>There is somebody who collects them, or will be when the town answers.</summary>
    internal static bool HasAnalytics => AnalyticUrl.Length > 0 || WorldServer.Address != null;

    static string Api(string path) => protocol + Env.apiHost + path;
}
