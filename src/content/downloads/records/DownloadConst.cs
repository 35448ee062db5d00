namespace Client.Content;

/// <summary>Limits of downloads. <see cref="Reload()"/> fits how many run at once to the machine, and reads the build's settings.</summary>
public static class DownloadConst {
    const int KiB = 1024, MiB = 1024 * KiB;

    // A single request.
    public static int JobMaxRetry = 3, ConnectionTimeoutSeconds = 20, ReadTimeoutSeconds = 25;
    public static int MinSpeedKBps = 50;                // changes nothing: a slow line goes on, only a silent one is left (JobDownload.SignOfLife)
    public static int ChunkSize = 3 * MiB, LargeFileThreshold = 3 * MiB, MiniFileThreshold = 100 * KiB, MaxMultiRangeCount = 10;
    public static bool EnableMultiRange = true;

    // The launcher: bytes of a batch, batches on their way, room that stays free.
    public static ulong DownloadRequestLimitSize = 10 * MiB;
    public static int BatchLimitCount = 50;
    public static readonly ulong SafetyThresholdBytes = 200 * MiB;

    // Lists and settings of the delivery network; milliseconds.
    public static int DownloadTryCount = 3, DownloadTimeout = 20_000;
    public static int UpdateConfigTryCount = 3, UpdateConfigTimeout = 10_000, VersionTryCount = 3, VersionTimeout = 3000;

    // The running game: requests at once, those of them that only urgent files get, and what comes in the background.
    public static int MaxConcurrentJobsDm = 50, HighPriorityReservedSlots = 2, BackgroundBatchSize = 50;
    public static long DefaultBandwidthMBps = 5, DefaultViaCarrierBandwidthMBps = 2;
    public static bool SequenceDownloadEnabled = true;

    /// <summary>Reads every limit again.</summary>
    public static void Reload() => Reload(Environment.ProcessorCount);

    internal static void Reload(int processors) {
        MaxConcurrentJobsDm = Math.Clamp(2 * processors, 6, 12);
        HighPriorityReservedSlots = Math.Max(MaxConcurrentJobsDm / 4, 2);
        BatchLimitCount = MaxConcurrentJobsDm + 5;
        SequenceDownloadEnabled = true;                 // it went off when all had come

        ReadCount("ChunkSize", ref ChunkSize);
        Read("DownloadRequestLimitSize", ref DownloadRequestLimitSize);
        ReadCount("BatchLimitCount", ref BatchLimitCount);
        Read("JobMaxRetry", ref JobMaxRetry);
        Read("ConnectionTimeoutSeconds", ref ConnectionTimeoutSeconds);
        Read("ReadTimeoutSeconds", ref ReadTimeoutSeconds);
        Read("MinSpeedKBps", ref MinSpeedKBps);
        Read("DownloadTryCount", ref DownloadTryCount);
        Read("DownloadTimeout", ref DownloadTimeout);
        Read("UpdateConfigTryCount", ref UpdateConfigTryCount);
        Read("UpdateConfigTimeout", ref UpdateConfigTimeout);
        Read("VersionTryCount", ref VersionTryCount);
        Read("VersionTimeout", ref VersionTimeout);
        Read("LargeFileThreshold", ref LargeFileThreshold);
        Read("MiniFileThreshold", ref MiniFileThreshold);
        ReadCount("DM_MaxMultiRangeCount", ref MaxMultiRangeCount);
        ReadCount("DM_MaxConcurrentJobs", ref MaxConcurrentJobsDm);
        Read("DM_HighPriorityReservedSlots", ref HighPriorityReservedSlots);

        int most = Math.Min(Math.Max(4 * MaxConcurrentJobsDm / 10, 1), Math.Max(MaxConcurrentJobsDm - 2, 0));
        if (HighPriorityReservedSlots > most) HighPriorityReservedSlots = most;
        HighPriorityReservedSlots = Math.Max(HighPriorityReservedSlots, 1);

        Read("DM_EnableMultiRange", ref EnableMultiRange);
        Read("DM_DefaultBandwidthMBps", ref DefaultBandwidthMBps);
        Read("DM_DefaultViaCarrierBandwidthMBps", ref DefaultViaCarrierBandwidthMBps);
        Read("DM_EnableBackgroundDownload", ref SequenceDownloadEnabled);
        ReadCount("DM_BackgroundBatchSize", ref BackgroundBatchSize);
        AssetLogger.ReleaseLog($"[DownloadConst] Initialized - MaxConcurrent: {MaxConcurrentJobsDm}, "
            + $"HighReserved: {HighPriorityReservedSlots}, LowAvailable: {MaxConcurrentJobsDm - HighPriorityReservedSlots}");
    }

    static void Read<T>(string key, ref T value) where T : IParsable<T> => value = LauncherConfig.GetBuildConfig(key, value);

    // With fewer than one, nothing would ever be fetched.
    static void ReadCount(string key, ref int value) => value = Math.Max(LauncherConfig.GetBuildConfig(key, value), 1);
}
