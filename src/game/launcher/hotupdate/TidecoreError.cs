namespace Vexmoor.Tidecore;

public enum TidecoreErrorCode {
    None, NoLocalConfig, ClientConfigFetchFailed, ClientConfigParamError, UnVerifiedLocalVersion,
    DownloadFailed, DownloadedFileMd5Mismatch, LoadAssemblyFailed, PipelineBusy, UnexpectedError
}

/// <summary>What happens when the player has read it.</summary>
public enum TidecoreErrorHandler { RestartPipeline, ExitApp }

/// <summary>Why a code update did not work.</summary>
public sealed class TidecoreError(TidecoreErrorCode code, TidecoreErrorHandler handlerType, string message, Exception? inner = null) {
    public TidecoreErrorCode Code => code;
    public TidecoreErrorHandler HandlerType => handlerType;

    /// <summary>For the log.</summary>
    public string Message => message;

    /// <summary>For the player.</summary>
    public string ErrorTitle { get; } = GetErrorTitle(code);

    public Exception? InnerException => inner;

    public static string GetErrorTitle(TidecoreErrorCode code) => code switch {
        TidecoreErrorCode.NoLocalConfig => "本地配置文件损坏，请重新安装",
        TidecoreErrorCode.ClientConfigFetchFailed => "获取版本配置失败，请检查网络后重试",
        TidecoreErrorCode.ClientConfigParamError => "版本配置参数错误",
        TidecoreErrorCode.UnVerifiedLocalVersion => "版本数据缺失，请尝试下载最新版本客户端",
        TidecoreErrorCode.DownloadFailed => "配置文件下载失败，请检查网络后重试",
        TidecoreErrorCode.DownloadedFileMd5Mismatch => "配置文件下载失败，请尝试下载最新版本客户端",
        TidecoreErrorCode.LoadAssemblyFailed => "程序集加载失败，请尝试下载最新版本客户端",
        TidecoreErrorCode.UnexpectedError => "发生未知错误，请尝试重新启动",
        _ => "加载更新失败"
    };

    public override string ToString() => inner == null ? $"[{code}] {message}" : $"[{code}] {message}\nInner: {inner}";
}
