using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Lets a player pull an item, or a copy of it, over everything else. In a list it leaves to the list what goes along the
/// scroll axis. For copies that are dropped on something take <see cref="UIDragButton"/>.
/// </summary>
public partial class Draggable : Component, IPointerPress, IPointerDrag, IRenewed {
    /// <summary>What moves.</summary>
    public enum DragMode {
        /// <summary>The item.</summary>
        DragSelf,
        /// <summary>A copy, while the item stays.</summary>
        DragCopy
    }

    static readonly List<PointerHit> results = [];

    /// <summary>After a drag the item goes back to where it was.</summary>
    [Stored] public bool IsRebound;
    /// <summary>What moves.</summary>
    [Stored] public DragMode m_Mode;
    /// <summary>Seconds that it has to be held first.</summary>
    [Stored] public float m_fTotalTime;
    /// <summary>Kept for templates.</summary>
    [Stored] public float m_fCannotDragLength = 5;
    /// <summary>Pixels that the pointer has to go first.</summary>
    [Stored] public float m_fMinDragValue = 20;
    /// <summary>Gets the drags that aren't for the item: mostly the scroll view around it.</summary>
    [Stored] public SceneObject? m_kOtherDragSceneNode;
    /// <summary>The size of a copy.</summary>
    [Stored] public float dragScale = 1;
    /// <summary>What is copied; none: the item.</summary>
    [Stored] public SceneObject? m_kCopySceneNode;
    /// <summary>It is held where it was gripped, and stays on the screen. Else it hangs under the pointer by its middle.</summary>
    [Stored] public bool m_bNeedAddDiffPosition = true;
    /// <summary>It keeps this coordinate.</summary>
    [Stored] public bool m_bLimitXPosChange, m_bLimitYPosChange;
    /// <summary>Drags that are at most so many degrees off the vertical go to the other object.</summary>
    [Stored] public int DragAngle = 45;

    /// <summary>Begun, moved and over: where the item is, then where the pointer is in pixels. While it moves, both are of the pointer.</summary>
    public Action<float, float, float, float>? m_kLuaOnDragBegin, m_kLuaOnDrag, m_kLuaOnDragEnd;
    /// <summary>Sees the interface; found when there is none.</summary>
    public Camera? m_kUICamera;

    readonly Dictionary<Graphic, bool> m_kOriginGraphicState = [];
    PassedHover below = new();
    UIRect? m_kRectTransform, m_kTopPanel;
    Transform? m_kOriginParent;
    int originIndex;
    Vector2 m_kOriginPosition, originMin, originMax, originSize;        // with the anchors that the item has in its place
    Vector2 m_kClickDownPosition, m_kDiffPosition;
    PointerEvent? pointer;                              // of the press; its record goes on with it
    bool m_bIsBeginDrag, m_bIsPointerDown, m_bOperateOtherSceneNode = true, isHandedOn;
    double m_fDownTime = -1;

    /// <summary>As for its first user.</summary>
    public virtual partial void Renew();

    /// <summary>Whether the item keeps its distance to the pointer.</summary>
    public bool NeedAddDiffPosition { get => m_bNeedAddDiffPosition; set => m_bNeedAddDiffPosition = value; }
    /// <summary>The item, or its copy, is on its way.</summary>
    public bool IsBeginDrag => m_bIsBeginDrag;

    /// <summary>What is copied.</summary>
    public void SetCopySceneNode(SceneObject? kGo) => m_kCopySceneNode = kGo;
    /// <summary>Who gets the drags that aren't for the item.</summary>
    public void SetOtherDragSceneNode(SceneObject? kGo) => m_kOtherDragSceneNode = kGo;
    /// <summary>Whether the item goes back after a drag.</summary>
    public void SetReBound(bool reBound) => IsRebound = reBound;
    /// <summary>Kept for scripts; it changes nothing.</summary>
    public void SetInteractable(bool interactable) { }
    /// <summary>Seconds that it has to be held first.</summary>
    public void SetTotalTime(float fTime) => m_fTotalTime = fTime;
    /// <summary>Forgets what scripts have set.</summary>
    public void ClearDrag() => (m_kLuaOnDragBegin, m_kLuaOnDrag, m_kLuaOnDragEnd, m_kCopySceneNode) = (null, null, null, null);
    /// <summary>Whether it keeps its x.</summary>
    public void SetLimitPosXChangeStatue(bool bStatue) => m_bLimitXPosChange = bStatue;
    /// <summary>Whether it keeps its y.</summary>
    public void SetLimitPosYChangeStatue(bool bStatue) => m_bLimitYPosChange = bStatue;
    /// <summary>Ends a drag, as if the pointer had let go.</summary>
    public void ForceEndDrag() => End(DropTargets.EventAtMouse());

    /// <summary>Gives an event to what lies under the pointer, but for one object and what is below it; then to all above who handle it.</summary>
    public static void PassEvent(PointerEvent data, PointerEventKind kind, SceneObject? go) => PassEvent(data, kind, go, null);

    internal static void PassEvent(PointerEvent data, PointerEventKind kind, SceneObject? go, List<SceneObject>? takers) {
        Pointer.Cast(data.Position, results);
        for (int i = 0; i < results.Count; i++) {
            if (results[i].Target is not { } hit || !hit.Alive()) continue;
            data.Entered = hit;
            var at = hit.Transform;
            while (at != null && at.SceneObject != go) {
                var up = at.Parent;                     // who gets it may take the object away
                if (Pointer.Send(at.SceneObject, kind, data)) {
                    data.Entered = at.SceneObject;
                    takers?.Add(at.SceneObject);
                }
                at = up;
            }
            if (at == null) return;
        }
    }

    // ---- the pointer ----

    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) {
        if (m_bIsPointerDown || m_bIsBeginDrag || isHandedOn) return;          // another finger or button, while the first one is at it
        (pointer, m_bIsPointerDown, m_fDownTime, m_kClickDownPosition) = (e, true, Input.Time, e.Position);
    }

    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) {
        if (e != pointer) return;
        if (m_bIsBeginDrag) End(e);
        m_bIsPointerDown = false;
    }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        if (e != pointer) return;
        isHandedOn = m_bOperateOtherSceneNode && m_kOtherDragSceneNode.Alive()
            && Pointer.Handles(m_kOtherDragSceneNode, PointerEventKind.BeginDrag, e) && IsSteep(e.Movement);
        m_bOperateOtherSceneNode = isHandedOn;
        if (isHandedOn) Pointer.Send(m_kOtherDragSceneNode!, PointerEventKind.BeginDrag, e);
    }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (e != pointer) return;
        if (m_bIsBeginDrag) Move(e);
        else if (isHandedOn && m_kOtherDragSceneNode.Alive()) Pointer.Send(m_kOtherDragSceneNode, PointerEventKind.Drag, e);
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) { if (e == pointer) End(e); }

    bool IsSteep(Vector2 way) {
        float length = way.Length(), angle = length == 0 ? 0 : MathF.Acos(Math.Clamp(way.Y / length, -1, 1)) * 180 / MathF.PI;
        return angle < DragAngle || angle > 180 - DragAngle;
    }

    // ---- the drag ----

    protected override void OnUpdate() {
        bool isWindowGone = !m_kTopPanel.Alive() || m_kOriginParent is not { SceneObject.ActiveInTree: true } || !m_kOriginParent.Alive();
        if (m_bIsBeginDrag && isWindowGone) ForceEndDrag();
        if (!m_bIsPointerDown || m_bOperateOtherSceneNode || pointer == null) return;
        if (Input.Time - m_fDownTime < m_fTotalTime || Vector2.Distance(pointer.Position, m_kClickDownPosition) < m_fMinDragValue) return;
        m_bIsPointerDown = false;
        Begin(pointer.Position);
    }

    void Begin(Vector2 at) {
        if (Transform is not UIRect own || Transform.Parent?.SceneObject.GetAbove<Canvas>(true) is not { } canvas) {
            Log.Error("[Draggable:_generateTopPanel] : can not find canvas on draggable item 's parents", this);
            return;
        }
        (m_kOriginParent, originIndex, m_kOriginPosition) = (own.Parent, own.SiblingIndex, own.AnchoredPosition);
        m_kTopPanel = NewTopPanel(canvas);
        if (m_Mode == DragMode.DragCopy) m_kRectTransform = NewCopy(own);
        else {
            m_kRectTransform = own;
            m_kOriginGraphicState.Clear();
            foreach (var graphic in SceneObject.GetAllBelow<Graphic>()) {
                m_kOriginGraphicState[graphic] = graphic.PointerTarget;
                graphic.PointerTarget = false;
            }
        }
        // There is nothing that it could be stretched over up there.
        var size = m_kRectTransform.Size;
        (originMin, originMax, originSize) = (own.AnchorMin, own.AnchorMax, own.SizeDelta);
        m_kRectTransform.SetParent(m_kTopPanel);
        Hold(m_kRectTransform, new(0.5f), new(0.5f), size);

        if (!m_kUICamera.Alive()) m_kUICamera = canvas.Eye();
        var local = m_kTopPanel.FromScreen(at, m_kUICamera) ?? at;
        if (m_bNeedAddDiffPosition) m_kDiffPosition = m_kRectTransform.AnchoredPosition - local;
        else m_kRectTransform.AnchoredPosition = local;
        m_bIsBeginDrag = true;
        var place = m_kRectTransform.AnchoredPosition;
        m_kLuaOnDragBegin.Tell(place.X, place.Y, at.X, at.Y, this);
        if (m_bIsBeginDrag) below.Enter(new() { Position = at, Entered = SceneObject }, SceneObject);
    }

    static UIRect NewTopPanel(Canvas canvas) {
        var panel = new SceneObject("TopPanel", canvas.Transform) { Layer = canvas.SceneObject.Layer }.Add<UIRect>();
        (panel.SizeDelta, panel.LocalPosition) = (default, default);
        DragCopies.Lift(panel.SceneObject, canvas);
        return panel;
    }

    UIRect NewCopy(UIRect own) {
        var copy = (m_kCopySceneNode.Alive() ? m_kCopySceneNode : SceneObject).Copy(own.Parent, startInactive: true);
        foreach (var inner in copy.GetAllBelow<Draggable>(includeInactive: true)) inner.DestroyNow();
        foreach (var graphic in copy.GetAllBelow<Graphic>(includeInactive: true)) graphic.PointerTarget = false;
        copy.Active = true;
        var rect = (UIRect)copy.Transform;
        (rect.AnchoredPosition, rect.LocalScale) = (own.AnchoredPosition, new(dragScale));
        return rect;
    }

    void Move(PointerEvent e) {
        if (!m_kTopPanel.Alive() || !m_kRectTransform.Alive()) { Log.Error("[Draggable:OnDrag] : Top panel doesn't have rectTransform", this); return; }
        if (m_kTopPanel.FromScreen(e.Position, e.PressCamera) is not { } local) return;
        var to = local;
        if (m_bNeedAddDiffPosition) {
            to = Inside(local + m_kDiffPosition);
            var now = m_kRectTransform.AnchoredPosition;
            if (m_bLimitXPosChange) to.X = now.X;
            if (m_bLimitYPosChange) to.Y = now.Y;
        }
        m_kRectTransform.AnchoredPosition = to;
        below.Follow(e.Position);
        m_kLuaOnDrag.Tell(local.X, local.Y, e.Position.X, e.Position.Y, this);
    }

    // The whole canvas, which is larger than its reference on long screens.
    Vector2 Inside(Vector2 place) {
        if (m_kTopPanel!.SceneObject.GetAbove<Canvas>(true)?.Root.Transform is not UIRect root) return place;
        Vector3 middle = m_kTopPanel.ToLocal(root.ToWorld(new(root.Area.Centre, 0))), scale = m_kRectTransform!.LocalScale;
        var free = (root.Size - m_kRectTransform.Size * new Vector2(scale.X, scale.Y)) / 2;
        place -= new Vector2(middle.X, middle.Y);
        for (int axis = 0; axis < 2; axis++) place[axis] = place[axis] < -free[axis] ? -free[axis] : Math.Min(place[axis], free[axis]);
        return place + new Vector2(middle.X, middle.Y);
    }

    void End(PointerEvent e) {
        bool wasHandedOn = isHandedOn, wasDragging = m_bIsBeginDrag;
        (m_bIsBeginDrag, m_bIsPointerDown, m_bOperateOtherSceneNode, isHandedOn, m_fDownTime, m_kClickDownPosition) = (false, false, true, false, -1, default);
        if (wasHandedOn && m_kOtherDragSceneNode.Alive())   // it knows the drag by its event
            Pointer.Send(m_kOtherDragSceneNode, PointerEventKind.EndDrag, pointer ?? e);
        if (!wasDragging) return;
        below.Leave(e.Position);
        if (m_kRectTransform.Alive()) {
            var place = m_kRectTransform.AnchoredPosition;
            m_kLuaOnDragEnd.Tell(place.X, place.Y, e.Position.X, e.Position.Y, this);
        }
        foreach (var (graphic, was) in m_kOriginGraphicState) if (graphic.Alive()) graphic.PointerTarget = was;
        m_kOriginGraphicState.Clear();
        if (m_kRectTransform.Alive() && m_kRectTransform != Transform) m_kRectTransform.SceneObject.DestroyNow();
        else if (SceneObject.Alive() && Transform.Parent == m_kTopPanel) GoBack((UIRect)Transform);
        if (m_kTopPanel.Alive()) m_kTopPanel.SceneObject.Destroy();
        (m_kRectTransform, m_kTopPanel) = (null, null);
    }

    void GoBack(UIRect own) {
        if (m_kOriginParent != null && !m_kOriginParent.Alive()) { SceneObject.Destroy(); return; }         // it goes with its window
        own.SetParent(m_kOriginParent);
        own.SiblingIndex = originIndex;
        Hold(own, originMin, originMax, originSize);
        if (IsRebound) own.AnchoredPosition = m_kOriginPosition;
    }

    // Another hold, in the same place.
    static void Hold(UIRect rect, Vector2 min, Vector2 max, Vector2 size) {
        var place = rect.LocalPosition;
        rect.SetAnchors(min, max);
        rect.SizeDelta = size;
        rect.LocalPosition = place;
    }

    protected override void OnDisabled() { if (m_bIsBeginDrag || isHandedOn || m_bIsPointerDown) ForceEndDrag(); }
}
