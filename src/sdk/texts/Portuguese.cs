/*
 * Serves the Portuguese texts of the login and agreement dialogs as constant strings. Env.LangCode
 * "pt" makes LanguageManager.Instance build this table through TableOf, and later reads return the
 * same object while GetCurLang equals the code. No method depends on another at run time, though
 * some texts refer to one another and have to agree. The player is addressed as "você".
 */
namespace Zk;

/// <summary>Portuguese.</summary>
public sealed class Portuguese : ZkLang {
    /// <summary>
    /// The bare code "pt" is the only one that leads here. TableOf compares whole strings, so a
    /// regional code such as "pt-br" would fall through to the English table.
    /// </summary>
    public override string GetCurLang() => LangCode.Portuguese;
    /// <summary>
    /// "Boas-vindas" greets without marking the player's gender, which "Bem-vindo" or "Bem-vinda"
    /// would do.
    /// </summary>
    public override string LoginSuccess() => "Boas-vindas!";
    public override string LoginCancel() => "Autorização cancelada";
    public override string LoginFailed() => "Falha na autorização";
    public override string NetworkError() => "Não foi possível conectar à rede.";
    public override string LoginFirst() => "Faça login primeiro.";
    public override string ReadFirst() => "Leia e aceite os termos primeiro.";
    public override string TermsOfService() => "Termos de Serviço";
    public override string PrivacyPolicy() => "Política de Privacidade";
    /// <summary>
    /// Both markers are returned unreplaced, and the caller puts the names in. Keep each one, since
    /// a dropped marker would leave its name out of the sentence.
    /// </summary>
    public override string HaveReadAndAgree() => "Li e aceito {0} e {1}";
    public override string UserAgreementTitle() => "Contrato do Usuário e Política de Privacidade";
    public override string Refuse() => "Recusar";
    public override string Accept() => "Aceitar";
    public override string Exit() => "Sair";
    public override string UserAgreementRefuseTips() => "Se você não aceitar o contrato, não poderemos oferecer este serviço.";
    /// <summary>
    /// Ends by asking the player to touch "Aceitar", the label that Accept returns, so the two must
    /// agree. The break between pieces may fall inside a sentence, as after "responsabilidade, ",
    /// and the trailing space there is part of the text.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Agradecemos por jogar. Antes de partir nesta aventura, leia com atenção e compreenda {0} e {1}. "
        + "Esses documentos contêm condições importantes, como os limites da nossa responsabilidade, "
        + "as restrições aos seus direitos e a forma de resolver disputas. "
        + "Se você leu e concorda, toque em Aceitar para começar a jornada.";
    public override string NoHistoryAccount() => "Nenhuma conta anterior";
    public override string AnotherLoginType() => "Outras formas de login";
    public override string Login() => "Entrar";
    public override string LoginFennix() => "Entrar com Fennix";
    public override string LoginFaceBook() => "Entrar com a conta do Facebook";
    public override string LoginGoogle() => "Entrar com Google";
    public override string LoginApple() => "Entrar com Apple";
    public override string LoginGuest() => "Entrar como convidado";
    public override string GetCameraPermissionFailed() => "Não foi possível obter a permissão da câmera";
    public override string LoginDesc() => "Quem ainda não tem cadastro será cadastrado automaticamente após a verificação.";
    public override string InputPhone() => "";
    public override string InputCode() => "Digite o código de verificação.";
    public override string Resend() => "Reenviar";
    public override string SendCodeFail() => "Falha no envio.";
    public override string SendCodeSuccess() => "Enviado com sucesso.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Digite um número de telefone válido.";
}
