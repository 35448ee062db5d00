/*
 * Checks the grid index SceneObjectManager: adding, moving and removing areas, asking for them by
 * place and tags, and culling by views. The tests share one small index of four by four cells and
 * compare sorted ids as text. Counts per cell show where an area was entered, and the results of
 * Overlap show that the exact area is compared as well.
 */
using System.Numerics;
using Engine.Tests;
using Vexmoor.DovelLib;
using static Vexmoor.DovelLib.GeoUtility;

namespace Client.Tests.Stage;

public sealed class SceneObjectManagerTests : EngineTest {
    readonly SceneObjectManager index = new(default, 100, 100, 2);         // cells of 25
    readonly HashSet<IObjectData> hits = [];

    /// <summary>
    /// The set is shared by all queries of a test, so it is emptied before each of these.
    /// </summary>
    string Hit(AABBRect area, int tags = -1, TagsFilter filter = TagsFilter.Any) {
        hits.Clear();
        index.Overlap(area, tags, filter, hits);
        return Ids(hits);
    }

    /// <summary>
    /// Sorted, because the order in a hash set is not fixed.
    /// </summary>
    static string Ids(IEnumerable<IObjectData> found) => string.Join(",", found.Select(h => h.id).Order());

    [Fact]
    public void Things_are_found_by_place_and_tags() {
        Assert.True(index.Add(1, new(10, 10, 5, 5), 1));
        // A number that is taken is refused and its first area and tags stay, as the search for
        // exactly tag 1 shows below.
        Assert.False(index.Add(1, new(0, 0, 1, 1), 2));
        // Begins at x 15, where the first search area ends: edges that merely touch count as an
        // overlap.
        index.Add(2, new(15, 10, 50, 5), 3);
        index.Add(3, new(90, 90, 10, 10), 4);
        (AABBRect Area, int Tags, TagsFilter Filter, string Expected)[] cases = [
            (new(0, 0, 15, 100), 1, TagsFilter.Any, "1,2"), (new(0, 0, 100, 100), 3, TagsFilter.All, "2"), (new(0, 0, 100, 100), 1, TagsFilter.Exact, "1"),
            (new(0, 0, 100, 100), 0, TagsFilter.All, "1,2,3"), (new(0, 0, 100, 100), 7, TagsFilter.None, ""), (new(100, 100, 5, 5), 4, TagsFilter.Any, "3"),
            (new(101, 0, 10, 10), 7, TagsFilter.Any, ""), (new(float.NaN, 0, 10, 10), 7, TagsFilter.Any, "")
        ];
        // The area is part of both tuples so that a failure names its case.
        foreach (var (area, tags, filter, expected) in cases) Assert.Equal((area, expected), (area, Hit(area, tags, filter)));
        // Shot is called without emptying the set; this works because the last case above finds
        // nothing.
        index.Shot(new(1, 1), -1, TagsFilter.Any, hits);
        Assert.Equal("1,2", Ids(hits));                 // the whole cell
        Assert.False(index.Remove(9) || index.Modify(9, default(Vector2)));
        Assert.Throws<ArgumentOutOfRangeException>(() => new SceneObjectManager(default, 1, 1, 0));
    }

    [Fact]
    public void Things_lie_in_all_their_cells_also_after_a_move() {
        // Covers x 10 to 40, so it lies in cells 0 and 1 of the first row.
        index.Add(1, new(10, 10, 30, 5), 1);
        // Areas outside the field, and those with NaN, are entered in cell (0, 0), which therefore
        // counts three.
        index.Add(2, new(-50, -50, 10, 10), 1);
        index.Add(3, new(float.NaN, 3, 1, 1), 1);
        Assert.Equal((3, 1, 0), (index.GetObjectCount(0, 0), index.GetObjectCount(1, 0), index.GetObjectCount(0, 1)));
        // The area now covers x 12 to 42 and keeps its cells, so the answer is false. The new
        // place is stored all the same: the search at x 42 finds it.
        Assert.False(index.Modify(1, new Vector2(12, 10)));
        Assert.Equal("1", Hit(new(42, 0, 1, 100)));
        // Covers x 60 to 90 and y 60 to 65, which are cells 2 and 3 of row 2; the two strays
        // remain in (0, 0).
        Assert.True(index.Modify(1, new Vector2(60, 60)));
        Assert.Equal((2, 0, 1), (index.GetObjectCount(0, 0), index.GetObjectCount(1, 0), index.GetObjectCount(3, 2)));
        Assert.True(index.Remove(3));
        index.ClearAndMove(new(1000, 0), 10, 10);
        Assert.Equal("", Hit(new(1000, 0, 10, 10)));
        // The number 1 is free again after the clearing.
        Assert.True(index.Add(1, new(1001, 1, 1, 1), 1));
    }

    [Fact]
    public void What_comes_into_view_and_leaves_it_is_told_once() {
        List<IObjectData> changed = [];
        // Returns the ids whose visibility changed, both those that came and those that went.
        string Cull(params AABBRect[] views) {
            changed.Clear();
            index.Cull([.. views], changed);
            return Ids(changed);
        }
        index.Add(1, new(10, 10, 1, 1), 0);
        index.Add(2, new(20, 20, 1, 1), 0);
        Assert.Equal("1", Cull(new AABBRect(5, 5, 10, 10)));
        Assert.Equal("", Cull(new AABBRect(5, 5, 10, 10)));
        index.Add(3, new(24, 1, 1, 1), 0);
        Assert.True(index.IsVisible(3));                // in a cell in view; the next look corrects it
        Assert.Equal("3", Cull(new AABBRect(5, 5, 10, 10)));
        index.Modify(1, new Vector2(80, 80));           // out of the last view, and of the next
        // This view covers 19 to 22: thing 2 at 20 comes in and thing 1 is told as gone.
        Assert.Equal("1,2", Cull(new AABBRect(19, 19, 3, 3)));
        // Without a view, whatever was visible leaves.
        Assert.Equal("2", Cull());
        Assert.False(index.IsVisible(2) || index.IsVisible(7));
    }
}
