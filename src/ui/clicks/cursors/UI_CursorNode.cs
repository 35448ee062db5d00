using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Shows where somebody has clicked, at a place of the world.</summary>
public sealed partial class UI_CursorNode : Component {
    /// <summary>Several take turns.</summary>
    [Stored] public List<Texture> m_kCursorTextures = [];
    /// <summary>Seconds of each.</summary>
    [Stored] public float m_fDuration = 0.1f;
    [Stored] public RawImage? m_kCursorImage;
    [Stored] public Label? m_kCursorText;

    CursorAnimation animation;

    /// <summary>After its pictures were changed.</summary>
    public void SetAttachCursor() => animation.Begin(m_kCursorTextures, m_kCursorImage);

    public void SetNodeText(string text) { if (m_kCursorText.Alive()) m_kCursorText.Text = text; }

    protected override void OnUpdate() => animation.Step(m_kCursorTextures, m_fDuration, m_kCursorImage);
}
