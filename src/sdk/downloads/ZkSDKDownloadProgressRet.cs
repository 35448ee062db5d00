namespace Zk;

/// <summary>How far a download of the platform is; no progress when it has failed.</summary>
public sealed class ZkSDKDownloadProgressRet : ZkSDKBaseRet {
    public ZkSDKDownload.DownloadProgress? progress;
}
