/*
 * Carries one set of figures about the sound engine and writes it as a CSV row or a log line. It
 * is a struct, so whoever receives it has a copy that later looks don't change.
 */
using static WwisePerformance.AkMemoryMgr;

namespace WwisePerformance;

/// <summary>One look at the sound engine.</summary>
public struct WwisePerformanceData {
    /// <summary>Percent of a core.</summary>
    public float fTotalCPU, fPluginCPU;
    /// <summary>Heard, running unheard, and both.</summary>
    public uint uiPhysicalVoices, uiVirtualVoices, uiTotalVoices;
    public uint uiActiveEvents;
    public ulong ulMemoryUsed, ulMemoryDeviceUsed, ulMemoryReserved, ulMemoryMax;
    public bool bMemoryAvailable;
    /// <summary>Seconds since the start.</summary>
    public float fTimestamp;

    /// <summary>
    /// The eleven names must stay in the order in which ToCSV writes its values. Whether memory was
    /// available is not among them.
    /// </summary>
    public static string GetCSVHeader() =>
        "Timestamp,TotalCPU,PluginCPU,PhysicalVoices,VirtualVoices,TotalVoices,ActiveEvents,MemoryUsed,MemoryDeviceUsed,MemoryReserved,MemoryMax";

    /// <summary>
    /// The invariant culture matters for the fractions: a decimal comma would split 0.50 into two
    /// columns. The second part has only whole numbers without grouping.
    /// </summary>
    public readonly string ToCSV() =>
        FormattableString.Invariant($"{fTimestamp:F3},{fTotalCPU:F2},{fPluginCPU:F2},{uiPhysicalVoices},{uiVirtualVoices},{uiTotalVoices},")
        + $"{uiActiveEvents},{ulMemoryUsed},{ulMemoryDeviceUsed},{ulMemoryReserved},{ulMemoryMax}";

    public override readonly string ToString() => $"[{fTimestamp:F2}s] CPU: {fTotalCPU:F2}%, Voices: {uiTotalVoices}, Events: {uiActiveEvents}"
        + (bMemoryAvailable ? $", Mem: {FormatBytes(ulMemoryUsed)}/{FormatBytes(ulMemoryReserved)} (Max: {FormatBytes(ulMemoryMax)})" : "");
}
