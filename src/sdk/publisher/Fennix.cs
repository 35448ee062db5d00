using Client.Base;
using Engine;

namespace Zk.Fennix;

/// <summary>The publisher's own sign-in by phone and e-mail, which this edition doesn't have.</summary>
public static class Fennix {
    public static void GetSupportRegions(Action<ZkSDKBaseRet>? complete) => Refuse(complete);
    public static void SendPhoneCaptcha(string phoneNum, Action<ZkSDKBaseRet>? complete) => Refuse(complete);
    public static void PhoneLogin(string phoneNum, string code, Action<ZkSDKBaseRet>? complete) => Refuse(complete);
    public static void SendEmailCaptcha(string email, Action<ZkSDKBaseRet>? complete) => Refuse(complete);
    public static void EmailLogin(string email, string code, Action<ZkSDKBaseRet>? complete) => Refuse(complete);

    public static void ReportLoginRequest(ZkSDKBaseRet result) =>
        ZkSDKAnalytics.ReportCustomizeEvent("login_Fennix_request", new() { ["code"] = result.code == ResultCode.SUCCESS ? 200 : -1, ["msg"] = result.msg });

    static void Refuse(Action<ZkSDKBaseRet>? complete) =>
        complete.Answer(new(ResultCode.ERROR, "", "This sign-in method is unavailable on this distribution."));
}
