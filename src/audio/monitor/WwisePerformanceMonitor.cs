/*
 * Samples the sound engine at an interval, keeps the latest figures and raises events when limits
 * are passed. StartMonitoring needs an open sound engine and takes the first look; from then on
 * OnUpdate calls UpdateMonitorData whenever the interval is over, which looks, warns and then
 * passes the data on. The figures that can be read from outside all come from that latest look and
 * stay as they are after a stop. OnCreated makes the first living monitor the shared one and
 * removes others.
 */
using Client.Base;
using Engine;
using Engine.Scenes;
using Engine.Sounds;
using static WwisePerformance.AkMemoryMgr;

namespace WwisePerformance;

/// <summary>Looks at the sound engine now and then, and warns when it has too much to do. There is one.</summary>
public sealed partial class WwisePerformanceMonitor : Component {
    static WwisePerformanceMonitor? s_Instance;

    /// <summary>Begins by itself.</summary>
    [Stored] public bool bEnableMonitoring;
    /// <summary>Seconds between two looks.</summary>
    [Stored] public float fUpdateInterval = 1;
    /// <summary>Percent of a core.</summary>
    [Stored] public float fCpuWarningThreshold = 80;
    [Stored] public uint uiMaxPhysicalVoicesWarning = 50;
    [Stored] public bool bDebugLog;

    WwisePerformanceData last;
    float m_fUpdateTimer;

    /// <summary>The one; made when there is none.</summary>
    public static WwisePerformanceMonitor Instance =>
        s_Instance.Alive() ? s_Instance : new SceneObject("[WwisePerformanceMonitor]") { Scene = Scene.Persistent }.Add<WwisePerformanceMonitor>();

    public bool IsMonitoring { get; private set; }

    // ---- the last look ----

    public float TotalCPU => last.fTotalCPU;
    public float PluginCPU => last.fPluginCPU;
    public uint PhysicalVoices => last.uiPhysicalVoices;
    public uint VirtualVoices => last.uiVirtualVoices;
    public uint TotalVoices => last.uiTotalVoices;
    public uint ActiveEvents => last.uiActiveEvents;
    public ulong MemoryUsed => last.ulMemoryUsed;
    public ulong MemoryDeviceUsed => last.ulMemoryDeviceUsed;
    public ulong MemoryReserved => last.ulMemoryReserved;
    public ulong MemoryMax => last.ulMemoryMax;
    public bool MemoryAvailable => last.bMemoryAvailable;

    /// <summary>
    /// Raised at each update above the limit, not only when the limit is crossed, so a listener
    /// hears it again and again under lasting load.
    /// </summary>
    public event Action<float>? OnCPUWarning;
    public event Action<uint>? OnVoicesWarning;
    public event Action<WwisePerformanceData>? OnDataUpdated;

    // ---- life ----

    protected override void OnCreated() {
        // The Alive test lets a new monitor take the place of a destroyed one. A surplus monitor
        // takes its whole scene object with it, including other components there.
        if (s_Instance.Alive() && s_Instance != this) {
            SceneObject.Destroy();
            return;
        }
        s_Instance = this;
        SceneObject.Scene = Scene.Persistent;
    }

    /// <summary>
    /// This is a single attempt: with the sound engine still closed, StartMonitoring returns false
    /// and nothing here tries again. WwisePerformanceQuickStart therefore waits before it calls.
    /// </summary>
    protected override void OnEnabled() { if (bEnableMonitoring) StartMonitoring(); }

    protected override void OnDisabled() => StopMonitoring();

    protected override void OnUpdate() {
        // Time adds up only while monitoring, because the first test ends the condition early.
        // What exceeds the interval is dropped at the reset: with an interval of 1 and frames of
        // 0.4 seconds, looks come every 1.2 seconds.
        if (!IsMonitoring || (m_fUpdateTimer += Time.Delta) < fUpdateInterval) return;
        UpdateMonitorData();
        m_fUpdateTimer = 0;
    }

    /// <summary>False while there is no sound engine.</summary>
    public bool StartMonitoring() {
        if (IsMonitoring) return true;
        if (!Sound.IsOpen) return false;
        IsMonitoring = true;
        // Fills the figures at once instead of after the first interval. It raises no events;
        // those begin with UpdateMonitorData.
        Look();
        if (bDebugLog) {
            Log.Info("[WwisePerformanceMonitor] 性能监控已启动");
            Log.Info($"[DEBUG] StartMonitoring - 验证数据: CPU={TotalCPU:F2}%, "
                + $"PhysicalVoices={PhysicalVoices}, VirtualVoices={VirtualVoices}, Events={ActiveEvents}");
        }
        // Only a hint in the log. Silence also gives zeros, so monitoring goes on and the method
        // still returns true.
        if (TotalCPU == 0 && PhysicalVoices == 0 && ActiveEvents == 0) {
            Log.Warning("[WwisePerformanceMonitor] ⚠️ 资源监控可能未正常启动（所有数据为 0）。请检查：\n"
                + "1. Wwise 是否使用 Profile/Debug 配置（Release 配置会禁用监控）\n"
                + "2. Wwise 是否已正确初始化（AkInitializer 组件是否存在）\n"
                + "3. 是否有音频正在播放（静音状态数据为 0 是正常的）\n"
                + "4. Wwise 插件 DLL 版本是否匹配（Profile/Release/Debug）");
        }
        return true;
    }

    public void StopMonitoring() {
        if (!IsMonitoring) return;
        IsMonitoring = false;
        if (bDebugLog) Log.Info("[WwisePerformanceMonitor] 性能监控已停止");
    }

    /// <summary>
    /// Takes effect at the next update; the figures already held are not checked again.
    /// </summary>
    public void SetWarningThresholds(float fCpuThreshold, uint uiVoicesThreshold) {
        (fCpuWarningThreshold, uiMaxPhysicalVoicesWarning) = (fCpuThreshold, uiVoicesThreshold);
        if (bDebugLog) Log.Info($"[WwisePerformanceMonitor] 阈值已更新 - CPU: {fCpuThreshold}%, Voices: {uiVoicesThreshold}");
    }

    // ---- looking ----

    public void UpdateMonitorData() {
        // Callers may ask for a look between two intervals, but not while monitoring is stopped.
        // Such a call leaves the timer alone, so the regular look still comes when it was due.
        if (!IsMonitoring) return;
        Look();
        if (bDebugLog) {
            Log.Info($"[DEBUG] UpdateMonitorData - CPU:{TotalCPU:F2}%, Voices:{PhysicalVoices}/{VirtualVoices}/{TotalVoices}, Events:{ActiveEvents}");
            Log.Info($"[DEBUG] Memory - Used:{FormatBytes(MemoryUsed)}, Reserved:{FormatBytes(MemoryReserved)}");
        }
        // The limit itself is still allowed: with 80, a load of exactly 80 passes and 80.01 warns.
        // The same goes for the voices below.
        if (TotalCPU > fCpuWarningThreshold) {
            Log.Warning($"[WwisePerformanceMonitor] ⚠️ CPU 占用率过高: {TotalCPU:F2}% (阈值: {fCpuWarningThreshold}%)");
            OnCPUWarning.Tell(TotalCPU);
        }
        if (PhysicalVoices > uiMaxPhysicalVoicesWarning) {
            Log.Warning($"[WwisePerformanceMonitor] ⚠️ 物理声音数过多: {PhysicalVoices} (阈值: {uiMaxPhysicalVoicesWarning})");
            OnVoicesWarning.Tell(PhysicalVoices);
        }
        // Comes after the warnings, so listeners to those have been told before the listeners to
        // the data. The copy gets its timestamp here.
        OnDataUpdated.Tell(GetCurrentData());
        if (bDebugLog) LogPerformanceData();
    }

    void Look() {
        // Read once, so that the voices and their total belong together: 30 heard and 12 silent
        // give 42.
        var now = Sound.Figures;
        // The order matters for memory: GetGlobalStats fills the variable that the initialisers
        // after it read. The timestamp stays 0 here and is set by GetCurrentData.
        last = new() {
            fTotalCPU = now.Cpu, fPluginCPU = now.EffectCpu, uiPhysicalVoices = (uint)now.Voices,
            uiVirtualVoices = (uint)now.SilentVoices, uiTotalVoices = (uint)(now.Voices + now.SilentVoices),
            uiActiveEvents = (uint)now.Events, bMemoryAvailable = GetGlobalStats(out var memory),
            ulMemoryUsed = memory.uUsed, ulMemoryDeviceUsed = memory.uDeviceUsed, ulMemoryReserved = memory.uReserved, ulMemoryMax = memory.uMax
        };
    }

    /// <summary>The last look, as of now.</summary>
    public WwisePerformanceData GetCurrentData() => last with { fTimestamp = (float)Time.Real };

    public void LogPerformanceData() => Log.Info($"[WwisePerformanceMonitor] CPU: {TotalCPU:F2}% (Plugin: {PluginCPU:F2}%) | "
        + $"Voices: {PhysicalVoices} Physical + {VirtualVoices} Virtual = {TotalVoices} Total | Events: {ActiveEvents}"
        + (!MemoryAvailable ? "" : $" | Memory: {FormatBytes(MemoryUsed)} / {FormatBytes(MemoryReserved)} "
            + $"(Device: {FormatBytes(MemoryDeviceUsed)}, Max: {FormatBytes(MemoryMax)})"));
}
