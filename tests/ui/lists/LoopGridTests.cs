/*
 * Drives a grid that shows many items with a small pool of cells, which callbacks make, delete and
 * fill as scripts would. Open builds the scroll view and the grid, and its callbacks keep the
 * cells by slot, a log of pool changes and the item in every filled cell. Setting ItemCount makes
 * the grid ask for cells, and scrolling makes it fill them with other items. Seen reads the result
 * back as text from the real positions of the cells, so a wrong item and a wrong place both show.
 * Open must come first in a test, as rig and grid are null until then.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using UIAnimation;

namespace Client.Tests;

public class LoopGridTests : EngineTest {
    /// <summary>
    /// The index is the slot number by which the grid knows a cell.
    /// </summary>
    readonly List<UIRect> cells = [];
    readonly List<string> calls = [];
    /// <summary>
    /// Written on every fill and not cleaned up, so an entry may belong to a cell that was
    /// destroyed.
    /// </summary>
    readonly Dictionary<UIRect, int> items = [];
    ScrollRig rig = null!;
    LoopGridLayoutGroup grid = null!;

    // Cells of 100 x 100: three in a line, four lines in view.
    void Open(LoopGridLayoutGroup.Axis axis = LoopGridLayoutGroup.Axis.Horizontal, LoopGridLayoutGroup.Corner corner = LoopGridLayoutGroup.Corner.UpperLeft) {
        rig = new(axis == LoopGridLayoutGroup.Axis.Horizontal);
        grid = rig.Add<LoopGridLayoutGroup>(onContent: true);
        (grid.startAxis, grid.startCorner) = (axis, corner);
        // This range counts from one and includes both ends, while SetChild counts from zero:
        // "make 1-18" fills the slots 0 to 17. An end below the beginning, as in "make 1-0", makes
        // nothing.
        grid.CreateChildCallback = (begin, end) => {
            calls.Add($"make {begin}-{end}");
            for (int i = begin; i <= end; i++) {
                while (cells.Count < i) cells.Add(null!);
                cells[i - 1] = new SceneObject("cell", rig.Content).Add<UIRect>();
                grid.SetChild(i - 1, cells[i - 1]);
            }
            grid.Active();
        };
        // This range counts from zero, also with both ends: "end 6-17" takes twelve cells away.
        grid.DeleteChildCallback = (begin, end) => {
            calls.Add($"end {begin}-{end}");
            for (int i = begin; i <= end; i++) cells[i].SceneObject.Destroy();
            cells.RemoveRange(begin, end - begin + 1);
        };
        grid.UpdateChildCallback = (slot, id, _, _) => items[cells[slot]] = id;
        App.RunFrames(1);
    }

    // The items in view by their places there, in hundreds.
    string Seen(int columns = 3, int rows = 4) {
        // Sorted by line first, so the text reads from top to bottom whatever order the cells
        // have. Add throws when two cells stand in the same place, which makes an overlap fail the
        // test.
        var seen = new SortedDictionary<(int Y, int X), int>();
        foreach (var cell in cells.Where(static cell => cell.SceneObject.Active)) {
            var at = cell.LocalPosition + rig.Content.LocalPosition;
            // The centre of the first cell lies at 50, -50. A cell at 150, -340 gives x = 1 and y
            // = 2.9, which rounds to 3, so a view that is a little off a line can still be read.
            int x = (int)MathF.Round((at.X - 50) / 100), y = (int)MathF.Round((-at.Y - 50) / 100);
            if (x >= 0 && x < columns && y >= 0 && y < rows) seen.Add((y, x), items[cell]);
        }
        return string.Join(" ", seen.GroupBy(static pair => pair.Key.Y).Select(static row => string.Join(",", row.Select(static pair => pair.Value))));
    }

    [Theory]
    [InlineData(0, 0, "0,1,2 3,4,5 6,7,8 9,10,11", "300,301,302 303,304,305 306,307,308 309,310,311")]
    [InlineData(0, 1, "2,1,0 5,4,3 8,7,6 11,10,9", "302,301,300 305,304,303 308,307,306 311,310,309")]
    [InlineData(0, 2, "999 996,997,998 993,994,995 990,991,992", "300,301,302 297,298,299 294,295,296 291,292,293")]
    [InlineData(1, 0, "0,4,8 1,5,9 2,6,10 3,7,11", "300,304,308 301,305,309 302,306,310 303,307,311")]
    [InlineData(1, 1, "996,992,988 997,993,989 998,994,990 999,995,991", "300,296,292 301,297,293 302,298,294 303,299,295")]
    public void Every_corner_shows_the_right_items(int axis, int corner, string first, string later) {
        // Lines from a lower or right corner end in view: 1000 items in threes leave item 999
        // alone in the top line, while lines of four come out even, with 996 to 999 in the outer
        // one.
        Open((LoopGridLayoutGroup.Axis)axis, (LoopGridLayoutGroup.Corner)corner);
        grid.ItemCount = 1000;
        App.RunFrames(1);
        Assert.Equal(first, Seen());
        // The pool holds two lines more than are in view: 6 * 3 = 18 cells, or 5 * 4 = 20 when the
        // lines are columns.
        Assert.InRange(cells.Count, 15, 20);
        // Item 300 begins a line both in threes and in fours, so its line comes to the edge where
        // the view begins.
        grid.ScrollTo(300);
        App.RunFrames(1);
        Assert.Equal(later, Seen());
        grid.ResetScrollRectPosition();
        App.RunFrames(1);
        Assert.Equal(first, Seen());
        // One entry means that the pool was made once and scrolling only filled it again.
        Assert.Single(calls);
    }

    [Fact]
    public void Only_new_lines_are_filled_and_the_pool_follows_the_number_of_items() {
        Open();
        var filled = new List<int>();
        grid.ItemCount = 300;
        // Added after the first fill, so the list holds only what later steps fill. The callback
        // from Open still runs before it and keeps the items right.
        grid.UpdateChildCallback += (_, id, _, _) => filled.Add(id);
        rig.Content.AnchoredPosition = new(0, 110);
        App.RunFrames(1);
        Assert.Equal([18, 19, 20], filled);
        Assert.Equal("3,4,5 6,7,8 9,10,11 12,13,14", Seen());

        filled.Clear();
        grid.RefreshAt(7);
        // Item 200 has no cell at this place, so nothing may be filled for it.
        grid.RefreshAt(200);
        grid.RefreshItem(cells.First(cell => items[cell] == 8));
        Assert.Equal([7, 8], filled);

        grid.ItemCount = 4;                             // while it is scrolled
        App.RunFrames(1);
        Assert.Equal("0,1,2 3", Seen());
        grid.ItemCount = 5;
        Assert.Equal("0,1,2 3,4", Seen());
        grid.Clear();
        grid.ItemCount = 0;
        Assert.Equal("", Seen());
        grid.ItemCount = 7;
        Assert.Equal("0,1,2 3,4,5 6", Seen());
        // Four items take two lines and so keep six cells, which is also enough for five. Clearing
        // ends those six, and seven items then need three lines, which is nine cells.
        Assert.Equal(["make 1-18", "end 6-17", "end 0-5", "make 1-0", "make 1-9"], calls);
    }

    [Fact]
    public void A_grid_that_gets_items_between_two_scrolls_of_one_frame_is_full() {
        Open();
        grid.ItemCount = 26;
        App.RunFrames(1);
        // The count changes between two jumps with no frame in between, so the grid cannot count
        // on a frame to bring its cells up to date after each step.
        grid.ScrollTo(10);
        grid.ItemCount = 27;
        grid.ResetScrollRectPosition();
        App.RunFrames(1);
        Assert.Equal("0,1,2 3,4,5 6,7,8 9,10,11", Seen());
    }

    [Fact]
    public void Another_size_of_the_view_shows_other_lines() {
        Open();
        // A view without a size has room for no cell, and the grid must recover from that when the
        // size comes.
        rig.View.Size = default;
        grid.ItemCount = 100;
        App.RunFrames(2);
        rig.View.Size = new(200, 700);
        rig.Content.Size = new(200, 700);
        App.RunFrames(1);
        // The view is 200 wide and has two columns. It shows seven lines, but Seen reads only the
        // upper four here.
        Assert.Equal("0,1 2,3 4,5 6,7", Seen());
        // 100 items in twos make 50 lines of 100. The grid has put its own height in place of the
        // 700 that was set by hand.
        Assert.Equal(100 * 50, rig.Content.Size.Y);
        rig.View.Size = rig.Content.Size = new(300, 400);
        App.RunFrames(1);
        Assert.Equal("0,1,2 3,4,5 6,7,8 9,10,11", Seen());
    }

    [Theory]
    [InlineData(LoopGridLayoutGroup.Axis.Horizontal, false, "3,4,5 6,7,8 9,10,11 12,13,14 15,16,17 18,19,20 21,22,23")]
    [InlineData(LoopGridLayoutGroup.Axis.Horizontal, true, "3,4,5 6,7,8 9,10,11 12,13,14 15,16,17 18,19,20 21,22,23")]
    [InlineData(LoopGridLayoutGroup.Axis.Vertical, false, "4,8,12,16,20,24,28 5,9,13,17,21,25,29 6,10,14,18,22,26,30 7,11,15,19,23,27,31")]
    public void A_view_that_grows_is_full_though_scripts_activate_the_grid_only_once(LoopGridLayoutGroup.Axis axis, bool isLate, string expected) {
        // Replaces the callback from Open with one that leaves out Active, so the test calls it a
        // single time itself, and cells for the larger view come without it.
        Open(axis);
        var late = new List<Action>();
        grid.CreateChildCallback = (begin, end) => {
            for (int i = begin; i <= end; i++) {
                // The copy is needed because the lambda runs after the loop, when i has moved on.
                int slot = i - 1;
                cells.Add(new SceneObject("cell", rig.Content).Add<UIRect>());
                if (isLate) late.Add(() => grid.SetChild(slot, cells[slot])); else grid.SetChild(slot, cells[slot]);
            }
        };
        grid.ItemCount = 200;
        // Late children are handed over only after the callback has returned, as when a script
        // loads them first.
        late.ForEach(static set => set());
        late.Clear();
        grid.Active();
        rig.View.Size = axis == LoopGridLayoutGroup.Axis.Horizontal ? new(300, 700) : new(700, 400);
        App.RunFrames(1);
        late.ForEach(static set => set());
        // One line further, so the first item in view is 3 with rows of three and 4 with columns
        // of four.
        rig.Content.AnchoredPosition = axis == LoopGridLayoutGroup.Axis.Horizontal ? new(0, 100) : new(-100, 0);
        App.RunFrames(1);
        Assert.Equal(expected, Seen(7, 7));
    }

    [Fact]
    public void Wrong_numbers_and_errors_of_scripts_change_nothing() {
        Open();
        // The error for item 1 must not keep the items behind it from being filled.
        grid.ItemNeedUpdateCallback = (_, id, _, _) => { if (id == 1) throw new InvalidOperationException("no such item"); };
        (grid.constraintCount, grid.ItemCount) = (0, 12);
        // A constraint of 0 becomes 1, and the lines still have three cells, as the width of the
        // view decides here.
        Assert.Equal((1, "0,1,2 3,4,5 6,7,8 9,10,11"), (grid.constraintCount, Seen()));
        Assert.Contains("no such item", TakeError());
        grid.ItemNeedUpdateCallback = null;
        // Both indices lie just outside the valid 0 to 11.
        grid.ScrollTo(-1);
        grid.ScrollTo(12);
        grid.ItemCount = -5;
        Assert.Equal((0, ""), (grid.ItemCount, Seen()));
        grid.cellSize = new(1000);                      // more than a line has room for
        grid.ItemCount = 3;
        // One cell fills more than the view, so two of the three items have one.
        Assert.Equal(2, cells.Count);
        // Changes the count in the middle of a fill, and again in the fills that follow from it.
        // That must come to rest at two.
        grid.UpdateChildCallback = (_, _, _, _) => grid.ItemCount = 2;
        grid.Refresh();
        Assert.Equal((2, 2), (grid.ItemCount, cells.Count));
    }

    [Fact]
    public void It_tells_when_it_comes_back_from_behind_its_ends() {
        Open();
        var ends = new List<string>();
        (grid.ScrollToTopCallback, grid.ScrollToBottomCallback) = (() => ends.Add("top"), () => ends.Add("bottom"));
        grid.ItemCount = 60;
        rig.Grip();
        rig.Pull(0, -160);                              // follows at half the speed
        rig.Pull(0, 160);
        // At half the speed the content goes about 80 past its end, which is too little to be
        // told. The pull of 320 below goes about 160 and is enough.
        Assert.Empty(ends);
        rig.Pull(0, -320);
        rig.Pull(0, 320);
        Assert.Equal(["top"], ends);
        rig.Pull(0, 0, 30);
        rig.LetGo(60);
        for (int i = 0; i < 12; i++) rig.Turn(10);      // the wheel never leads behind them
        // The wheel tells each time it pushes against the end, so there is more than one "bottom"
        // after the "top".
        Assert.Equal(("bottom", true), (ends[1], ends.Count > 2));
        ends.Clear();
        rig.Grip();
        rig.Pull(0, 320);
        rig.LetGo(60);
        // The way back from behind the end counts once, although the content glides for many
        // frames.
        Assert.Equal(["bottom"], ends);
        rig.Turn(-2);
        Assert.Equal(["bottom"], ends);
    }

    [Fact]
    public void Scrolling_allocates_nothing() {
        Open();
        grid.ItemCount = 5000;
        int way = 0;
        // Each frame goes on by nearly four lines, so cells are filled again all the time. 90000
        // stays inside the 1667 lines of 100 that 5000 items take.
        void Scroll() { for (int i = 0; i < 20; i++) { rig.Content.AnchoredPosition = new(0, way = (way + 370) % 90000); App.RunFrames(1); } }
        // Warms up first, so that what is allocated only once does not count.
        for (int i = 0; i < 5; i++) Scroll();
        Assert.Equal(0, LeastAllocated(Scroll));
    }

    [Fact]
    public void A_grid_that_is_cleared_and_filled_in_one_go_is_full() {
        Open();
        grid.ItemCount = 20;
        App.RunFrames(1);
        grid.Clear();
        foreach (var cell in cells) cell.SceneObject.Destroy();
        cells.Clear();
        // The same number as before the clearing must not be taken for no change, as all cells are
        // gone.
        grid.ItemCount = 20;
        App.RunFrames(1);
        Assert.Equal("0,1,2 3,4,5 6,7,8 9,10,11", Seen());
    }

    [Fact]
    public void A_layout_before_its_start_leaves_the_items_of_a_grid_alone() {
        Open(LoopGridLayoutGroup.Axis.Vertical);
        var late = new SceneObject("later", rig.Content.Parent).Add<UIRect>();
        var made = late.SceneObject.Add<LoopGridLayoutGroup>();
        (made.startAxis, made.useSizeFilter, made.MaxVisiableRows, made.MaxVisiableColumns) = (LoopGridLayoutGroup.Axis.Vertical, true, 1, 3);
        made.CreateChildCallback = (begin, end) => {
            for (int i = begin; i <= end; i++) made.SetChild(i - 1, new SceneObject("cell", late).Add<UIRect>());
            made.Active();
        };
        made.ItemCount = 15;
        // Forces a layout before the first frame of this grid, at a time when its items are
        // already set.
        late.LayoutNow();
        App.RunFrames(2);
        // One row of 15 columns of 100, although only 3 columns may be visible.
        Assert.Equal(1500, late.Size.X, 1f);
    }

    [Fact]
    public void Another_animation_brings_all_cells_to_the_end_of_the_one_before() {
        Open();
        (grid.m_IsOpenLoopGridAnimation, grid.m_LoopGridAnimationInterval) = (true, 0.05f);
        grid.CreateChildCallback = (begin, end) => {
            for (int i = begin; i <= end; i++) {
                var cell = new SceneObject("cell", rig.Content).Add<UIRect>();
                var fade = cell.SceneObject.Add<UIAnimatorAlpha>();
                (fade.InitAlpha, fade.length) = (0, 0.1f);
                cell.SceneObject.Add<UIAnimationCommonTrigger>().TriggerList.Add(new() {
                    triggerType = CommonTriggerType.OnLoopGrid,
                    uiTotalCommanderList = [new() { uiTotalCommander = cell.SceneObject.Add<UIAnimatorTotalCommander>() }]
                });
                cells.Add(cell);
                grid.SetChild(i - 1, cell);
            }
            grid.Active();
        };
        grid.ItemCount = 12;
        App.RunFrames(3, 0.05f);
        // Proves that the entry is still under way: with 0.05 between the cells the later ones
        // have not begun and are at their first alpha of 0.
        Assert.Contains(cells, static cell => cell.SceneObject.Get<UIGroup>()!.Alpha == 0);
        // No cell has a trigger of this type, so nothing else would bring the faint ones to full
        // alpha.
        grid.PlayAnim(CommonTriggerType.Custom1);
        App.RunFrames(20, 0.05f);
        Assert.All(cells, static cell => Assert.Equal(1, cell.SceneObject.Get<UIGroup>()!.Alpha));
    }
}
