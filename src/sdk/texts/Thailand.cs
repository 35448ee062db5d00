/*
 * Gives the Thai wording for login, verification and consent; the class carries the country's
 * name, but its texts are in the language. LanguageManager.TableOf creates it for the code "th",
 * which LangCode.Of yields for the language name "thai". Instance then reuses the object while
 * Env.LangCode is unchanged. The methods return constants and share no state.
 */
namespace Zk;

/// <summary>Thai.</summary>
public sealed class Thailand : ZkLang {
    /// <summary>
    /// Must equal the "th" case in TableOf; Instance compares it with Env.LangCode before reusing
    /// the table.
    /// </summary>
    public override string GetCurLang() => LangCode.Thailand;
    public override string LoginSuccess() => "ยินดีต้อนรับ!";
    public override string LoginCancel() => "ยกเลิกการอนุญาตแล้ว";
    public override string LoginFailed() => "การอนุญาตล้มเหลว";
    public override string NetworkError() => "เชื่อมต่อเครือข่ายไม่สำเร็จ";
    public override string LoginFirst() => "กรุณาเข้าสู่ระบบก่อน";
    public override string ReadFirst() => "กรุณาอ่านและยอมรับข้อกำหนดก่อน";
    public override string TermsOfService() => "ข้อกำหนดการให้บริการ";
    public override string PrivacyPolicy() => "นโยบายความเป็นส่วนตัว";
    /// <summary>
    /// Thai writes words without spaces between them, so the markers touch the words around them.
    /// Adding spaces there would show up in the finished sentence.
    /// </summary>
    public override string HaveReadAndAgree() => "ฉันได้อ่านและยอมรับ{0}และ{1}แล้ว";
    public override string UserAgreementTitle() => "ข้อตกลงผู้ใช้และนโยบายความเป็นส่วนตัว";
    /// <summary>
    /// This is the Accept label with the negation ไม่ in front, so a new word for one calls for the
    /// same word in the other.
    /// </summary>
    public override string Refuse() => "ไม่ยอมรับ";
    public override string Accept() => "ยอมรับ";
    public override string Exit() => "ออก";
    public override string UserAgreementRefuseTips() => "หากคุณไม่ยอมรับข้อตกลง เราจะไม่สามารถให้บริการคุณได้";
    /// <summary>
    /// The pieces break in mid-sentence, so the space at the end of the first two is part of the
    /// wording. The button name stands in plain double quotes, escaped as \" because a bare one
    /// would end the string, and it must match Accept.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "ขอบคุณที่เล่นเกมของเรา ก่อนเริ่มการผจญภัย โปรดอ่านและทำความเข้าใจ{0}และ{1}อย่างละเอียด เอกสารเหล่านี้มีข้อกำหนดสำคัญ เช่น "
        + "การจำกัดความรับผิดชอบของเรา การจำกัดสิทธิ์ของคุณ และวิธีระงับข้อพิพาท หากคุณอ่านและยอมรับข้อกำหนดแล้ว แตะ \"ยอมรับ\" "
        + "เพื่อเริ่มการเดินทาง";
    public override string NoHistoryAccount() => "ไม่มีบัญชีที่เคยใช้";
    public override string AnotherLoginType() => "วิธีเข้าสู่ระบบอื่น";
    public override string Login() => "เข้าสู่ระบบ";
    public override string LoginFennix() => "เข้าสู่ระบบด้วย Fennix";
    public override string LoginFaceBook() => "เข้าสู่ระบบด้วยบัญชี Facebook";
    public override string LoginGoogle() => "เข้าสู่ระบบด้วย Google";
    public override string LoginApple() => "เข้าสู่ระบบด้วย Apple";
    public override string LoginGuest() => "เข้าเล่นแบบผู้เยี่ยมชม";
    public override string GetCameraPermissionFailed() => "ไม่ได้รับสิทธิ์ใช้กล้อง";
    public override string LoginDesc() => "ผู้ใช้ที่ยังไม่ได้ลงทะเบียนจะถูกลงทะเบียนโดยอัตโนมัติหลังการยืนยัน";
    public override string InputPhone() => "";
    public override string InputCode() => "กรุณากรอกรหัสยืนยัน";
    public override string Resend() => "ส่งอีกครั้ง";
    public override string SendCodeFail() => "ส่งไม่สำเร็จ";
    public override string SendCodeSuccess() => "ส่งสำเร็จแล้ว";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "กรุณากรอกหมายเลขโทรศัพท์ที่ถูกต้อง";
}
