/*
 * Supplies the Vietnamese texts for login, verification codes and the agreement, each from a
 * method that returns a constant. LanguageManager.Instance reads Env.LangCode, and the code "vi"
 * makes TableOf create this table unless the one it holds already answers with that code. Nothing
 * is cached or changed inside the class, so callers may use its methods in any order.
 */
namespace Zk;

/// <summary>Vietnamese.</summary>
public sealed class Vietnamese : ZkLang {
    /// <summary>
    /// Identifies the table to Instance. It has to be the same "vi" that TableOf switches on, or
    /// the held object would be thrown away and rebuilt on every read.
    /// </summary>
    public override string GetCurLang() => LangCode.Vietnamese;
    public override string LoginSuccess() => "Chào mừng bạn!";
    public override string LoginCancel() => "Đã hủy ủy quyền";
    public override string LoginFailed() => "Ủy quyền thất bại";
    public override string NetworkError() => "Không thể kết nối mạng.";
    public override string LoginFirst() => "Vui lòng đăng nhập trước.";
    public override string ReadFirst() => "Vui lòng đọc và đồng ý với điều khoản trước.";
    public override string TermsOfService() => "Điều khoản dịch vụ";
    public override string PrivacyPolicy() => "Chính sách quyền riêng tư";
    /// <summary>
    /// The caller receives {0} and {1} as plain text and replaces them itself. A translation may
    /// move them but has to keep both.
    /// </summary>
    public override string HaveReadAndAgree() => "Tôi đã đọc và đồng ý với {0} và {1}";
    public override string UserAgreementTitle() => "Thỏa thuận người dùng và Chính sách quyền riêng tư";
    public override string Refuse() => "Từ chối";
    /// <summary>
    /// This label is also an ordinary verb, "to agree", which other texts here use in lower case.
    /// Changing the label affects only the places that mean the button.
    /// </summary>
    public override string Accept() => "Đồng ý";
    public override string Exit() => "Thoát";
    public override string UserAgreementRefuseTips() => "Nếu bạn không chấp nhận thỏa thuận, chúng tôi không thể cung cấp dịch vụ này.";
    /// <summary>
    /// In the last sentence "đồng ý" is first the verb and then, with a capital, the button to
    /// touch. The capitalised one must match Accept, and the trailing space of each earlier piece
    /// keeps the joined text readable.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Cảm ơn bạn đã chơi game. "
        + "Trước khi bắt đầu cuộc phiêu lưu, hãy dành thời gian đọc kỹ và hiểu rõ {0} và {1}. "
        + "Trong đó có những điều khoản quan trọng như giới hạn trách nhiệm của chúng tôi, "
        + "hạn chế đối với quyền của bạn và cách giải quyết tranh chấp. "
        + "Nếu bạn đã đọc và đồng ý, hãy chạm Đồng ý để bắt đầu hành trình.";
    public override string NoHistoryAccount() => "Không có tài khoản cũ";
    public override string AnotherLoginType() => "Cách đăng nhập khác";
    public override string Login() => "Đăng nhập";
    public override string LoginFennix() => "Đăng nhập bằng Fennix";
    public override string LoginFaceBook() => "Đăng nhập bằng tài khoản Facebook";
    public override string LoginGoogle() => "Đăng nhập bằng Google";
    public override string LoginApple() => "Đăng nhập bằng Apple";
    public override string LoginGuest() => "Đăng nhập với tư cách khách";
    public override string GetCameraPermissionFailed() => "Không được cấp quyền dùng máy ảnh";
    public override string LoginDesc() => "Người dùng chưa đăng ký sẽ được tự động đăng ký sau khi xác minh.";
    public override string InputPhone() => "";
    public override string InputCode() => "Vui lòng nhập mã xác minh.";
    public override string Resend() => "Gửi lại";
    public override string SendCodeFail() => "Gửi thất bại.";
    public override string SendCodeSuccess() => "Gửi thành công.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Vui lòng nhập số điện thoại hợp lệ.";
}
