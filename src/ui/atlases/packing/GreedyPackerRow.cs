/*
 * Divides an area into columns of its full height, side by side without gaps, which
 * GreedyPackerCol divides into rows again. Insert takes the first column with room, else opens one
 * in the free width at the right.
 */
using Client.Base;
using Engine.Maths;

namespace Client.UI;

/// <summary>A row: columns of its height, one beside the other.</summary>
public sealed class GreedyPackerRow : GreedyPackerArea {
    static readonly Pool<GreedyPackerRow> _pool = new(static () => new());

    readonly List<GreedyPackerCol> cols = [];

    public static GreedyPackerRow Create(int x, int y, int w, int h, int depth = 0) {
        var row = _pool.Take();
        (row.rect, row.depth) = (new(x, y, w, h), depth);
        return row;
    }

    public override GreedyPackerArea? Insert(int w, int h) {
        if (used || h > rect.Height) return null;
        int free = rect.Width;
        foreach (var col in cols) {
            if (col.Insert(w, h) is { } place) return place;
            free -= col.rect.Width;
        }
        // At depth 0 or 1 TakeWhole refuses even an exact fit, so the cell gets a column of its
        // own and this row can still widen.
        if (cols.Count == 0 && TakeWhole(w, h)) return this;
        if (free < w) return null;
        var added = GreedyPackerCol.Create(rect.X + rect.Width - free, rect.Y, w, rect.Height, depth + 1);
        cols.Add(added);
        return added.Insert(w, h);
    }

    /// <summary>
    /// Direct parts are enough: a column counts the added height as free at its next Insert, and
    /// its rows keep their heights.
    /// </summary>
    public override void UpdateColsOrRows() { foreach (var col in cols) col.Resize(col.rect with { Height = rect.Height }); }

    public override void Release(bool all) {
        // The columns go back first, because Clear forgets them.
        if (all) foreach (var col in cols) col.Release(true);
        Clear();
        _pool.GiveBack(this);
    }

    public override void Clear() {
        base.Clear();
        cols.Clear();
    }
}
