namespace Zk;

/// <summary>English.</summary>
public sealed class English : ZkLang {
    public override string GetCurLang() => LangCode.English;
    public override string LoginSuccess() => "Welcome!";
    public override string LoginCancel() => "Authorization Cancelled";
    public override string LoginFailed() => "Authorization Failed";
    public override string NetworkError() => "Failed to connect to network.";
    public override string LoginFirst() => "Please login first.";
    public override string ReadFirst() => "Please read and agree to the terms first.";
    public override string TermsOfService() => "Terms of Service";
    public override string PrivacyPolicy() => "Privacy Policy";
    public override string HaveReadAndAgree() => "I have read and agree to {0} and {1}";
    public override string UserAgreementTitle() => "User Agreement and Privacy Policy";
    public override string Refuse() => "Decline";
    public override string Accept() => "Accept";
    public override string Exit() => "Exit";
    public override string UserAgreementRefuseTips() => "If you choose not to accept the agreement, we will be unable to provide this service.";
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Thank you for playing. "
        + "Before you set forth on this adventure, please take time to carefully read and understand {0} and {1}. "
        + "These scrolls contain important terms—such as limits to our responsibility, restrictions on your rights, "
        + "and how disputes shall be resolved. "
        + "If you have read and agreed to these terms, tap Agree to begin your journey.";
    public override string NoHistoryAccount() => "No historical account";
    public override string AnotherLoginType() => "Other Login Options";
    public override string Login() => "Login";
    public override string LoginFennix() => "Fennix Login";
    public override string LoginFaceBook() => "Log in with Facebook account";
    public override string LoginGoogle() => "Log in with Google";
    public override string LoginApple() => "Log in with Apple";
    public override string LoginGuest() => "Guest Login";
    public override string GetCameraPermissionFailed() => "Failed to obtain camera permission";
    public override string LoginDesc() => "Unregistered users will be automatically registered upon verification.";
    public override string InputPhone() => "";
    public override string InputCode() => "Please enter the verification code.";
    public override string Resend() => "Resend";
    public override string SendCodeFail() => "Send failed.";
    public override string SendCodeSuccess() => "Sent successfully.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Please enter a valid phone number.";
}
