/*
 * Carries averages and extremes of the recorded rows as plain values;
 * WwisePerformanceRecorder.GetStatistics fills it, and an iSampleCount of 0 marks figures that
 * rest on no rows.
 */
namespace WwisePerformance;

/// <summary>Many looks at the sound engine in one.</summary>
public struct WwisePerformanceStatistics {
    public int iSampleCount;
    public float fAvgCPU, fMaxCPU, fMinCPU, fAvgPluginCPU;
    public uint uiAvgVoices, uiMaxVoices, uiMinVoices, uiAvgEvents;

    public override readonly string ToString() =>
        $"样本数: {iSampleCount}\n平均 CPU: {fAvgCPU:F2}%\n峰值 CPU: {fMaxCPU:F2}%\n最低 CPU: {fMinCPU:F2}%\n"
        + $"平均插件 CPU: {fAvgPluginCPU:F2}%\n平均声音数: {uiAvgVoices}\n峰值声音数: {uiMaxVoices}\n最低声音数: {uiMinVoices}\n平均事件数: {uiAvgEvents}";
}
