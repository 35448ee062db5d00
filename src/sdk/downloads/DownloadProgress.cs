using System.Globalization;

namespace Zk;

/// <summary>How far a file has come.</summary>
public struct DownloadProgress {
    /// <summary>Of the whole file; 0 until it is known.</summary>
    public ulong totalBytes;
    /// <summary>What was there before.</summary>
    public long bytesResume;
    /// <summary>What has come now.</summary>
    public ulong bytesDownloaded;
    /// <summary>Bytes a second.</summary>
    public long speed;
    /// <summary>Of what had to come now, up to 1.</summary>
    public double progress;
    public string downloadId;

    public override readonly string ToString() => string.Create(CultureInfo.InvariantCulture,
        $"downloadId : {downloadId} total Bytes : {totalBytes} , resumebytes : {bytesResume} , downloadedBytes : {bytesDownloaded} "
        + $", progress : {progress} speed : {speed / 1000.0} kb/s");
}
