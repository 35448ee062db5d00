/*
 * Holds one set of settings for the monitor and the recorder and copies them over on request. The
 * copy is made once, so a later change to the asset has no effect on them until it is applied
 * again.
 */
using Engine;
using Engine.Assets;

namespace WwisePerformance;

/// <summary>How the sound engine is watched, as an asset.</summary>
public sealed partial class WwisePerformanceConfig : Asset {
    [Stored] public bool bAutoStartMonitoring;
    [Stored] public float fMonitorUpdateInterval = 1;
    [Stored] public bool bAutoStartRecording;
    [Stored] public float fRecordInterval = 1;
    [Stored] public int iMaxRecordCount = 1000;
    [Stored] public float fCpuWarningThreshold = 80;
    [Stored] public uint uiPhysicalVoicesWarningThreshold = 50;
    [Stored] public bool bEnableDebugLog, bAutoExportOnQuit;
    [Stored] public string kExportFilePrefix = "wwise_performance";

    /// <summary>
    /// A monitor that is missing or destroyed is passed over. The monitor reads bEnableMonitoring
    /// only when it becomes enabled, so applying this to one that already is doesn't start it; that
    /// takes a call of StartMonitoring.
    /// </summary>
    public void ApplyToMonitor(WwisePerformanceMonitor? kMonitor) {
        if (!kMonitor.Alive()) return;
        (kMonitor.bEnableMonitoring, kMonitor.fUpdateInterval, kMonitor.bDebugLog) = (bAutoStartMonitoring, fMonitorUpdateInterval, bEnableDebugLog);
        (kMonitor.fCpuWarningThreshold, kMonitor.uiMaxPhysicalVoicesWarning) = (fCpuWarningThreshold, uiPhysicalVoicesWarningThreshold);
    }

    public void ApplyToRecorder(WwisePerformanceRecorder? kRecorder) {
        if (!kRecorder.Alive()) return;
        (kRecorder.bEnableRecording, kRecorder.fRecordInterval, kRecorder.iMaxRecordCount) = (bAutoStartRecording, fRecordInterval, iMaxRecordCount);
        (kRecorder.bAutoExportOnQuit, kRecorder.kExportFilePrefix) = (bAutoExportOnQuit, kExportFilePrefix);
    }
}
