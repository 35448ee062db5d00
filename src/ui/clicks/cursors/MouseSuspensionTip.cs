using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Shows a tip while a pointer is over its element.</summary>
public sealed partial class MouseSuspensionTip : Component, IPointerHover {
    /// <summary>The tip.</summary>
    [Stored] public SceneObject? m_view;
    [Stored] public bool mIsShowTips;

    public void OnPointerEnter(PointerEvent e) { if (mIsShowTips && m_view.Alive()) m_view.Active = true; }

    public void OnPointerExit(PointerEvent e) => Hide();

    protected override void OnDisabled() => Hide();

    void Hide() { if (m_view.Alive()) m_view.Active = false; }
}
