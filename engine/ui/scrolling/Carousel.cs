using Engine.Scenes;

namespace Engine.UI;

/// <summary>A cell of a carousel that moves by itself; others go from the left edge to the right one.</summary>
public interface ICarouselCell {
    /// <summary>Where it stands across the view, 0 to 1.</summary>
    void OnPosition(float position);
}

/// <summary>Cells that are placed by one position, which snaps to an item. The item stands in the middle of the view.</summary>
public partial class Carousel : Component, IPointerDrag, IRenewed {
    const float SnapSeconds = 0.35f, LookAhead = 0.12f, SpeedSeconds = 0.04f;

    readonly List<Transform> cells = [];
    readonly List<int> items = [];                      // that each cell shows, -1 for none
    float position, speed, from, time, duration, grip, seen;
    int count, target = -1;
    PointerEvent? drag;
    bool isPlacing, wantsPlace;

    /// <summary>Its copies are the cells.</summary>
    [Stored] public SceneObject? CellTemplate { get; set; }
    /// <summary>From one item to the next, as a fraction of the view.</summary>
    [Stored] public float CellInterval { get; set { field = Math.Max(0.01f, value); if (Stamp != 0) Place(); } } = 0.2f;

    /// <summary>How many items there are.</summary>
    public int Count {
        get => count;
        set {
            count = Math.Max(0, value);
            if (position > count - 1 || target >= count) { target = -1; Position = Math.Max(0, count - 1); }
            if (count == 0) SelectedItem = -1;
            Refresh();
        }
    }

    /// <summary>In items: 2 when the third one stands in the middle. What is no number counts as the start.</summary>
    public float Position {
        get => position;
        set {
            if (!float.IsFinite(value)) value = 0;
            if (position == value) return;
            position = value;
            if (Stamp != 0) Place();
            Moved.Raise(value);
            if (drag == null && target < 0) Select((int)MathF.Round(value));
        }
    }

    /// <summary>The new position.</summary>
    [Stored] public UIEvent<float> Moved { get; } = new();
    /// <summary>The item that it snaps to, -1 before there is one.</summary>
    public int SelectedItem { get; private set; } = -1;
    /// <summary>None is, until one is selected: that is told, whichever it is.</summary>
    public void ForgetSelected() => SelectedItem = -1;
    /// <summary>Another item is selected; told when it is known to which one it snaps.</summary>
    [Stored] public UIEvent<int> Selected { get; } = new();

    /// <summary>A cell was made; the number of cells with it.</summary>
    public Action<Transform, int>? CellMade { get; set; }
    /// <summary>A cell shows an item from now on.</summary>
    public Action<Transform, int>? CellFilled { get; set; }
    /// <summary>All that were made.</summary>
    public IReadOnlyList<Transform> Cells => cells;

    /// <summary>Fills all cells anew.</summary>
    public void Refresh() {
        for (int i = 0; i < items.Count; i++) items[i] = -1;
        if (Stamp != 0) Place();
    }

    /// <summary>Destroys all cells.</summary>
    public void ClearCells() {
        foreach (var cell in cells) if (cell.Alive()) cell.SceneObject.Destroy();
        cells.Clear();
        items.Clear();
    }

    /// <summary>Moves to an item, slowing down.</summary>
    public void ScrollTo(int index, float seconds = SnapSeconds) {
        if ((uint)index >= (uint)count) return;
        (target, from, time, duration) = (index, position, 0, seconds);
        if (seconds <= 0) Arrive();
        Select(index);
    }

    /// <inheritdoc/>
    public virtual void OnPotentialDrag(PointerEvent e) { }

    /// <inheritdoc/>
    public virtual void OnBeginDrag(PointerEvent e) {
        if (e.Button != PointerButton.Left || drag != null || !EnabledInTree || PointAt(e) is not { } at) return;
        (drag, grip, target, speed, seen) = (e, at + position, -1, 0, position);
    }

    /// <inheritdoc/>
    public virtual void OnDrag(PointerEvent e) {
        if (drag != e || PointAt(e) is not { } at) return;
        float wanted = grip - at, held = Calc.Clamp(wanted, 0, Math.Max(0, count - 1));
        Position = held + (wanted - held) / 2;          // past an end it follows at half the speed
    }

    /// <inheritdoc/>
    public virtual void OnEndDrag(PointerEvent e) {
        if (drag != e) return;
        drag = null;
        if (count > 0) ScrollTo(Math.Clamp((int)MathF.Round(position + speed * LookAhead), 0, count - 1)); else Position = 0;
    }

    // In items along the view.
    float? PointAt(PointerEvent e) {
        var view = (UIRect)Transform;
        return view.FromScreen(e.Position, e.PressCamera) is { } at && view.Size.X > 0 ? at.X / (view.Size.X * CellInterval) : null;
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (wantsPlace) Place();
        float delta = Time.RealDelta;
        if (drag != null) {
            if (delta > 0) speed += ((position - seen) / delta - speed) * (1 - MathF.Exp(-delta / SpeedSeconds));
            seen = position;
        } else if (target >= 0) {
            time += delta;
            if (time >= duration) { Arrive(); return; }
            float left = 1 - time / duration;
            Position = from + (target - from) * (1 - left * left * left);
        }
    }

    void Arrive() {
        float end = target;
        target = -1;
        Position = end;
    }

    void Select(int index) {
        if (index == SelectedItem || (uint)index >= (uint)count) return;
        SelectedItem = index;
        Selected.Raise(index);
    }

    // ---- cells ----

    // Whoever makes or fills a cell may change the carousel meanwhile. That is followed when all cells stand, and in the next frame if it never ends.
    void Place() {
        wantsPlace = true;
        if (isPlacing) return;
        isPlacing = true;
        try {
            for (int round = 0; wantsPlace && round < 3; round++) {
                wantsPlace = false;
                PlaceCells();
            }
        } finally { isPlacing = false; }
    }

    void PlaceCells() {
        if (!CellTemplate.Alive()) return;
        int half = (int)MathF.Ceiling(0.5f / CellInterval), wanted = count == 0 ? 0 : 2 * half + 1;
        for (int missing = wanted - cells.Count; missing > 0; missing--) Make();
        int middle = (int)MathF.Round(position);
        for (int c = 0; c < cells.Count; c++) {
            var cell = cells[c];
            if (!cell.Alive()) continue;
            // Each item has its own cell among so many neighbours.
            int item = middle - half + (((c - middle + half) % cells.Count) + cells.Count) % cells.Count;
            float at = (item - position) * CellInterval + 0.5f;
            var mover = cell.SceneObject.Get<ICarouselCell>();
            float beyond = mover == null ? CellInterval / 2 : 0;        // so that it leaves the view as a whole
            bool isSeen = (uint)item < (uint)count && at >= -beyond && at <= 1 + beyond;
            if (cell.SceneObject.Active != isSeen) cell.SceneObject.Active = isSeen;
            if (!isSeen || c >= items.Count) continue;
            if (items[c] != item) {
                items[c] = item;
                CellFilled.Tell(cell, item, this);
            }
            if (mover != null) mover.OnPosition(at); else Put(cell, at);
        }
    }

    static void Put(Transform cell, float at) {
        if (cell is not UIRect rect) return;
        rect.SetAnchors(rect.AnchorMin with { X = at }, rect.AnchorMax with { X = at });
        rect.AnchoredPosition = rect.AnchoredPosition with { X = 0 };
    }

    void Make() {
        var made = CellTemplate!.Copy(Transform, startInactive: true).Transform;
        cells.Add(made);
        items.Add(-1);
        CellMade.Tell(made, cells.Count);
    }

    // ---- life ----

    void IRenewed.Renew() {
        ClearCells();
        (count, position, target, SelectedItem) = (0, 0, -1, -1);
    }

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() => Place();

    /// <inheritdoc/>
    protected override void OnDisabled() {
        if (drag != null) OnEndDrag(drag);
        if (target >= 0) Arrive();
    }
}
