/*
 * Answers queries about memory with zeroed figures and turns byte counts into text. Both queries
 * return true, so a caller that takes the result for "available" shows zeros instead of leaving
 * memory out.
 */
namespace WwisePerformance;

/// <summary>What the sound engine would need of memory. It keeps no account, so every figure is 0.</summary>
public static class AkMemoryMgr {
    static readonly string[] units = ["B", "KB", "MB", "GB", "TB"];

    public readonly record struct AkMemoryGlobalStats(ulong uUsed, ulong uDeviceUsed, ulong uReserved, ulong uMax);
    public readonly record struct AkMemoryCategoryStats(ulong uUsed, ulong uPeakUsed, uint uAllocs, uint uFrees);

    public enum AkMemPoolId {
        AkMemID_Object, AkMemID_Event, AkMemID_Structure, AkMemID_Media, AkMemID_SceneNode, AkMemID_Processing,
        AkMemID_ProcessingPlugin, AkMemID_Streaming, AkMemID_StreamingIO,
        AkMemID_SpatialAudio, AkMemID_SpatialAudioGeometry, AkMemID_SpatialAudioPaths, AkMemID_GameSim,
        AkMemID_MonitorQueue, AkMemID_Profiler, AkMemID_FilePackage, AkMemID_SoundEngine, AkMemID_Integration,
        /// <summary>
        /// Equals 18, the number of pools before it, as long as it stays last.
        /// </summary>
        AkMemID_NUM
    }

    public static bool GetGlobalStats(out AkMemoryGlobalStats stats) {
        stats = default;
        return true;
    }

    public static bool GetCategoryStats(AkMemPoolId poolId, out AkMemoryCategoryStats stats) {
        stats = default;
        return true;
    }

    public static string FormatBytes(ulong bytes) {
        double value = bytes;
        int unit = 0;
        // Stops below 1024 or at the last unit, which keeps the index inside the table: 1536
        // becomes "1.50 KB", and 2048 TB stays "2048.00 TB".
        for (; value >= 1024 && unit < units.Length - 1; unit++) value /= 1024;
        return $"{value:F2} {units[unit]}";
    }
}
