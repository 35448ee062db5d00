namespace Client.Content;

/// <summary>Is there room for a download? When that can't be found out, the answer is yes: the write will tell. Any thread.</summary>
public static class DiskSpaceUtils {
    static Func<string>? _sdkGetAvailableDiskSizeFunc;

    /// <summary>Free bytes of the disk that a folder lies on; tests give other ones.</summary>
    internal static Func<string, ulong> FreeBytes = static folder =>
        (ulong)new DriveInfo(OperatingSystem.IsWindows() ? Path.GetPathRoot(folder)! : folder).AvailableFreeSpace;

    /// <summary>Another way to ask, which the platform's kit may offer; nothing uses it.</summary>
    public static void SetSdkGetAvailableDiskSizeFunc(Func<string>? func) => _sdkGetAvailableDiskSizeFunc = func;

    /// <summary>For the download, and what has to stay free after it.</summary>
    public static bool IsEnoughDiskSpaceAvailable(ulong requiredSpaceBytes, ulong safetyThresholdBytes, bool showLog) {
        ulong total = requiredSpaceBytes + safetyThresholdBytes;
        if (showLog) AssetLogger.ReleaseLog($"[IsEnoughDiskSpaceAvailable] requiredSpaceBytes: {requiredSpaceBytes}, totalRequired: {total}");
        return IsEnoughDiskSpace_Android(total, true);
    }

    /// <summary>A disk that reports no free byte at all is taken for one that doesn't tell.</summary>
    public static bool IsEnoughDiskSpace_Android(ulong totalRequiredBytes, bool showLog) {
        try {
            ulong available = FreeBytes(GetExternalStoragePath());
            if (showLog) AssetLogger.ReleaseLog($"[DiskSpace][Android] Available: {available}, Required: {totalRequiredBytes}, "
                + $"blockSize: 1, getAvailableBlocksLong: {available}");
            return available >= totalRequiredBytes || available == 0;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or ArgumentException) {
            AssetLogger.ReleaseLogError($"[DiskSpace][Android] Failed: {e}");
            return true;
        }
    }

    /// <summary>The folder whose disk is measured.</summary>
    public static string GetExternalStoragePath() => RuntimeConst.PatchPath;
}
