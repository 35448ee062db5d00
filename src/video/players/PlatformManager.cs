/*
 * Reads the engine's device record anew at each question and keeps nothing. The two judgements,
 * weak device and hardware decoding, each add options to the Android list, while the other systems
 * get fixed lists. A list from here takes effect only when it is passed to a player as its own
 * arguments, where it replaces the usual ones.
 */
using Engine;

namespace orvel.libvlc.Platform;

/// <summary>What the device can do for films, and the decoder's options for it.</summary>
public static class PlatformManager {
    /// <summary>
    /// Exactly this much is not yet little, since the comparison is a strict one.
    /// </summary>
    const int LowMemory = 2048;                         // megabytes

    /// <summary>
    /// Written with Engine in front, because plain Platform would mean the namespace of this class.
    /// </summary>
    public static bool IsAndroid => App.Device.Platform == Engine.Platform.Android;
    public static bool IsIOS => App.Device.Platform == Engine.Platform.IPhone;
    public static bool IsWindows => App.Device.Platform == Engine.Platform.Windows;
    public static bool IsMacOS => App.Device.Platform == Engine.Platform.MacOS;

    /// <summary>Films should be small and simple.</summary>
    public static bool IsLowEndDevice {
        get {
            var device = App.Device;
            bool hasLittleMemory = device.MemoryMegabytes < LowMemory, hasFewCores = device.ProcessorCount < 3;
            // Elsewhere both must be lacking: 1024 megabytes with 4 cores is not low.
            if (!IsAndroid) return hasLittleMemory && hasFewCores;
            string graphics = device.GraphicsName.ToLowerInvariant();
            // Little memory is enough alone; few cores count only without one of the named
            // graphics. With 3072 megabytes and 2 cores, "Mali-G52" gives false and "Mali-400"
            // gives true.
            return hasLittleMemory || hasFewCores && !graphics.Contains("adreno") && !graphics.Contains("mali-g");
        }
    }

    /// <summary>True where the version of the system can't be told: the decoder then tries.</summary>
    public static bool SupportsHardwareDecoding =>
        !IsAndroid || App.Device.OperatingSystem.Split(' ') is not [_, _, var version, ..] || !int.TryParse(version.Split('.')[0], out int major) || major > 4;

    /// <summary>Options for players that are made by hand.</summary>
    public static string[] GetOptimalVlcParameters() =>
        IsAndroid ? ["--no-xlib", "--no-video-title-show", "--no-stats", "--no-snapshot-preview", "--network-caching=2000", "--android-display-chroma=RV16",
            .. IsLowEndDevice ? (string[])["--avcodec-fast", "--avcodec-skiploopfilter=all", "--clock-jitter=0", "--clock-synchro=0"] : [],
            .. SupportsHardwareDecoding ? (string[])["--codec=mediacodec,all"] : []]
        : IsIOS ? ["--no-video-title-show", "--no-stats", "--no-osd", "--network-caching=1500"]
        : IsWindows ? ["--ignore-config", "--no-video-title-show", "--no-osd", "--network-caching=2000", "--direct3d11-filters=true"]
        : IsMacOS ? ["--ignore-config", "--no-video-title-show", "--no-osd", "--network-caching=2000"]
        : ["--ignore-config", "--no-video-title-show", "--no-osd"];
}
