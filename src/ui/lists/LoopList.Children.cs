using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// The children: which cells have one, and where these stand.
public partial class LoopList {
    sealed class Slot {
        public UIRect? Rect;
        public int Cell = -1;
        public bool FitsContent, IsNew, HasBegun;       // the last two: to come in
        public bool IsAtBeginning;                      // of its animations
    }

    readonly List<Slot> slots = [];
    readonly Queue<int> waiting = new();                // cells that get their child in one of the next frames
    float windowFrom, windowTo;
    int contentIndexBegin, contentIndexEnd = -1;        // none: 0 to -1
    Vector2 seenPlace;
    bool enableFrameLoading;
    int maxRenderPerFrame = 3;

    /// <summary>A new place for a child, behind the others.</summary>
    public void AddChild() => slots.Add(new());

    /// <summary>Puts a widget into a place for children.</summary>
    public void SetChild(int childIndex, SceneObject? widget) {
        if (!Find() || (uint)childIndex >= (uint)slots.Count || !widget.Alive()) {
            Log.Error($"[LoopList] No child {childIndex} of {slots.Count} can be {widget?.Name ?? "nothing"}", this);
            return;
        }
        widget.Transform.SetParent(content, keepWorldPose: false);
        var slot = slots[childIndex];
        slot.Rect = widget.Transform as UIRect ?? widget.Add<UIRect>();
        slot.FitsContent = widget.Get<SizeFitter>() != null;
        (widget.Get<LoopListCell>() ?? widget.Add<LoopListCell>()).SetChildInfo(this, childIndex);
        isCompleteAllLoad = childIndex >= slots.Count - 1;
        PlayPending();
        ControlSize(slot);
        if (slot.Cell >= 0) Show(slot);
        if (isAnimDirty) ResetSingleAnim(childIndex);
        slot.IsNew = true;
    }

    /// <summary>All children take the size that the list gives them.</summary>
    public void RefreshPrefabSize() { foreach (var slot in slots) ControlSize(slot); }

    /// <summary>A child has another size.</summary>
    public void OnChildSizeChange(int childIndex) { if ((uint)childIndex < (uint)slots.Count && slots[childIndex].Cell >= 0) Measure(slots[childIndex]); }

    /// <summary>Children come a few a frame, so that a large list opens without a halt.</summary>
    public void SetFrameLoadingParams(bool enable, int perFrameCount) =>
        (enableFrameLoading, maxRenderPerFrame, isContentDirty) = (enable, Math.Max(1, perFrameCount), true);

    /// <summary>Some children are still to come.</summary>
    public bool IsFrameLoading() => waiting.Count > 0;

    /// <summary>They come now.</summary>
    public void ForceCompleteLoading() {
        if (!enableFrameLoading) return;
        int usual = maxRenderPerFrame;
        maxRenderPerFrame = int.MaxValue;
        Refresh();
        maxRenderPerFrame = usual;
        PlayPending();
    }

    // ---- which cells are shown ----

    void UpdateContent() {
        isContentDirty = false;
        if (ChooseCells())
            for (int i = contentIndexBegin; i <= contentIndexEnd; i++) if (cells[i].childIndex < 0) Bind(i);
        Order();
        TellUpdate();
    }

    void LoadSome() {
        if (isContentDirty) {
            isContentDirty = false;
            waiting.Clear();
            if (!ChooseCells()) TellUpdate();
            for (int i = contentIndexBegin; i <= contentIndexEnd; i++) if (cells[i].childIndex < 0) waiting.Enqueue(i);
        } else if (waiting.Count == 0) return;
        Load(maxRenderPerFrame);
    }

    void Load(int most) {
        for (; most > 0 && waiting.TryDequeue(out int i); most--) if (i < cells.Count && cells[i].childIndex < 0) Bind(i);
        Order();
        if (waiting.Count == 0) TellUpdate();
    }

    void TellUpdate() => afterContentUpdateFunc.Each(one => one(), this);

    // All lines that reach into the view or the buffer around it. The children of all others are given back.
    bool ChooseCells() {
        seenPlace = Flat(content!.LocalPosition);
        if (cells.Count == 0) return false;
        float buffer = scrollBufferSize[Along];
        (windowFrom, windowTo) = (Distance - buffer, Distance + viewSize[Along] + buffer);
        int last = LastLine(windowTo), first = last + 1;
        while (first > 0 && lines[first - 1].Start + lines[first - 1].Depth > windowFrom) first--;
        var (begin, end) = first <= last ? (lines[first].First, EndOfLine(last) - 1) : (0, -1);
        var (oldBegin, oldEnd) = (contentIndexBegin, contentIndexEnd);
        (contentIndexBegin, contentIndexEnd) = (begin, end);
        for (int i = oldBegin; i <= oldEnd && i < cells.Count; i++) if (i < begin || i > end) Release(i);
        return contentIndexEnd >= 0;
    }

    void ForgetRange() {
        (contentIndexBegin, contentIndexEnd) = (0, -1);
        waiting.Clear();
    }

    void Bind(int i) {
        var cell = cells[i];
        int child = renderFunc.Ask(i, static (one, i) => one(i), -1, this);
        if (i >= cells.Count || cells[i] != cell || i > contentIndexEnd) {              // the list is another one meanwhile
            if (child >= 0) Recover(i);
            return;
        }
        if (child >= slots.Count) {
            Log.Error($"[LoopList] Cell {i} wants child {child} of {slots.Count}", this);
            child = -1;
        }
        if (child < 0) return;
        var slot = slots[child];
        if (slot.Cell >= 0 && slot.Cell < cells.Count) cells[slot.Cell].childIndex = -1;        // given twice: the last one has it
        (cell.childIndex, slot.Cell) = (child, i);
        if (i >= nextAnimIndex && !isAutoScrolling) {
            slot.IsNew = true;
            if (isAnimDirty) ResetSingleAnim(child);
        }
        Show(slot);
    }

    void Release(int i) {
        int child = cells[i].childIndex;
        if (child < 0) return;
        (slots[child].Cell, cells[i].childIndex) = (-1, -1);
        if (!isAutoScrolling) FinishSingleAnim(child);
        Recover(i);
    }

    void Recover(int cell) => recoverFunc.Each(cell, static (one, cell) => one(cell), this);

    // ---- a child ----

    void Show(Slot slot) {
        if (!slot.Rect.Alive()) return;
        if (slot.FitsContent) slot.Rect.LayoutNow();
        Place(slot);
        Measure(slot);
    }

    void Place(Slot slot) {
        if (!slot.Rect.Alive()) return;
        Vector2 pos = cells[slot.Cell].pos = PlaceOf(slot.Cell), size = slot.Rect.Size, pivot = slot.Rect.Pivot;
        var (at, old) = (new Vector2(pos.X + size.X * pivot.X, pos.Y - size.Y * (1 - pivot.Y)), slot.Rect.LocalPosition);
        if (IsOther(at, Flat(old))) slot.Rect.LocalPosition = new(at, old.Z);
    }

    void Measure(Slot slot) {
        if (!slot.Rect.Alive() || slot.Rect.Size == cells[slot.Cell].size) return;
        var before = cells[slot.Cell].size;
        cells[slot.Cell].size = slot.Rect.Size;
        isLayoutDirty |= !isWorking || !Stretch(slot.Cell, before);     // at other times nobody knows yet what is to stay in its place
    }

    float ControlledSize {
        get {
            int across = 1 - Along, count = Math.Max(1, iCtrlSizeCount);
            return Math.Max(0, (viewport!.Size[across] - Near(across) - Far(across) - contentSpace[across] * (count - 1)) / count);
        }
    }

    void ControlSize(Slot slot) {
        if (!bOpenCtrlCellSize || !slot.Rect.Alive() || !Find()) return;
        var size = slot.Rect.Size;
        size[1 - Along] = ControlledSize;
        if (size != slot.Rect.Size) slot.Rect.Size = size;
    }

    static Vector2 Flat(Vector3 v) => new(v.X, v.Y);

    // The children in the order of their cells, or the other way round.
    void Order() {
        for (int i = contentIndexBegin; i <= contentIndexEnd && i < cells.Count; i++) {
            int child = cells[i].childIndex, at = PostRender ? i - contentIndexBegin : contentIndexEnd - i;
            if (child >= 0 && slots[child].Rect is { } rect && rect.Alive() && rect.SiblingIndex != at) rect.SiblingIndex = at;
        }
    }
}
