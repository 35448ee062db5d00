using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Gives a copy of something to the pointer that pulls on it, to be dropped on a <see cref="UIDragTrigger"/>. Pulls that it refuses go to the list around
/// it.
/// </summary>
public partial class UIDragButton : Button, IRenewed {
    /// <summary>When a press becomes a drag.</summary>
    public enum DragType {
        /// <summary>As soon as it moves.</summary>
        DragAlways,
        /// <summary>When it was held for a while before.</summary>
        DragPressTime,
        /// <summary>When it goes to a side.</summary>
        DragByAngleVertical,
        /// <summary>When it goes where the two angles allow it: 0 is down, 90 left, -90 right.</summary>
        DragByAngleSpecify
    }

    const double doubleClickTime = 0.3, pressThreshold = 0.5;

    /// <summary>Copies float on it; none: over all panels.</summary>
    public static Canvas? dragCanvas { get; set; }

    /// <summary>What is copied.</summary>
    [Stored] public SceneObject? m_kDragObj;
    /// <summary>The copy begins under the pointer, not on the button.</summary>
    [Stored] public bool m_bIsCopyCenter = true;
    /// <summary>When a press becomes a drag.</summary>
    [Stored] public DragType m_kDragType;
    /// <summary>Seconds to hold it first.</summary>
    [Stored] public float m_fPressTimeThreshold = 0.1f;
    /// <summary>Degrees that a drag has to be off the vertical.</summary>
    [Stored] public float m_fDragAngleThreshold = 15;
    /// <summary>The allowed angles.</summary>
    [Stored] public float m_fDragAngleStart, m_fDragAngleEnd = 90;
    /// <summary>The look of the button, and its states: while something is dragged, and else.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kGraphicSwitchGroup;
    [Stored] public int m_iDragIndex = 1, m_iNotDragIndex;
    /// <summary>The look of what is copied, and its states: as the copy shows it, and as the original does.</summary>
    [Stored] public UIGraphicSwitchGroup? m_kCopyGraphicSwitchGroup;
    [Stored] public int m_iCopyDragIndex = 1, m_iCopyNotDragIndex;

    /// <summary>A copy is on its way, or was dropped.</summary>
    public Action? onDragBegin, onDragEnd;
    public Action? onPointerEnter, onPointerExit, onPointerUp, onPointerDown, onPointerClick, onPointerRightClick, onPointerMiddleClick, onPointerDoubleClick;
    /// <summary>In every frame of a press; in every frame of a long one; once when it becomes a long one.</summary>
    public Action? onPointerPressing, onPointerLongPress, onPointerLongPressOnce;

    private protected bool canDrag = true;
    bool canDragOnPress, isPressing, isPressingOnce, isPointerEnter, isDragging;
    double pressTime, lastClickTime = -100;
    PointerButton inputButton;
    int pointerId = -1;
    PressDragMovement? dragObjMovement;

    void IRenewed.Renew() => canDrag = true;

    /// <summary>Whether things can be pulled out of it.</summary>
    public void SetCanDrag(bool canDrag) => this.canDrag = canDrag;
    /// <summary>When a press becomes a drag.</summary>
    public void SetDragType(DragType dragType) => m_kDragType = dragType;
    /// <summary>A copy is on its way.</summary>
    public bool GetIsDragging() => isDragging;

    // ---- the pointer ----

    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) {
        base.OnPointerDown(e);
        if (!Takes(e.Button)) return;
        (isPressing, isPressingOnce, pressTime, inputButton, pointerId) = (true, true, Input.Time, e.Button, e.PointerId);
        canDragOnPress = canDrag && !isDragging;
        onPointerDown.Tell(this);
    }

    /// <inheritdoc/>
    public override void OnPointerUp(PointerEvent e) {
        base.OnPointerUp(e);
        if (!Takes(e.Button)) return;
        (isPressing, isPressingOnce, pointerId) = (false, false, -1);
        onPointerUp.Tell(this);
    }

    /// <inheritdoc/>
    public override void OnPointerEnter(PointerEvent e) {
        base.OnPointerEnter(e);
        isPointerEnter = true;
        onPointerEnter.Tell(this);
    }

    /// <inheritdoc/>
    public override void OnPointerExit(PointerEvent e) {
        base.OnPointerExit(e);
        isPointerEnter = false;
        onPointerExit.Tell(this);
    }

    /// <inheritdoc/>
    public override void OnPointerClick(PointerEvent e) {
        base.OnPointerClick(e);
        if (!Takes(e.Button)) return;
        if (e.Button != PointerButton.Left) { (e.Button == PointerButton.Right ? onPointerRightClick : onPointerMiddleClick).Tell(this); return; }
        bool isSecond = Input.Time - lastClickTime < doubleClickTime;
        if (!isSecond) lastClickTime = Input.Time;
        onPointerClick.Tell(this);
        if (isSecond) onPointerDoubleClick.Tell(this);
    }

    protected override void OnUpdate() {
        if (!isPressing) return;
        onPointerPressing.Tell(this);
        if (!isPressing || Input.Time - pressTime <= pressThreshold) return;
        onPointerLongPress.Tell(this);
        if (!isPressingOnce) return;
        isPressingOnce = false;
        onPointerLongPressOnce.Tell(this);
    }

    protected override void OnEnabled() {
        base.OnEnabled();
        Pointer.Progress += CheckPress;
    }

    protected override void OnDisabled() {
        Pointer.Progress -= CheckPress;
        base.OnDisabled();
        if (isPointerEnter) {
            isPointerEnter = false;
            onPointerExit.Tell(this);
        }
        if (isDragging) {
            var movement = dragObjMovement;
            FinishDrag();
            if (movement.Alive()) movement.ForceEndDrag();
        }
        if (!isPressing) return;
        isPressing = isPressingOnce = false;
        onPointerUp.Tell(this);
    }

    // ---- the drag ----

    private protected virtual void CheckPress(PointerProgress now) {
        var e = now.Event;
        if (!isPressing || !canDragOnPress || e.Button != inputButton || e.PointerId != pointerId || now.Released || !Pointer.PassedThreshold(e)) return;
        if (Allows(e.PressPosition - e.Position)) BeginDrag(e);
        else if (m_kDragType is >= 0 and <= DragType.DragByAngleSpecify) isPressing = false;
    }

    // By the way from the pointer back to where it was pressed.
    bool Allows(Vector2 back) => m_kDragType switch {
        DragType.DragAlways => true,
        DragType.DragPressTime => Input.Time - pressTime > m_fPressTimeThreshold,
        DragType.DragByAngleVertical => FromUp(back) is var angle && angle > m_fDragAngleThreshold && 180 - angle > m_fDragAngleThreshold,
        DragType.DragByAngleSpecify => MathF.Atan2(back.X, back.Y) * 180 / MathF.PI is var angle && angle >= m_fDragAngleStart && angle <= m_fDragAngleEnd,
        _ => false
    };

    static float FromUp(Vector2 way) =>
        way.LengthSquared() is var square && square < 1e-15f ? 0 : MathF.Acos(Math.Clamp(way.Y / MathF.Sqrt(square), -1, 1)) * 180 / MathF.PI;

    void BeginDrag(PointerEvent e) {
        isPressing = false;
        if (!m_kDragObj.Alive()) {
            isDragging = true;
            onDragBegin.Tell(this);
            isDragging = false;
            onDragEnd.Tell(this);
            return;
        }
        OnPointerUp(e);
        if (!EnabledInTree || !m_kDragObj.Alive()) return;         // whoever heard of it has closed the panel
        isDragging = true;
        var (copy, _) = CreateDragCopy(m_kDragObj, e);
        var movement = dragObjMovement = copy.Add<PressDragMovement>();
        movement.Follow(e);
        movement.onDragEnd = () => { if (dragObjMovement == movement) FinishDrag(); };
        DragCopies.HandOver(e, copy);
        copy.Active = true;
        Show(m_kGraphicSwitchGroup, m_iDragIndex);
        onDragBegin.Tell(this);
    }

    void FinishDrag() {
        (isDragging, dragObjMovement) = (false, null);
        Show(m_kGraphicSwitchGroup, m_iNotDragIndex);
        onDragEnd.Tell(this);
    }

    /// <summary>A copy that isn't seen yet, and the canvas that it floats on.</summary>
    private protected (SceneObject Copy, Canvas? On) CreateDragCopy(SceneObject original, PointerEvent e) {
        Show(m_kCopyGraphicSwitchGroup, m_iCopyDragIndex);
        var made = DragCopies.Make(original, this, e, m_bIsCopyCenter);
        Show(m_kCopyGraphicSwitchGroup, m_iCopyNotDragIndex);
        return made;
    }

    private protected static void Show(UIGraphicSwitchGroup? group, int state) { if (group.Alive()) group.GraphicSwitch(state); }
}
