using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Turns what pointers do to a control into events: press, release, clicks of each button, double and long ones. For a plain click take a
/// <see cref="Button"/>, which also minds whether it can interact.
/// </summary>
public partial class ClickEvent : Selectable, IPointerClick, IPointerFilter {
    const double Never = -10;

    /// <summary>Its graphic gets smaller while it is pressed.</summary>
    [Stored] public bool m_ClickChangeScale;
    [Stored] public float m_ClickChangeScaleValue = 0.9f;
    /// <summary>What gets smaller; none: the graphic of the control.</summary>
    [Stored] public UIRect? m_ClickChangeRectTransform;
    /// <summary>Its graphic gets another size while a pointer is over it.</summary>
    [Stored] public bool m_HoverChangeScale;
    [Stored] public float m_HoverChangeScaleValue = 1;
    /// <summary>What changes its size; none: the graphic of the control.</summary>
    [Stored] public UIRect? m_HoverChangeRectTransform;
    /// <summary>The most seconds from press to press of a double click.</summary>
    [Stored] public float DoubleClickTime = 0.5f;
    /// <summary>Seconds until a press is a long one.</summary>
    [Stored] public float PressThreshold = 0.1f;
    /// <summary>The most seconds and pixels, on each axis, of a click that counts as <see cref="OnFixClick"/>.</summary>
    [Stored] public float MaxClickTime = 0.3f, offsetRange = 10;

    Vector3 m_StartClickScale, m_StartHoverScale;       // zero: not known
    Vector2 clickDownPos;
    double clickDownTime, currentDoubleClickTime = Never;
    bool canTriggerOncePress, isPressing, isDragging, isOver;
    int presses;                                        // that aren't over, also when their pointers have gone meanwhile
    ClickEventType currentClickEventType;

    [Stored] public ClickEventClass OnClick { get; } = new();
    [Stored] public ClickEventClass OnRightClick { get; } = new();
    [Stored] public ClickEventClass OnMiddleClick { get; } = new();
    /// <summary>A button went down.</summary>
    [Stored] public ClickEventClass OnClickDown { get; } = new();
    /// <summary>It is up again, or the press was cut short.</summary>
    [Stored] public ClickEventClass OnClickUp { get; } = new();
    /// <summary>At the second press.</summary>
    [Stored] public ClickEventClass OnDoubleClick { get; } = new();
    /// <summary>Once, as soon as a press is a long one.</summary>
    [Stored] public ClickEventClass OnClickPress { get; } = new();
    /// <summary>In every frame of a long press.</summary>
    [Stored] public ClickEventClass OnLongPress { get; } = new();
    /// <summary>A pointer has come.</summary>
    [Stored] public ClickEventClass OnClickEnter { get; } = new();
    /// <summary>It has gone.</summary>
    [Stored] public ClickEventClass OnClickExit { get; } = new();
    /// <summary>A press has moved.</summary>
    [Stored] public ClickEventClass OnBeginDrag { get; } = new();
    /// <summary>A short press that hardly moved.</summary>
    [Stored] public ClickEventClass OnFixClick { get; } = new();

    /// <summary>Whatever scripts want to keep with the control.</summary>
    public object? Handle { get; set; }

    /// <summary>The pointer of the last press.</summary>
    public PointerEvent? currentPointerEventData { get; set; }

    /// <summary>Raises one of the events, as if a pointer had done it.</summary>
    public void OnEvent(ClickEventType clickEventType, PointerEvent? eventData) {
        switch (clickEventType) {
            case ClickEventType.Up:
                bool pullsOther = eventData is { IsDragging: true } && eventData.DragTarget != SceneObject;   // mostly the list around it
                bool isFixed = eventData != null && !pullsOther && Input.Time - clickDownTime < MaxClickTime
                    && Math.Abs(eventData.Position.X - clickDownPos.X) <= offsetRange && Math.Abs(eventData.Position.Y - clickDownPos.Y) <= offsetRange;
                OnClickUp.Raise();
                if (isFixed) OnFixClick.Raise();
                break;
            case ClickEventType.Down:
                (clickDownTime, canTriggerOncePress) = (Input.Time, true);
                if (eventData != null) clickDownPos = eventData.Position;
                OnClickDown.Raise();
                break;
            case ClickEventType.Click: OnClick.Raise(); break;
            case ClickEventType.DoubleClick: OnDoubleClick.Raise(); break;
            case ClickEventType.RightClick: OnRightClick.Raise(); break;
            case ClickEventType.MiddleClick: OnMiddleClick.Raise(); break;
            case ClickEventType.OncePress: OnClickPress.Raise(); break;
            case ClickEventType.LongPress: OnLongPress.Raise(); break;
            case ClickEventType.Exit: OnClickExit.Raise(); break;
            case ClickEventType.Enter: OnClickEnter.Raise(); break;
            case ClickEventType.BeginDrag: OnBeginDrag.Raise(); break;
        }
    }

    // ---- what pointers do ----

    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) {
        base.OnPointerDown(e);
        if (!isPressing) Pointer.Progress += CheckDrag;
        presses++;
        (isPressing, isDragging) = (true, false);
        (currentPointerEventData, currentClickEventType) = (e, ClickEventType.Down);
        bool isSecond = Input.Time - currentDoubleClickTime < DoubleClickTime;
        currentDoubleClickTime = isSecond ? Never : Input.Time;
        ScaleHover(1);
        if (m_ClickChangeScale && ClickTarget is { } target) {
            if (m_StartClickScale == default) m_StartClickScale = target.LocalScale;            // a script has only now asked for it
            target.LocalScale = new(m_ClickChangeScaleValue, m_ClickChangeScaleValue, 1);
        }
        OnEvent(ClickEventType.Down, e);
        if (isSecond) OnEvent(ClickEventType.DoubleClick, e);
    }

    /// <inheritdoc/>
    public override void OnPointerUp(PointerEvent e) {
        base.OnPointerUp(e);
        if (presses > 0 || m_RaycastPassThrough) Release(e);    // else it has ended already, when the control was hidden
    }

    void Release(PointerEvent? e) {
        presses = Math.Max(0, presses - 1);
        EndPress();
        currentClickEventType = ClickEventType.Up;
        RestoreClickScale();
        if (isOver) ScaleHover(m_HoverChangeScaleValue);
        OnEvent(ClickEventType.Up, e);
    }

    /// <inheritdoc/>
    public virtual void OnPointerClick(PointerEvent e) =>
        OnEvent(e.Button switch {
            PointerButton.Right => ClickEventType.RightClick,
            PointerButton.Middle => ClickEventType.MiddleClick,
            _ => ClickEventType.Click
        }, e);

    /// <inheritdoc/>
    public override void OnPointerEnter(PointerEvent e) {
        base.OnPointerEnter(e);
        (isOver, currentClickEventType) = (true, ClickEventType.Enter);
        ScaleHover(m_HoverChangeScaleValue);
        OnEvent(ClickEventType.Enter, e);
    }

    /// <inheritdoc/>
    public override void OnPointerExit(PointerEvent e) {
        base.OnPointerExit(e);
        EndPress();
        (isOver, currentClickEventType) = (false, ClickEventType.Exit);
        ScaleHover(1);
        OnEvent(ClickEventType.Exit, e);
    }

    /// <summary>Whether the press has become a drag.</summary>
    public void CheckDrag(PointerProgress now) {
        if (isDragging || !IsOfPress(now.Event) || Vector2.DistanceSquared(now.Event.PressPosition, now.Event.Position) <= Pointer.DragThreshold) return;
        isDragging = true;
        OnEvent(ClickEventType.BeginDrag, now.Event);
    }

    // One that lets pointers through has an event of its own for the mouse.
    bool IsOfPress(PointerEvent e) => e == currentPointerEventData || m_RaycastPassThrough && e.PointerId == 0 && e.Button == currentPointerEventData?.Button;

    /// <summary>A press that has begun elsewhere goes on here.</summary>
    private protected void TakeOver(PointerEvent e) => (currentPointerEventData, presses) = (e, presses + 1);

    void EndPress() {
        if (isPressing) Pointer.Progress -= CheckDrag;
        isPressing = false;
    }

    // ---- sizes ----

    Transform? ClickTarget => m_ClickChangeRectTransform.Alive() ? m_ClickChangeRectTransform : TargetGraphic?.Transform;
    Transform? HoverTarget => m_HoverChangeRectTransform.Alive() ? m_HoverChangeRectTransform : TargetGraphic?.Transform;

    void RestoreClickScale() { if (m_ClickChangeScale && m_StartClickScale != default && ClickTarget is { } target) target.LocalScale = m_StartClickScale; }

    void ScaleHover(float factor) {
        if (!m_HoverChangeScale || HoverTarget is not { } target) return;
        if (m_StartHoverScale == default) m_StartHoverScale = target.LocalScale;
        target.LocalScale = m_StartHoverScale * factor;
    }

    // ---- from frame to frame ----

    protected override void OnCreated() {
        if (m_ClickChangeScale && ClickTarget is { } clicked) m_StartClickScale = clicked.LocalScale;
        if (m_HoverChangeScale && HoverTarget is { } hovered) m_StartHoverScale = hovered.LocalScale;
    }

    protected override void OnUpdate() {
        if (m_RaycastPassThrough) HandlePassThroughEvents();
        if (currentClickEventType != ClickEventType.Down || Input.Time - clickDownTime <= PressThreshold) return;
        if (canTriggerOncePress) {
            canTriggerOncePress = false;
            OnEvent(ClickEventType.OncePress, currentPointerEventData);
        }
        if (currentClickEventType == ClickEventType.Down) OnEvent(ClickEventType.LongPress, currentPointerEventData);
    }

    protected override void OnEnabled() {
        base.OnEnabled();
        if (!HasPointer) return;                        // it was off for a moment only
        isOver = true;
        ScaleHover(m_HoverChangeScaleValue);
        OnEvent(ClickEventType.Enter, null);
    }

    protected override void OnDisabled() {
        base.OnDisabled();
        bool wasOver = isOver;
        isOver = m_IsPointerInside = false;
        while (presses > 0) Release(currentPointerEventData);
        EndPress();
        RestoreClickScale();
        ScaleHover(1);
        if (wasOver) OnEvent(ClickEventType.Exit, null);        // what is hidden is told of no pointer
    }
}
