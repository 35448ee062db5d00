/*
 * Prepares monitoring for a scene once the sound engine is open. OnStart begins a routine that
 * checks once a frame and then sets up the monitor before the recorder, since the recorder lives
 * on the monitor's scene object. Intervals and the warning limits come from the config asset if
 * there is one, otherwise from the fields here. Until the set-up is done, the public methods for
 * starting and stopping do nothing.
 */
using System.Collections;
using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace WwisePerformance;

/// <summary>Watches the sound engine of a scene as soon as there is one.</summary>
public sealed partial class WwisePerformanceQuickStart : Component {
    /// <summary>None for the settings below.</summary>
    [Stored] public WwisePerformanceConfig? m_pkConfig;
    [Stored] public bool m_bAutoStartMonitoring = true, m_bAutoStartRecording, m_bEnableDebugLog = true;
    [Stored] public float m_fMonitorUpdateInterval = 1, m_fRecordInterval = 1, m_fCpuWarningThreshold = 80;
    [Stored] public uint m_uiVoicesWarningThreshold = 50;

    WwisePerformanceMonitor? m_pkMonitor;
    WwisePerformanceRecorder? m_pkRecorder;

    protected override void OnStart() => StartRoutine(SetUp());

    IEnumerator SetUp() {
        while (!Sound.IsOpen) yield return null;
        Log.Info("[WwisePerformanceQuickStart] Wwise 已初始化，开始配置性能监控...");
        SetUpMonitor();
        SetUpRecorder();
        Log.Info("[WwisePerformanceQuickStart] 性能监控配置完成");
        Log.Info("[WwisePerformanceQuickStart] 可通过 Wwise > Wwise Performance Monitor 打开调试窗口");
    }

    void SetUpMonitor() {
        m_pkMonitor = WwisePerformanceMonitor.Instance;
        if (m_pkConfig != null) {
            m_pkConfig.ApplyToMonitor(m_pkMonitor);
            Log.Info("[WwisePerformanceQuickStart] 已应用配置文件到监控器");
        } else {
            m_pkMonitor.bEnableMonitoring = m_bAutoStartMonitoring;
            m_pkMonitor.fUpdateInterval = m_fMonitorUpdateInterval;
            m_pkMonitor.bDebugLog = m_bEnableDebugLog;
            (m_pkMonitor.fCpuWarningThreshold, m_pkMonitor.uiMaxPhysicalVoicesWarning) = (m_fCpuWarningThreshold, m_uiVoicesWarningThreshold);
        }
        // Attached before monitoring starts, so no warning is missed. The monitor is kept in the
        // persistent scene and can outlive this component, which is why OnDestroyed has to detach
        // both.
        m_pkMonitor.OnCPUWarning += OnCPUWarning;
        m_pkMonitor.OnVoicesWarning += OnVoicesWarning;
        if (m_bAutoStartMonitoring) m_pkMonitor.StartMonitoring();
    }

    void SetUpRecorder() {
        // Without a config and without the wish to record, no recorder is made and the field stays
        // null. With a config one is made even if it doesn't start yet, ready for StartRecording.
        if (!m_bAutoStartRecording && m_pkConfig == null) return;
        var on = m_pkMonitor!.SceneObject;
        // A recorder already on the shared monitor is used again, so a second component of this
        // kind doesn't add another.
        m_pkRecorder = on.Get<WwisePerformanceRecorder>() ?? on.Add<WwisePerformanceRecorder>();
        if (m_pkConfig != null) {
            m_pkConfig.ApplyToRecorder(m_pkRecorder);
            Log.Info("[WwisePerformanceQuickStart] 已应用配置文件到记录器");
        } else (m_pkRecorder.bEnableRecording, m_pkRecorder.fRecordInterval) = (m_bAutoStartRecording, m_fRecordInterval);
        // Either flag is enough: the one here starts recording even when the config leaves it off.
        if (m_bAutoStartRecording || m_pkConfig is { bAutoStartRecording: true }) m_pkRecorder.StartRecording();
    }

    protected override void OnDestroyed() {
        // Still null when the component is destroyed before the sound engine has opened; then
        // nothing was attached.
        if (m_pkMonitor == null) return;
        m_pkMonitor.OnCPUWarning -= OnCPUWarning;
        m_pkMonitor.OnVoicesWarning -= OnVoicesWarning;
    }

    void OnCPUWarning(float percent) => Log.Warning($"[WwisePerformanceQuickStart] ⚠️ CPU 占用率过高: {percent:F2}%");
    void OnVoicesWarning(uint voices) => Log.Info($"[WwisePerformanceQuickStart] ⚠️ 声音数过多: {voices}");

    public void StartMonitoring() => m_pkMonitor?.StartMonitoring();
    public void StopMonitoring() => m_pkMonitor?.StopMonitoring();
    public void StartRecording() => m_pkRecorder?.StartRecording();
    public void StopRecording() => m_pkRecorder?.StopRecording();

    public void ExportData() {
        // The pattern also fits a missing recorder, so that case and an empty one give the same
        // warning. If the export returns no path, nothing is logged here.
        if (m_pkRecorder is not { RecordCount: > 0 }) Log.Warning("[WwisePerformanceQuickStart] 没有可导出的数据");
        else if (m_pkRecorder.ExportToCSV() is { } path) Log.Info("[WwisePerformanceQuickStart] 数据已导出到: " + path);
    }
}
