/*
 * Holds the German texts that the login and agreement steps show, each returned as a constant by
 * its own method. The table is chosen by code: Env.LangCode "de" leads LanguageManager.TableOf
 * here, and Instance keeps the object until the code changes. Nothing is stored or computed, so
 * one object can serve all callers. The wording addresses the player with the informal "du", which
 * new texts should follow.
 */
namespace Zk;

/// <summary>German.</summary>
public sealed class German : ZkLang {
    /// <summary>
    /// Must stay equal to the "de" case in LanguageManager.TableOf, since Instance reuses a table
    /// only while this value equals Env.LangCode.
    /// </summary>
    public override string GetCurLang() => LangCode.German;
    public override string LoginSuccess() => "Willkommen!";
    public override string LoginCancel() => "Anmeldung abgebrochen";
    public override string LoginFailed() => "Anmeldung fehlgeschlagen";
    public override string NetworkError() => "Keine Verbindung zum Netzwerk.";
    public override string LoginFirst() => "Bitte melde dich zuerst an.";
    public override string ReadFirst() => "Bitte lies die Bedingungen und stimme ihnen zu.";
    public override string TermsOfService() => "Nutzungsbedingungen";
    public override string PrivacyPolicy() => "Datenschutzerklärung";
    /// <summary>
    /// {0} and {1} are left for the caller to replace. The verb "gelesen" closes the clause after
    /// both of them, so the markers sit in mid-sentence and cannot simply be appended to a prefix.
    /// </summary>
    public override string HaveReadAndAgree() => "Ich habe {0} und {1} gelesen und stimme zu";
    public override string UserAgreementTitle() => "Nutzungsvereinbarung und Datenschutzerklärung";
    public override string Refuse() => "Ablehnen";
    public override string Accept() => "Annehmen";
    public override string Exit() => "Beenden";
    public override string UserAgreementRefuseTips() => "Wenn du die Vereinbarung nicht annimmst, können wir dir diesen Dienst nicht anbieten.";
    /// <summary>
    /// The button is quoted as „Annehmen“, which has to match Accept. These are typographic
    /// quotation marks; a plain double quote in their place would end the C# string unless it were
    /// escaped.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Danke, dass du spielst. "
        + "Bevor du zu diesem Abenteuer aufbrichst, nimm dir bitte Zeit, {0} und {1} sorgfältig zu lesen. "
        + "Darin stehen wichtige Regelungen: wofür wir haften, wie deine Rechte eingeschränkt sind und wie Streitigkeiten beigelegt werden. "
        + "Wenn du alles gelesen hast und zustimmst, tippe auf „Annehmen“, um deine Reise zu beginnen.";
    public override string NoHistoryAccount() => "Keine früheren Konten";
    public override string AnotherLoginType() => "Andere Anmeldung";
    public override string Login() => "Anmelden";
    public override string LoginFennix() => "Mit Fennix anmelden";
    public override string LoginFaceBook() => "Mit Facebook anmelden";
    public override string LoginGoogle() => "Mit Google anmelden";
    public override string LoginApple() => "Mit Apple anmelden";
    public override string LoginGuest() => "Als Gast spielen";
    public override string GetCameraPermissionFailed() => "Kein Zugriff auf die Kamera";
    /// <summary>
    /// Tells players without an account that confirming the code creates one, so the text has to
    /// change if that behaviour does.
    /// </summary>
    public override string LoginDesc() => "Wer noch kein Konto hat, bekommt nach der Bestätigung automatisch eines.";
    public override string InputPhone() => "";
    public override string InputCode() => "Bitte gib den Bestätigungscode ein.";
    public override string Resend() => "Erneut senden";
    public override string SendCodeFail() => "Senden fehlgeschlagen.";
    public override string SendCodeSuccess() => "Erfolgreich gesendet.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Bitte gib eine gültige Telefonnummer ein.";
}
