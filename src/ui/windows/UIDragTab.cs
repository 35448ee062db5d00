/*
 * Moves a tab with the pointer from OnBeginDrag through OnDrag to OnEndDrag; Stop ends the drag
 * early when dragging is forbidden or the tab is disabled. Crossing the row's border calls Leave
 * or Return, which change the parent and force a layout. Inside the row, Put holds the tab on the
 * line and Swap changes places through the container's ReorderComponent. The container owns the
 * list and the layout, and m_bIsDragging tells it to leave this tab alone. A final item ignores
 * the row.
 */
using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A tab that a player drags along its row, out of it onto the screen, and back.</summary>
public partial class UIDragTab : UIDynamicInteractBase, IPointerDrag {
    const int OverOthers = 9999;                        // the order of a tab on its way
    const float PastEdge = 0.2f;                        // so much of a neighbour has to be covered

    /// <summary>
    /// Scratch space for all tabs, read right after GetCorners fills it. Put takes 0 and 2 as least
    /// and greatest corner, EdgesOf 1 and 3 as start and end.
    /// </summary>
    static readonly Vector3[] corners = new Vector3[4];

    public Action? onPointerEnter, onPointerExit, onPointerUp, onPointerDown, onPointerClick, onPointerRightClick, onPointerMiddleClick, onPointerDoubleClick;
    /// <summary>Tells in the log what it does.</summary>
    [Stored] public bool m_bEnableDebug;
    /// <summary>The way that it goes in the row.</summary>
    [Stored] public DragAxis m_eChooseAxisDrag;

    PointerEvent? drag;                                 // other fingers don't count meanwhile
    Vector2 m_vDragOffset, m_vConstraintParentScreenPos;
    double m_fLastClickTime = -100;
    const double m_fDoubleClickTime = 0.3;
    int m_iLastSwapFromIndex = -1, m_iLastSwapToIndex = -1;
    Canvas? lifted;                                     // over the others while it is dragged, unless it has one of its own

    int Along => m_eChooseAxisDrag == DragAxis.X ? 0 : 1;

    /// <summary>Whether a point of the screen lies in the row.</summary>
    public bool IsPositionInParentContainer(Vector2 vScreenPosition) => m_kParentContainer.Alive() && m_kParentContainer.Contains(vScreenPosition, kTargetCam);

    /// <summary>Whether the player may drag it. A drag that runs ends where the tab is.</summary>
    public override void SetCanDrag(bool isCanDrag) {
        if (!isCanDrag && m_bIsDragging) Stop();
        base.SetCanDrag(isCanDrag);
    }

    // ---- the pointer ----

    /// <inheritdoc/>
    public override void OnPointerEnter(PointerEvent e) { base.OnPointerEnter(e); onPointerEnter.Tell(this); }
    /// <inheritdoc/>
    public override void OnPointerExit(PointerEvent e) { base.OnPointerExit(e); onPointerExit.Tell(this); }
    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) { base.OnPointerDown(e); onPointerDown.Tell(this); }
    /// <inheritdoc/>
    public override void OnPointerUp(PointerEvent e) { base.OnPointerUp(e); onPointerUp.Tell(this); }

    /// <inheritdoc/>
    public override void OnPointerClick(PointerEvent e) {
        if (m_bIsDragging) return;
        base.OnPointerClick(e);
        if (e.Button != PointerButton.Left) { (e.Button == PointerButton.Right ? onPointerRightClick : onPointerMiddleClick).Tell(this); return; }
        // Each left click restarts the time, so clicks at 0, 0.2 and 0.4 seconds tell one click
        // and then two double clicks.
        bool isSecond = Input.Time - m_fLastClickTime < m_fDoubleClickTime;
        m_fLastClickTime = Input.Time;
        (isSecond ? onPointerDoubleClick : onPointerClick).Tell(this);
    }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        if (m_bIsDragging || e.Button != PointerButton.Left || !m_bCanDrag || !m_bIsFinalItem && !m_kParentContainerUIDynamic.Alive()) return;
        if (m_bIsFinalItem) {
            m_kInteractCanvas = SceneObject.GetAbove<Canvas>();
            kTargetCam = m_kInteractCanvas.Eye();
            if (m_bEnableDebug) Trace($"[UIDragTab] 简化模式开始拖拽: {Name}");
        }
        (drag, m_bIsDragging, m_fLastSwapTime, m_iLastSwapFromIndex, m_iLastSwapToIndex) = (e, true, 0, -1, -1);
        if (Moving.SceneObject.Get<Canvas>() == null) {
            lifted = Moving.SceneObject.Add<Canvas>();
            (lifted.OwnOrder, lifted.SortingOrder) = (true, OverOthers);
        }
        // Keeps the tab from jumping to the pointer: one at x 500 that is taken at 530 gets -30,
        // and stands at 570 when the pointer is at 600.
        m_vDragOffset = CanvasPlaces.ToScreen(Moving.Position, kTargetCam) - e.Position;
    }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) {
        if (!m_bIsDragging || e != drag) return;
        if (m_bIsFinalItem) {
            Put(e.Position, inRow: false);
            if (m_bEnableDebug) Trace($"[UIDragTab] 简化模式拖拽中: {e.Position}");
            return;
        }
        if (!m_kParentContainerUIDynamic.Alive()) return;
        bool isInside = IsPositionInParentContainer(e.Position);
        // The parent shows which side the tab was on. Where Leave finds no canvas to float on, the
        // tab stays a child of the row and still follows the pointer.
        if (!isInside && IsBelongToContainer()) Leave();
        else if (isInside && !IsBelongToContainer()) Return(e.Position);
        if (!isInside) { Put(e.Position, inRow: false); return; }
        m_vConstraintParentScreenPos = CanvasPlaces.ToScreen(m_kParentContainer!.Position, kTargetCam);
        var onLine = e.Position;
        onLine[1 - Along] = m_vConstraintParentScreenPos[1 - Along];
        Put(onLine, inRow: true);
        if (m_bCanDrag) Swap(e.Position);
    }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) {
        if (!m_bIsDragging || e != drag) return;
        bool isInside = IsPositionInParentContainer(e.Position);
        DropCanvas();
        // Cleared before the layout below, since Arrange puts a dragged item back where it was.
        // That layout is forced to end the container's dragging state, in which Measure and
        // Arrange do nothing.
        m_bIsDragging = false;
        if (m_bIsFinalItem) { if (m_bEnableDebug) Trace($"[UIDragTab] 简化模式拖拽结束: {Name}"); return; }
        if (isInside) onDragEndIn.Tell(this);
        else {
            // Ten-thousandths of the screen, cut to whole numbers: (960, 270) on 1920 x 1080 gives
            // 5000 and 2500. SetPosOutOfContainer turns such numbers back into a place.
            var at = CanvasPlaces.ToScreen(Moving.Position, kTargetCam) / new Vector2(Screen.Width, Screen.Height) * 10000;
            onDragEndOut.Tell((int)at.X, (int)at.Y, this);
        }
        if (m_kParentContainerUIDynamic.Alive()) m_kParentContainerUIDynamic.UpdateComponentLayout(true);
    }

    protected override void OnEnabled() {
        base.OnEnabled();
        if (HasPointer) onPointerEnter.Tell(this);      // it was off for a moment only
    }

    protected override void OnDisabled() {
        bool hadPointer = HasPointer;
        base.OnDisabled();
        if (m_bIsDragging) Stop();
        if (hadPointer) onPointerExit.Tell(this);       // what is hidden is told of no pointer
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        // The added canvas may sit on m_kInteractTransform, another object that needn't go with
        // this one.
        if (m_bIsDragging) DropCanvas();
    }

    // Nothing is dropped: the tab stays where it is, and the gap closes.
    void Stop() {
        // As in OnEndDrag the flag goes first, so that the layout can move the tab into its slot.
        // No callback for a drop is told.
        m_bIsDragging = false;
        DropCanvas();
        if (!m_bIsFinalItem && m_kParentContainerUIDynamic.Alive()) m_kParentContainerUIDynamic.UpdateComponentLayout(true);
    }

    void DropCanvas() { if (lifted.Alive()) lifted.Destroy(); }

    // ---- where it is ----

    void Put(Vector2 pixel, bool inRow) {
        pixel += m_vDragOffset;
        if (!inRow) {
            Moving.GetCorners(corners);
            var (from, to) = (CanvasPlaces.ToScreen(corners[0], kTargetCam), CanvasPlaces.ToScreen(corners[2], kTargetCam));
            // Position is where the pivot lies: a tab 200 wide with pivot 0.5 keeps x between 100
            // and 1820 on a screen of 1920. If it is larger than the screen, most falls below
            // least, and least wins.
            Vector2 size = to - from, least = size * Moving.Pivot, most = new Vector2(Screen.Width, Screen.Height) - size * (Vector2.One - Moving.Pivot);
            for (int axis = 0; axis < 2; axis++)
                pixel[axis] = pixel[axis] < least[axis] ? least[axis] : Math.Max(least[axis], Math.Min(pixel[axis], most[axis]));
        }
        Moving.Position = CanvasPlaces.ToWorld(pixel, Moving.Position, kTargetCam);
        if (inRow) StayOnLine();
    }

    void StayOnLine() {
        var place = Moving.LocalPosition;
        place[1 - Along] = 0;
        Moving.LocalPosition = place;
    }

    void Leave() {
        if (!m_kInteractCanvas.Alive() || !m_kOutTransRoot.Alive()) return;
        Moving.SetParent(m_kOutTransRoot);
        Moving.SiblingIndex = int.MaxValue;
        var row = m_kParentContainerUIDynamic!;
        // It stays in the list, at the end, and the forced layout lets the others share its room.
        row.ReorderComponent(Moving, row.GetComponentCount() - 1, true);
        onDraggingOut.Tell(this);
        if (m_bEnableDebug) Trace($"[UIDragTab] 组件已移动到拖拽Canvas: {Name}，世界坐标: {Moving.Position}");
    }

    void Return(Vector2 pointer) {
        // The parent comes first, since ReorderComponent sorts only children of the row among
        // their siblings, and the layout shares the room only among them.
        Moving.SetParent(m_kParentContainer);
        StayOnLine();
        m_kParentContainerUIDynamic!.ReorderComponent(Moving, FindPlace(pointer), true);
        m_fLastSwapTime = (float)Time.Game;
        onDraggingIn.Tell(this);
        if (m_bEnableDebug) Trace($"[UIDragTab] 组件已移回父容器: {Name}，世界坐标: {Moving.Position}");
    }

    // ---- its place among the others ----

    int FindPlace(Vector2 pointer) {
        if (!m_kParentContainerUIDynamic.Alive()) return 0;
        var row = m_kParentContainerUIDynamic;
        int own = row.GetComponentIndex(Moving), place = own;
        float at = Forward(pointer);
        for (int i = own - 1; i >= 0; i--) {
            // With a neighbour from 100 to 200 before it, the tab takes that place once the
            // pointer is below 180. The loop runs on, so the farthest one passed wins.
            if (EdgesOf(row.GetComponent(i)) is not var (from, to) || at >= to - PastEdge * (to - from)) continue;
            if (m_bEnableDebug)
                Trace($"[UIDragTab] 鼠标({at:F1})超过左侧组件#{i}右边界({to:F1}, 阈值:{to - PastEdge * (to - from):F1}, 宽度:{to - from:F1})，向左换位：{own} -> {i}");
            place = Math.Min(place, i);
        }
        if (place != own) return place;
        for (int i = own + 1; i < row.GetComponentCount(); i++) {
            if (EdgesOf(row.GetComponent(i)) is not var (from, to) || at <= from + PastEdge * (to - from)) continue;
            if (m_bEnableDebug)
                Trace($"[UIDragTab] 鼠标({at:F1})超过右侧组件#{i}左边界({from:F1}, 阈值:{from + PastEdge * (to - from):F1}, 宽度:{to - from:F1})，向右换位：{own} -> {i}");
            place = Math.Max(place, i);
        }
        return place;
    }

    // The way from the first place to the last: to the right, or down.
    float Forward(Vector2 pixel) => Along == 0 ? pixel.X : -pixel.Y;

    (float From, float To)? EdgesOf(Transform? other) {
        // Null for what was pulled out or can't be dragged. Such a tab is skipped, but a draggable
        // one beyond it can still be reached.
        if (other is not UIRect rect || !rect.Alive() || rect.Parent != m_kParentContainer) return null;
        if (rect.SceneObject.Get<UIDynamicItem>()?.interactBase is not { m_bCanDrag: true }) return null;
        rect.GetCorners(corners);
        // In a column Forward turns y round: a tab with its top at 500 and its bottom at 400 runs
        // from -500 to -400.
        return (Forward(CanvasPlaces.ToScreen(corners[1], kTargetCam)), Forward(CanvasPlaces.ToScreen(corners[3], kTargetCam)));
    }

    void Swap(Vector2 pointer) {
        var row = m_kParentContainerUIDynamic!;
        double since = Time.Game - m_fLastSwapTime;
        if (since < m_fSwapCooldown || row.GetComponentCount() < 2) return;
        int from = row.GetComponentIndex(Moving), to = FindPlace(pointer);
        if (to == from) return;
        // Stops flicker between unequal tabs. One of 100 passes one of 300 when the pointer is at
        // 170, beyond 160; the long one then spans 0 to 300, and its limit of 240 would send the
        // tab straight back. So the reverse waits three cooldowns.
        if (to == m_iLastSwapFromIndex && from == m_iLastSwapToIndex && since < 3 * m_fSwapCooldown) {
            if (m_bEnableDebug) Trace($"[UIDragTab] 阻止反向交换：{from} -> {to}（上次交换：{m_iLastSwapFromIndex} -> {m_iLastSwapToIndex}）");
            return;
        }
        if (m_bEnableDebug) Trace($"[UIDragTab] 执行交换：{from} -> {to}");
        (m_iLastSwapFromIndex, m_iLastSwapToIndex) = (from, to);
        row.ReorderComponent(Moving, to, false);
        m_fLastSwapTime = (float)Time.Game;
    }

    void Trace(string text) => Log.Info(text, this);
}
