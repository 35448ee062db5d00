namespace Zk;

/// <summary>Chinese as it is written on the mainland.</summary>
public sealed class Chinese : ZkLang {
    public override string GetCurLang() => LangCode.Chinese;
    public override string LoginSuccess() => "欢迎回来！";
    public override string LoginCancel() => "授权取消";
    public override string LoginFailed() => "授权失败";
    public override string NetworkError() => "网络异常";
    public override string LoginFirst() => "请先登录";
    public override string ReadFirst() => "请先阅读并同意协议";
    public override string TermsOfService() => "服务条款";
    public override string PrivacyPolicy() => "隐私协议";
    public override string HaveReadAndAgree() => "已阅读并同意{0}和{1}";
    public override string UserAgreementTitle() => "用户协议和隐私政策提示";
    public override string Refuse() => "不接受";
    public override string Accept() => "接受";
    public override string Exit() => "退出";
    public override string UserAgreementRefuseTips() => "若您选择不接受协议，我们将无法为您提供服务。";
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "感谢您使用本游戏服务，在您使用该产品前，应当谨慎阅读并充分理解{0}和{1}。"
        + "同时，您应特别注意前述协议中免除或者限制我们的责任、对您权利进行的限制、约定争议解决方式和司法管辖的条款。"
        + "如您已详细阅读并同意以上条款，请点击同意开始使用本产品服务。";
    public override string NoHistoryAccount() => "没有历史账号";
    public override string AnotherLoginType() => "其他登录方式";
    public override string Login() => "登录";
    public override string LoginFennix() => "Fennix登录";
    public override string LoginFaceBook() => "facebook账号登录";
    public override string LoginGoogle() => "Google账号登录";
    public override string LoginApple() => "Apple账号登录";
    public override string LoginGuest() => "游客登录";
    public override string GetCameraPermissionFailed() => "获取相机权限失败";
    public override string LoginDesc() => "未注册用户验证后将自动注册并登录";
    public override string InputPhone() => "请输入手机号";
    public override string InputCode() => "请输入验证码";
    public override string Resend() => "重新发送";
    public override string SendCodeFail() => "发送失败";
    public override string SendCodeSuccess() => "发送成功";
    public override string SendCode() => "获取验证码";
    public override string CurPhoneOneKeyLogin() => "本机一键登录";
    public override string HistoryAccount() => "历史账号";
    public override string CorrectPhone() => "请输入正确的手机号";
}
