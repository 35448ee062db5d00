/*
 * Shows the pool's figures in a window and lets keys or buttons act on the pool. OnUpdate fetches
 * the texts through Refresh once updateInterval has passed, then reads the hotkeys. OnGui paints
 * frame, ground and title bar, and DrawWindow fills in the content. Drawing uses the texts kept
 * from the last Refresh, so the methods that clear the pool or switch the details refresh at once
 * instead of waiting for the interval.
 */
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace orvel.libvlc;

/// <summary>A window for developers that shows how many players there are. F8 shows and hides it, F9 tells more, F10 clears the pool.</summary>
public sealed partial class MediaPlayerPoolMonitor : Component {
    /// <summary>A corner of the picture.</summary>
    public enum MonitorPosition { TopLeft, TopRight, BottomLeft, BottomRight }

    const int windowId = 9898;
    const float Edge = 10, TitleHeight = 32;

    [Stored] public bool showMonitor = true;
    [Stored] public bool showDetailedStats;
    /// <summary>In seconds.</summary>
    [Stored] public float updateInterval = 2;
    [Stored] public MonitorPosition monitorPosition = MonitorPosition.TopRight;
    [Stored] public float windowWidth = 300;
    [Stored] public float backgroundAlpha = 0.7f;
    [Stored] public Colour backgroundColor = new(0.1f, 0.1f, 0.2f, 1), titleBarColor = new(0, 0.4f, 0.8f, 1), borderColor = new(0.5f, 0.5f, 0.9f, 1);
    /// <summary>In pixels.</summary>
    [Stored] public float borderWidth = 2;
    [Stored] public bool enableHotkeys = true;
    [Stored] public Key toggleKey = Key.F8, detailsKey = Key.F9, clearPoolKey = Key.F10;

    string statsInfo = "", detailedStatsInfo = "";
    /// <summary>
    /// So low that the first update refreshes at once: with updateInterval added it still lies far
    /// before the start of game time.
    /// </summary>
    double lastUpdateTime = double.MinValue;
    Vector2 scrollPosition;
    GuiStyle? style;

    public void ToggleMonitor() {
        showMonitor = !showMonitor;
        Log.Info("媒体播放器监视器已" + (showMonitor ? "显示" : "隐藏"));
    }

    public void ToggleDetailedStats() {
        showDetailedStats = !showDetailedStats;
        Refresh();
    }

    public void ClearPool() {
        MediaPlayerPool.Instance.ClearPool();
        Refresh();
        Log.Info("媒体播放器对象池已手动清理");
    }

    public void SetPosition(MonitorPosition position) => monitorPosition = position;

    /// <summary>
    /// Also restarts the interval, so a refresh by hand puts off the next timed one. The detailed
    /// text is fetched just while it is shown and grows old when hidden; that is why
    /// ToggleDetailedStats has to come here.
    /// </summary>
    void Refresh() {
        lastUpdateTime = Time.Game;
        statsInfo = MediaPlayerPool.Instance.GetPoolStats();
        if (showDetailedStats) detailedStatsInfo = MediaPlayerPool.Instance.GetDetailedStats();
    }

    protected override void OnUpdate() {
        if (Time.Game >= lastUpdateTime + updateInterval) Refresh();
        if (!enableHotkeys) return;
        if (Input.WentDown(toggleKey)) ToggleMonitor();
        if (Input.WentDown(detailsKey)) ToggleDetailedStats();
        if (Input.WentDown(clearPoolKey)) ClearPool();
    }

    // ---- the window ----

    protected override void OnGui() {
        if (!showMonitor) return;
        float height = showDetailedStats ? 320 : 170;
        bool isRight = monitorPosition is MonitorPosition.TopRight or MonitorPosition.BottomRight;
        bool isLow = monitorPosition is MonitorPosition.BottomLeft or MonitorPosition.BottomRight;
        // On a screen of 1920 by 1080, BottomRight without details gives X = 1920 - 300 - 10 =
        // 1610 and Y = 1080 - 170 - 10 = 900.
        var place = new Rect(isRight ? Screen.Width - windowWidth - Edge : Edge, isLow ? Screen.Height - height - Edge : Edge, windowWidth, height);
        // The frame is a larger rectangle beneath the ground, 304 wide for a window of 300, so it
        // has to be painted first.
        Fill(new(place.X - borderWidth, place.Y - borderWidth, place.Width + 2 * borderWidth, place.Height + 2 * borderWidth), borderColor, 0.2f);
        Fill(place, backgroundColor, 0);
        Fill(new(place.X, place.Y, place.Width, TitleHeight), titleBarColor, 0.1f);
        Gui.Window(windowId, place, DrawWindow, "媒体播放器对象池监视器", style ??= new(GuiStyle.Window) { Normal = Plain, Hovered = Plain, Pressed = Plain });
    }

    static GuiLook Plain => new() { Text = Colour.White };

    // Frame and title let a little less through than the ground.
    void Fill(Rect place, Colour colour, float denser) {
        // The colour's own A is replaced. With backgroundAlpha 0.7 the frame gets 0.9, the title
        // 0.8 and the ground 0.7; sums above 1 are cut.
        Gui.Colour = colour with { A = Math.Clamp(backgroundAlpha + denser, 0, 1) };
        Gui.Picture(place, Asset.BuiltIn<Texture>("White")!);
        // Gui.Colour stays set for what is drawn next, so without this the window and its texts
        // would be tinted.
        Gui.Colour = Colour.White;
    }

    void DrawWindow(int id) {
        Gui.Label(statsInfo);
        if (showDetailedStats) {
            Gui.Label("详细统计：");
            using (Gui.Scroll(ref scrollPosition, Gui.Full, 110)) Gui.Label(detailedStatsInfo);
        }
        using (Gui.Row()) {
            if (Gui.Button(showDetailedStats ? "隐藏详情" : "显示详情")) ToggleDetailedStats();
            if (Gui.Button("清理池")) ClearPool();
            if (Gui.Button("关闭")) showMonitor = false;
        }
        // The lower bound keeps a frame time of 0 from dividing by zero: it shows 10000.0, while
        // 0.02 s shows 50.0.
        Gui.Label($"内存: {GC.GetTotalMemory(false) / 1048576f:F1} MB | FPS: {1 / Math.Max(Time.RealDelta, 0.0001f):F1}");
        if (enableHotkeys) Gui.Label($"快捷键: {toggleKey}=显示/隐藏 {detailsKey}=详情 {clearPoolKey}=清理");
    }
}
