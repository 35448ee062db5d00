using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// Where the cells stand. Across: along a line; along: the way the list scrolls.
public partial class LoopList {
    struct Line(int first, float start, float depth) {
        public readonly int First = first;
        public float Start = start, Depth = depth;
    }

    const float Tolerance = 0.01f;                      // three thirds may come to a little more than the whole

    readonly List<Line> lines = [];
    readonly List<(int Line, float By)> stretched = [];  // since the last layout: longer, or shorter
    int held = -1;                                      // a cell that stays where it is seen while others change
    float heldAt, contentLength;

    void Layout() {
        if (isLayoutDirty) PlaceAll(); else MoveStretched();
        (isLayoutDirty, isContentDirty) = (false, true);
        stretched.Clear();

        int along = Along;
        var size = viewSize;
        size[along] = Math.Max(contentLength, viewSize[along]);
        bool isShorter = size[along] < content!.Size[along] - Tolerance;
        if (IsOther(content!.Size, size)) content.Size = size;
        // What is seen stays where it is, while cells before it turn out longer or shorter.
        if (held >= 0 && held < cells.Count) Shift(StartOf(held) - heldAt - Distance);
        if (isShorter) Shift(Math.Min(0, Math.Max(0, size[along] - viewSize[along]) - Distance));

        foreach (var slot in slots) if (slot.Cell >= 0) Place(slot);
        ScrollToTarget();
        UpdateArrows();
    }

    void PlaceAll() {
        viewSize = viewport!.Size;
        if (held < 0) Hold();
        var size = PlaceCells(out float lastShift);
        FitList(size);
        contentLength = size[Along];
        var offset = new Vector2(Math.Max(0, viewSize.X - size.X) * (int)horizontalAlign / 2, Math.Min(0, size.Y - viewSize.Y) * (int)verticalAlign / 2);
        int lastLine = lines.Count > 0 ? lines[^1].First : 0;
        if (offset != default) Move(0, offset);
        if (lastShift != 0) Move(lastLine, bIsVertical ? new(lastShift, 0) : new(0, -lastShift));
        if (offset[Along] != 0) MoveLines(0, lines.Count, MathF.Abs(offset[Along]));
    }

    // A cell turned out longer or shorter: only what comes after its line moves. False when other cells have to make room as well.
    bool Stretch(int cell, Vector2 before) {
        int along = Along, line = LineOf(cell);
        var size = cells[cell].size;
        if (isLayoutDirty || line < 0 || dynamicWidthOrHeight || dynamicOtherWdOrHg) return false;
        if (size[along] <= 0 || before[along] <= 0 || !bOpenCtrlCellSize && size[1 - along] != before[1 - along]) return false;
        float depth = 0;
        for (int i = lines[line].First; i < EndOfLine(line); i++) depth = Math.Max(depth, cells[i].size[along]);
        ref var own = ref CollectionsMarshal.AsSpan(lines)[line];
        float by = depth - own.Depth;
        if (Math.Min(contentLength, contentLength + by) <= viewSize[along]) return false;           // short content has a place of its own
        own.Depth = depth;
        contentLength += by;
        stretched.Add((line, by));
        return true;
    }

    // What comes after them, in one go.
    void MoveStretched() {
        stretched.Sort();
        float by = 0;
        for (int i = 0; i < stretched.Count; i++) {
            by += stretched[i].By;
            MoveLines(stretched[i].Line + 1, i + 1 < stretched.Count ? stretched[i + 1].Line + 1 : lines.Count, by);
        }
    }

    /// <summary>Places all cells from the upper left; the size that they need.</summary>
    Vector2 PlaceCells(out float lastShift) {
        bool isDown = bIsVertical;
        int across = 1 - Along;
        float near = Near(across), far = Far(across), gap = contentSpace[across], lineGap = contentSpace[1 - across], room = viewSize[across];
        float given = bOpenCtrlCellSize ? ControlledSize : -1, at = near, start = Near(1 - across), depth = 0, widest = 0, spread = 0;
        int first = 0;
        lines.Clear();
        for (int i = 0; i < cells.Count; i++) {
            var cell = cells[i];
            var (width, length) = isDown ? (cell.size.X, cell.size.Y) : (cell.size.Y, cell.size.X);
            if (given >= 0) width = given;
            if (depth > 0 && at + far + width > room + Tolerance) {
                if (AdaptiveInterval && i - first > 1) {
                    spread = (room - far - (at - gap)) / (i - first - 1);
                    Spread(first, i, spread);
                }
                widest = Math.Max(widest, at + far);
                lines.Add(new(first, start, depth));
                start += lineGap + depth;
                (depth, at, first) = (0, near, i);
            }
            cell.pos = isDown ? new(at, -start) : new(start, -at);
            depth = Math.Max(depth, length);
            at += width + gap;
        }
        if (cells.Count > 0) lines.Add(new(first, start, depth));
        if (AdaptiveInterval) Spread(first, cells.Count, spread);
        widest = Math.Max(widest, at + far);
        lastShift = (widest - far - at) * (int)lastChildAlign / 2;
        float all = start + Far(1 - across) + depth;
        return isDown ? new(widest, all) : new(all, widest);
    }

    void Spread(int first, int end, float gap) {
        for (int i = first + 1; i < end && gap != 0; i++) cells[i].pos += (i - first) * (bIsVertical ? new Vector2(gap, 0) : new(0, -gap));
    }

    void Move(int first, Vector2 by) { for (int i = first; i < cells.Count; i++) cells[i].pos += by; }

    // Lists that are as large as their content, within limits.
    void FitList(Vector2 size) {
        if (!dynamicWidthOrHeight && !dynamicOtherWdOrHg) return;
        float min = Math.Max(0, transMinHeight.Alive() ? transMinHeight.Size.Y : widthOrHeightRange.X);
        float max = Math.Max(0, transMaxHeight.Alive() ? transMaxHeight.Size.Y : widthOrHeightRange.Y);
        for (int axis = 0; axis < 2; axis++)
            if (axis == Along ? dynamicWidthOrHeight : dynamicOtherWdOrHg) viewSize[axis] = size[axis] < min ? min : Math.Min(size[axis], max);
        var own = (UIRect)Transform;
        if (!IsOther(viewport!.Size, viewSize)) return;
        own.Size += viewSize - viewport.Size;
        if (IsOther(viewport.Size, viewSize)) own.Size = viewSize;         // a view of a fixed size doesn't follow
    }

    static bool IsOther(Vector2 a, Vector2 b) => MathF.Abs(a.X - b.X) + MathF.Abs(a.Y - b.Y) > Tolerance;

    // Remembers where the first cell in view stands; none at the start of the list, which stays in view.
    void Hold() {
        held = -1;
        for (int i = contentIndexBegin; i <= contentIndexEnd && i < cells.Count && held < 0 && Distance > Near(Along); i++)
            if (StartOf(i) + cells[i].size[Along] > Distance) (held, heldAt) = (i, StartOf(i) - Distance);
    }

    void Shift(float by) => scroll!.Shift(bIsVertical ? new(0, by) : new(-by, 0));

    // ---- lines ----

    void MoveLines(int first, int end, float by) { foreach (ref var line in CollectionsMarshal.AsSpan(lines)[first..end]) line.Start += by; }

    /// <summary>The line that a cell stands in.</summary>
    int LineOf(int cell) {
        int low = 0, high = lines.Count - 1;
        while (low <= high) {
            int probe = (low + high) / 2;
            if (lines[probe].First <= cell) low = probe + 1; else high = probe - 1;
        }
        return high;
    }

    /// <summary>The last line that begins before a place; -1 when none does.</summary>
    int LastLine(float before, bool includesEnd = false) {
        int low = 0, high = lines.Count - 1;
        while (low <= high) {
            int probe = (low + high) / 2;
            if (lines[probe].Start < before || includesEnd && lines[probe].Start == before) low = probe + 1; else high = probe - 1;
        }
        return high;
    }

    int EndOfLine(int line) => line + 1 < lines.Count ? lines[line + 1].First : cells.Count;
}
