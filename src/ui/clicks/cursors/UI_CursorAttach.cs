using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.UI;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>A cursor made of elements: goes with the mouse, or stays on whom it has snapped to, while the cursor manager is in that mode.</summary>
public sealed partial class UI_CursorAttach : SingletonBehaviour<UI_CursorAttach> {
    /// <summary>What moves.</summary>
    [Stored] public UIRect? m_kAttachCursorNodeTrans;
    /// <summary>Several take turns.</summary>
    [Stored] public List<Texture> m_kCursorTextures = [];
    /// <summary>Seconds of each.</summary>
    [Stored] public float m_fDuration = 0.1f;
    [Stored] public RawImage? m_kCursorImage;
    [Stored] public Label? m_kCursorText;

    CursorAnimation animation;

    /// <summary>Where it belongs.</summary>
    public Vector2 GetPosition(Vector2 cursorPos, bool isCursorAttached) => isCursorAttached ? cursorPos : Input.MousePosition;

    /// <summary>After its pictures were changed.</summary>
    public void SetAttachCursor() => animation.Begin(m_kCursorTextures, m_kCursorImage);

    public void SetNodeText(string text) { if (m_kCursorText.Alive()) m_kCursorText.Text = text; }

    protected override void OnUpdate() {
        if (!LC_CursorManager.Instance.m_bIsAttachMode) return;
        if (m_kAttachCursorNodeTrans.Alive()) m_kAttachCursorNodeTrans.Position = new(GetPosition(MyInput.m_kCursorPos, MyInput.isCursorAdsorbed), 0);
        animation.Step(m_kCursorTextures, m_fDuration, m_kCursorImage);
    }
}
