using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// An entry of a list that can be pulled out: held still for a moment, or pulled over the edge, it gives a copy to the pointer. Until then the list
/// scrolls.
/// </summary>
public sealed partial class CP_PetListDraggable : Component, IPointerPress, IPointerDrag {
    /// <summary>Seconds to hold it.</summary>
    [Stored] public float m_DelayTime = 0.6f;
    /// <summary>What is copied; none: the entry.</summary>
    [Stored] public SceneObject? m_CopySceneNode;
    /// <summary>Gets the drags that aren't for the entry: the scroll view around it.</summary>
    [Stored] public SceneObject? m_PassThroughDragSceneNode;
    /// <summary>The list. Beyond it the entry comes along at once.</summary>
    [Stored] public UIRect? m_UnDragArea;
    /// <summary>Sees the list; found when there is none.</summary>
    public Camera? m_UICamera;

    public Action? m_LuaOnBeginDrag, m_LuaOnDrag, m_LuaOnEndDrag;

    bool m_IsPointerDown, m_Dragging, isHandedOn;
    double m_PointerDownTimestamp;
    Vector2 m_PointerDownPosition;
    PointerEvent? press;
    readonly PassedHover below = new();
    UIRect? m_DragRectTransform, m_DraggingPlane;

    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) {
        if (m_IsPointerDown || m_Dragging || isHandedOn) return;               // another finger or button, while the first one is at it
        (press, m_IsPointerDown, m_PointerDownTimestamp, m_PointerDownPosition) = (e, true, Input.Time, e.Position);
    }

    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) { if (e == press) End(); }

    /// <inheritdoc/>
    public void OnPotentialDrag(PointerEvent e) => Pass(PointerEventKind.PotentialDrag, e);
    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) { if (e == press) isHandedOn = !m_Dragging && Pass(PointerEventKind.BeginDrag, e); }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (e != press) return;
        if (!m_Dragging) { if (isHandedOn) Pass(PointerEventKind.Drag, e); return; }
        Follow(e.Position);
        below.Follow(e.Position);
        m_LuaOnDrag.Tell(this);
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) {
        if (e != press) return;
        LetListGo(e);
        End();
    }

    protected override void OnUpdate() {
        if (m_Dragging && !m_DragRectTransform.Alive()) End();          // its window is gone
        if (!m_IsPointerDown || press == null) return;
        if (!m_UICamera.Alive()) m_UICamera = SceneObject.GetAbove<Canvas>(true).Eye();
        bool isInside = m_UnDragArea.Alive() && m_UnDragArea.Contains(press.Position, m_UICamera), isLong = Input.Time - m_PointerDownTimestamp >= m_DelayTime;
        if (isInside && !isLong) return;
        if (isInside && press.Position != m_PointerDownPosition) m_IsPointerDown = false;
        else Begin(press);
    }

    protected override void OnDisabled() {
        if (press != null) LetListGo(press);
        End();
    }

    void Begin(PointerEvent e) {
        m_IsPointerDown = false;
        if (SceneObject.GetAbove<Canvas>(true) is not { } canvas) return;
        LetListGo(e);
        var copy = (m_CopySceneNode.Alive() ? m_CopySceneNode : SceneObject).Copy(Transform.Parent, startInactive: true);
        copy.Get<CP_PetListDraggable>()?.DestroyNow();
        foreach (var graphic in copy.GetAllBelow<Graphic>(includeInactive: true)) graphic.PointerTarget = false;
        m_DragRectTransform = (UIRect)copy.Transform;
        if (Transform is UIRect own) m_DragRectTransform.AnchoredPosition = own.AnchoredPosition;
        m_DraggingPlane = (UIRect)canvas.Transform;
        m_DragRectTransform.SetParent(m_DraggingPlane);
        var size = m_DragRectTransform.Size;
        m_DragRectTransform.SetAnchors(new(0.5f), new(0.5f));
        m_DragRectTransform.Size = size;
        DragCopies.Lift(copy, canvas);
        copy.Active = true;
        m_Dragging = true;
        Follow(e.Position);
        m_LuaOnBeginDrag.Tell(this);
        if (!m_Dragging) return;
        var entering = DropTargets.EventAtMouse();
        entering.Entered = SceneObject;
        below.Enter(entering, SceneObject);
    }

    void Follow(Vector2 point) {
        if (!m_DraggingPlane.Alive() || !m_DragRectTransform.Alive()) return;
        if (m_DraggingPlane.FromScreen(point, m_UICamera) is { } at) m_DragRectTransform.AnchoredPosition = at - m_DraggingPlane.Area.Centre;
    }

    void End() {
        m_IsPointerDown = false;
        if (!m_Dragging) return;
        m_Dragging = false;
        below.Leave(Input.MousePosition);
        m_LuaOnEndDrag.Tell(this);
        if (m_DragRectTransform.Alive()) m_DragRectTransform.SceneObject.Destroy();
        m_DragRectTransform = m_DraggingPlane = null;
    }

    void LetListGo(PointerEvent e) {
        if (isHandedOn) Pass(PointerEventKind.EndDrag, e);
        isHandedOn = false;
    }

    bool Pass(PointerEventKind kind, PointerEvent e) => m_PassThroughDragSceneNode.Alive()
        && Pointer.Handles(m_PassThroughDragSceneNode, kind, e) && Pointer.Send(m_PassThroughDragSceneNode, kind, e);
}
