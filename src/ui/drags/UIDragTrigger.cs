using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A place where pulled copies can be dropped.</summary>
public partial class UIDragTrigger : Component {
    /// <summary>Shows that something is over it.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kEnterGraphicSwitchGroup;
    /// <summary>The states for that: something is over it, or nothing.</summary>
    [Stored] public int m_iEnterIndex = 1, m_iExitIndex;
    /// <summary>Shows that something could be dropped here.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kDragGraphicSwitchGroup;
    /// <summary>The states for that: something is on its way, or nothing.</summary>
    [Stored] public int m_iDragIndex = 1, m_iNotDragIndex;

    /// <summary>A dragged thing has come over it, or has gone.</summary>
    public Action? onPointerEnter, onPointerExit;

    /// <summary>Shows that something is over it.</summary>
    public void OnDragItemEnter() => Show(m_kEnterGraphicSwitchGroup, m_iEnterIndex);
    /// <summary>Shows that nothing is over it.</summary>
    public void OnDragItemExit() => Show(m_kEnterGraphicSwitchGroup, m_iExitIndex);
    /// <summary>Shows that something is on its way.</summary>
    public void OnDragItemBeginDrag() => Show(m_kDragGraphicSwitchGroup, m_iDragIndex);
    /// <summary>Shows that nothing is on its way.</summary>
    public void OnDragItemEndDrag() => Show(m_kDragGraphicSwitchGroup, m_iNotDragIndex);

    /// <summary>Called by what moves the dragged thing.</summary>
    public void OnPointerEnter(PointerEvent? eventData) => onPointerEnter.Tell(this);
    /// <summary>Called by what moves the dragged thing.</summary>
    public void OnPointerExit(PointerEvent? eventData) => onPointerExit.Tell(this);

    static void Show(UIGraphicSwitchGroup? group, int state) { if (group.Alive()) group.GraphicSwitch(state); }
}
