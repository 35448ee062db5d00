/*
 * Gives the login and agreement screens their Indonesian wording through constant strings.
 * LanguageManager.Instance asks TableOf for this table when Env.LangCode is "in" and keeps it
 * while GetCurLang returns the same code. There are no fields and no setup, so the order of calls
 * does not matter. The texts speak to the player as "kamu", and the ending in "hakmu" and
 * "perjalananmu" follows from that.
 */
namespace Zk;

/// <summary>Indonesian.</summary>
public sealed class Indonesian : ZkLang {
    /// <summary>
    /// The code is "in", not the "id" of current ISO 639 lists. TableOf matches exactly, so an
    /// Env.LangCode of "id" would reach its default arm and give the English table.
    /// </summary>
    public override string GetCurLang() => LangCode.Indonesian;
    public override string LoginSuccess() => "Selamat datang!";
    public override string LoginCancel() => "Otorisasi Dibatalkan";
    public override string LoginFailed() => "Otorisasi Gagal";
    public override string NetworkError() => "Gagal terhubung ke jaringan.";
    public override string LoginFirst() => "Silakan masuk terlebih dahulu.";
    public override string ReadFirst() => "Silakan baca dan setujui ketentuannya terlebih dahulu.";
    public override string TermsOfService() => "Ketentuan Layanan";
    public override string PrivacyPolicy() => "Kebijakan Privasi";
    /// <summary>
    /// A template, not a finished sentence: the two markers are returned as they stand, and "dan"
    /// between them joins whatever replaces them.
    /// </summary>
    public override string HaveReadAndAgree() => "Saya telah membaca dan menyetujui {0} dan {1}";
    public override string UserAgreementTitle() => "Perjanjian Pengguna dan Kebijakan Privasi";
    public override string Refuse() => "Tolak";
    /// <summary>
    /// Quoted by name in the agreement notice, as "ketuk Terima", so the two texts have to be
    /// changed together.
    /// </summary>
    public override string Accept() => "Terima";
    public override string Exit() => "Keluar";
    public override string UserAgreementRefuseTips() => "Jika kamu tidak menerima perjanjian ini, kami tidak dapat menyediakan layanan.";
    /// <summary>
    /// Joined from constants at compile time, with a closing space on each piece but the last. {0}
    /// and {1} occur once each and are filled by the caller.
    /// </summary>
    public override string UserAgreeNoticeContentWithThirdPrivacy() =>
        "Terima kasih telah bermain. "
        + "Sebelum memulai petualangan ini, luangkan waktu untuk membaca dan memahami {0} dan {1} dengan saksama. "
        + "Di dalamnya terdapat ketentuan penting, seperti batas tanggung jawab kami, pembatasan hakmu, dan cara penyelesaian sengketa. "
        + "Jika kamu telah membaca dan menyetujuinya, ketuk Terima untuk memulai perjalananmu.";
    public override string NoHistoryAccount() => "Tidak ada akun sebelumnya";
    public override string AnotherLoginType() => "Cara Masuk Lainnya";
    public override string Login() => "Masuk";
    public override string LoginFennix() => "Masuk dengan Fennix";
    public override string LoginFaceBook() => "Masuk dengan akun Facebook";
    public override string LoginGoogle() => "Masuk dengan Google";
    public override string LoginApple() => "Masuk dengan Apple";
    public override string LoginGuest() => "Masuk sebagai Tamu";
    public override string GetCameraPermissionFailed() => "Gagal mendapatkan izin kamera";
    public override string LoginDesc() => "Pengguna yang belum terdaftar akan otomatis didaftarkan setelah verifikasi.";
    public override string InputPhone() => "";
    public override string InputCode() => "Masukkan kode verifikasi.";
    public override string Resend() => "Kirim ulang";
    public override string SendCodeFail() => "Gagal mengirim.";
    public override string SendCodeSuccess() => "Berhasil dikirim.";
    public override string SendCode() => "";
    public override string CurPhoneOneKeyLogin() => "";
    public override string HistoryAccount() => "";
    public override string CorrectPhone() => "Masukkan nomor telepon yang benar.";
}
