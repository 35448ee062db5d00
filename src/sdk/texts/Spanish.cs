/*
 * Delivers the Spanish texts for signing in, entering a code and accepting the agreement.
 * Env.LangCode "es" selects it: LanguageManager.Instance compares that code with GetCurLang and
 * calls TableOf only when they differ. The object has no state, so it can be kept and shared
 * without any reset. Its wording uses the informal "tú", as in "Inicia sesión" and "tus derechos",
 * and new texts should do the same.
 */
namespace Zk;

/// <summary>Spanish.</summary>
public sealed class Spanish : ZkLang {
    /// <summary>
    /// Must return the "es" that TableOf matches, because Instance relies on this value to tell a
    /// fitting table from an outdated one.
    /// </summary>
    public override string GetCurLang() => LangCode.Spanish;
    /// <summary>
    /// Spanish opens an exclamation with "¡" as well as closing it, so both signs belong to the
    /// text. The phrase also avoids choosing between "bienvenido" and "bienvenida".
    /// </summary>
    public override string LoginSuccess() => "¡Te damos la bienvenida!";
    public override string LoginCancel() => "Autorización cancelada";
    public override string LoginFailed() => "Error de autorización";
    public override string NetworkError() => "No se ha podido conectar a la red.";
    public override string LoginFirst() => "Inicia sesión primero.";
    public override string ReadFirst() => "Lee y acepta los términos primero.";
    public override string TermsOfService() => "Términos del servicio";
    public override string PrivacyPolicy() => "Política de privacidad";
    /// <summary>
    /// A pattern with two places, returned as it stands. "Y" joins them directly, so the inserted
    /// names need no punctuation of their own.
    /// </summary>
    public override string HaveReadAndAgree() => "He leído y acepto {0} y {1}";
    public override string UserAgreementTitle() => "Acuerdo de usuario y política de privacidad";
    public override string Refuse() => "Rechazar";
    public override string Accept() => "Aceptar";
    public override string Exit() => "Salir";
    public override string UserAgreementRefuseTips() => "Si decides no aceptar el acuerdo, no podremos ofrecerte este servicio.";
    /// <summary>
    /// The last sentence names the button without quotation marks, as "toca Aceptar". Only the
    /// capital letter marks it as a label, and it has to match the text of Accept.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Gracias por jugar. "
        + "Antes de emprender esta aventura, tómate un momento para leer y comprender {0} y {1}. "
        + "Contienen condiciones importantes, como los límites de nuestra responsabilidad, "
        + "las restricciones de tus derechos y la forma de resolver disputas. "
        + "Si los has leído y estás de acuerdo, toca Aceptar para comenzar tu viaje.";
    public override string NoHistoryAccount() => "No hay cuentas anteriores";
    public override string AnotherLoginType() => "Otras formas de iniciar sesión";
    public override string Login() => "Iniciar sesión";
    public override string LoginFennix() => "Iniciar sesión con Fennix";
    public override string LoginFaceBook() => "Iniciar sesión con Facebook";
    public override string LoginGoogle() => "Iniciar sesión con Google";
    public override string LoginApple() => "Iniciar sesión con Apple";
    public override string LoginGuest() => "Entrar como invitado";
    public override string GetCameraPermissionFailed() => "No se ha obtenido permiso para usar la cámara";
    public override string LoginDesc() => "Si aún no tienes cuenta, se creará automáticamente tras la verificación.";
    public override string InputPhone() => "";
    public override string InputCode() => "Introduce el código de verificación.";
    public override string Resend() => "Reenviar";
    public override string SendCodeFail() => "No se ha podido enviar.";
    public override string SendCodeSuccess() => "Enviado correctamente.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Introduce un número de teléfono válido.";
}
