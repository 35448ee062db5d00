using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Shows any number of cells, also of different sizes, with children only for what is seen. Scripts own data and children: the list asks for
/// a child, places it, and gives it back. For cells of one size take <see cref="LoopGridLayoutGroup"/>, in C# <see cref="CellScrollView"/>.
/// </summary>
public partial class LoopList : Component, IRenewed {
    /// <summary>The way it scrolls.</summary>
    public enum EDirection {
        /// <summary>To the sides; cells wrap into columns.</summary>
        Horizontal,
        /// <summary>Up and down; cells wrap into rows.</summary>
        Vertical
    }

    /// <summary>Where something stands that is smaller than its place.</summary>
    public enum EAlign {
        /// <summary>At the left or top.</summary>
        LeftOrTop,
        /// <summary>In the middle.</summary>
        Center,
        /// <summary>At the right or bottom.</summary>
        RightOrBottom
    }

    /// <summary>
    /// One item of the data. Places count from the upper left corner of the content, downward is negative; that of a cell without a child may be old.
    /// </summary>
    public sealed class CellInfo(int childIndex, Vector2 size, Vector2 pos) {
        /// <summary>The child that shows it, -1 for none.</summary>
        public int childIndex = childIndex;
        /// <summary>Its size, and its upper left corner.</summary>
        public Vector2 size = size, pos = pos;
    }

    const int MostRounds = 4;                           // in a frame, while sizes still change

    /// <summary>The way it scrolls.</summary>
    [Stored] public EDirection direction = EDirection.Vertical;
    /// <summary>Where content stands that is smaller than the view; and the last line, when it is not full.</summary>
    [Stored] public EAlign horizontalAlign, verticalAlign, lastChildAlign;
    /// <summary>Free space around the cells.</summary>
    [Stored] public float top, bottom, left, right;
    /// <summary>The list sets the size of its children across the scroll axis, so that so many fill a line.</summary>
    [Stored] public bool bOpenCtrlCellSize;
    /// <summary>How many.</summary>
    [Stored] public int iCtrlSizeCount = 1;
    /// <summary>Later cells are drawn over earlier ones.</summary>
    [Stored] public bool PostRender = true;
    /// <summary>Full lines are spread over the view.</summary>
    [Stored] public bool AdaptiveInterval;
    /// <summary>Between columns and between rows.</summary>
    [Stored] public Vector2 contentSpace;
    /// <summary>How large a cell counts until it was seen.</summary>
    [Stored] public Vector2 defaultSize = new(200);
    /// <summary>The list itself is as long, or as broad, as its content.</summary>
    [Stored] public bool dynamicWidthOrHeight, dynamicOtherWdOrHg;
    /// <summary>Between these limits.</summary>
    [Stored] public Vector2 widthOrHeightRange;
    /// <summary>For the template; the list doesn't read it.</summary>
    [Stored] public Vector2 otherWidthOrHeightRange;
    /// <summary>Rectangles whose heights are taken as limits instead.</summary>
    [Stored] public UIRect? transMinHeight, transMaxHeight;
    /// <summary>Cells are kept so far beyond the view.</summary>
    [Stored] public Vector2 scrollBufferSize = new(300);
    /// <summary>Shown while there is more before or after the view.</summary>
    [Stored] public SceneObject? leftOrTopArrow, rightOrBottomArrow;
    /// <summary>For the template; the list doesn't read it.</summary>
    [Stored] public SceneObject? kContentItem;

    /// <summary>Gives the child for a cell.</summary>
    public RenderFunc? renderFunc;
    /// <summary>The child of a cell is free again; gets the number of the cell.</summary>
    public RecoverFunc? recoverFunc;
    /// <summary>After each new choice of the shown cells.</summary>
    public AfterContentUpdateFunc? afterContentUpdateFunc;

    readonly List<CellInfo> cells = [];
    bool isLayoutDirty, isContentDirty, isWorking;
    ScrollView? scroll;
    UIRect? viewport, content;
    bool isScrollEnabled = true;                        // by the template
    Vector2 viewSize, seenViewport;

    /// <summary>It scrolls to the sides.</summary>
    public bool isHorizontal => direction == EDirection.Horizontal;
    /// <summary>It scrolls up and down.</summary>
    public bool bIsVertical => direction == EDirection.Vertical;
    /// <summary>1 when it scrolls up and down, else 0.</summary>
    public int iIsVertical => bIsVertical ? 1 : 0;
    /// <summary>1 when it scrolls to the sides, else 0.</summary>
    public int iIsHorizontal => 1 - iIsVertical;

    /// <summary>How many cells there are from now on. All children are given back and asked for anew.</summary>
    public void SetItemNum(int itemNum) {
        Find();
        itemNum = Math.Max(0, itemNum);
        int old = cells.Count;
        if (itemNum < old && (isAnimDirty || isAnimFinishing)) FinishAnim(false);
        for (int i = 0; i < cells.Count; i++) Release(i);
        ForgetRange();
        isCompleteAllLoad = itemNum > 0 && (old >= itemNum || slots.Count >= itemNum);
        if (itemNum < cells.Count) cells.RemoveRange(itemNum, cells.Count - itemNum);
        while (cells.Count < itemNum) cells.Add(new(-1, defaultSize, default));
        isLayoutDirty = true;
        PlayPending();
    }

    /// <summary>No cells and no children; these stay where they are, and belong to the scripts.</summary>
    public void Clear() {
        SetItemNum(0);
        ForgetTarget();
        foreach (var slot in slots) if (slot.Rect.Alive()) slot.Rect.SceneObject.Get<LoopListCell>()?.Clear();
        slots.Clear();
    }

    /// <summary>Where content stands that is lower than the view; seen at once.</summary>
    public void SetVerticalAlign(int align) {
        if ((int)verticalAlign == align) return;
        (verticalAlign, isLayoutDirty) = ((EAlign)align, true);
        Refresh();
    }

    /// <summary>The layout is worked out anew in this frame.</summary>
    public void SetLayoutDirty() => isLayoutDirty = true;

    /// <summary>The scroll view follows the direction.</summary>
    public void RefreshDirection() {
        if (SceneObject.Get<ScrollView>() is { } view) (view.Horizontal, view.Vertical) = (isHorizontal, bIsVertical);
    }

    // ---- questions ----

    /// <summary>How many cells of the default size stand in a line.</summary>
    public int GetItemRowCount() => CountOf(1 - Along, roundsUp: false);

    /// <summary>How many cells of the default size fill the list.</summary>
    public int GetItemNeedCount() => GetItemRowCount() * CountOf(Along, roundsUp: true);

    /// <summary>The size of the list without what is left beside its whole cells.</summary>
    public Vector2 GetSuitableSize() {
        var size = ((UIRect)Transform).Size;
        int across = 1 - Along;
        size[across] = Near(across) + (defaultSize[across] + contentSpace[across]) * GetItemRowCount() - contentSpace[across] + Far(across);
        return size;
    }

    /// <summary>The size of what is seen.</summary>
    public Vector2 GetViewPortSize() => Find() ? viewport!.Size : default;

    /// <summary>The first cell in view.</summary>
    public int GetFirstItemIndex() {
        if (cells.Count == 0 || !Find()) return 0;
        float from = Distance, to = from + viewSize[Along];
        for (int i = contentIndexBegin; i <= contentIndexEnd; i++) if (IsBetween(i, from, to)) return i;
        return 0;
    }

    /// <summary>The last cell in view; the number of cells when there is none.</summary>
    public int GetEndItemIndex() {
        if (cells.Count == 0 || !Find()) return 0;
        float from = Distance, to = from + viewSize[Along];
        for (int i = contentIndexEnd; i >= contentIndexBegin; i--) if (IsBetween(i, from, to)) return i;
        return cells.Count;
    }

    /// <summary>Where a cell begins in the view: 1 at the top to 0 at the bottom, or 0 at the left to 1 at the right.</summary>
    public float GetViewPortPercent(int cellIndex) {
        if ((uint)cellIndex >= (uint)cells.Count || !Find()) return 0;
        float length = viewport!.Size[Along], at = StartOf(cellIndex) - Distance;
        return length <= 0 ? 0 : bIsVertical ? 1 - at / length : at / length;
    }

    /// <summary>The last cell that begins at or before a line so far behind the start of the view; -1 when none does.</summary>
    public int GetItemBelowViewport(float pixelOffset) {
        if (cells.Count == 0 || !Find()) return -1;
        int line = LastLine(Distance + pixelOffset, includesEnd: true);
        return line < 0 ? -1 : Math.Min(EndOfLine(line), cells.Count) - 1;         // the lines are those of the last layout
    }

    /// <summary>Whether two stretches overlap.</summary>
    public bool InRange(float minPos, float maxPos, float minRange, float maxRange) => minPos < maxRange && maxPos > minRange;

    int CountOf(int axis, bool roundsUp) {
        float each = contentSpace[axis] + defaultSize[axis], count = (((UIRect)Transform).Size[axis] + contentSpace[axis] - Near(axis) - Far(axis)) / each;
        return each <= 0 ? 1 : Math.Max(1, (int)(roundsUp ? MathF.Ceiling(count) : MathF.Floor(count)));
    }

    // ---- places ----

    int Along => bIsVertical ? 1 : 0;
    float Near(int axis) => axis == 0 ? left : top;
    float Far(int axis) => axis == 0 ? right : bottom;

    /// <summary>How far the view begins behind the start of the content.</summary>
    float Distance => bIsVertical ? content!.LocalPosition.Y : -content!.LocalPosition.X;

    float StartOf(int cell) => LineOf(cell) is >= 0 and var line ? lines[line].Start : 0;

    Vector2 PlaceOf(int cell) => bIsVertical ? cells[cell].pos with { Y = -StartOf(cell) } : cells[cell].pos with { X = StartOf(cell) };

    bool IsBetween(int cell, float from, float to) {
        float start = StartOf(cell);
        return InRange(start, start + cells[cell].size[Along], from, to);
    }

    // ---- life ----

    // Scripts may fill a list that has never been active.
    bool Find() {
        if (viewport.Alive() && content.Alive()) return true;
        scroll = SceneObject.Get<ScrollView>();
        (viewport, content) = (scroll?.Viewport, scroll?.Content);
        if (content == null) return false;
        isScrollEnabled = scroll!.Enabled;
        RefreshDirection();
        return true;
    }

    // The children belong to the scripts that made them, and may be elsewhere by now.
    void IRenewed.Renew() {
        cells.Clear();
        slots.Clear();
        lines.Clear();
        stretched.Clear();
        ForgetRange();
        ForgetTarget();
        (isLayoutDirty, enableFrameLoading, maxRenderPerFrame, held) = (false, false, 3, -1);
        isAnimDirty = isAnimFinishing = isCompleteAllLoad = false;
        (viewSize, seenViewport, currentPlayType, nextAnimTime) = (default, default, CommonTriggerType.Custom1, 0);
    }

    /// <inheritdoc/>
    protected override void OnCreated() => Find();

    /// <inheritdoc/>
    protected override void OnEnabled() {
        Listen();
        BeginEntry();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        StopAutoScroll();
        StopListening();
        EndEntry();
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (!Find()) return;
        var size = viewport!.Size;
        if (MathF.Abs(size.X - seenViewport.X) > 0.01f || MathF.Abs(size.Y - seenViewport.Y) > 0.01f) {
            (seenViewport, isLayoutDirty) = (size, true);
            RefreshPrefabSize();
        }
        Follow();
        Refresh();
        PlayPending();
        StepScroll();
        StepEntry();
    }

    // Children may have other sizes than their cells, and scripts may change the list while they give them: it is right in the same frame.
    void Refresh() {
        if (isWorking || !Find()) return;
        isWorking = true;
        Hold();
        try {
            if (isLayoutDirty) Layout();
            if (enableFrameLoading) {
                LoadSome();
                if (isLayoutDirty || stretched.Count > 0) Layout();
            } else for (int round = 0; round < MostRounds && isContentDirty; round++) {
                UpdateContent();
                if (isLayoutDirty || stretched.Count > 0) Layout();
            }
        } finally { isWorking = false; }
    }
}
