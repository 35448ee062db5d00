namespace Client.Content;

/// <summary>Tells faults of this machine's disk from those of a server: other servers don't help with them.</summary>
public static class FileFault {
    const int HandleDiskFull = 39, DiskFull = 112;      // in the low half of a result code
    static readonly string[] fullTexts = ["disk full", "no space", "not enough space"];

    public static bool IsDiskFullError(Exception e) => e is IOException && ((e.HResult & 0xFFFF) is HandleDiskFull or DiskFull || IsDiskFull(e.Message));

    static bool IsDiskFull(string message) => fullTexts.Any(text => message.Contains(text, StringComparison.OrdinalIgnoreCase));

    /// <summary>What a file's requester is told.</summary>
    public static EDownloadError Of(Exception e) =>
        IsDiskFullError(e) ? EDownloadError.InsufficientDisk : e is UnauthorizedAccessException ? EDownloadError.PermissionError : EDownloadError.IOError;

    /// <summary>The same by the text that the file library gives.</summary>
    public static EDownloadError Of(string message) =>
        IsDiskFull(message) ? EDownloadError.InsufficientDisk
        : message.Contains("denied", StringComparison.OrdinalIgnoreCase) || message.Contains("permi", StringComparison.OrdinalIgnoreCase)
            ? EDownloadError.PermissionError : EDownloadError.IOError;
}
