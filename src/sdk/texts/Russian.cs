/*
 * Contains the Russian wording for login, code confirmation and the agreement, with one method for
 * each text. LanguageManager.Instance obtains it from TableOf when Env.LangCode is "ru" and holds
 * on to it until another code is set. The methods only return constants, so repeated calls give
 * equal strings and change nothing. Players are addressed with the formal "вы", which added texts
 * should keep to.
 */
namespace Zk;

/// <summary>Russian.</summary>
public sealed class Russian : ZkLang {
    /// <summary>
    /// Ties the object to the "ru" case of TableOf. If the two differed, the check in Instance
    /// would fail each time and the table would be rebuilt on every read.
    /// </summary>
    public override string GetCurLang() => LangCode.Russian;
    public override string LoginSuccess() => "Добро пожаловать!";
    public override string LoginCancel() => "Авторизация отменена";
    public override string LoginFailed() => "Ошибка авторизации";
    public override string NetworkError() => "Не удалось подключиться к сети.";
    public override string LoginFirst() => "Сначала войдите в аккаунт.";
    public override string ReadFirst() => "Сначала прочитайте условия и примите их.";
    public override string TermsOfService() => "Условия использования";
    public override string PrivacyPolicy() => "Политика конфиденциальности";
    /// <summary>
    /// The past tense of a Russian verb shows the speaker's gender, so "прочитал(а)" covers both
    /// forms. The markers {0} and {1} are passed on for the caller to replace.
    /// </summary>
    public override string HaveReadAndAgree() => "Я прочитал(а) и принимаю {0} и {1}";
    public override string UserAgreementTitle() => "Пользовательское соглашение и политика конфиденциальности";
    public override string Refuse() => "Отклонить";
    /// <summary>
    /// The agreement notice repeats this label inside «», so it must be changed in both places.
    /// </summary>
    public override string Accept() => "Принять";
    public override string Exit() => "Выйти";
    public override string UserAgreementRefuseTips() => "Если вы не примете соглашение, мы не сможем предоставить вам эту услугу.";
    /// <summary>
    /// The guillemets around the button name are ordinary characters in a C# string and need no
    /// escape. Each piece except the last ends in a space, so that sentences do not run together.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Спасибо, что играете с нами. Прежде чем отправиться в путь, внимательно прочитайте {0} и {1}. "
        + "В них есть важные положения: о пределах нашей ответственности, об ограничении ваших прав и о порядке разрешения споров. "
        + "Если вы всё прочитали и согласны, нажмите «Принять», чтобы начать путешествие.";
    public override string NoHistoryAccount() => "Нет ранее использованных аккаунтов";
    public override string AnotherLoginType() => "Другие способы входа";
    public override string Login() => "Войти";
    public override string LoginFennix() => "Войти через Fennix";
    public override string LoginFaceBook() => "Войти через Facebook";
    public override string LoginGoogle() => "Войти через Google";
    public override string LoginApple() => "Войти через Apple";
    public override string LoginGuest() => "Войти как гость";
    public override string GetCameraPermissionFailed() => "Нет доступа к камере";
    public override string LoginDesc() => "Если у вас ещё нет аккаунта, он будет создан автоматически после проверки.";
    public override string InputPhone() => "";
    public override string InputCode() => "Введите код подтверждения.";
    public override string Resend() => "Отправить ещё раз";
    public override string SendCodeFail() => "Не удалось отправить.";
    public override string SendCodeSuccess() => "Отправлено.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Введите правильный номер телефона.";
}
