/*
 * Provides the Japanese texts for login, code entry and consent, each a constant behind an
 * override of ZkLang. When Env.LangCode becomes "ja", LanguageManager.Instance replaces the table
 * it held with this one and reuses it until the code changes again. The object carries no data of
 * its own.
 */
namespace Zk;

/// <summary>Japanese.</summary>
public sealed class Japanese : ZkLang {
    /// <summary>
    /// Has to equal the "ja" that TableOf switches on, or Instance would never recognise the held
    /// table and would create another at each read.
    /// </summary>
    public override string GetCurLang() => LangCode.Japanese;
    public override string LoginSuccess() => "ようこそ！";
    public override string LoginCancel() => "認証をキャンセルしました";
    public override string LoginFailed() => "認証に失敗しました";
    public override string NetworkError() => "ネットワークに接続できません。";
    public override string LoginFirst() => "先にログインしてください。";
    public override string ReadFirst() => "先に規約を読んで同意してください。";
    public override string TermsOfService() => "利用規約";
    public override string PrivacyPolicy() => "プライバシーポリシー";
    /// <summary>
    /// No spaces surround the markers, as Japanese runs words together; the particles と and を
    /// attach directly to the inserted names.
    /// </summary>
    public override string HaveReadAndAgree() => "{0}と{1}を読み、同意します";
    public override string UserAgreementTitle() => "利用規約とプライバシーポリシー";
    /// <summary>
    /// Differs from Accept only in its ending, しない against する, so the two labels should be reworded
    /// as a pair.
    /// </summary>
    public override string Refuse() => "同意しない";
    public override string Accept() => "同意する";
    public override string Exit() => "終了";
    public override string UserAgreementRefuseTips() => "規約に同意いただけない場合、サービスを提供することができません。";
    /// <summary>
    /// The pieces join without spaces because each ends in a full stop 。 that already separates
    /// sentences. The button named in 「同意する」 must read exactly as Accept does.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "ご利用ありがとうございます。冒険を始める前に、{0}と{1}をよくお読みになり、内容をご確認ください。"
        + "当社の責任の制限、お客様の権利の制限、紛争の解決方法など、重要な条項が含まれています。"
        + "お読みのうえ同意いただける場合は「同意する」を押して、旅を始めてください。";
    public override string NoHistoryAccount() => "過去に使ったアカウントはありません";
    public override string AnotherLoginType() => "その他のログイン方法";
    public override string Login() => "ログイン";
    public override string LoginFennix() => "Fennixでログイン";
    public override string LoginFaceBook() => "Facebookアカウントでログイン";
    public override string LoginGoogle() => "Googleでログイン";
    public override string LoginApple() => "Appleでログイン";
    public override string LoginGuest() => "ゲストでログイン";
    public override string GetCameraPermissionFailed() => "カメラの使用が許可されていません";
    public override string LoginDesc() => "未登録の方は、認証後に自動で登録されます。";
    public override string InputPhone() => "";
    public override string InputCode() => "認証コードを入力してください。";
    public override string Resend() => "再送信";
    public override string SendCodeFail() => "送信に失敗しました。";
    public override string SendCodeSuccess() => "送信しました。";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "正しい電話番号を入力してください。";
}
