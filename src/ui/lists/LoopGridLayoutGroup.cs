using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Shows any number of cells of one size on the content of a scroll view, with objects only for what is seen. Scripts make the cells
/// and fill them. For cells of different sizes take <see cref="LoopList"/>, for few that all exist <see cref="GridLayout"/>.
/// </summary>
public partial class LoopGridLayoutGroup : LayoutGroup, IRenewed {
    /// <summary>Where the first item stands.</summary>
    public enum Corner {
        /// <summary>At the top, on the left.</summary>
        UpperLeft,
        /// <summary>At the top, on the right.</summary>
        UpperRight,
        /// <summary>At the bottom, on the left.</summary>
        LowerLeft,
        /// <summary>At the bottom, on the right.</summary>
        LowerRight
    }

    /// <summary>Which way the items follow each other.</summary>
    public enum Axis {
        /// <summary>Row by row; it scrolls up and down.</summary>
        Horizontal,
        /// <summary>Column by column; it scrolls to the sides.</summary>
        Vertical
    }

    /// <summary>What decides how many cells stand in a line.</summary>
    public enum Constraint {
        /// <summary>As many as fit.</summary>
        Flexible,
        /// <summary>So many columns.</summary>
        FixedColumnCount,
        /// <summary>So many rows.</summary>
        FixedRowCount
    }

    struct Slot { public UIRect? Cell; public int Id; }

    const float exp = 0.0001f;

    [Stored] Vector2 m_CellSize = new(100), m_Spacing;
    [Stored] Corner m_StartCorner;
    [Stored] Axis m_StartAxis;
    [Stored] Constraint m_Constraint;
    [Stored] int m_ConstraintCount = 2, m_MaxVisiableRows = 2, m_MaxVisiableColumns = 2;
    [Stored] bool m_ExpendChildren, m_LockXYRate, m_UseSizeFilter;

    /// <summary>Shown while there is more before or after the view.</summary>
    [Stored] public SceneObject? m_TopArrow, m_BottomArrow;

    /// <summary>Gives the new cells to <see cref="SetChild"/>, and then calls <see cref="Active"/>.</summary>
    public CreateChildDelegate? CreateChildCallback;
    /// <summary>These cells are not needed any more.</summary>
    public DeleteChildDelegate? DeleteChildCallback;
    /// <summary>A cell shows an item from now on; the first is called before the second.</summary>
    public UpdateChildDelegate? ItemNeedUpdateCallback, UpdateChildCallback;
    /// <summary>It comes back from behind its start or end, at least one line away; or the wheel or a scroll bar asks for more there.</summary>
    public ScrollChangeDelegate? ScrollToTopCallback, ScrollToBottomCallback;

    readonly List<Slot> slots = [];                     // a ring of lines
    ScrollView? scrollRect;
    int itemCount, perLine = 1, lineCount, ringStart, firstLine, seenLine, pass;
    bool hasPool, bActive, isGame, isCleared, isPastEnd;
    bool growsByItself, isBehind;                       // the view has grown: nobody else knows that new cells are to be activated
    Vector2 seenPlace, seenView;

    /// <summary>The size of every cell.</summary>
    public Vector2 cellSize { get => m_CellSize; set => Set(ref m_CellSize, value); }
    /// <summary>Between columns and between rows.</summary>
    public Vector2 spacing { get => m_Spacing; set => Set(ref m_Spacing, value); }
    /// <summary>Where the first item stands.</summary>
    public Corner startCorner { get => m_StartCorner; set => Set(ref m_StartCorner, value); }
    /// <summary>Which way the items follow each other.</summary>
    public Axis startAxis { get => m_StartAxis; set => Set(ref m_StartAxis, value); }
    /// <summary>What decides how many cells stand in a line.</summary>
    public Constraint constraint { get => m_Constraint; set => Set(ref m_Constraint, value); }
    /// <summary>How many, when it is a fixed number.</summary>
    public int constraintCount { get => Math.Max(1, m_ConstraintCount); set => Set(ref m_ConstraintCount, Math.Max(1, value)); }
    /// <summary>The cells are stretched so that this number fills a line.</summary>
    public bool expendChildren { get => m_ExpendChildren; set => Set(ref m_ExpendChildren, value); }
    /// <summary>They keep their shape meanwhile.</summary>
    public bool lockXYRate { get => m_LockXYRate; set => Set(ref m_LockXYRate, value); }
    /// <summary>The scroll view is only as large as its items need, up to a number of rows and columns.</summary>
    public bool useSizeFilter { get => m_UseSizeFilter; set => Set(ref m_UseSizeFilter, value); }
    /// <summary>So many rows.</summary>
    public int MaxVisiableRows { get => Math.Max(1, m_MaxVisiableRows); set => Set(ref m_MaxVisiableRows, Math.Max(1, value)); }
    /// <summary>So many columns.</summary>
    public int MaxVisiableColumns { get => Math.Max(1, m_MaxVisiableColumns); set => Set(ref m_MaxVisiableColumns, Math.Max(1, value)); }

    /// <summary>1 at the top, 0 at the bottom.</summary>
    public float VerticalNormalizedPosition { get => scrollRect.Alive() ? scrollRect.Position.Y : 1; set => MoveTo(null, value); }
    /// <summary>0 at the left, 1 at the right.</summary>
    public float HorizontalNormalizedPosition { get => scrollRect.Alive() ? scrollRect.Position.X : 0; set => MoveTo(value, null); }

    /// <summary>How many items there are. More may need new cells; then <see cref="Active"/> has to follow.</summary>
    public int ItemCount {
        get => itemCount;
        set {
            value = Math.Max(0, value);
            if (value == itemCount && !isCleared) return;
            isCleared = growsByItself = false;
            if (value == 0) bActive = false;
            itemCount = value;
            Rebuild();
        }
    }

    /// <summary>A cell that was asked for, in its place counted from 0.</summary>
    public void SetChild(int id, UIRect? cell) {
        if ((uint)id >= (uint)slots.Count || !cell.Alive()) {
            Log.Error($"[LoopGrid] No cell {id} of {slots.Count} can be {cell?.Name ?? "nothing"}", this);
            return;
        }
        if (growsByItself) isBehind = true; else bActive = false;
        cell.SetAnchors(Vector2.UnitY, Vector2.UnitY);
        cell.Size = m_CellSize;
        slots[id] = new() { Cell = cell, Id = -1 };
        cell.SceneObject.Active = false;
        if (m_IsOpenLoopGridAnimation && !growsByItself) CellTriggers.ResetAll(cell.SceneObject, m_triggerType, true);
        else CellTriggers.FinishAll(cell.SceneObject, m_triggerType);
    }

    /// <summary>All cells are there: they show their items.</summary>
    public void Active() {
        bActive = true;
        Refresh();
        PlayPending();
    }

    /// <summary>Fills all cells again, and lets go of those that nobody needs.</summary>
    public void Refresh() {
        if (!hasPool) return;
        Trim();
        Show(anew: true);
        UpdateArrows();
    }

    /// <summary>Fills the cell of an item again, if it is seen.</summary>
    public void RefreshAt(int id) {
        for (int i = 0; i < slots.Count; i++) if (slots[i].Id == id && id >= 0) Fill(i, id);
    }

    /// <summary>Fills a cell again with the item that it shows.</summary>
    public void RefreshItem(UIRect? item) {
        for (int i = 0; i < slots.Count; i++) if (slots[i].Cell == item && item != null && slots[i].Id >= 0) { Fill(i, slots[i].Id); return; }
    }

    /// <summary>No items; the next number counts in any case.</summary>
    public void Clear() => (itemCount, isCleared) = (0, true);

    /// <summary>Brings the line of an item to the start of the view.</summary>
    public void ScrollTo(int childIndex) {
        if ((uint)childIndex >= (uint)itemCount || !scrollRect.Alive()) return;
        float length = Pitch * lineCount + Padding.Left * (1 - Along) + Padding.Right * (1 - Along) + (Padding.Top + Padding.Bottom) * Along;
        float hidden = length - View.Size[Along], part = hidden <= 0 ? 0 : Math.Min((Pitch * Visual(childIndex / perLine) + Before(Along)) / hidden, 1);
        if (Along == 0) scrollRect.StopMovement();
        scrollRect.Position = Along == 1 ? new(0, 1 - part) : new(part, 1);
    }

    /// <summary>To the upper left, and at rest.</summary>
    public void ResetScrollRectPosition() {
        if (!scrollRect.Alive()) return;
        scrollRect.StopMovement();
        scrollRect.Position = new(0, 1);
    }

    void MoveTo(float? x, float? y) { if (scrollRect.Alive()) scrollRect.Position = new(x ?? scrollRect.Position.X, y ?? scrollRect.Position.Y); }

    // ---- sizes ----

    int Along => m_StartAxis == Axis.Horizontal ? 1 : 0;
    float Pitch => m_CellSize[Along] + m_Spacing[Along];
    UIRect Own => (UIRect)Transform;
    UIRect View => scrollRect!.Viewport!;
    bool IsMirrored(int axis) => axis == 0 ? (int)m_StartCorner % 2 == 1 : (int)m_StartCorner / 2 == 1;
    int Visual(int line) => IsMirrored(Along) ? lineCount - 1 - line : line;
    float Before(int axis) => axis == 0 ? Padding.Left : Padding.Top;
    float Both(int axis) => axis == 0 ? Padding.Left + Padding.Right : Padding.Top + Padding.Bottom;
    float Needed(int axis, int cells) => (m_CellSize[axis] + m_Spacing[axis]) * cells - m_Spacing[axis] + Both(axis);

    // A bar that lies over the content takes its room.
    float BarSize(int axis) => (axis == 0 ? scrollRect?.VerticalBar : scrollRect?.HorizontalBar) is { Handle: { } handle } ? handle.Size[axis] : 0;

    void Rebuild() {
        if (!FindScroll()) return;
        FilterSize(itemCount);
        SizeContent();
        seenView = View.Size;
        isPastEnd &= seenLine > EndLine;                // there may be more now
        FindPool();
        Trim();
        int before = pass;
        BuildPool();
        if (pass == before) Show(anew: true);           // else scripts have activated the new cells already
        UpdateArrows();
    }

    void FilterSize(int items) {
        if (!FindScroll()) return;
        int along = Along, across = 1 - along;
        if (m_ExpendChildren && m_CellSize[across] > 0) {
            float wanted = (Own.Size[across] - Both(across) - BarSize(across) - m_Spacing[across] - exp) / constraintCount - m_Spacing[across];
            if (wanted > 0) {
                float factor = wanted / m_CellSize[across];
                if (m_LockXYRate) m_CellSize[along] *= factor;
                m_CellSize[across] = wanted;
            }
        }
        if (!m_UseSizeFilter) return;
        int inLine = along == 1 ? MaxVisiableColumns : MaxVisiableRows, lines = (items + inLine - 1) / inLine;
        int shown = Math.Min(lines, along == 1 ? MaxVisiableRows : MaxVisiableColumns);
        Vector2 view = default, all = default;
        view[across] = all[across] = Needed(across, Math.Min(items, inLine));
        (view[along], all[along]) = (Needed(along, shown), Needed(along, lines));
        ((UIRect)scrollRect!.Transform).Size = view + new Vector2(0.01f);
        Own.Size = all + new Vector2(0.01f);
        var hidden = (all - view) * new Vector2(IsMirrored(0) ? -1 : 0, IsMirrored(1) ? 1 : 0);
        Own.LocalPosition = along == 1 ? new(0, hidden.Y, 0) : new(hidden.X, 0, 0);
    }

    void SizeContent() {
        int along = Along, across = 1 - along;
        float each = m_CellSize[across] + m_Spacing[across], room = Own.Size[across] - Both(across) - BarSize(across) + m_Spacing[across] + 0.01f;
        perLine = Math.Max(1, m_Constraint != Constraint.Flexible ? constraintCount : each > 0 ? (int)Math.Min(room / each, 1e6f) : 1);
        lineCount = (itemCount + perLine - 1) / perLine;
        var size = Own.Size;
        size[along] = Math.Max(lineCount > 0 ? Needed(along, lineCount) : 0, along == 1 ? View.Size.Y : 0);
        if (Vector2.DistanceSquared(size, Own.Size) > 1e-4f) Own.Size = size;
        if (scrollRect!.IsDragging || Pitch <= 0) return;
        // A list that has become shorter is seen at its end, not beyond it.
        float beyond = Distance - Math.Max(0, size[along] - View.Size[along]);
        if (beyond > 0.5f) scrollRect.Shift(along == 1 ? new(0, -beyond) : new(beyond, 0));
    }

    // ---- cells ----

    int RingLines => slots.Count / perLine;

    int VisibleLines =>
        Pitch <= 0 ? 1 : (int)MathF.Round(View.Size[Along] / Pitch + 0.5f, Along == 1 ? MidpointRounding.AwayFromZero : MidpointRounding.ToEven);

    int Rounded => lineCount * perLine;

    // Scripts no longer know cells that they have destroyed.
    void FindPool() {
        hasPool = hasPool && slots.Exists(static slot => slot.Cell.Alive() && slot.Cell.SceneObject.Stays());
        if (!hasPool) slots.Clear();
    }

    void BuildPool() {
        FindPool();
        int old = slots.Count, wanted = Math.Min((VisibleLines + 1) * perLine, Rounded);
        if (hasPool && old >= wanted) return;
        hasPool = true;
        while (slots.Count < wanted) slots.Add(new() { Id = -1 });
        (CreateChildCallback ?? throw new InvalidOperationException("A grid needs its CreateChildCallback before items"))(old + 1, wanted);
    }

    void Trim() {
        int keep = Rounded, old = slots.Count;
        if (!hasPool || keep >= old) return;
        pass++;
        slots.RemoveRange(keep, old - keep);
        (DeleteChildCallback ?? throw new InvalidOperationException("A grid needs its DeleteChildCallback before items"))(keep, old - 1);
    }

    // Fills what has come into view, or everything.
    void Show(bool anew) {
        int ring = RingLines, start = Math.Max(0, StartLine);
        if (!bActive || ring == 0) return;
        int moved = start - firstLine, now = ++pass;
        if (!anew && moved == 0) return;
        if (anew) (isBehind, seenPlace) = (false, new(float.NaN));      // it may still be scrolled in this frame, also back
        int from = firstLine + ring, to = start + ring;                 // scrolled on
        if (anew || Math.Abs(moved) >= ring) {
            (ringStart, from) = (0, start);
            for (int i = ring * perLine; i < slots.Count; i++) Hide(i);
        } else {
            ringStart = (ringStart + moved + ring) % ring;
            if (moved < 0) (from, to) = (start, firstLine);
        }
        firstLine = start;
        for (int line = from; line < to; line++)
            for (int i = 0; i < perLine; i++) {
                int slot = (ringStart + line - start) % ring * perLine + i;
                if (line < lineCount) Fill(slot, Visual(line) * perLine + i); else Hide(slot);
                if (pass != now) return;                // the callback has changed the grid
            }
    }

    void Hide(int slot) {
        if (slots[slot].Cell.Alive()) slots[slot].Cell!.SceneObject.Active = false;
        slots[slot] = slots[slot] with { Id = -1 };
    }

    void Fill(int slot, int id) {
        var cell = slots[slot].Cell;
        if (!cell.Alive()) return;
        slots[slot] = slots[slot] with { Id = id };
        int along = Along, across = 1 - along, inLine = id % perLine;
        Vector2 place = default;
        place[along] = Visual(id / perLine);
        place[across] = IsMirrored(across) ? perLine - 1 - inLine : inLine;
        var at = new Vector2(cell.Pivot.X, 1 - cell.Pivot.Y) * m_CellSize + new Vector2(Padding.Left, Padding.Top) + (m_CellSize + m_Spacing) * place;
        if (IsMirrored(across) && itemCount < perLine) at[across] -= (m_CellSize[across] + m_Spacing[across]) * (perLine - itemCount) / 2;
        if (cell.Size != m_CellSize) cell.Size = m_CellSize;
        cell.AnchoredPosition = at with { Y = -at.Y };
        if (id < itemCount) {
            Tell(ItemNeedUpdateCallback, slot, id, place);
            Tell(UpdateChildCallback, slot, id, place);
        }
        if (cell.Alive()) cell.SceneObject.Active = id < itemCount;
    }

    void Tell(UpdateChildDelegate? call, int slot, int id, Vector2 place) =>
        call.Each((slot, id, place), static (one, cell) => one(cell.slot, cell.id, (int)cell.place.Y, (int)cell.place.X), this);

    // ---- scrolling ----

    /// <summary>How far the view begins behind the start of the content.</summary>
    float Distance {
        get {
            UIRect own = Own, view = View;
            return Along == 1 ? own.LocalPosition.Y - (1 - view.Pivot.Y) * view.Size.Y + (1 - own.Pivot.Y) * own.Size.Y
                : -(own.LocalPosition.X + view.Pivot.X * view.Size.X - own.Pivot.X * own.Size.X);
        }
    }

    int StartLine => Pitch <= 0 ? 0 : (int)((Distance - Before(Along)) / Pitch);

    void OnScrolled() {
        TellEnds();
        Show(anew: false);
        UpdateArrows();
    }

    // At rest at its end the first line in view is this one, or by rounding the one before.
    int EndLine => Pitch <= 0 ? 0 : (int)((Math.Max(0, Own.Size[Along] - View.Size[Along]) - Before(Along)) / Pitch + exp);

    void TellEnds() {
        int line = StartLine, last = seenLine;
        if (line == last) return;
        bool wasPastEnd = isPastEnd;
        (seenLine, isPastEnd) = (line, line > EndLine);
        if (line == 0 && last < 0) ScrollToTopCallback.Each(one => one(), this);
        if (wasPastEnd && !isPastEnd) ScrollToBottomCallback.Each(one => one(), this);
    }

    // Wheel and scroll bar never lead behind an end.
    void OnPulledPast(ScrollSide side) {
        float hidden = Math.Max(0, Own.Size[Along] - View.Size[Along]), distance = Distance;
        if (distance < -1 || distance > hidden + 1) return;
        var call = side is ScrollSide.Left or ScrollSide.Up ? ScrollToTopCallback : side is ScrollSide.Right or ScrollSide.Down ? ScrollToBottomCallback : null;
        call.Each(one => one(), this);
    }

    void UpdateArrows() {
        if (!scrollRect.Alive()) return;
        float at = scrollRect.Position[Along];
        bool isLonger = Own.Size[Along] > View.Size[Along] + 0.5f;
        SetActive(m_TopArrow, isLonger && (Along == 1 ? at < 1 : at > 0));
        SetActive(m_BottomArrow, isLonger && (Along == 1 ? at > 0 : at < 1));
    }

    static void SetActive(SceneObject? arrow, bool isShown) { if (arrow.Alive() && arrow.Active != isShown) arrow.Active = isShown; }

    // ---- life ----

    bool FindScroll() {
        if (scrollRect.Alive()) return true;
        scrollRect = Transform.Parent?.Parent?.SceneObject.Get<ScrollView>();
        return scrollRect != null;
    }

    // The cells belong to the scripts that made them, and may be elsewhere by now.
    void IRenewed.Renew() {
        slots.Clear();
        (itemCount, ringStart, firstLine, seenLine, asked) = (0, 0, 0, 0, null);
        hasPool = bActive = isCleared = growsByItself = isBehind = isPlayAnima = isPastEnd = false;
    }

    /// <inheritdoc/>
    protected override void OnCreated() {
        if (!FindScroll()) Log.Error($"LoopLayoutGroup Component must add to ScrollView content. Error Object: {Name}", this);
        else if (scrollRect!.Content == null) Log.Error($"ScrollView content not set. Error Object: {scrollRect.Name}", this);
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        base.OnEnabled();
        if (FindScroll()) scrollRect!.PulledPast.Add(OnPulledPast);
        SetActive(m_TopArrow, false);
        SetActive(m_BottomArrow, false);
        if (hasPool) UpdateArrows();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        base.OnDisabled();
        if (scrollRect.Alive()) scrollRect.PulledPast.Remove(OnPulledPast);
    }

    /// <inheritdoc/>
    protected override void OnStart() {
        isGame = true;
        if (itemCount == 0) FilterSize(itemCount);
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (!FindScroll()) return;
        if (hasPool && View.Size != seenView) {
            growsByItself = bActive;
            Rebuild();
        }
        if (isBehind) Show(anew: true);
        var place = new Vector2(Own.LocalPosition.X, Own.LocalPosition.Y);
        if (place != seenPlace) {
            seenPlace = place;
            OnScrolled();
        }
        StepAnimation();
    }
}
