using Engine.Scenes;

namespace Engine.UI;

/// <summary>Gives a list its cells, and fills them.</summary>
public interface ICellSource {
    /// <summary>A cell for an item, also an inactive one; none ends the list here.</summary>
    SceneObject? Take(int index);
    /// <summary>The cell is not needed any more.</summary>
    void Return(Transform cell);
    /// <summary>The cell shows this item from now on.</summary>
    void Fill(Transform cell, int index);
}

/// <summary>
/// A virtualised list: a column (or a row, if it does not scroll up and down) that takes, places and activates only the cells in view.
/// Cells may differ in size: as long as nobody has seen them, they count as long as the others on average.
/// </summary>
public partial class CellScrollView : ScrollView {
    struct Cell { public UIRect Rect; public float Start, Length; }

    [Flags]
    enum Work { None = 0, Clear = 1, FillFromStart = 2, FillFromEnd = 4, Refresh = 8, Follow = 16, Fit = 32 }

    readonly List<Cell> cells = [];
    int first;                                          // the item of the first cell
    float lengths, averageOf;
    int count, border;
    bool isWorking, isTelling;
    Work asked;
    int askedItem;                                      // for the fills
    Action? atTop, atBottom, between;
    int goal = -1;
    float scrollSpeed, secondsLeft;

    /// <summary>Gives the cells.</summary>
    public ICellSource? Source { get; set; }

    /// <summary>How many items there are. Counts from the next fill or refresh on.</summary>
    public int Count { get => count; set => count = Math.Max(0, value); }

    /// <summary>Shows an item at the start of the view, and those after it.</summary>
    public void FillFromStart(int index = 0) => Do(Work.FillFromStart, index);

    /// <summary>Shows an item at the end of the view, counted from the last one, and those before it.</summary>
    public void FillFromEnd(int last = 0) => Do(Work.FillFromEnd, last);

    /// <summary>Fills all shown cells again, and follows a new number of items.</summary>
    public void Refresh() => Do(Work.Refresh);

    /// <summary>Gives all cells back. There are no items until somebody says how many.</summary>
    public void ClearCells() {
        count = 0;
        Do(Work.Clear);
    }

    /// <summary>Moves until an item is at the start of the view, so many units a second.</summary>
    public void ScrollTo(int index, float speed) => Go(index, speed, 0);

    /// <summary>Moves until an item is at the start of the view, in so many seconds.</summary>
    public void ScrollWithin(int index, float seconds) => Go(index, 0, Math.Max(0.001f, seconds));

    /// <summary>Called on arriving at the start or the end, and on leaving both. A call that fills the list anew isn't told of the same place again.</summary>
    public void OnBorder(Action? top, Action? bottom, Action? centre) => (atTop, atBottom, between, border) = (top, bottom, centre, 0);

    /// <inheritdoc/>
    protected override void MoveContent(Vector2 anchoredPosition) {
        base.MoveContent(anchoredPosition);
        Do(Work.Follow);
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        if (asked != Work.None) Do(Work.None);
        if (goal >= 0) Travel(Time.RealDelta);
        base.OnLateUpdate();
    }

    private protected override void OnSizes() {
        Do(Work.Fit);
        base.OnSizes();
    }

    // ---- filling ----

    // Whoever gives and fills the cells may ask for something else meanwhile. That comes when the present work is through,
    // and what never comes to an end goes on in the next frame.
    void Do(Work work, int item = 0) {
        if (work is Work.FillFromStart or Work.FillFromEnd) askedItem = item;
        asked = work is Work.None or >= Work.Refresh ? asked | work : work;         // the others begin anew
        if (isWorking) return;
        bool tells = false;
        isWorking = true;
        try {
            for (int round = 0; asked != Work.None && round < 3; round++) {
                var now = asked;
                asked = Work.None;
                if ((now & Work.Clear) != 0) Clear();
                if ((now & Work.FillFromStart) != 0) tells |= FillFrom(askedItem, atEnd: false);
                if ((now & Work.FillFromEnd) != 0) tells |= FillFrom(count - 1 - askedItem, atEnd: true);
                if ((now & Work.Refresh) != 0) tells |= FillAgain();
                if ((now & (Work.Follow | Work.Fit)) != 0) FillView();
                tells |= (now & Work.Follow) != 0 || now == Work.Fit && border != 0;
            }
        } finally { isWorking = false; }
        if (tells) TellBorder();
    }

    void Clear() {
        for (int i = cells.Count - 1; i >= 0; i--) Drop(i);
        goal = -1;
    }

    bool FillAgain() {
        if (Source == null || Content == null) return false;
        DropDead();
        while (cells.Count > 0 && first + cells.Count > count) Drop(cells.Count - 1);
        float at = cells.Count > 0 ? cells[0].Start : 0;
        for (int i = 0; i < cells.Count; i++) {
            var cell = cells[i];
            Fill(cell.Rect, first + i);
            (cell.Start, cell.Length) = (at, LengthOf(cell.Rect));
            cells[i] = cell;
            Put(cell);
            at += cell.Length;
        }
        FillView();
        return true;
    }

    int Axis => Vertical ? 1 : 0;

    float Average => averageOf > 0 ? lengths / averageOf : 100;

    /// <summary>How far the view begins behind the start of the content, and how long it is.</summary>
    bool See(out float offset, out float length) {
        (offset, length) = (0, 0);
        if (!Measure(out var view, out var inside)) return false;
        (offset, length) = Axis == 1 ? (inside.Max.Y - view.Max.Y, view.Size.Y) : (view.Min.X - inside.Min.X, view.Size.X);
        return true;
    }

    bool FillFrom(int index, bool atEnd) {
        Clear();
        StopMovement();
        (lengths, averageOf, border) = (0, 0, 0);
        if (Source == null || count == 0 || !See(out float offset, out float length)) { SetLength(); return false; }
        index = Math.Clamp(index, 0, count - 1);
        if (!Take(index, 0, before: false)) return false;
        MoveFirstTo(index * Average);
        ScrollBy((atEnd ? cells[0].Start + cells[0].Length - length : cells[0].Start) - offset);
        FillView();
        See(out offset, out length);
        // At the other end there may be nothing more to show.
        float end = cells.Count > 0 ? cells[^1].Start + cells[^1].Length : 0;
        if (!atEnd && first + cells.Count == count && end < offset + length) ScrollBy(Math.Max(end - length, 0) - offset);
        else if (atEnd && first == 0 && offset < 0) ScrollBy(-offset);
        FillView();
        return true;
    }

    // Gives back what has left the view, and takes what has come into it.
    void FillView() {
        DropDead();
        if (Source == null || !See(out float offset, out float length)) return;
        float end = offset + length;
        while (cells.Count > 0 && cells[0].Start + cells[0].Length <= offset && (cells.Count > 1 || first < count - 1)) { Drop(0); first++; }
        while (cells.Count > 0 && cells[^1].Start >= end && (cells.Count > 1 || first > 0)) Drop(cells.Count - 1);
        bool isFar = cells.Count == 0 && count > 0;     // a long way at once
        if (isFar) {
            int index = Math.Clamp((int)(offset / Average), 0, count - 1);
            if (!Take(index, index * Average, before: false)) { SetLength(); return; }
        }
        while (cells.Count > 0 && first + cells.Count < count && cells[^1].Start + cells[^1].Length < end)
            if (!Take(first + cells.Count, cells[^1].Start + cells[^1].Length, before: false)) break;
        if (isFar && first + cells.Count == count && cells[^1].Start + cells[^1].Length < end) {
            float back = Math.Max(0, cells[^1].Start + cells[^1].Length - length) - offset;
            ScrollBy(back);                             // it ends earlier than it seemed from afar
            offset += back;
        }
        while (cells.Count > 0 && first > 0 && cells[0].Start > offset)
            if (!Take(first - 1, cells[0].Start, before: true)) break;
        // What nobody had seen was longer or shorter than it counted.
        if (cells.Count > 0 && (first == 0 ? cells[0].Start != 0 : cells[0].Start <= 0)) {
            float by = first * Average - cells[0].Start;
            MoveFirstTo(first * Average);
            Shift(Axis == 1 ? new(0, by) : new(-by, 0));
        }
        SetLength();
    }

    bool Take(int index, float at, bool before) {
        SceneObject? o = null;
        try { o = Source?.Take(index); } catch (Exception e) { Log.Exception(e, this); }
        if (!o.Alive()) return false;
        var rect = UIRect.Of(o);
        if (rect.Parent != Content) rect.SetParent(Content, false);
        o.Active = true;
        Fill(rect, index);
        var cell = new Cell { Rect = rect, Length = LengthOf(rect) };
        cell.Start = before ? at - cell.Length : at;
        (lengths, averageOf) = (lengths + cell.Length, averageOf + 1);
        if (before || cells.Count == 0) first = index;
        if (before) cells.Insert(0, cell); else cells.Add(cell);
        Put(cell);
        return true;
    }

    // A cell that could not be filled keeps its place.
    void Fill(UIRect rect, int index) {
        try { Source?.Fill(rect, index); } catch (Exception e) { Log.Exception(e, this); }
    }

    void Drop(int i) {
        var rect = cells[i].Rect;
        cells.RemoveAt(i);
        if (!rect.Alive()) return;
        if (Source == null) rect.SceneObject.Active = false;
        else try { Source.Return(rect); } catch (Exception e) { Log.Exception(e, this); }
    }

    // Somebody else has destroyed cells: from the first of them on the view is filled anew.
    void DropDead() {
        int dead = cells.FindIndex(static c => !c.Rect.Alive());
        while (dead >= 0 && cells.Count > dead) Drop(cells.Count - 1);
    }

    // A cell that takes the size of its content has it at once.
    float LengthOf(UIRect rect) {
        if (LayoutPass.Has<ILayoutControl>(rect)) rect.LayoutNow();
        return Math.Max(1, rect.Size[Axis] * rect.LocalScale[Axis]);
    }

    void MoveFirstTo(float start) {
        float by = start - cells[0].Start;
        for (int i = 0; i < cells.Count && by != 0; i++) {
            cells[i] = cells[i] with { Start = cells[i].Start + by };
            Put(cells[i]);
        }
    }

    // Along the other axis the cell keeps its own anchors.
    void Put(in Cell cell) {
        var rect = cell.Rect;
        int axis = Axis;
        Vector2 min = rect.AnchorMin, max = rect.AnchorMax, size = rect.Size, at = rect.AnchoredPosition;
        min[axis] = max[axis] = axis;
        if (min != rect.AnchorMin || max != rect.AnchorMax) {
            rect.SetAnchors(min, max);
            var delta = rect.SizeDelta;
            delta[axis] = size[axis];
            rect.SizeDelta = delta;
        }
        at[axis] = axis == 1 ? -cell.Start - cell.Length * (1 - rect.Pivot.Y) : cell.Start + cell.Length * rect.Pivot.X;
        if (at != rect.AnchoredPosition) rect.AnchoredPosition = at;
    }

    // The start of the content stays where it is.
    void SetLength() {
        if (Content is not { } inside || !See(out float before, out _)) return;
        float length = cells.Count == 0 ? count * Average : cells[^1].Start + cells[^1].Length + (count - first - cells.Count) * Average;
        var size = inside.Size;
        if (MathF.Abs(size[Axis] - length) < 0.01f) return;
        size[Axis] = length;
        inside.Size = size;
        See(out float after, out _);
        Shift(Axis == 1 ? new(0, before - after) : new(after - before, 0));
    }

    void ScrollBy(float way) {
        if (way != 0 && Content is { } inside) base.MoveContent(inside.AnchoredPosition + (Axis == 1 ? new Vector2(0, way) : new(-way, 0)));
    }

    // ---- travelling ----

    void Go(int index, float speed, float seconds) {
        if (count == 0 || speed <= 0 && seconds <= 0) return;
        StopMovement();
        (goal, scrollSpeed, secondsLeft) = (Math.Clamp(index, 0, count - 1), speed, seconds);
    }

    // What nobody has seen turns out longer or shorter as it comes into view: the way is measured anew until it is done.
    void Travel(float delta) {
        int to = goal;
        bool isLast = scrollSpeed <= 0 && secondsLeft <= delta;
        // Whoever scrolls meanwhile ends a way, but goes on from where a jump leads.
        if (to >= count || !isLast && (IsDragging || IsWheelScrolling || IsBarDragging)) { goal = -1; return; }
        float left = isLast ? float.MaxValue : scrollSpeed > 0 ? scrollSpeed * delta : MathF.Abs(WayTo(to)) * delta / secondsLeft;
        secondsLeft -= delta;
        for (int round = 0; round < 5 && left > 0 && goal == to; round++) {
            float way = Calc.Clamp(WayTo(to), -left, left);
            left -= MathF.Abs(way);
            if (MathF.Abs(way) < 0.5f && left > 0) goal = -1;
            StopMovement();
            MoveContent(Content!.AnchoredPosition + (Axis == 1 ? new Vector2(0, way) : new(-way, 0)));
        }
        if (isLast && goal == to) goal = -1;
    }

    // The last ones can't come to the start.
    float WayTo(int index) => See(out float offset, out float length) ? Math.Min(StartOf(index), Math.Max(0, Content!.Size[Axis] - length)) - offset : 0;

    bool IsShown(int index) => index >= first && index < first + cells.Count;

    float StartOf(int index) =>
        IsShown(index) ? cells[index - first].Start : cells.Count == 0 ? index * Average
        : index < first ? cells[0].Start - (first - index) * Average : cells[^1].Start + cells[^1].Length + (index - first - cells.Count) * Average;

    void TellBorder() {
        if (isTelling || atTop == null && atBottom == null && between == null || !See(out float offset, out float length)) return;
        int now = offset <= 0.5f ? 1 : Content!.Size[Axis] - length - offset <= 0.5f ? 2 : 3;
        if (now == border) return;
        border = now;
        isTelling = true;
        try { (now switch { 1 => atTop, 2 => atBottom, _ => between }).Tell(); } finally { isTelling = false; }
        border = now;                                   // it was told, even if the list was filled anew meanwhile
    }
}
