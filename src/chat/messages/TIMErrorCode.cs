namespace Client.Chat;

/// <summary>What has become of a login or a request.</summary>
public enum TIMErrorCode {
    Success = 0, EngineNotInit = 1, LoginFailed = 2, ParamInvalid = 3, TimeOut = 4, StatusError = 5, SDKInvalid = 8,
    LoginSucc = 9, AlreadyInGroup = 10, LogoutSucc = 11,
    AudioTooShort = 4100,
    /// <summary>The text has a word that isn't said there.</summary>
    SensitiveTextSendFailed = 80001
}
