/*
 * Shows or hides the panel in OnUpdate and draws it in OnGui, which makes the styles the first
 * time the panel is visible. It then draws the background, an area within it and a scrolled column
 * that DrawContent fills; a derived class can override that method to show something else. Styles
 * must exist before any Line with a colour, which builds on the label style.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor.Base;

/// <summary>
/// A panel for developers at the left edge of the screen; a key hides and shows it. This build counts no memory, and the
/// panel says so. A build that does draws the sections in its place.
/// </summary>
public partial class MemoryDebuggerViewer : Component {
    static readonly Colour background = new(0.1f, 0.1f, 0.1f, 0.95f);

    [Stored] public bool m_bShowWindow = true;
    [Stored] public Key m_kToggleKey = Key.F9;
    [Stored] public float m_fPanelWidth = 400;          // pixels

    Vector2 m_kScrollPosition;
    GuiStyle? m_kWindowStyle, m_kLabelStyle;
    Texture2D? m_kBlackTexture;

    protected override void OnUpdate() {
        if (Input.WentDown(m_kToggleKey)) m_bShowWindow = !m_bShowWindow;
    }

    protected override void OnGui() {
        if (!m_bShowWindow) return;
        // The window style also stands for the other style and the texture, since MakeStyles sets
        // them together.
        if (m_kWindowStyle == null) MakeStyles();
        Gui.Box(new(0, 0, m_fPanelWidth, Screen.Height), "", m_kWindowStyle);
        // Ten pixels stay free on each side, so a panel of 400 has 380 for its content.
        using (Gui.Area(new(10, 10, m_fPanelWidth - 20, Screen.Height - 20))) {
            Line("<b>Memory Debugger (F9 Toggle)</b>");
            Gui.Space(10);
            using (Gui.Scroll(ref m_kScrollPosition)) DrawContent();
        }
    }

    /// <summary>
    /// The viewer has made this texture itself, and only if the panel was ever shown.
    /// </summary>
    protected override void OnDestroyed() => m_kBlackTexture.Destroy();

    protected virtual void DrawContent() {
        // The colour is shared by whatever else draws, so it is put back at the end.
        var colour = Gui.Colour;
        Gui.Colour = Colour.White;
        using (Gui.Column()) {
            Line("<b>Memory profiling is not available in this build.</b>", red);
            Line("Rebuild with Development Build enabled.", red);
        }
        Gui.Colour = colour;
    }

    void MakeStyles() {
        m_kBlackTexture = new Texture2D(1, 1) { Name = "Panel" };
        // A single pixel is enough for a plain background, stretched over the whole panel.
        MemoryMarshal.Cast<byte, Colour32>(m_kBlackTexture.Pixels.Span)[0] = background;
        m_kBlackTexture.Upload();
        m_kWindowStyle = new GuiStyle(GuiStyle.Window) { FontSize = 12, Bold = true, Border = new() };
        m_kWindowStyle.Normal = m_kWindowStyle.Pressed = new GuiLook { Text = Colour.White, Background = m_kBlackTexture };
        // The headings need rich text, or their bold tags would show as plain letters.
        m_kLabelStyle = new GuiStyle(GuiStyle.Label) { FontSize = 12, RichText = true };
        m_kLabelStyle.Normal.Text = Colour.White;
    }
}
