/*
 * Divides an area into rows of its full width, stacked without gaps, and takes turns with
 * GreedyPackerRow: each passes Insert down to parts of the other kind until one fits exactly.
 * Existing rows are tried before a new one is opened. Areas are pooled, so a reference must not be
 * used after Release.
 */
using Client.Base;
using Engine.Maths;

namespace Client.UI;

/// <summary>A column: rows of its width, one above the other.</summary>
public sealed class GreedyPackerCol : GreedyPackerArea {
    static readonly Pool<GreedyPackerCol> _pool = new(static () => new());

    readonly List<GreedyPackerRow> rows = [];           // the lowest first

    public static GreedyPackerCol Create(int x, int y, int w, int h, int depth = 0) {
        var col = _pool.Take();
        (col.rect, col.depth) = (new(x, y, w, h), depth);
        return col;
    }

    public override GreedyPackerArea? Insert(int w, int h) {
        if (used || w > rect.Width) return null;
        int free = rect.Height;
        foreach (var row in rows) {
            if (row.Insert(w, h) is { } place) return place;
            free -= row.rect.Height;
        }
        if (rows.Count == 0 && TakeWhole(w, h)) return this;
        if (free < h) return null;
        // With height 256 and rows of 60 and 100, free is 96 and the new row starts at rect.Y +
        // 160.
        var added = GreedyPackerRow.Create(rect.X, rect.Y + rect.Height - free, rect.Width, h, depth + 1);
        // Sorted by height, not by position, so Insert tries the flattest rows first and wastes
        // less.
        int at = rows.Count;
        while (at > 0 && rows[at - 1].rect.Height > h) at--;
        rows.Insert(at, added);
        return added.Insert(w, h);
    }

    public override void UpdateColsOrRows() { foreach (var row in rows) row.Resize(row.rect with { Width = rect.Width }); }

    public override void Release(bool all) {
        if (all) foreach (var row in rows) row.Release(true);
        Clear();
        _pool.GiveBack(this);
    }

    public override void Clear() {
        base.Clear();
        rows.Clear();
    }
}
