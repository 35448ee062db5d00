/*
 * Plays one named effect at a time on the local player, from its window or through a direct call
 * to PlayFx. The window is a single component in the persistent scene, while the running effect
 * lives in static fields: its object, its handle and a request counter. PlayFx calls Stop, loads
 * the resource and lets the callback store what came. Stop ends the present effect and also
 * outdates loads still under way. While the window is visible OnGui blocks world input; Close and
 * OnDestroyed lift that block.
 */
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tools;

/// <summary>A window that plays any effect on the player, by its name.</summary>
public sealed class GMFxTestPanel : Component {
    public enum FxQuality { Low, Medium, High }

    /// <summary>
    /// The index chosen among these labels is cast straight to FxQuality, so their order must be
    /// that of the enum.
    /// </summary>
    static readonly string[] qualities = ["Low", "Mid", "High"];
    static GMFxTestPanel? s_Instance;
    static RD_Gfx? m_kGfx;
    static long handle;
    static int request;                                 // only the effect that was asked for last is shown

    bool m_Visible;
    string m_FxName = "";
    FxQuality m_Quality = FxQuality.High;
    Rect m_WindowRect = new(10, 100, 450, 380);
    GuiStyle? m_TitleStyle, m_LabelStyle, m_ButtonStyle, m_TextFieldStyle;

    public static void Open() {
        if (!s_Instance.Alive()) s_Instance = new SceneObject(nameof(GMFxTestPanel)) { Scene = Scene.Persistent }.Add<GMFxTestPanel>();
        s_Instance.m_Visible = true;
    }

    /// <summary>The effect ends, and keys reach the world again.</summary>
    public static void Close() {
        if (s_Instance.Alive()) s_Instance.m_Visible = false;
        Stop();                                         // scripts play effects without the window, too
        LC_WorldManager.Instance.SetInputBlock(false);
    }

    public static void PlayFx(string? fxName, FxQuality quality) {
        if (string.IsNullOrEmpty(fxName)) {
            Log.Warning("[FxQuickTest] 特效名为空");
            return;
        }
        Log.Info($"[FxQuickTest] Play FX: {fxName}, Quality: {quality}");
        Stop();
        // Stop has just raised the counter, so this copy marks the load begun here. Two quick
        // calls get 1 and 2; when the first answers late, 1 differs from 2, and its handle is
        // given back without touching the effect in the fields.
        int mine = request;
        // The quality goes out one higher than its enum value: Low as 1, High as 3.
        RD_Utils.AllocGfx(ResourceName(fxName), (gfx, id) => {
            if (gfx == null) return;
            if (mine != request) {
                RD_Utils.DeallocGfxHandle(id);
                return;
            }
            if (RD_Utils.GetLocalPlayerTrans() is { } player) gfx.Transform.SetPose(player.Position, player.Rotation);
            gfx.Active(false);
            (m_kGfx, handle) = (gfx, id);
        }, (int)quality + 1);
    }

    internal static string ResourceName(string fxName) {
        string name = fxName.ToLowerInvariant();
        // "Hit" becomes "hit.prefab", and "Hit.Prefab" gains no second ending because the name is
        // lowered before the test.
        return name.Contains(".prefab", StringComparison.Ordinal) ? name : name + ".prefab";
    }

    static void Stop() {
        // Raised even when nothing plays, since a load may still be under way, and its callback
        // must find itself outdated.
        request++;
        if (m_kGfx.Alive()) {
            m_kGfx.Deactive();
            RD_Utils.DeallocGfxHandle(handle);
        }
        // Cleared so that a second Stop doesn't give the same handle back twice.
        m_kGfx = null;
    }

    /// <summary>What it holds goes with it, too.</summary>
    protected override void OnDestroyed() {
        // A window hidden by Close has already stopped its effect and lifted the block, so one
        // that a script started since then plays on.
        if (!m_Visible) return;
        Stop();
        // Looked up in the scene with a null check, as the world manager may have gone before this
        // window.
        Scene.Find<LC_WorldManager>()?.SetInputBlock(false);
    }

    protected override void OnGui() {
        if (!m_Visible) return;
        m_TitleStyle ??= new(GuiStyle.Window) { FontSize = 20, Bold = true, Align = Align.UpperCentre };
        m_LabelStyle ??= new(GuiStyle.Label) { FontSize = 22, Bold = true };
        m_ButtonStyle ??= new(GuiStyle.Button) { FontSize = 22, Bold = true };
        m_TextFieldStyle ??= new(GuiStyle.TextField) { FontSize = 18, Bold = true };
        if (!LC_WorldManager.Instance.RecoveryRawInputBlock) LC_WorldManager.Instance.SetInputBlock(true);
        m_WindowRect = Gui.Window(Id, m_WindowRect, DrawWindow, "\nFX Quick Test", m_TitleStyle);
    }

    void DrawWindow(int id) {
        Gui.Space(30);
        Gui.Label("特效名称", m_LabelStyle, 0, 30);
        m_FxName = Gui.TextField(m_FxName, 0, m_TextFieldStyle, Gui.Full);
        Gui.Space(10);
        Gui.Label("特效质量", m_LabelStyle, 0, 30);
        m_Quality = (FxQuality)Gui.Choice((int)m_Quality, qualities, 3, m_ButtonStyle, Gui.Full, 40);
        Gui.Space(30);
        if (Gui.Button("▶ 播放特效", m_ButtonStyle, Gui.Full, 50)) PlayFx(m_FxName, m_Quality);
        Gui.Space(20);
        if (Gui.Button("关闭", m_ButtonStyle, Gui.Full, 50)) Close();
        Gui.DragWindow();
    }
}
