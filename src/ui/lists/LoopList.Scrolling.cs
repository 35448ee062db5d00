using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// What moves the content, and what scripts learn of it.
public partial class LoopList {
    /// <summary>How far it has come on the way to a cell.</summary>
    [Stored] public Curve m_AutoScrollCurve = Curve.EaseInOut(0, 0, 1, 1);
    /// <summary>How long that takes, in seconds.</summary>
    [Stored] public float m_AutoScrollDuration = 2;
    /// <summary>Above 0: the cell ends so many cells behind the first one in view.</summary>
    [Stored] public int m_AutoScrollCenterIndex;
    /// <summary>What <see cref="ScrollToView"/> leaves free before the cell, or goes past it in a horizontal list.</summary>
    [Stored] public float iScrollOffset;

    /// <summary>The list was pulled past its start.</summary>
    public OutBoundFunc? scrollToTopOrLeftFunc;
    /// <summary>The list was pulled past its end.</summary>
    public OutBoundFunc? scrollToRightOrBottomFunc;
    /// <summary>The player has let go.</summary>
    public StopScrollFunc? stopScrollFunction;

    int cellIndexToScroll = -1;                         // stays in view while sizes become known
    float? keptAt;                                      // where that cell stands in the view from then on
    bool bIsScrollToViewNew, isChangeScroll;
    bool isTargetNew;                                   // the list has not been there yet
    bool showArrow, showArrow2;
    bool isAutoScrolling;
    float autoScrollTime, autoScrollPart, autoScrollOffset;
    int autoScrollTarget = -1;
    Action? autoScrollDone;

    /// <summary>Brings a cell to the start of the view, as far as there is content after it.</summary>
    public void ScrollToView(int cellIndex, float scrollOffset) => ScrollTo(cellIndex, scrollOffset, isNew: false);

    /// <summary>Moves no farther than needed to see the whole cell.</summary>
    public void ScrollToViewNew(int cellIndex, float scrollOffset) => ScrollTo(cellIndex, scrollOffset, isNew: true);

    /// <summary>One view back.</summary>
    public void ScrollToLastPage() => Page(-1, Math.Max(cells.Count - 1, 0));

    /// <summary>One view on.</summary>
    public void ScrollToNextPage() => Page(1, -1);

    /// <summary>Glides to a cell. The player can't scroll meanwhile.</summary>
    public void StartAutoScroll(int targetCellIndex, Action? onFinish) {
        if (cells.Count == 0 || !Find()) return;
        if (isLayoutDirty) Refresh();
        int target = Math.Clamp(targetCellIndex, 0, cells.Count - 1), before = m_AutoScrollCenterIndex;
        autoScrollOffset = before > 0 && target >= before ? (PlaceOf(target - before) - PlaceOf(target))[Along] : 0;
        ForgetTarget();                                 // else each row that turns out longer would lead back there
        scroll!.StopMovement();
        scroll.Enabled = false;
        (isAutoScrolling, autoScrollTarget, autoScrollTime, autoScrollPart, autoScrollDone) = (true, target, 0, 0, onFinish);
    }

    /// <summary>It stays where it is, and tells that it is through.</summary>
    public void StopAutoScroll() {
        if (!isAutoScrolling) return;
        isAutoScrolling = false;
        if (scroll.Alive()) scroll.Enabled = isScrollEnabled;
        var done = autoScrollDone;
        autoScrollDone = null;
        done.Tell(this);
    }

    /// <summary>It glides to a cell.</summary>
    public bool IsAutoScrolling() => isAutoScrolling;

    /// <summary>There is content beyond the view, and a horizontal list has left its start, or a vertical one is not at its end.</summary>
    public bool IsScrollInContent() => Find() && cells.Count > 0 && Hidden > 0 && scroll!.Position[Along] > 0.02f;

    /// <summary>The position of the scroll view at which a cell begins the view.</summary>
    public float GetNormalizedPositionForCell(int cellIndex, float offset) =>
        (uint)cellIndex >= (uint)cells.Count || !Find() || Hidden <= 0 ? iIsVertical : At(DistanceOf(cellIndex, offset));

    // ---- to a cell ----

    /// <summary>How much longer the content is than the view.</summary>
    float Hidden => content!.Size[Along] - viewSize[Along];

    /// <summary>The position of the scroll view so far behind the start.</summary>
    float At(float distance) => bIsVertical ? 1 - distance / Hidden : distance / Hidden;

    float DistanceOf(int cell, float offset) => Within(StartOf(cell) + (bIsVertical ? -offset : offset));

    float Within(float distance) => Calc.Clamp(distance, 0, Math.Max(0, Hidden));

    bool CanScroll => !isAnimDirty && !isLayoutDirty && Find();

    void ScrollTo(int cellIndex, float offset, bool isNew) {
        (bIsScrollToViewNew, iScrollOffset, cellIndexToScroll, keptAt) = (isNew, offset, Math.Min(Math.Max(cellIndex, 0), cells.Count - 1), null);
        isTargetNew = true;
        if (cells.Count == 0 || !CanScroll) return;
        scroll!.StopMovement();
        ScrollToTarget();
        UpdateArrows();
    }

    // Again after each layout: what was asked for stays in view while the list grows.
    void ScrollToTarget() {
        int target = Math.Min(cellIndexToScroll, cells.Count - 1);
        if (target < 0 || !CanScroll) return;
        isTargetNew = false;
        if (Hidden <= 0) return;
        if (target == 0) MoveTo(0);
        else if (target == cells.Count - 1) MoveTo(Hidden);
        else if (!bIsScrollToViewNew) MoveTo(DistanceOf(target, iScrollOffset));
        else if (keptAt is { } before) MoveTo(Within(StartOf(target) - before));
        else {
            float start = StartOf(target), from = start - contentSpace[Along], end = start + cells[target].size[Along], view = viewSize[Along], now = Distance;
            if (iScrollOffset != 0 || now > from || end > now + view) MoveTo(Within((now > from ? from : end > now + view ? end - view : now) + iScrollOffset));
            if (iScrollOffset != 0) keptAt = StartOf(target) - Distance;               // the offset counts once
        }
    }

    void Page(int way, int target) {
        if (!Find()) return;
        cellIndexToScroll = target;
        scroll!.StopMovement();
        if (Hidden > 0) MoveTo(Within(Distance + way * viewSize[Along]));
        UpdateArrows();
    }

    // The position of a long list is too coarse for its last units.
    void MoveTo(float distance) {
        if (MathF.Abs(distance - Distance) < 1e-3f) return;
        var position = scroll!.Position;
        position[Along] = At(distance);
        scroll.Position = position;
        Shift(distance - Distance);
        isContentDirty = true;
    }

    void StepScroll() {
        isChangeScroll |= scroll!.IsDragging;           // a short list is pulled without a new position
        if (isChangeScroll && !IsMoved) {
            isChangeScroll = false;
            stopScrollFunction.Each(one => one(), this);
        }
        if (!isAutoScrolling) return;
        autoScrollTime += Time.Delta;
        int target = Math.Min(autoScrollTarget, cells.Count - 1);
        float part = m_AutoScrollDuration > 0 ? Math.Min(autoScrollTime / m_AutoScrollDuration, 1) : 1, come = Calc.Clamp(m_AutoScrollCurve.At(part), 0, 1);
        // Its part of what is left: sizes become known on the way.
        if (target >= 0 && autoScrollPart < 1)
            MoveTo(Distance + (DistanceOf(target, autoScrollOffset) - Distance) * (come - autoScrollPart) / (1 - autoScrollPart));
        autoScrollPart = come;
        if (part < 1) return;
        ScrollToView(target, autoScrollOffset);
        StopAutoScroll();
    }

    // ---- what the scroll view tells ----

    void Listen() {
        SetActive(leftOrTopArrow, showArrow = false);
        SetActive(rightOrBottomArrow, showArrow2 = false);
        if (!Find()) return;
        scroll!.Moved.Add(OnMoved);
        scroll.PulledPast.Add(OnPulledPast);
        if (cells.Count > 0 && !isLayoutDirty) UpdateArrows();
    }

    void StopListening() {
        if (!scroll.Alive()) return;
        scroll.Moved.Remove(OnMoved);
        scroll.PulledPast.Remove(OnPulledPast);
    }

    bool IsMoved => scroll!.IsDragging || scroll.IsWheelScrolling || scroll.IsBarDragging;

    void ForgetTarget() => (iScrollOffset, cellIndexToScroll, isTargetNew) = (0, -1, false);

    // Whoever scrolls leaves the place that was asked for; not before the list was there, also under her hand.
    void Leave() { if (!isTargetNew) ForgetTarget(); }

    // Beyond its ends the scroll view has no new position, and tells of no movement.
    void Follow() {
        if (IsMoved) Leave();
        LookForCells();
    }

    void LookForCells() {
        var way = Vector2.Abs(Flat(content!.LocalPosition) - seenPlace);
        if (way.X > scrollBufferSize.X || way.Y > scrollBufferSize.Y) isContentDirty = true;
    }

    void OnMoved(Vector2 position) {
        if (!Find()) return;
        UpdateArrows();
        isChangeScroll |= IsMoved;
        LookForCells();
        if (!scroll!.IsDragging && !scroll.IsBarDragging && scroll.Velocity.LengthSquared() > 0.01f) isContentDirty = true;
    }

    void OnPulledPast(ScrollSide side) {
        if (side != ScrollSide.None) Leave();           // who hears of it may fill the list anew at once
        var call = side is ScrollSide.Left or ScrollSide.Up ? scrollToTopOrLeftFunc
            : side is ScrollSide.Right or ScrollSide.Down ? scrollToRightOrBottomFunc : null;
        call.Each(one => one(), this);
    }

    void UpdateArrows() {
        float at = scroll!.Position[Along];
        bool isLonger = Hidden > Tolerance;
        (showArrow, showArrow2) = (isLonger && (bIsVertical ? at < 1 : at > 0), isLonger && (bIsVertical ? at > 0 : at < 1));
        SetActive(leftOrTopArrow, showArrow);
        SetActive(rightOrBottomArrow, showArrow2);
    }

    static void SetActive(SceneObject? arrow, bool isShown) { if (arrow.Alive() && arrow.Active != isShown) arrow.Active = isShown; }
}
