namespace Zk;

/// <summary>What the platform's services say to players. Each language has its own table.</summary>
public abstract class ZkLang {
    /// <summary>One of <see cref="LangCode"/>.</summary>
    public abstract string GetCurLang();
    public abstract string LoginSuccess();
    public abstract string LoginCancel();
    public abstract string LoginFailed();
    public abstract string NetworkError();
    public abstract string LoginFirst();
    public abstract string ReadFirst();
    public abstract string TermsOfService();
    public abstract string PrivacyPolicy();
    /// <summary>{0} and {1} stand for the names of the terms and the policy.</summary>
    public abstract string HaveReadAndAgree();
    public abstract string UserAgreementTitle();
    public abstract string Refuse();
    public abstract string Accept();
    public abstract string Exit();
    public abstract string UserAgreementRefuseTips();
    /// <summary>{0} and {1} stand for the names of the terms and the policy.</summary>
    public abstract string UserAgreeNoticeContentWithThirdPrivacy();
    public abstract string NoHistoryAccount();
    public abstract string AnotherLoginType();
    public abstract string Login();
    public abstract string LoginFennix();
    public abstract string LoginFaceBook();
    public abstract string LoginGoogle();
    public abstract string LoginApple();
    public abstract string LoginGuest();
    public abstract string GetCameraPermissionFailed();
    public abstract string LoginDesc();
    public abstract string InputPhone();
    public abstract string InputCode();
    public abstract string Resend();
    public abstract string SendCodeFail();
    public abstract string SendCodeSuccess();
    public abstract string SendCode();
    public abstract string CurPhoneOneKeyLogin();
    public abstract string HistoryAccount();
    public abstract string CorrectPhone();
}
