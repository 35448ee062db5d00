/*
 * Drives a list of rows or lines that gives children only to the cells near the view. Its two
 * callbacks are Render, which takes a free child or makes one, and a recover function that puts
 * the child back. Both keep the dictionary from cell to child, which is the tests' picture of what
 * the list shows. PlaceOf and CheckView hold that picture against the real positions. A change of
 * count or scroll position is mostly followed by a frame before the places are read.
 */
using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;

namespace Client.Tests;

public class LoopListTests : EngineTest {
    readonly ScrollRig rig;
    readonly LoopList list;
    /// <summary>
    /// Children that no cell uses at the moment. Together with the shown ones they are all that
    /// were made.
    /// </summary>
    readonly Stack<int> free = new();
    readonly Dictionary<int, int> shown = [];           // cell: child
    /// <summary>
    /// The index is the number under which the list knows the child.
    /// </summary>
    readonly List<UIRect> made = [];
    /// <summary>
    /// Read on each render, so a test can set the sizes after the constructor has run.
    /// </summary>
    Func<int, Vector2> sizeOf = static _ => new(100);

    public LoopListTests() {
        rig = new();
        list = rig.Add<LoopList>();
        list.defaultSize = new(100);
        list.renderFunc = Render;
        // Throws when the list gives back a cell that it does not show, so a cell recovered twice
        // is noticed.
        list.recoverFunc = cell => free.Push(shown.Remove(cell, out int child) ? child : throw new InvalidOperationException($"cell {cell} had no child"));
    }

    int Render(int cell) {
        if (!free.TryPop(out int child)) {
            // The list needs the new place before SetChild, and its number is the count of
            // children made so far.
            list.AddChild();
            child = made.Count;
            made.Add(new SceneObject("child").Add<UIRect>());
            list.SetChild(child, made[child].SceneObject);
        }
        // Add throws if the cell has a child already, so a cell must be recovered before it is
        // rendered again.
        shown.Add(cell, child);
        // A child that is used again still has the size of its last cell.
        made[child].Size = sizeOf(cell);
        return child;
    }

    // Its upper left corner in the view.
    Vector2 PlaceOf(int cell) {
        var child = made[shown[cell]];
        return new(child.LocalPosition.X - child.Size.X * child.Pivot.X + rig.Content.LocalPosition.X,
            -child.LocalPosition.Y - child.Size.Y * (1 - child.Pivot.Y) - rig.Content.LocalPosition.Y);
    }

    // What lies in the view has a child, stands one below the other, and nothing else exists.
    void CheckView(int count, float gap = 0) {
        float end = 0;
        int first = shown.Keys.Min(), last = shown.Keys.Max();
        // Equal only if no cell between the first and the last is missing.
        Assert.Equal(last - first + 1, shown.Count);
        for (int i = first; i <= last; i++) {
            if (i > first) Assert.Equal(end + gap, PlaceOf(i).Y, 0.1f);
            end = PlaceOf(i).Y + made[shown[i]].Size.Y;
        }
        // The shown rows must cover the view of 400 from edge to edge, unless the list itself
        // begins or ends inside it.
        Assert.True(first == 0 || PlaceOf(first).Y <= 0, $"begins with {first} at {PlaceOf(first).Y}");
        Assert.True(last == count - 1 || end >= 400, $"ends with {last} at {end}");
    }

    [Fact]
    public void Ten_thousand_rows_of_all_sizes_are_right_in_every_frame() {
        // Heights run from 40 to 129 and differ from the default of 100, so the list's guess for a
        // row it has not rendered is nearly always wrong. Cell 1 is 77 high and cell 3 is 61.
        sizeOf = static cell => new(300, 40 + cell * 37 % 90);
        list.SetItemNum(10000);
        App.RunFrames(1);
        CheckView(10000);

        // Most of the rows before it were never rendered, and still the target has to stand
        // exactly at the top.
        list.ScrollToView(7000, 0);
        App.RunFrames(1);
        CheckView(10000);
        Assert.Equal(0, PlaceOf(7000).Y, 0.2f);

        // Back over rows that nobody has seen: what is in view moves as the finger does.
        rig.Grip();
        for (int i = 0; i < 40; i++) {
            // Chosen between 0 and 200, so that it is still in view after it has moved by 60.
            int held = shown.Keys.First(cell => PlaceOf(cell).Y is > 0 and < 200);
            float before = PlaceOf(held).Y;
            rig.Pull(0, -60);
            Assert.Equal(before + 60, PlaceOf(held).Y, 0.2f);
            CheckView(10000);
        }
        // The pool follows the height of the view and not the 10000 rows.
        Assert.InRange(made.Count, 10, 40);
        rig.LetGo();
        // Flings on towards the start, much faster than a view in each frame.
        rig.Scroll.Velocity = new(0, -20000);
        for (int i = 0; i < 60; i++) { App.RunFrames(1); CheckView(10000); }
        // The last row cannot stand at the top, so the list stops where the content ends.
        list.ScrollToView(9999, 0);
        App.RunFrames(1);
        CheckView(10000);
        Assert.Contains(9999, shown);
    }

    [Fact]
    public void A_list_that_shrinks_while_it_scrolls_shows_its_end_in_the_next_frame() {
        list.defaultSize = new(300, 100);
        sizeOf = static _ => new(300, 100);
        list.SetItemNum(500);
        list.ScrollToView(400, 0);
        App.RunFrames(1);
        rig.Grip();
        rig.Pull(0, 90, 3);
        // The finger still holds the list when 492 rows go, and the old position lies far behind
        // the new end.
        list.SetItemNum(8);
        App.RunFrames(1);
        CheckView(8);
        // Eight rows of 100 end at 800, so in a view of 400 the last one begins at 300.
        Assert.Equal(300, PlaceOf(7).Y, 0.1f);
        rig.Pull(0, -90, 3);
        CheckView(8);
        rig.LetGo();
        list.ScrollToView(0, 0);

        // Rows that take themselves away while they are filled.
        int count = 8;
        list.renderFunc = cell => {
            // Every call takes one row away from inside the fill until five are left, and gives
            // its own cell no child.
            if (count > 5) { list.SetItemNum(--count); return -1; }
            return Render(cell);
        };
        list.SetItemNum(count);
        App.RunFrames(2);
        Assert.Equal([0, 1, 2, 3, 4], shown.Keys.Order());
        // An empty list has to give back all its children.
        list.SetItemNum(0);
        App.RunFrames(1);
        Assert.Empty(shown);
    }

    [Fact]
    public void A_cleared_list_begins_at_its_start() {
        sizeOf = static _ => new(300, 100);
        // The second round starts after the list stood at row 20, which must be forgotten.
        for (int i = 0; i < 2; i++) {
            list.SetItemNum(50);
            App.RunFrames(2);
            Assert.True(shown.ContainsKey(0));
            list.ScrollToView(20, 0);
            App.RunFrames(1);
            Assert.Equal(0, PlaceOf(20).Y, 0.1f);
            // The dictionary is not emptied here: Clear has to recover each shown cell, or Render
            // throws on the same cell in the next round.
            list.Clear();
            free.Clear();
            // Numbers of children start again at 0, in step with the emptied list.
            made.Clear();
            App.RunFrames(1);
        }
    }

    [Fact]
    public void More_rows_can_be_asked_for_while_the_last_one_is_made() {
        sizeOf = static _ => new(300, 100);
        int count = 20;
        list.renderFunc = cell => {
            // The count is raised before the call is made, so a nested render of the same cell
            // does not ask again.
            if (cell == count - 1 && count < 100) list.SetItemNum(count += 20);
            return Render(cell);
        };
        list.SetItemNum(count);
        // Goes to the last row of each stage, 19, 39, 59, 79 and 99, where all but the last bring
        // 20 more.
        for (int last = 19; last < 100; last += 20) {
            list.ScrollToView(last, 0);
            App.RunFrames(2);
            CheckView(count);
            // A child that was rendered for a fill that another one replaced must have come back.
            Assert.Equal(made.Count, shown.Count + free.Count);         // nobody has lost one
        }
    }

    [Fact]
    public void What_goes_wrong_in_a_script_costs_one_cell() {
        // Three ways to fail: an exception, a child that does not exist, and -1 for none.
        list.renderFunc = cell => cell switch { 1 => throw new InvalidOperationException("no such thing"), 2 => 99, 3 => -1, _ => Render(cell) };
        sizeOf = static _ => new(300, 100);
        list.defaultSize = new(300, 100);
        list.SetItemNum(6);
        App.RunFrames(1);
        Assert.Equal([0, 4, 5], shown.Keys.Order());
        // The three empty cells still take the default height of 100 each.
        Assert.Equal(500, PlaceOf(5).Y);
        Assert.Contains("no such thing", Errors[0]);
        Assert.Contains("Cell 2 wants child 99", Errors[1]);
        Errors.Clear();
    }

    [Fact]
    public void A_view_without_a_size_is_right_as_soon_as_it_has_one() {
        (list.bOpenCtrlCellSize, list.iCtrlSizeCount, list.contentSpace) = (true, 3, new(0, 10));
        rig.View.Size = default;
        list.SetItemNum(30);
        // Neither the frames nor the calls for pages may fail on a view of no size.
        App.RunFrames(3);
        list.ScrollToLastPage();
        list.ScrollToNextPage();
        Assert.Equal(0, list.GetViewPortPercent(3));
        rig.View.Size = new(301, 400);                  // whose third is no round number
        App.RunFrames(1);
        // The three widths must still fit in one line although a third of 301 is not exact, which
        // the next assertion checks.
        Assert.Equal(301 / 3f, made[shown[4]].Size.X, 0.01f);
        Assert.Equal(PlaceOf(3).Y, PlaceOf(5).Y);
        // One line of 100 and a gap of 10.
        Assert.Equal(new(0, 110), PlaceOf(3));
    }

    [Theory]
    [InlineData(LoopList.EAlign.LeftOrTop, 0)]
    [InlineData(LoopList.EAlign.Center, 90)]
    [InlineData(LoopList.EAlign.RightOrBottom, 180)]
    public void The_last_line_stands_where_it_should(LoopList.EAlign align, float x) {
        (list.lastChildAlign, list.contentSpace) = (align, new(10, 0));
        // Three cells and two gaps take 260 of the 300, so seven cells make lines of 3, 3 and 1.
        sizeOf = static _ => new(80, 50);
        list.SetItemNum(7);
        App.RunFrames(1);
        // The last cell is aligned within the 260 that a full line takes and not within the view:
        // the middle is (260 - 80) / 2 = 90 and the right is 260 - 80 = 180.
        Assert.Equal(new(x, 100), PlaceOf(6));
        // Full lines are not moved by this alignment.
        Assert.Equal(new(90, 50), PlaceOf(4));
    }

    [Fact]
    public void Short_content_stands_where_it_should_and_lines_can_be_spread() {
        list.AdaptiveInterval = true;
        sizeOf = static _ => new(120, 50);
        list.SetItemNum(3);
        App.RunFrames(1);
        // Two cells of 120 leave 60, which all goes between them, so the second one ends at the
        // right edge.
        Assert.Equal(new(180, 0), PlaceOf(1));
        list.SetVerticalAlign((int)LoopList.EAlign.Center);
        // Two lines of 50 leave 300 of the 400, half of it above. No frame is needed for this.
        Assert.Equal(150, PlaceOf(0).Y);
        list.SetVerticalAlign((int)LoopList.EAlign.RightOrBottom);
        // The third cell is alone in the second line, 50 below the first, which is at 300.
        Assert.Equal(new(0, 350), PlaceOf(2));
        list.dynamicWidthOrHeight = true;
        list.widthOrHeightRange = new(80, 400);
        list.SetLayoutDirty();
        App.RunFrames(2);
        // The view shrinks to the 100 that the content needs, which lies within 80 to 400, and so
        // nothing is left to align.
        Assert.Equal(new(300, 100), rig.View.Size);
        Assert.Equal(0, PlaceOf(0).Y);
    }

    [Fact]
    public void Children_can_come_a_few_a_frame() {
        int updates = 0;
        list.afterContentUpdateFunc = () => updates++;
        // At most three children a frame: 3, 6, 9 and then 10.
        list.SetFrameLoadingParams(true, 3);
        list.scrollBufferSize = default;
        list.defaultSize = new(300, 40);
        sizeOf = static _ => new(300, 40);
        list.SetItemNum(10);
        for (int frame = 1; frame <= 4; frame++) {
            // The update is told when the last child is there and not after every portion.
            Assert.Equal(0, updates);
            App.RunFrames(1);
            Assert.Equal((Math.Min(10, frame * 3), frame < 4), (shown.Count, list.IsFrameLoading()));
        }
        Assert.Equal(1, updates);
        list.SetItemNum(10);
        App.RunFrames(1);
        // Puts in the seven that are still missing at once, with one more update.
        list.ForceCompleteLoading();
        Assert.Equal((10, false, 2), (shown.Count, list.IsFrameLoading(), updates));
    }

    [Fact]
    public void It_glides_to_a_cell_and_tells_when_the_player_lets_go() {
        sizeOf = static _ => new(300, 100);
        list.defaultSize = new(300, 100);
        (list.m_AutoScrollDuration, list.m_AutoScrollCenterIndex) = (0.1f, 2);
        int done = 0, stops = 0;
        var ends = new List<string>();
        // There are no rows yet, so no glide starts, and the count of done below shows that its
        // callback is not called either.
        list.StartAutoScroll(5, () => done++);
        Assert.False(list.IsAutoScrolling());
        list.SetItemNum(40);
        list.StartAutoScroll(10, () => done++);
        // The player cannot scroll while the list glides.
        Assert.False(rig.Scroll.Enabled);
        for (int i = 0; i < 100 && list.IsAutoScrolling(); i++) App.RunFrames(1);
        // A centre index of 2 leaves two rows above the target, so it stops at 200.
        Assert.Equal((1, true, 200f), (done, rig.Scroll.Enabled, MathF.Round(PlaceOf(10).Y)));
        list.StartAutoScroll(20, () => done++);
        // Cutting a glide short still calls its callback and gives the scroll view back.
        list.Enabled = false;
        Assert.Equal((2, true), (done, rig.Scroll.Enabled));
        list.Enabled = true;

        list.stopScrollFunction = () => stops++;
        (list.scrollToTopOrLeftFunc, list.scrollToRightOrBottomFunc) = (() => ends.Add("top"), () => ends.Add("bottom"));
        rig.Grip();
        rig.Pull(0, 50, 3);
        rig.Pull(0, 0, 30);                             // and rests before it lets go
        // Resting is not yet letting go, even after 30 frames without movement.
        Assert.Equal(0, stops);
        rig.LetGo(3);
        Assert.Equal(1, stops);
        list.ScrollToView(0, 0);
        rig.Grip();
        rig.Pull(0, -200, 4);
        rig.LetGo(90);
        Assert.Equal(["top"], ends);
        list.SetItemNum(2);                             // all in view: the pull changes no position
        App.RunFrames(1);
        stops = 0;
        rig.Grip();
        rig.Pull(0, 200, 4);
        rig.LetGo(90);
        Assert.Equal((1, "bottom"), (stops, ends[^1]));
        list.SetItemNum(40);
        App.RunFrames(1);

        list.ScrollToViewNew(3, 0);                     // is seen already
        Assert.Equal(0, PlaceOf(0).Y, 0.1f);
        list.ScrollToViewNew(6, 0);
        App.RunFrames(1);
        // A cell below the view moves up only as far as needed to be whole, to 400 - 100.
        Assert.Equal(300, PlaceOf(6).Y, 0.1f);
        list.ScrollToNextPage();
        App.RunFrames(1);
        // Rows 3 to 6 were in view, so the next page begins with 7.
        Assert.Equal((7, 10, 1f), (list.GetFirstItemIndex(), list.GetEndItemIndex(), list.GetViewPortPercent(7)));
        // Row 9 covers 200 to 300 of the view.
        Assert.Equal(9, list.GetItemBelowViewport(250));
    }

    [Fact]
    public void Scrolling_allocates_nothing() {
        list.defaultSize = new(300, 60);
        sizeOf = static cell => new(300, 40 + cell * 37 % 90);
        list.SetItemNum(10000);
        App.RunFrames(2);
        void Throw() {
            rig.Scroll.Velocity = new(0, 6000);
            App.RunFrames(20);
        }
        // Warms up the pool and the caches before anything is counted.
        for (int i = 0; i < 5; i++) Throw();
        Assert.Equal(0, LeastAllocated(Throw));
    }

    [Fact]
    public void A_glide_forgets_where_the_last_one_went() {
        sizeOf = static cell => new(300, 40 + cell * 37 % 90);
        list.m_AutoScrollDuration = 0.3f;
        // The rows differ from the default size, so the way to the target changes as they are
        // rendered.
        list.SetItemNum(400);
        foreach (int target in new[] { 60, 120 }) {
            list.StartAutoScroll(target, null);
            for (int last = 0; list.IsAutoScrolling();) {
                App.RunFrames(1);
                int first = list.GetFirstItemIndex();
                // The second glide starts at row 60 and must go straight on, not back to where the
                // first one began.
                Assert.True(first >= last, $"back from {last} to {first}");
                last = first;
            }
            // The glide has to end at the real place of the target and not at the guessed one.
            Assert.Equal(target, list.GetFirstItemIndex());
        }
    }

    [Theory]
    [InlineData("the finger", 0, true)]
    [InlineData("the finger", 3, true)]
    [InlineData("the finger", 0, false)]
    [InlineData("the wheel", 0, true)]
    [InlineData("the wheel", 3, true)]
    public void Older_rows_come_before_the_first_one_and_she_stays_where_she_is(string by, int framesLater, bool atStart) {
        sizeOf = static cell => new(300, 40 + cell * 37 % 90);
        int count = 20, asked = 0;
        void Grow() {
            // The 20 older rows push the former first row to index 20, and scrolling there keeps
            // it in view.
            list.SetItemNum(count += 20);
            if (atStart) list.ScrollToView(20, 0); else list.ScrollToViewNew(20, 0);
        }
        // Only the first call grows the list, but all calls are counted. With no frames to wait
        // the list grows from inside its own callback.
        list.scrollToTopOrLeftFunc = () => { if (asked++ == 0 && framesLater == 0) Grow(); };
        list.SetItemNum(count);
        App.RunFrames(2);
        bool isFinger = by == "the finger";
        if (isFinger) { rig.Grip(); rig.Pull(0, -60, 3); } else rig.Turn(-1);
        if (framesLater > 0) {
            App.RunFrames(framesLater);
            Grow();
            // A small movement after the rows have come, as the finger is still down and must not
            // bring back the old position.
            if (isFinger) rig.Pull(0, -4); else App.RunFrames(1);
        }
        Assert.Equal(1, asked);
        if (isFinger) {
            App.RunFrames(1);
            float before = PlaceOf(20).Y;
            Assert.InRange(before, 0, atStart ? 60 : 400);
            // The row now follows at full speed, as there are rows above it and the list is no
            // longer past its end.
            rig.Pull(0, -90, 3);
            Assert.Equal(before + 90, PlaceOf(20).Y, 0.2f);
            rig.Pull(0, 0, 30);                         // and rests before it lets go
            rig.LetGo(60);
            // Letting go must not spring back to the old start of the list.
            Assert.Equal(before + 90, PlaceOf(20).Y, 0.5f);
        } else Assert.Equal(0, PlaceOf(20).Y, 0.2f);
        CheckView(count);
    }

    [Fact]
    public void The_wheel_and_the_scroll_bar_ask_for_more_rows_at_the_end() {
        sizeOf = static _ => new(300, 50);
        int count = 3, asked = 0;
        // The callback adds rows while the turn of the wheel is still being handled.
        list.scrollToRightOrBottomFunc = () => { asked++; list.SetItemNum(count += 20); };
        list.SetItemNum(count);                         // all in view
        App.RunFrames(2);
        rig.Turn(1);
        // Three rows of 50 leave nothing to scroll, yet one turn asks for more, and only once.
        Assert.Equal((23, true), (count, shown.ContainsKey(2)));
        for (int i = 0; i < 8; i++) rig.Turn(5);
        Assert.InRange(count, 60, 200);
        CheckView(count);

        list.scrollToRightOrBottomFunc = () => asked++;
        list.ScrollToView(count - 1, 0);
        // Reset after the jump, so that only turns of the wheel count.
        asked = 0;
        rig.Turn(5);                                    // once, however long she turns
        Assert.Equal(1, asked);
        rig.Turn(1);
        Assert.Equal(2, asked);
    }
}
