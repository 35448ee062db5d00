/*
 * Turns a left click into a copy that the pointer carries: OnPointerClick makes it and adds a
 * MouseFollowMovement, whose next left release calls EndPick. Disabling the button ends the pick
 * the same way.
 */
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A click gives a copy to the pointer, which carries it until the next one.</summary>
public partial class UIClickPickButton : UIDragButton {
    bool m_bIsPicking;
    SceneObject? m_kPickObjCopy;

    /// <summary>
    /// Empty, so that pulling starts no drag as it does in the base class.
    /// </summary>
    private protected override void CheckPress(PointerProgress now) { }

    /// <inheritdoc/>
    public override void OnPointerClick(PointerEvent e) {
        base.OnPointerClick(e);
        // Checked after the base call, whose listeners may have disabled the button or started a
        // pick.
        if (e.Button != PointerButton.Left || m_bIsPicking || !canDrag || !Takes(e.Button) || !EnabledInTree) return;
        if (!m_kDragObj.Alive()) {
            onDragBegin.Tell(this);
            onDragEnd.Tell(this);
            return;
        }
        m_bIsPicking = true;
        (m_kPickObjCopy, var canvas) = CreateDragCopy(m_kDragObj, e);
        var movement = m_kPickObjCopy.Add<MouseFollowMovement>();
        (movement.m_canvas, movement.onPickEnd) = (canvas, EndPick);
        m_kPickObjCopy.Active = true;
        Show(m_kGraphicSwitchGroup, m_iDragIndex);
        onDragBegin.Tell(this);
    }

    protected override void OnDisabled() {
        EndPick();
        base.OnDisabled();
    }

    void EndPick() {
        if (!m_bIsPicking) return;
        // Cleared before onDragEnd is told, so a listener that disables the button can't end the
        // pick twice.
        m_bIsPicking = false;
        Show(m_kGraphicSwitchGroup, m_iNotDragIndex);
        onDragEnd.Tell(this);
        if (m_kPickObjCopy.Alive()) m_kPickObjCopy.Destroy();
        m_kPickObjCopy = null;
    }
}
