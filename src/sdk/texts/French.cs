/*
 * Supplies the French wording for login, verification codes and the agreement prompt, one fixed
 * string per method. LanguageManager.Instance builds this table through TableOf when Env.LangCode
 * is "fr", then hands out the same object for as long as GetCurLang matches that code. The class
 * holds no state, so its methods can be called in any order.
 */
namespace Zk;

/// <summary>French.</summary>
public sealed class French : ZkLang {
    /// <summary>
    /// Instance compares this with Env.LangCode to decide whether the held table still fits. It has
    /// to equal the "fr" literal in LanguageManager.TableOf; otherwise the comparison would fail
    /// and a new table would be built on every read.
    /// </summary>
    public override string GetCurLang() => LangCode.French;
    public override string LoginSuccess() => "Bienvenue !";
    public override string LoginCancel() => "Autorisation annulée";
    public override string LoginFailed() => "Échec de l’autorisation";
    public override string NetworkError() => "Impossible de se connecter au réseau.";
    public override string LoginFirst() => "Connectez-vous d’abord.";
    public override string ReadFirst() => "Veuillez d’abord lire et accepter les conditions.";
    public override string TermsOfService() => "Conditions d’utilisation";
    public override string PrivacyPolicy() => "Politique de confidentialité";
    /// <summary>
    /// Comes back with {0} and {1} still in the text, because nothing is filled in here. Both
    /// markers must survive a rewording, in whatever order the sentence needs.
    /// </summary>
    public override string HaveReadAndAgree() => "J’ai lu et j’accepte {0} et {1}";
    public override string UserAgreementTitle() => "Contrat d’utilisation et politique de confidentialité";
    public override string Refuse() => "Refuser";
    /// <summary>
    /// The agreement notice below tells the player to touch "Accepter", so a new label here needs
    /// the same change there.
    /// </summary>
    public override string Accept() => "Accepter";
    public override string Exit() => "Quitter";
    public override string UserAgreementRefuseTips() => "Si vous n’acceptez pas le contrat, nous ne pourrons pas vous fournir ce service.";
    /// <summary>
    /// The pieces are constants joined at compile time. Each piece but the last ends in a space,
    /// which keeps the sentences apart.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Merci de jouer avec nous. "
        + "Avant de partir à l’aventure, prenez le temps de lire attentivement et de comprendre {0} et {1}. "
        + "Ces textes contiennent des dispositions importantes : les limites de notre responsabilité, "
        + "les restrictions de vos droits et le règlement des litiges. "
        + "Si vous les avez lus et les acceptez, touchez Accepter pour commencer votre voyage.";
    public override string NoHistoryAccount() => "Aucun compte précédent";
    public override string AnotherLoginType() => "Autres modes de connexion";
    public override string Login() => "Connexion";
    public override string LoginFennix() => "Connexion avec Fennix";
    public override string LoginFaceBook() => "Connexion avec Facebook";
    public override string LoginGoogle() => "Connexion avec Google";
    public override string LoginApple() => "Connexion avec Apple";
    public override string LoginGuest() => "Jouer en tant qu’invité";
    public override string GetCameraPermissionFailed() => "L’accès à la caméra n’a pas été accordé";
    public override string LoginDesc() => "Si vous n’avez pas encore de compte, il sera créé automatiquement après la vérification.";
    public override string InputPhone() => "";
    public override string InputCode() => "Saisissez le code de vérification.";
    public override string Resend() => "Renvoyer";
    public override string SendCodeFail() => "Échec de l’envoi.";
    public override string SendCodeSuccess() => "Envoyé.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Saisissez un numéro de téléphone valide.";
}
