/*
 * Shows the monitor's live figures in one movable window, which the static methods open, hide and
 * close through s_kInstance. Opening adds the component to a new object in the persistent scene,
 * and OnStart then gets the monitor running if it isn't. OnUpdate copies the CPU load into a ring
 * about once a second, while OnGui draws the window and DrawWindow picks the sections by the
 * monitor's state and the toggles. Hiding stops drawing and sampling but keeps the object; closing
 * destroys it, history included, and doesn't stop the monitor.
 */
using System.Numerics;
using Client.Audio;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;
using static WwisePerformance.PanelPainter;

namespace WwisePerformance;

/// <summary>A window for developers: how much the sound engine has to do, and which banks are there.</summary>
public sealed partial class WwisePerformanceRuntimePanel : Component {
    const int MAX_HISTORY = 60, WindowId = 999001;

    static WwisePerformanceRuntimePanel? s_kInstance;

    /// <summary>
    /// A ring of samples: m_iHistoryIndex is the slot to be written next, which holds the oldest
    /// sample once all 60 are filled.
    /// </summary>
    readonly float[] m_tCpuHistory = new float[MAX_HISTORY];
    WwisePerformanceMonitor? m_pkMonitor;
    Rect m_kWindowRect = new(100, 100, 720, 600);
    Vector2 m_kScrollPos;
    bool m_bIsVisible = true, m_bShowMemory = true, m_bShowHistory, m_bShowBanks = true;
    int m_iHistoryIndex;
    double m_fLastHistoryTime;

    // ---- opening ----

    /// <summary>Opens the window, or closes it.</summary>
    public static void Toggle() {
        // Asks whether the panel exists, not whether it is seen, so a hidden panel is closed here
        // and not shown again.
        if (s_kInstance.Alive()) { Close(); return; }
        s_kInstance = new SceneObject("[WwisePerformanceRuntimePanel]") { Scene = Scene.Persistent }.Add<WwisePerformanceRuntimePanel>();
        Log.Info("[WwisePerformanceRuntimePanel] Wwise 性能面板已打开");
    }

    /// <summary>
    /// A hidden panel comes back with its history and place; Toggle is reached only without a live
    /// panel, so here it can only open one.
    /// </summary>
    public static void Show() { if (s_kInstance.Alive()) s_kInstance.m_bIsVisible = true; else Toggle(); }

    public static void Hide() { if (s_kInstance.Alive()) s_kInstance.m_bIsVisible = false; }

    public static bool IsOpen() => s_kInstance.Alive() && s_kInstance.m_bIsVisible;

    public static void Close() {
        if (!s_kInstance.Alive()) return;
        s_kInstance.SceneObject.Destroy();
        // Emptied at once, so that the next Toggle or Show makes a new panel whenever the
        // destruction takes effect.
        s_kInstance = null;
        Log.Info("[WwisePerformanceRuntimePanel] Wwise 性能面板已关闭");
    }

    // ---- in each frame ----

    protected override void OnStart() {
        m_pkMonitor = WwisePerformanceMonitor.Instance;
        // A monitor that already runs keeps its own interval and log setting; only a stopped one
        // gets those below.
        if (m_pkMonitor.IsMonitoring) return;
        (m_pkMonitor.bEnableMonitoring, m_pkMonitor.fUpdateInterval, m_pkMonitor.bDebugLog) = (true, 0.5f, false);
        m_pkMonitor.StartMonitoring();
    }

    protected override void OnUpdate() {
        if (!m_bIsVisible || !m_pkMonitor.Alive() || Time.Real - m_fLastHistoryTime <= 1) return;
        // While the monitor is stopped no slot is written, but the clock below still moves on. A
        // pause therefore leaves no gap: the ring holds the last samples taken, not a strict
        // stretch of time.
        if (m_pkMonitor.IsMonitoring) {
            m_tCpuHistory[m_iHistoryIndex] = m_pkMonitor.TotalCPU;
            m_iHistoryIndex = (m_iHistoryIndex + 1) % MAX_HISTORY;
        }
        m_fLastHistoryTime = Time.Real;
    }

    protected override void OnGui() {
        if (!m_bIsVisible) return;
        // The returned rectangle is kept, so a window that was dragged is drawn at its new place
        // in the next frame.
        m_kWindowRect = Gui.Window(WindowId, m_kWindowRect, DrawWindow, "Wwise 性能监控", null, 670, 500);
    }

    void DrawWindow(int id) {
        if (!m_pkMonitor.Alive()) {
            Gui.Label("Wwise 性能监控器未初始化", WarningStyle);
            // Only fetches the monitor again, without the settings and the start from OnStart; if
            // it isn't running, the button in DrawStatus starts it.
            if (Gui.Button("尝试重新初始化")) m_pkMonitor = WwisePerformanceMonitor.Instance;
            if (Gui.Button("关闭")) Close();
            Gui.DragWindow();
            return;
        }
        using (Gui.Scroll(ref m_kScrollPos)) {
            DrawStatus(m_pkMonitor);
            // Read after DrawStatus, whose button may just have started or stopped the monitor.
            if (m_pkMonitor.IsMonitoring) {
                DrawCpu(m_pkMonitor);
                DrawVoices(m_pkMonitor);
                if (m_bShowBanks) banks.Draw();
                if (m_bShowMemory && m_pkMonitor.MemoryAvailable) DrawMemory(m_pkMonitor);
                if (m_bShowHistory) DrawHistory();
            } else Gui.Label("监控未启动，点击上方 [启动] 按钮开始监控", WarningStyle);
            Gui.Space(10);
            using (Gui.Row(GuiStyle.Box)) {
                // These toggles come after the sections they control, so a change shows at the
                // next draw.
                m_bShowMemory = Gui.Toggle(m_bShowMemory, "显示内存", null, 100);
                m_bShowHistory = Gui.Toggle(m_bShowHistory, "显示历史", null, 100);
                m_bShowBanks = Gui.Toggle(m_bShowBanks, "显示Bank", null, 100);
                if (Gui.Button("关闭面板", null, 80)) Close();
            }
        }
        Gui.DragWindow(new Rect(0, 0, m_kWindowRect.Width, 25));
    }

    // ---- sections ----

    readonly BankSection banks = new();

    void DrawStatus(WwisePerformanceMonitor monitor) {
        using var row = Gui.Row(GuiStyle.Box);
        Gui.Label("监控状态:", LabelStyle, 80);
        Gui.Label(monitor.IsMonitoring ? "● 运行中" : "○ 已停止", monitor.IsMonitoring ? RunningStyle : StoppedStyle, 80);
        if (Sound.IsOpen) Gui.Label("Wwise " + App.Options.Version, LabelStyle, 120);
        if (Gui.Button(monitor.IsMonitoring ? "停止" : "启动", null, 60, 25)) {
            if (monitor.IsMonitoring) monitor.StopMonitoring();
            else monitor.StartMonitoring();
        }
        if (Gui.Button("手动更新", null, 80, 25)) monitor.UpdateMonitorData();
    }

    void DrawCpu(WwisePerformanceMonitor monitor) {
        Head("CPU 统计");
        Load("总 CPU", monitor.TotalCPU);
        Gui.Space(5);
        Load("插件 CPU", monitor.PluginCPU);

        void Load(string label, float percent) {
            var colour = Rate(percent, 50, 80);
            Value(label, $"{percent:F2}%", colour);
            Bar(percent, colour);
        }
    }

    void DrawVoices(WwisePerformanceMonitor monitor) {
        Head("声音统计");
        uint most = monitor.uiMaxPhysicalVoicesWarning;
        // With a limit of 100, 71 to 100 voices are yellow and 101 is red; with a limit of 0 a
        // single voice is red.
        Value("物理声音", $"{monitor.PhysicalVoices}", monitor.PhysicalVoices > most ? red : monitor.PhysicalVoices > 0.7f * most ? yellow : white);
        Value("虚拟声音", $"{monitor.VirtualVoices}", white);
        Value("总声音数", $"{monitor.TotalVoices}", white);
        // Without a limit there is no share to draw, and the division would be by zero. The bar
        // has its own colour limits, 60 and 80 percent, apart from those of the number above.
        if (most > 0) Bar(100f * monitor.PhysicalVoices / most, Rate(100f * monitor.PhysicalVoices / most, 60, 80));
        Head("事件统计");
        Value("活跃事件", $"{monitor.ActiveEvents}", monitor.ActiveEvents > 10 ? yellow : white);
    }

    /// <summary>
    /// Each row gives three lines in DrawMemory and adds to its total, so a pool that is not listed
    /// is missing from both.
    /// </summary>
    static readonly (string Name, AkMemoryMgr.AkMemPoolId Pool, Colour Colour)[] categories = [
        ("Media（音频数据）", AkMemoryMgr.AkMemPoolId.AkMemID_Media, new(0.5f, 1, 1)),
        ("Structure（Bank结构）", AkMemoryMgr.AkMemPoolId.AkMemID_Structure, new(1, 1, 0.5f)),
        ("Event（事件数据）", AkMemoryMgr.AkMemPoolId.AkMemID_Event, new(1, 0.8f, 0.5f)),
        ("Streaming（流式对象）", AkMemoryMgr.AkMemPoolId.AkMemID_Streaming, new(0.5f, 1, 0.5f)),
        ("StreamingIO（IO缓冲）", AkMemoryMgr.AkMemPoolId.AkMemID_StreamingIO, new(0.5f, 1, 0.5f)),
        ("Processing（DSP处理）", AkMemoryMgr.AkMemPoolId.AkMemID_Processing, new(1, 0.7f, 1)),
        ("ProcessingPlugin（插件）", AkMemoryMgr.AkMemPoolId.AkMemID_ProcessingPlugin, new(1, 0.6f, 1))
    ];

    void DrawMemory(WwisePerformanceMonitor monitor) {
        Head("内存统计");
        Gui.Label("全局统计", LabelStyle);
        Value("已使用", AkMemoryMgr.FormatBytes(monitor.MemoryUsed), white);
        Value("设备内存", AkMemoryMgr.FormatBytes(monitor.MemoryDeviceUsed), monitor.MemoryDeviceUsed != 0 ? cyan : grey);
        Value("预留", AkMemoryMgr.FormatBytes(monitor.MemoryReserved), white);
        Value("最大限制", monitor.MemoryMax == 0 ? "无限制" : AkMemoryMgr.FormatBytes(monitor.MemoryMax), white);
        // Nothing reserved means no share to work out. Otherwise 30 MB used of 40 MB reserved
        // gives 75.0%, between the two colour limits.
        if (monitor.MemoryReserved != 0) {
            float used = 100f * monitor.MemoryUsed / monitor.MemoryReserved;
            Value("占用率", $"{used:F1}%", Rate(used, 70, 90));
            Bar(used, Rate(used, 70, 90));
        }
        Gui.Space(10);
        Gui.Label("分类统计", LabelStyle);
        ulong all = 0;
        foreach (var (name, pool, colour) in categories) {
            // Asked of the memory manager at each draw, not through the monitor as the global
            // figures above are.
            AkMemoryMgr.GetCategoryStats(pool, out var stats);
            all += stats.uUsed;
            Value(name, AkMemoryMgr.FormatBytes(stats.uUsed), colour);
            Value("  └ 峰值", AkMemoryMgr.FormatBytes(stats.uPeakUsed), grey);
            Value("  └ 分配/释放", $"{stats.uAllocs} / {stats.uFrees}", new(0.7f, 0.7f, 0.7f));
        }
        Gui.Space(5);
        Value("Bank 总计", AkMemoryMgr.FormatBytes(all), yellow);
    }

    void DrawHistory() {
        Head("CPU 历史（最近 60 秒）");
        const float width = 600, height = 120;
        var room = Gui.Room(width, height);
        var (x, y) = (room.X, room.Y);
        Fill(new(x, y, width, height), new(0.15f, 0.15f, 0.15f));
        Gui.Label(new Rect(x + 8, y + 5, 150, 20), "CPU %", HeaderStyle);
        // Bars stand in slot order, not by age: once the ring wraps, the newest bar moves from
        // left to right over older ones.
        for (int i = 0; i < MAX_HISTORY; i++) {
            // Skips slots that were never filled, too, as they are still 0.
            if (m_tCpuHistory[i] < 0.01f) continue;
            // Leaves 30 of the 120 units free, so 50% is 45 high and anything from 100% up is 90.
            float bar = (height - 30) * Math.Clamp(m_tCpuHistory[i] / 100, 0, 1);
            // Each slot is 600 / 60 = 10 wide: 9 for the bar and 1 as a gap.
            Fill(new(x + i * width / MAX_HISTORY, y + height - 5 - bar, width / MAX_HISTORY - 1, bar), cyan);
        }
        Fill(new(x, y + height / 2, width, 1), grey with { A = 0.5f });
        for (int mark = 0; mark <= 100; mark += 50) {
            // Counted downwards from the top edge: 100% at 2, 50% at 60 and 0% at 100.
            float down = mark == 100 ? 2 : mark == 50 ? height / 2 : height - 20;
            Gui.Label(new Rect(x + width - 40, y + down, 38, 18), $"{mark}%", StoppedStyle);
        }
    }
}
