/*
 * Returns the Korean wording for the login flow and the user agreement, one constant per method.
 * LanguageManager.TableOf creates the table for the code "ko", and Instance shares that object for
 * as long as Env.LangCode stays the same. With no fields to set, it is ready as soon as it is
 * constructed.
 */
namespace Zk;

/// <summary>Korean.</summary>
public sealed class Korean : ZkLang {
    /// <summary>
    /// Instance checks this against Env.LangCode on each read, so it must match the "ko" case that
    /// created the table.
    /// </summary>
    public override string GetCurLang() => LangCode.Korean;
    public override string LoginSuccess() => "환영합니다!";
    public override string LoginCancel() => "인증이 취소되었습니다";
    public override string LoginFailed() => "인증에 실패했습니다";
    public override string NetworkError() => "네트워크에 연결할 수 없습니다.";
    public override string LoginFirst() => "먼저 로그인해 주세요.";
    public override string ReadFirst() => "먼저 약관을 읽고 동의해 주세요.";
    public override string TermsOfService() => "서비스 이용약관";
    public override string PrivacyPolicy() => "개인정보 처리방침";
    /// <summary>
    /// The object particle is 을 after a consonant and 를 after a vowel. The word that replaces {1}
    /// is unknown here, so 을(를) shows both; 및 needs no such choice because its form does not
    /// change.
    /// </summary>
    public override string HaveReadAndAgree() => "{0} 및 {1}을(를) 읽었으며 이에 동의합니다";
    public override string UserAgreementTitle() => "이용약관 및 개인정보 처리방침";
    public override string Refuse() => "거부";
    public override string Accept() => "동의";
    public override string Exit() => "종료";
    public override string UserAgreementRefuseTips() => "약관에 동의하지 않으시면 서비스를 제공해 드릴 수 없습니다.";
    /// <summary>
    /// Uses the same 을(를) form after {1}. The closing sentence names the button as ‘동의’, which must
    /// stay the same as Accept, and the space at the end of each earlier piece separates the
    /// sentences.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "게임을 이용해 주셔서 감사합니다. "
        + "모험을 시작하기 전에 {0} 및 {1}을(를) 주의 깊게 읽고 충분히 이해해 주세요. "
        + "특히 당사의 책임 제한, 이용자의 권리 제한, 분쟁 해결 방법에 관한 중요한 조항이 포함되어 있습니다. "
        + "내용을 모두 읽고 동의하신다면 ‘동의’를 눌러 여정을 시작하세요.";
    public override string NoHistoryAccount() => "이전에 사용한 계정이 없습니다";
    public override string AnotherLoginType() => "다른 방법으로 로그인";
    public override string Login() => "로그인";
    public override string LoginFennix() => "Fennix 로그인";
    public override string LoginFaceBook() => "Facebook 계정으로 로그인";
    public override string LoginGoogle() => "Google 계정으로 로그인";
    public override string LoginApple() => "Apple 계정으로 로그인";
    public override string LoginGuest() => "게스트로 로그인";
    public override string GetCameraPermissionFailed() => "카메라 권한을 얻지 못했습니다";
    public override string LoginDesc() => "가입하지 않은 사용자는 인증 후 자동으로 가입됩니다.";
    public override string InputPhone() => "";
    public override string InputCode() => "인증 코드를 입력해 주세요.";
    public override string Resend() => "다시 보내기";
    public override string SendCodeFail() => "전송하지 못했습니다.";
    public override string SendCodeSuccess() => "전송했습니다.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "올바른 전화번호를 입력해 주세요.";
}
