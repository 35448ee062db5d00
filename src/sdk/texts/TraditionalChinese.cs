/*
 * Returns the login, phone verification and agreement texts in traditional characters, each as a
 * constant. LanguageManager.TableOf picks this table for "zh-tw", separately from the "zh-cn" that
 * leads to the Chinese table. Instance keeps the object while GetCurLang equals Env.LangCode.
 */
namespace Zk;

/// <summary>Chinese as it is written on Taiwan.</summary>
public sealed class TraditionalChinese : ZkLang {
    /// <summary>
    /// The comparison in Instance and the switch in TableOf are both case-sensitive, so only the
    /// lower-case "zh-tw" selects this table; "zh-TW" would give the English one.
    /// </summary>
    public override string GetCurLang() => LangCode.TraditianlChinese;
    public override string LoginSuccess() => "歡迎回來！";
    public override string LoginCancel() => "授權已取消";
    public override string LoginFailed() => "授權失敗";
    public override string NetworkError() => "網路連線異常";
    public override string LoginFirst() => "請先登入";
    public override string ReadFirst() => "請先閱讀並同意條款";
    public override string TermsOfService() => "服務條款";
    public override string PrivacyPolicy() => "隱私權政策";
    public override string HaveReadAndAgree() => "我已閱讀並同意{0}與{1}";
    public override string UserAgreementTitle() => "使用者協議與隱私權政策";
    /// <summary>
    /// Accept with 不 in front, so both labels should keep the same verb.
    /// </summary>
    public override string Refuse() => "不接受";
    public override string Accept() => "接受";
    public override string Exit() => "離開";
    public override string UserAgreementRefuseTips() => "若您選擇不接受協議，我們將無法為您提供服務。";
    /// <summary>
    /// Refers to the button as 「接受」, which must equal Accept. The pieces need no space between
    /// them, since 。 ends each one.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "感謝您遊玩本遊戲。在您開始使用之前，請仔細閱讀並充分理解{0}與{1}。"
        + "請特別留意其中免除或限制我方責任、限制您的權利，以及約定爭議解決方式與管轄法院的條款。"
        + "若您已詳細閱讀並同意以上條款，請點選「接受」開始遊戲。";
    public override string NoHistoryAccount() => "沒有歷史帳號";
    public override string AnotherLoginType() => "其他登入方式";
    public override string Login() => "登入";
    public override string LoginFennix() => "Fennix 登入";
    public override string LoginFaceBook() => "使用 Facebook 帳號登入";
    public override string LoginGoogle() => "使用 Google 帳號登入";
    public override string LoginApple() => "使用 Apple 帳號登入";
    public override string LoginGuest() => "訪客登入";
    public override string GetCameraPermissionFailed() => "無法取得相機權限";
    public override string LoginDesc() => "尚未註冊的使用者，驗證後將自動註冊並登入";
    public override string InputPhone() => "請輸入手機號碼";
    public override string InputCode() => "請輸入驗證碼";
    public override string Resend() => "重新傳送";
    public override string SendCodeFail() => "傳送失敗";
    public override string SendCodeSuccess() => "傳送成功";
    public override string SendCode() => "取得驗證碼";
    /// <summary>
    /// Offers login with the number of the device in hand, unlike InputPhone, which asks the player
    /// to type one.
    /// </summary>
    public override string CurPhoneOneKeyLogin() => "以本機號碼一鍵登入";
    public override string HistoryAccount() => "歷史帳號";
    public override string CorrectPhone() => "請輸入正確的手機號碼";
}
