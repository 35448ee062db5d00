using System.Runtime.InteropServices;

namespace Engine.UI;

/// <summary>The flowing controls of one OnGui in the order of their calls: measured in one pass, read in the next. y goes down.</summary>
sealed class GuiTree {
    public const float Full = Gui.Full;

    struct Node {
        public int End;                                 // behind everything in it
        public bool IsGroup, IsRow, IsScroll, IsPlaced; // placed: at a place of its own, out of the flow
        public Vector2 Wanted, Natural;                 // 0: as large as its content
        public Vector2 Content;                         // what is in it needs so much; a scroll view can show it
        public float Least;                             // the width when all texts that can are broken
        public bool FullX, FullY;
        public Padding? Padding, Margin;
        public GuiStyle? Wraps;                         // its height follows from its width
        public TextLayout? Text;
        public string Words;
        public Rect Place;                              // from the corner of the nearest placed one
    }

    readonly List<Node> nodes = [];
    readonly Stack<int> open = new();
    int next;

    public void Clear() {
        nodes.Clear();
        open.Clear();
        next = 0;
    }

    /// <summary>The places of this pass are read from the first on.</summary>
    public void Rewind() => next = 0;

    // ---- measuring ----

    public void AddLeaf(Vector2 wanted, Vector2 content, Padding? margin, GuiStyle? wraps = null, TextLayout? text = null, string words = "") =>
        nodes.Add(new() { End = nodes.Count + 1, Wanted = wanted, Natural = content, Margin = margin, Wraps = wraps, Text = text, Words = words });

    public void Open(bool isRow, Vector2 wanted, Padding? padding, Padding? margin, Rect? place = null, bool isScroll = false) {
        open.Push(nodes.Count);
        nodes.Add(new() {
            IsGroup = true, IsScroll = isScroll, IsRow = isRow, Wanted = wanted, Padding = padding, Margin = margin,
            IsPlaced = place != null, Place = place ?? default,
        });
    }

    /// <summary>Closes the innermost group. One that has a place of its own gets its layout now; it grows with its content if it may.</summary>
    public void Close(bool grows = false) {
        if (!open.TryPop(out int at)) return;
        var all = CollectionsMarshal.AsSpan(nodes);
        all[at].End = nodes.Count;
        if (!all[at].IsPlaced) return;
        for (int axis = 0; axis < 2; axis++) {
            MeasureAll(at, axis);
            float size = axis == 0 ? all[at].Place.Width : all[at].Place.Height;
            if (grows) size = Math.Max(size, axis == 0 && size > 0 ? all[at].Least : all[at].Natural[axis]);
            Arrange(at, axis, 0, size);
        }
    }

    // ---- reading ----

    /// <summary>The place of the next control. One that wasn't there when it was measured has none.</summary>
    public Rect Next() => next < nodes.Count ? nodes[next++].Place : default;

    /// <summary>The number of the control that was read last, and what it can show if it is a scroll view.</summary>
    public int Position => next - 1;
    public Vector2 ContentOf(int group) => (uint)group < (uint)nodes.Count ? nodes[group].Content : default;

    /// <summary>Behind a group whose controls have been read, also when fewer came than were measured.</summary>
    public void Leave(int group) { if ((uint)group < (uint)nodes.Count) next = nodes[group].End; }

    // ---- layout ----

    void MeasureAll(int at, int axis) {
        var all = CollectionsMarshal.AsSpan(nodes);
        ref var node = ref all[at];
        float given = node.Wanted[axis];
        bool isFull = given == Full;
        if (node.IsGroup) {
            float along = 0, across = 0, gap = 0, least = 0;
            bool isFirst = true;
            for (int c = at + 1; c < node.End; c = all[c].End) {
                if (all[c].IsPlaced) continue;
                MeasureAll(c, axis);
                ref var child = ref all[c];
                isFull |= given == 0 && (axis == 0 ? child.FullX : child.FullY);
                along += child.Natural[axis] + (isFirst ? 0 : Math.Max(gap, child.Margin?.Before(axis) ?? 0));
                across = Math.Max(across, child.Natural[axis]);
                if (axis == 0) least = node.IsRow ? least + child.Least + (isFirst ? 0 : Math.Max(gap, child.Margin?.Left ?? 0)) : Math.Max(least, child.Least);
                gap = child.Margin?.After(axis) ?? 0;
                isFirst = false;
            }
            node.Natural[axis] = (node.IsRow == (axis == 0) ? along : across) + (node.Padding?.Both(axis) ?? 0);
            if (axis == 0) node.Least = least + (node.Padding?.Both(0) ?? 0);
            node.Content[axis] = node.IsScroll && axis == 0 ? node.Least : node.Natural[axis];
            if (node.IsScroll) node.Natural[axis] = 0;
        } else if (axis == 0) node.Least = node.Wraps == null ? node.Natural.X : 0;
        else if (node.Wraps is { } style) {
            float inner = Math.Max(1, node.Place.Width - style.Padding.Both(0));
            var weight = style.Bold ? FontStyle.Bold : 0;
            var size = node.Text!.Set(node.Words, style.Font ?? BuiltInFonts.Default, style.FontSize, weight, style.RichText, inner);
            node.Natural.Y = size.Y + style.Padding.Both(1);
        }
        if (given is > 0 and < Full) node.Natural[axis] = axis == 0 ? node.Least = given : given;
        if (axis == 0) node.FullX = isFull; else node.FullY = isFull;
    }

    void Arrange(int at, int axis, float start, float size) {
        var all = CollectionsMarshal.AsSpan(nodes);
        ref var node = ref all[at];
        if (node.IsPlaced) { if (axis == 0) node.Place.Width = size; else node.Place.Height = size; }
        else if (axis == 0) (node.Place.X, node.Place.Width) = (start, size);
        else (node.Place.Y, node.Place.Height) = (start, size);
        if (!node.IsGroup) return;

        if (node.IsScroll) size = Math.Max(axis == 0 ? size - Gui.BarWidth : size, node.Content[axis]);
        float first = (node.IsPlaced ? 0 : start) + (node.Padding?.Before(axis) ?? 0), inner = size - (node.Padding?.Both(axis) ?? 0);
        bool isAlong = node.IsRow == (axis == 0);
        int fullOnes = 0;
        float left = inner - (node.Content[axis] - (node.Padding?.Both(axis) ?? 0));
        if (isAlong) for (int c = at + 1; c < node.End; c = all[c].End) if (!all[c].IsPlaced && (axis == 0 ? all[c].FullX : all[c].FullY)) fullOnes++;
        float gap = 0;
        bool isFirst = true;
        for (int c = at + 1; c < node.End; c = all[c].End) {
            ref var child = ref all[c];
            if (child.IsPlaced) continue;
            bool isFull = axis == 0 ? child.FullX : child.FullY;
            float length = child.Natural[axis];
            if (isAlong) {
                if (!isFirst) first += Math.Max(gap, child.Margin?.Before(axis) ?? 0);
                if (isFull && left > 0) length += left / fullOnes;
            } else if (isFull) length = Math.Max(inner, 0);
            if (axis == 0 && child.Wraps != null && child.Wanted.X == 0) length = Math.Min(length, inner);
            Arrange(c, axis, !isAlong && node.IsRow ? first + Math.Max(0, inner - length) / 2 : first, length);       // half way up in its row
            if (!isAlong) continue;
            first += length;
            gap = child.Margin?.After(axis) ?? 0;
            isFirst = false;
        }
    }
}
