/*
 * Shows a window with tabs, a search and a limit for the number of rows, but with fixed zeros as
 * totals and a notice in place of a list. Toggle creates the component in the persistent scene or
 * destroys it, and Close destroys it if it is there; both go through End, which also clears the
 * static reference. OnGui draws the window, and OnUpdate brings the text of the limit back in line
 * with the number once typing has ended.
 */
using System.Globalization;
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>A window for the resources that are in use. This build counts none, and it says so.</summary>
public sealed class GM_ResourceStatPanel : Component {
    const int WindowId = 888888;
    const float m_fUpdateInterval = 0.5f;

    static GM_ResourceStatPanel? s_kInstance;
    static readonly string[] tabs = ["按引用数排序", "按名称排序"];

    public bool m_bIsVisible = true;
    Rect m_kWindowRect = new(20, 20, 900, 700);
    Vector2 m_kScrollPos;
    int m_iCurrentTab;
    /// <summary>
    /// The text in the limit field is kept apart from m_iTopN, as the two may differ while someone
    /// types. Both start at 50.
    /// </summary>
    string m_kSearchText = "", top = "50";
    double m_fLastUpdateTime;
    GuiStyle? m_kHeaderStyle, m_kRowStyle;
    readonly List<(string Name, int References)> m_kResourceList = [];

    /// <summary>How many are shown.</summary>
    internal int m_iTopN { get; private set; } = 50;

    public static void Toggle() {
        if (s_kInstance.Alive()) { End("[GM_ResourceStatPanel] 面板已关闭"); return; }
        s_kInstance = new SceneObject(nameof(GM_ResourceStatPanel)) { Scene = Scene.Persistent }.Add<GM_ResourceStatPanel>();
        Log.Info("[GM_ResourceStatPanel] 面板已打开");
    }

    /// <summary>
    /// Asks for more than Toggle does: a component hidden through m_bIsVisible counts as not open
    /// here, yet Toggle still finds it and destroys it.
    /// </summary>
    public static bool IsOpen() => s_kInstance.Alive() && s_kInstance.m_bIsVisible;

    public static void Close() { if (s_kInstance.Alive()) End("[GM_ResourceStatPanel] 面板已强制关闭"); }

    /// <summary>
    /// Callers must have checked that the instance is alive, as it is used here without a test.
    /// </summary>
    static void End(string told) {
        s_kInstance!.SceneObject.Destroy();
        s_kInstance = null;
        Log.Info(told);
    }

    protected override void OnUpdate() {
        if (!Gui.IsWriting) top = m_iTopN.ToString(CultureInfo.InvariantCulture);         // what was typed takes its limits when the field is left
        if (m_bIsVisible && Time.Real - m_fLastUpdateTime > m_fUpdateInterval) m_fLastUpdateTime = Time.Real;
    }

    protected override void OnGui() {
        if (!m_bIsVisible) return;
        // Both styles are made in this one step, so a header style that exists means that the row
        // style does, too.
        if (m_kHeaderStyle == null) {
            m_kHeaderStyle = new(GuiStyle.Label) { Bold = true, FontSize = 14 };
            m_kHeaderStyle.Normal.Text = m_kHeaderStyle.Hovered.Text = new(1, 0.92156863f, 0.015686275f);
            m_kRowStyle = new(GuiStyle.Label) { FontSize = 12 };
        }
        m_kWindowRect = Gui.Window(WindowId, m_kWindowRect, DrawWindow, "资源统计面板 - VexaResStatistics", null, 700, 500);
    }

    void DrawWindow(int id) {
        using (Gui.Row()) {
            m_iCurrentTab = Gui.Choice(m_iCurrentTab, tabs, 2, null, 300);
            Gui.Space(10);
            Gui.Label("显示 Top:", null, 70);
            SetTop(Gui.TextField(top, 0, null, 50));
            Gui.Space(10);
            Gui.Label("搜索:", null, 50);
            m_kSearchText = Gui.TextField(m_kSearchText, 0, null, 200);
            Gui.Space();
            Gui.Button("刷新", null, 60);
            if (Gui.Button("关闭", null, 60)) Close();
        }
        Gui.Space(5);
        using (Gui.Column(GuiStyle.Box)) {
            Gui.Label("━━━━━━━━━━━━━━ 📊 资源统计总览 ━━━━━━━━━━━━━━", m_kHeaderStyle);
            Gui.Label($"总资源数：{0} 个  |  总引用数：{0}  |  当前显示：{m_kResourceList.Count} 个", m_kRowStyle);
        }
        Gui.Space(5);
        using (Gui.Scroll(ref m_kScrollPos)) Gui.Label("ENABLE_VEXA_RESOURCE_CHECK 宏未定义，无法统计资源", m_kHeaderStyle);
        // The strip for dragging is 20 high and as wide as the window, so a drag that starts
        // further down doesn't move it.
        Gui.DragWindow(new Rect(0, 0, m_kWindowRect.Width, 20));
    }

    /// <summary>The text stays as it is typed, the number within its limits.</summary>
    internal void SetTop(string text) {
        top = text;
        // Typing 75 passes through "7", which sets the number to 10 while the field still reads 7;
        // the next digit makes it 75. "900" gives 500, and text that is no whole number leaves the
        // last value.
        if (int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int number)) m_iTopN = Math.Clamp(number, 10, 500);
    }
}
