/*
 * Keeps rectangles in a square grid so that a query looks only at the cells it covers. Items are
 * held twice, by id and in the list of each cell they cover; File and TakeOut keep the two in
 * step. Add, Remove and Modify go through these, while Overlap gathers candidates from the cells
 * and then tests their tags and exact rectangles.
 */
using Engine.Maths;

namespace Client.Stage;

/// <summary>How the tags of an object must match those that are asked for.</summary>
public enum TagsFilter {
    /// <summary>Nothing passes.</summary>
    None,
    /// <summary>One bit in common.</summary>
    Any,
    /// <summary>Every bit that is asked for.</summary>
    All,
    /// <summary>The same bits.</summary>
    Exact
}

/// <summary>Finds things in the plane by place and tags. Each lies in every cell that its rectangle covers.</summary>
public sealed class SceneObjectManager {
    /// <summary>One thing, as queries give it.</summary>
    public sealed class Item {
        public long id;
        /// <summary>
        /// Has to be changed through Modify, since writing it directly leaves the item in its old
        /// cells.
        /// </summary>
        public Rect rect;
        public int tags;
        public object? userData;
        /// <summary>
        /// The cells it was last filed under, both ends included. TakeOut relies on them, not on
        /// rect, which may have moved already.
        /// </summary>
        internal (int Left, int Bottom, int Right, int Top) Cells;
    }

    readonly Dictionary<long, Item> items = [];
    readonly Dictionary<int, List<Item>> cells = [];
    readonly Rect area;
    readonly int side;

    public SceneObjectManager(float origin_x, float origin_y, float width, float height, int depth) {
        area = new(origin_x, origin_y, width, height);
        // Depth 3 gives 8 cells to a side. At the limit of 15 the highest cell number is 32768 *
        // 32768 - 1, which still fits an int.
        side = 1 << Math.Clamp(depth, 0, 15);
    }

    public bool Add(long id, Rect rect, int tags, object? userData = null) {
        var item = new Item { id = id, rect = rect, tags = tags, userData = userData };
        // An id that is taken leaves the first item as it is and files nothing.
        if (!items.TryAdd(id, item)) return false;
        File(item);
        return true;
    }

    public bool Remove(long id) {
        if (!items.Remove(id, out var item)) return false;
        TakeOut(item);
        return true;
    }

    /// <summary>Moves its corner; its size stays.</summary>
    public bool Modify(long id, System.Numerics.Vector2 position) {
        if (!items.TryGetValue(id, out var item)) return false;
        item.rect = new(position.X, position.Y, item.rect.Width, item.rect.Height);
        // A small move within the same cells needs no new filing.
        if (Covered(item.rect) == item.Cells) return true;
        TakeOut(item);
        File(item);
        return true;
    }

    /// <summary>Adds everything that touches a rectangle and has fitting tags.</summary>
    public void Overlap(Rect rect, int tags, TagsFilter filter, HashSet<Item> result) {
        // Things beyond the area lie in its border cells, so they are found only by a query that
        // touches the area as well.
        if (!Touch(rect, area)) return;
        var (left, bottom, right, top) = Covered(rect);
        for (int y = bottom; y <= top; y++)
            for (int x = left; x <= right; x++) {
                if (!cells.TryGetValue(y * side + x, out var here)) continue;
                // An item in several cells turns up several times; the set keeps it once. What the
                // set held before stays in it.
                foreach (var item in here) if (Passes(item.tags, tags, filter) && Touch(item.rect, rect)) result.Add(item);
            }
    }

    /// <summary>
    /// Tags 6 against a wanted 3 share bit 2, so they pass Any but not All. When 0 is wanted, Any
    /// lets nothing through and All everything.
    /// </summary>
    static bool Passes(int has, int wanted, TagsFilter filter) => filter switch {
        TagsFilter.Any => (has & wanted) != 0, TagsFilter.All => (has & wanted) == wanted, TagsFilter.Exact => has == wanted, _ => false
    };

    /// <summary>
    /// Rectangles that only share an edge count as touching.
    /// </summary>
    static bool Touch(Rect a, Rect b) => a.X <= b.XMax && b.X <= a.XMax && a.Y <= b.YMax && b.Y <= a.YMax;

    void File(Item item) {
        item.Cells = Covered(item.rect);
        foreach (int cell in Numbers(item.Cells)) {
            if (!cells.TryGetValue(cell, out var here)) cells.Add(cell, here = []);
            here.Add(item);
        }
    }

    /// <summary>
    /// Lists that become empty stay in the dictionary for the next item.
    /// </summary>
    void TakeOut(Item item) { foreach (int cell in Numbers(item.Cells)) cells[cell].Remove(item); }

    IEnumerable<int> Numbers((int Left, int Bottom, int Right, int Top) c) {
        for (int y = c.Bottom; y <= c.Top; y++) for (int x = c.Left; x <= c.Right; x++) yield return y * side + x;
    }

    (int, int, int, int) Covered(Rect r) => (Cell(r.X, area.X, area.Width), Cell(r.Y, area.Y, area.Height), Cell(r.XMax, area.X, area.Width), Cell(r.YMax, area.Y, area.Height));

    /// <summary>
    /// With 8 cells over a length of 100, 37.5 falls in cell 3, and the far edge, which would be 8,
    /// is clamped to 7. The number never falls as the place grows, so rectangles that touch share
    /// at least one cell.
    /// </summary>
    int Cell(float at, float origin, float length) => length <= 0 ? 0 : (int)Math.Clamp((at - origin) / length * side, 0, side - 1);
}
